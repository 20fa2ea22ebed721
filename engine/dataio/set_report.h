#pragma once

/// Shows all sets with their elements, and the maps of all subsets, as debug switch 141 asks for.
void reportSets();
