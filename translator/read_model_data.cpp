// Data last from pass to pass and from run to run. Formulas must not spoil them, and their updated values go
// back to where they came from.

#include "read_model_data.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

#include "facts.h"
#include "parser/statements.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "uses.h"

using namespace language;
using translation::givesAll;

namespace {

bool isRead(const Statement& statement) {
  return statement.kind == Statement::Kind::Read || statement.kind == Statement::Kind::MappingRead;
}

bool isFirstValue(const Statement& statement) {
  return statement.kind == Statement::Kind::Formula && statement.initial;
}

bool runsInEveryPass(const Statement& statement) {
  const bool isAssertion = statement.kind == Statement::Kind::Assertion;
  return (isAssertion || statement.kind == Statement::Kind::Formula) && !statement.initial &&
         !statement.postSimulation;
}

/// The write that puts the values of a read, or of a formula that gives first values, into the updated data.
Statement updatedWrite(const Statement& source) {
  Statement write;
  write.kind = Statement::Kind::Write;
  write.updated = true;
  write.number = source.number;
  write.item = source.item;
  write.source = source.source;
  write.place = source.destination();
  if (!isRead(source)) return write;
  write.byElements = source.byElements;
  write.indices = source.indices;
  write.quantifiers = source.quantifiers;
  write.target = source.target;
  return write;
}

/// The writes of a coefficient's updated values: each part goes where it was read. What only a formula gave
/// its first values goes into the data that no file of the model holds, if the formula doesn't send it
/// elsewhere.
std::vector<Statement> updatedWrites(const Model& model, int coefficient) {
  std::vector<Statement> reads;
  const Statement* formula = nullptr;
  bool isAllRead = false;
  for (const Statement& source : model.formulas) {
    if (source.number != coefficient) continue;
    if (isRead(source)) {
      reads.push_back(updatedWrite(source));
      isAllRead |= givesAll(source);
    }
    if (isFirstValue(source) && (!formula || formula->otherPlace.file == 0)) formula = &source;
  }
  if (isAllRead || (!formula && !reads.empty())) return reads;
  Statement write = formula ? updatedWrite(*formula) : updatedWrite({});
  write.number = coefficient;
  write.byElements = true;
  if (write.place.file == 0) write.place.header = letteredNumber('C', coefficient);
  reads.insert(reads.begin(), std::move(write));
  return reads;
}

/// Values that last from pass to pass although no update changes them: read, or computed once.
std::vector<int> lasting(const Model& model) {
  std::vector<int> result;
  for (const Statement& one : model.formulas) {
    if (!isRead(one) && !isFirstValue(one)) continue;
    const auto& coefficient = numbered(model.coefficients, one.number);
    if (!coefficient.postSimulation && !coefficient.updated) result.push_back(one.number);
  }
  std::ranges::sort(result);
  result.erase(std::ranges::unique(result).begin(), result.end());
  return result;
}

/// Whether updates change anything on a file, or it is only for updated values. Others need no updated
/// version.
bool isUpdated(const Model& model, int file) {
  if (file > 0 && numbered(model.files, file).origin == FileOrigin::ForUpdates) return true;
  return std::ranges::any_of(model.formulas, [&](const Statement& one) {
    return isRead(one) && one.destination().file == file && numbered(model.coefficients, one.number).updated;
  });
}

/// Only what has an updated version can get something transferred to it, and not what the model reads.
void checkTransfers(const Model& model) {
  for (const Statement& one : model.formulas) {
    if (!one.toUpdated) continue;
    if (readsHeader(model, one.place.file, one.place.header)) {
      say("{}:{}: The header \"{}\" would stand twice on the updated version\n  of file '{}'.",
          one.source.file, one.source.line, one.place.header, numbered(model.files, one.place.file).name);
      fail("E-Duplicate headers");
    }
    if (isUpdated(model, one.place.file)) continue;
    say("{}:{}: Nothing on file '{}' is being\n   updated, so no updated version of it is written.\n"
        "  Hence transferring to updated version is not allowed.",
        one.source.file, one.source.line, numbered(model.files, one.place.file).name);
    fail("E-No updated file to transfer to");
  }
}

/// What is read, given at first or updated. Formulas of every pass would take back updates, or make the same
/// change again and again.
void checkFormulasOfData(const Model& model) {
  std::map<int, SourceLine> data;
  for (const Statement& one : model.updates) data[one.number] = one.source;
  for (const Statement& one : model.formulas) {
    if (isRead(one) || isFirstValue(one)) data[one.number] = one.source;
  }
  for (const Statement& one : model.formulas) {
    const auto found = data.find(one.number);
    if (!runsInEveryPass(one) || found == data.end()) continue;
    say("{}:{}: '{}' holds data (see {}:{}), which\n  this formula would change in every pass.\n"
        "  Give the result to a coefficient of its own. Or write \"Formula (initial)\":\n"
        "  that changes the data once in each run, also those that the last run has updated.",
        one.source.file, one.source.line, numbered(model.coefficients, one.number).name, found->second.file,
        found->second.line);
    fail("E-Formula for data");
  }
}

/// What runs in every pass must find the same data each time, so nothing below may change them. A formula
/// doesn't count if its values are given anew before anything else of every pass uses them.
void checkOrderOfData(const Model& model) {
  std::map<int, SourceLine> changedBelow;
  std::set<int> givenAnew;
  for (const Statement& one : model.formulas | std::views::reverse) {
    if (isRead(one) || isFirstValue(one)) changedBelow.insert({one.number, one.source});
    if (!runsInEveryPass(one) || givenAnew.contains(one.number)) continue;
    if (one.kind == Statement::Kind::Formula && givesAll(one)) givenAnew.insert(one.number);
    translation::Uses uses;
    uses.add(one);
    for (const int used : uses.coefficients) {
      givenAnew.erase(used);
      const auto change = changedBelow.find(used);
      if (change == changedBelow.end()) continue;
      say("{}:{}: This uses '{}' before {}:{} changes it,\n  but later passes would find the changed values.\n"
          "  Let it stand below that line, or write \"(initial)\".",
          one.source.file, one.source.line, numbered(model.coefficients, used).name, change->second.file,
          change->second.line);
      fail("E-Formula for data");
    }
  }
}

/// Only the changes of its levels keep an equation in levels: whatever else changes would break it.
void checkConstants(const Model& model, const std::map<int, SourceLine>& constants) {
  std::set<int> changing;
  const auto changes = [&changing](int number) { return changing.contains(number); };
  for (const Statement& one : model.updates) changing.insert(one.number);
  for (const Statement& one : model.formulas) {
    if (!runsInEveryPass(one)) continue;
    if (std::ranges::any_of(translation::valuesIn(one.expression), changes)) {
      changing.insert(one.number);
    } else if (givesAll(one)) {
      changing.erase(one.number);
    }
  }
  for (const auto& [number, source] : constants) {
    if (!changes(number)) continue;
    say("{}:{}: '{}' changes in the simulation, but this\n"
        "  would take it for constant. If its first value is meant, give that by\n"
        "  \"Formula (initial)\", to another coefficient if later values are used too.\n"
        "  Else declare it by \"Variable (levels)\", with an equation for its change\n"
        "  in place of an \"Update\" or a formula.",
        source.file, source.line, numbered(model.coefficients, number).name);
    fail("E-Coefficient that changes in an equation in levels");
  }
}

/// A header holds one array: where it comes from twice, the next run would read one of them for both.
void checkUpdatedHeaders(const Model& model) {
  std::map<std::pair<int, std::string>, const Statement*> known;
  for (const Statement& write : model.updates) {
    if (!write.updated || write.place.file <= 0 || !numbered(model.coefficients, write.number).updated)
      continue;
    if (numbered(model.files, write.place.file).form != FileForm::HeaderArray) continue;
    const auto [other, isNew] = known.insert({{write.place.file, upperCase(write.place.header)}, &write});
    if (isNew) continue;
    const SourceLine &here = write.source, &there = other->second->source;
    say("{}:{}: Updated values of '{}' would go to header \"{}\" of file '{}',\n"
        "  where those of '{}' from {}:{} go.",
        here.file, here.line, numbered(model.coefficients, write.number).name, write.place.header,
        numbered(model.files, write.place.file).name,
        numbered(model.coefficients, other->second->number).name, there.file, there.line);
    fail("E-Two updated arrays under one header");
  }
}

/// Whether data that no update changes go back to where they were read, although a formula or another read
/// made others of them. The next run has the same statements, so it must find what this one found.
bool staysAsRead(const Model& model, const Statement& write) {
  const auto isItsRead = [&write](const Statement& one) {
    return isRead(one) && one.item == write.item && one.place.file == write.place.file && one.place.file > 0;
  };
  const auto givesOthers = [&write](const Statement& one) {
    const bool givesValues = isRead(one) || one.kind == Statement::Kind::Formula;
    return givesValues && one.number == write.number && one.item != write.item;
  };
  return std::ranges::any_of(model.formulas, isItsRead) && std::ranges::any_of(model.formulas, givesOthers);
}

}  // namespace

void checkData(const Model& model, const std::map<int, SourceLine>& constants) {
  checkTransfers(model);
  if (model.equations.empty()) return;  // there is only one pass
  checkFormulasOfData(model);
  checkOrderOfData(model);
  checkConstants(model, constants);
}

void writeUpdatedData(Model& model, int routine) {
  std::vector<Statement> stage;
  const std::vector<int> kept = lasting(model);
  auto next = kept.begin();
  const auto keepBefore = [&](int coefficient) {
    for (; next != kept.end() && *next < coefficient; ++next, ++routine) {
      for (Statement& write : updatedWrites(model, *next)) {
        if (write.place.file != 0 && !isUpdated(model, write.place.file)) continue;
        if (!staysAsRead(model, write)) stage.push_back(std::move(write));
      }
    }
  };
  for (Statement& update : model.updates) {
    keepBefore(update.number);
    update.routine = ++routine;
    std::vector<Statement> writes = updatedWrites(model, update.number);
    if (writes.front().item == 0) writes.front().item = update.item;  // nothing else gave first values
    stage.push_back(std::move(update));
    std::ranges::move(writes, std::back_inserter(stage));
  }
  keepBefore(static_cast<int>(model.coefficients.size()) + 1);
  model.updates = std::move(stage);
  checkUpdatedHeaders(model);
}
