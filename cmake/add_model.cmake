# add_model(NAME DESCRIPTION... [FILES n] [NEWTON]) translates a model's description and compiles it into the library NAME.
# Its header is NAME/program.h; the engine knows the model by NAME_model::program. NAME is the model's own name in lower case.
# Code that links it finds the auxiliary files NAME.axs and NAME.axt by the text NAME_MODEL (in capitals), their path
# without the suffix, and the description by NAME_DESCRIPTION, its files with commas between them.
# A large model compiles faster in several files. With NEWTON its equations in levels can be solved by Newton's method.
function(add_model name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "NEWTON" "FILES" "")
  if(NOT arg_FILES)
    set(arg_FILES 1)
  endif()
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
    COMMAND translate ${arg_UNPARSED_ARGUMENTS} --out ${folder} --files ${arg_FILES} ${newton}
    DEPENDS translate ${arg_UNPARSED_ARGUMENTS}
    WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
    COMMENT "Translating the model ${name}"
    VERBATIM)
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_BINARY_DIR})
  string(TOUPPER ${name} capitals)
  list(JOIN arg_UNPARSED_ARGUMENTS "," description)
  target_compile_definitions(${name} INTERFACE ${capitals}_MODEL="${folder}/${name}"
                                               ${capitals}_DESCRIPTION="${description}")
  target_link_libraries(${name} PUBLIC engine)
endfunction()
