#pragma once
// What Solution, Equations and Environment files tell of the model beside their numbers, so that results can
// be labelled and a later run can see whether the file belongs to its model.

#include <string>
#include <string_view>
#include <vector>

#include "harfile/header_array.h"
#include "registry/selection.h"

/// The model as such a file describes it. Sets, subsets, variables and equations are numbered as they stand
/// here.
struct ModelDescription {
  using Texts = std::vector<std::string>;
  using Numbers = std::vector<int>;

  Texts setNames, setLabels;
  Numbers setSizes;
  Texts setTypes;       ///< n, or i for intertemporal sets
  Texts elementStatus;  ///< k when the elements have names, else u
  Texts elements;       ///< names of all sets that have them, end to end
  Numbers elementStarts;

  Numbers smallSets, bigSets, offsets;  ///< of the subset relations
  Numbers maps;                         ///< positions in the big set of all small sets' elements, end to end
  Numbers mapStarts;                    ///< 0 where the map isn't known

  std::string whichVariables;  ///< ends the long names of what tells of variables
  Texts variables, variableLabels, variableStatus;
  Numbers components;
  Numbers argumentCounts, argumentSets;  ///< sets of all variables' arguments, end to end

  Texts equations, equationLabels;
  Numbers equationSizes;
  Numbers quantifierCounts, quantifierSets;
};

/// Which variables a file is about: those of the linear system, or the backsolved ones too.
enum class DescribedVariables { System, Solved };

/// Describes the model as the run knows it; on request without the sets that only reports use.
ModelDescription describeModel(DescribedVariables which, bool withReportSets);

/// The parts of a description, each a few headers. Files hold the parts that they need, in an order of their
/// own.
enum class Part { Sets, Elements, Subsets, Variables, Arguments, Status, Equations };
void write(har::Writer& file, const ModelDescription& description, Part part);

/// All that a file tells of its model; what it leaves out is empty.
ModelDescription readModelDescription(har::Reader& file);

/// A choice of components: for each variable how many, and the numbers of those of partly chosen variables
/// under a second header, whose fourth letter is L, or in the bare layout in a second list.
void wrptr(har::Writer& file, std::string_view header, std::string_view longName, const Selection& chosen);
Selection rptrd(har::Reader& file, std::string_view header, std::vector<int> variables);

/// What is known of the levels of each variable: lv a levels variable, ol a value it starts from, ln nothing.
void writeLevelsLinks(har::Writer& file, bool onlyOfSystem);
