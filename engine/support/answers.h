#pragma once
// What the user answers to the program's questions, line by line, from the terminal or from a Stored-input
// file that stands in for him. Each answer is shown, so that the LOG file tells the whole dialogue.

#include <filesystem>
#include <functional>
#include <iostream>
#include <string>
#include <string_view>

/// The next line that the user types; false after the last. What stands in for the user replaces it.
inline std::function<bool(std::string& line)> typedLine = [](std::string& line) {
  return static_cast<bool>(std::getline(std::cin, line));
};

/// The user's next answer without its comment, empty when he just pressed RETURN. A line that holds only a
/// comment is no answer. The end of the input ends the run.
std::string ovincs();

/// The user's choice among letters, in any case; a blank among them stands for RETURN alone. Any other answer
/// is explained and asked for again.
char ansck(std::string_view letters);

enum class AnswerSource { User, File, FileThenUser };
AnswerSource answerSource();
/// The full name of the Stored-input file that answers for the user; empty when none does.
std::filesystem::path answerFile();

/// Lets a Stored-input file answer for the user. False when it can't be opened; the user has been told why.
/// goesOn: at its end the user goes on himself, and his answers are added to it.
bool takeAnswersFrom(const std::filesystem::path& name, bool goesOn = false);

/// Keeps the answers from here on in a new Stored-input file, which can repeat the run.
bool storeAnswers(const std::filesystem::path& name);
bool areAnswersStored();
/// Tells at the end of the run where they are.
void tellStoredAnswers();
/// The user doesn't want that file after all.
void dropStoredAnswers();
