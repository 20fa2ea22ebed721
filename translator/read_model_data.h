#pragma once
// Decides what becomes of the model's data: what is read, given at first or updated.

#include <map>

#include "parser/model_tree.h"

/// Refuses statements that would spoil data or find them changed in later passes. constants: coefficients
/// that equations in levels take for constant, and where one does.
void checkData(const language::Model& model, const std::map<int, language::SourceLine>& constants);
/// Puts the writes of the new values behind each update, and those of data that no update changes before the
/// update of the next coefficient by number. Each of these coefficients counts as a routine behind the given
/// one.
void writeUpdatedData(language::Model& model, int routine);
