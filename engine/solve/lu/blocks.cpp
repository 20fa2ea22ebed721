// Block triangular form. Matched rows and columns are the nodes of a graph, and every entry of a column leads
// to the column matched with its row. Columns that can all reach one another form a diagonal block. A block
// is complete before any block that leads to it, so in order of completion no entry lies below the blocks.

#include <algorithm>

#include "solve/lu/lu.h"
#include "support/allocation.h"

namespace lu {

void findBlocks(const Matrix& matrix, const std::vector<int>& columnOf, std::vector<int>& columns,
                std::vector<int>& starts) {
  const int n = matrix.size;
  constexpr int done = std::numeric_limits<int>::max();
  std::vector<int> visited;  // 0 not yet, else when; done in a complete block
  std::vector<int> lowest, next, open, path;
  allocation::assign(visited, n, 0);
  allocation::resize(lowest, n);
  allocation::resize(next, n);
  allocation::resize(columns, 0);
  columns.reserve(n);
  starts.assign(1, 0);
  int time = 0;
  for (int root = 0; root < n; ++root) {
    if (visited[root] != 0) continue;
    path.assign(1, root);
    while (!path.empty()) {
      const int column = path.back();
      if (visited[column] == 0) {
        visited[column] = lowest[column] = ++time;
        next[column] = matrix.start[column];
        open.push_back(column);
      }
      bool deeper = false;
      while (next[column] < matrix.start[column + 1]) {
        const int other = columnOf[matrix.row[next[column]++]];
        if (visited[other] == 0) {
          path.push_back(other);
          deeper = true;
          break;
        }
        if (visited[other] != done) lowest[column] = std::min(lowest[column], visited[other]);
      }
      if (deeper) continue;
      path.pop_back();
      if (!path.empty()) lowest[path.back()] = std::min(lowest[path.back()], lowest[column]);
      if (lowest[column] < visited[column]) continue;
      int member;
      do {
        member = open.back();
        open.pop_back();
        visited[member] = done;
        columns.push_back(member);
      } while (member != column);
      starts.push_back(static_cast<int>(columns.size()));
    }
  }
}

}  // namespace lu
