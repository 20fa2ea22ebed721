#pragma once
// The values that failing statements have used, for the user to look at. The run keeps the files open to its
// end; servants, which are copies of it, send it theirs.

#include <cstdio>
#include <string>

/// From here on failing statements write what they have used to the file kgbas1::assertfailfilename.
void keepFailedValues();

/// This process is a servant: what its failing statements have used goes to the master, who writes it to a
/// file of this name.
void sendFailedValues(const std::string& name, std::FILE* master);
/// Writes all that a servant has sent, however it has ended.
void takeFailedValues(const std::string& name, std::FILE* servant);

/// The files are whole. Comes when the run ends, also when it fails.
void finishFailedValues();
