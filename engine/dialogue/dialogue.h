#pragma once
// A run without a Command file asks the user. What he answers becomes statements of a new Command file, which
// the rest of the program reads like any other; so there is one way through a run, and the answers can be
// used again.

#include <functional>

#include "setup/start.h"

/// If the command line names no Command file, the user names one, or begins to make one.
void askForCommandFile(CommandLine& line);

/// Asks for statements that a part of the run needs and that aren't there yet.
using Questions = void (*)();
void askSolution();
void askClosure();
void askShocks();
void askResults();
void askDescription();

/// Carries out a part of the run that takes statements. While the Command file is being made the user is
/// asked for them before, and again if they are refused. What he has typed without being asked is then told,
/// so that he can type it again; some parts know no other questions.
void withAnswers(Questions questions, const std::function<void()>& part);

/// The last question has been answered: the Command file is written.
void writeCommandFile();

/// A run that has failed keeps what it knows so far of a Command file that isn't whole.
void keepAnswers();
