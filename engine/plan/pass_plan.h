#pragma once
// Which statements of the model a pass needs. Most passes need few of them: a formula runs only when
// something that the pass must deliver depends on it.

/// Marks for this pass the statements that run (rxinc5::doig) and the coefficients that are worked out
/// (rxinc1::cscalc). Called before every pass.
void kgrftd();

/// Tells what the run can do; stops one that has nothing to do. hasClosure: there is a closure to check at
/// least.
void klcdpd(bool hasClosure);
