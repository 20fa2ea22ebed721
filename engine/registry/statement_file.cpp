// The statements of the auxiliary statement file by their numbers.

#include "registry/statement_file.h"

#include <map>

#include "registry/statement_layout.h"
#include "support/failure.h"
#include "support/messages.h"

namespace axs {
namespace {

// Keeps one loaded statement file in memory and finds its statements by stage and number. kgraxs
// has to run before the lookups: it fills contents and then indexes it. The maps hold pointers
// into the entries of contents, so those lists must not grow or be replaced on their own. The
// lookups hand out references into this store, which the next kgraxs makes invalid.
struct Loaded {
  Contents contents;
  std::array<std::map<int, const Entry*>, 4> byKey;  ///< the first statement under each number
  std::vector<DataStatement> updateWrites;
};
Loaded loaded;

template <class T>
const T& statement(Stage stage, int key) {
  const auto& index = loaded.byKey[static_cast<std::size_t>(stage)];
  const auto found = index.find(key);
  require(found != index.end(), filled("E-No records of statement {}", key));
  // The number alone doesn't settle the kind: asking for a set under the number of a subset gives
  // null here and stops below.
  const T* wanted = std::get_if<T>(&found->second->statement);
  require(wanted != nullptr, filled("E-Unexpected records of statement {}", key));
  return *wanted;
}

}  // namespace

void kgraxs(const std::filesystem::path& file) {
  Routine here{"KGRAXS"};
  // updateWrites is only appended to, so a second load would otherwise keep the writes of the
  // first.
  loaded = {};
  loaded.contents = read(file);
  for (std::size_t stage = 0; stage < loaded.byKey.size(); ++stage) {
    for (const Entry& entry : loaded.contents.stages[stage]) loaded.byKey[stage].emplace(entry.key, &entry);
  }
  for (const Entry& entry : loaded.contents.stages[static_cast<std::size_t>(Stage::Updates)]) {
    if (const auto* write = std::get_if<DataStatement>(&entry.statement))
      loaded.updateWrites.push_back(*write);
  }
}

const SetStatement& setStatement(int item) {
  return statement<SetStatement>(Stage::Formulas, item);
}
const SubsetStatement& subsetStatement(int item) {
  return statement<SubsetStatement>(Stage::Formulas, item);
}
const DataStatement& dataStatement(int item) {
  return statement<DataStatement>(Stage::Formulas, item);
}
std::span<const DataStatement> updateWrites() {
  return loaded.updateWrites;
}
const SubmatrixRecord& submatrix(int place) {
  return statement<SubmatrixRecord>(Stage::Equations, place);
}
const Words& words(Stage stage, int key) {
  return statement<Words>(stage, key);
}

}  // namespace axs
