# add_program(NAME DESCRIPTION... [FILES n] [NEWTON]) makes the program NAME from a model's description. It stands in the
# folder NAME of the build, beside the auxiliary files, which it finds by its own name.
function(add_program name)
  add_model(${name} ${ARGN})
  add_executable(${name} ${PROJECT_SOURCE_DIR}/cmake/program.cpp)
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_CURRENT_BINARY_DIR}/${name})
  target_compile_definitions(${name} PRIVATE MODEL=${name}_model MODEL_HEADER="${name}/program.h")
  target_link_libraries(${name} PRIVATE ${name}_model)
endfunction()

# add_model(NAME DESCRIPTION... [FILES n] [NEWTON]) translates a description and compiles it into the library NAME_model.
# NAME is the model's own name in lower case.
# Its header is NAME/program.h; the engine knows the model by NAME_model::program.
# Code that links it finds the auxiliary files NAME.axs and NAME.axt by the text NAME_MODEL (in capitals), their path
# without the suffix, and the description by NAME_DESCRIPTION, its files with commas between them.
# A large model compiles faster in several files. With NEWTON its equations in levels can be solved by Newton's method.
function(add_model name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "NEWTON" "FILES" "")
  if(NOT arg_FILES)
    set(arg_FILES 1)
  endif()
  set(description)
  foreach(file ${arg_UNPARSED_ARGUMENTS})
    get_filename_component(file ${file} ABSOLUTE)
    list(APPEND description ${file})
  endforeach()
  set(folder ${CMAKE_CURRENT_BINARY_DIR}/${name})
  set(sources ${folder}/program.h ${folder}/program_table.cpp)
  foreach(number RANGE 1 ${arg_FILES})
    list(APPEND sources ${folder}/program_${number}.cpp)
  endforeach()
  set(newton)
  if(arg_NEWTON)
    set(newton --newton)
  endif()
  add_custom_command(
    OUTPUT ${sources} ${folder}/${name}.axs ${folder}/${name}.axt
    COMMAND translate ${description} --out ${folder} --files ${arg_FILES} ${newton}
    DEPENDS translate ${description}
    COMMENT "Translating the model ${name}"
    VERBATIM)
  add_library(${name}_model STATIC ${sources})
  target_include_directories(${name}_model PUBLIC ${CMAKE_CURRENT_BINARY_DIR})
  string(TOUPPER ${name} capitals)
  list(JOIN description "," description)
  target_compile_definitions(${name}_model INTERFACE ${capitals}_MODEL="${folder}/${name}"
                                                     ${capitals}_DESCRIPTION="${description}")
  target_link_libraries(${name}_model PUBLIC engine)
endfunction()
