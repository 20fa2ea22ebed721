#pragma once

/// Shows all sets with their elements, and the maps of all subsets.
void reportSets();
