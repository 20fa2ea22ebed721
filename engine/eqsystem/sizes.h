#pragma once
// How large the model is with the sets as they are: components of variables, rows of equations, and where
// each begins in the linear system.

/// Works out the components of all variables and equations and their places among the columns and rows of the
/// condensed system. Refuses a model that is too large.
void kgpreq();

/// The model report: how many variables and equations there are, and what condensation leaves of them.
void kgapr2();
