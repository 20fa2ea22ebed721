#pragma once
// The report file: a few lines "label = value" about the run, for programs that started it.

#include <filesystem>
#include <string_view>

/// Begins the report file. False when it can't be created; the user has been told why.
bool startReport(const std::filesystem::path& name);
/// The user doesn't want one after all.
void dropReport();
/// Adds a line, if there is a report file.
void report(std::string_view label, std::string_view value);
/// A line of another form.
void reportLine(std::string_view line);
/// Adds how the run ended, by the code of its failure, and closes the report file.
void reportEnd(std::string_view code);
