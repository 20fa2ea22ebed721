#pragma once
// Options are read from the Command file in steps, as the run gets to know what they depend on.

/// Of a calculation; also the most subintervals, and the most Newton corrections that a statement asks for.
inline constexpr int mostSteps = 1'000'000;

/// Reads the general options of the Command file. Comes right after that is read.
void kgopcf();
/// What the Command file says of complementarities; and whether a model that has some can be run so.
void readComplementarityOptions();
void checkComplementarityOptions();
/// What it says of Newton's method, once the method is known; and whether the model can be solved so.
void readNewtonOptions(bool isMethod);
void checkNewtonOptions();
/// Reads how the simulation is solved, and checks that it all fits together. The model is known by then.
void kgondf();
