#pragma once
// What the model language declares, in the tables of the registry, and its statements as the records that a
// run carries out. The translator and the statements of a Command file share it.

#include "parser/model_tree.h"
#include "registry/statement_file.h"

namespace language {

/// Add a declaration to the end of the registry's tables.
void enter(const SetDeclaration& set);
void enter(const SubsetDeclaration& subset);
void enter(const FileDeclaration& file);

/// Add a statement to those of its kind in the registry.
void enterWrite(const Statement& statement);
void enterTransfer(const Statement& statement);

/// The coefficients that must have values before a set can be made.
std::vector<int> parametersOf(const SetDeclaration& set);

/// How the list of statements tells a kind: assertions and formulas of sets stand there as formulas.
StatementKind kindOf(const Statement& statement);

/// How that list tells what a read, write or display is about.
int subjectNumber(const Statement& statement);

/// The records of statements. Sets, subsets and files must stand in the registry.
axs::SetStatement setRecord(const SetDeclaration& set);
axs::SubsetStatement subsetRecord(const Model& model, const SubsetDeclaration& subset);
/// Reads, writes and displays.
axs::DataStatement dataRecord(const Model& model, const Statement& statement);

}  // namespace language
