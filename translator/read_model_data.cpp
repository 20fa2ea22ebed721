// Data last from pass to pass and from run to run. Formulas must not spoil them, and their updated values go
// back to where they came from.

#include "read_model_data.h"

#include <algorithm>
#include <map>
#include <set>

#include "facts.h"
#include "parser/statements.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/numbers.h"
#include "uses.h"

using namespace language;
using translation::canMeet, translation::changesItself, translation::givesAll;

namespace {

bool isRead(const Statement& statement) {
  return statement.kind == Statement::Kind::Read || statement.kind == Statement::Kind::MappingRead;
}

bool isFirstValue(const Statement& statement) {
  return statement.kind == Statement::Kind::Formula && statement.initial;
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

/// A formula of data only tells where they start, if it gives the same in every pass or an update changes
/// them all: it is initial then, whether it says so or not.
void makeFormulasOfDataInitial(Model& model) {
  std::set<int> data, changing, updatedAsWhole;
  for (const Statement& one : model.formulas) {
    if (isRead(one) || isFirstValue(one)) data.insert(one.number);
  }
  for (const Statement& update : model.updates) {
    data.insert(update.number);
    changing.insert(update.number);
    if (givesAll(update)) updatedAsWhole.insert(update.number);
  }
  for (Statement& one : model.formulas) {
    if (one.kind != Statement::Kind::Formula || one.postSimulation || one.initial) continue;
    translation::Uses uses;
    uses.add(one);
    const bool changes =
        std::ranges::any_of(uses.coefficients, [&](int used) { return changing.contains(used); });
    one.initial = data.contains(one.number) && (!changes || updatedAsWhole.contains(one.number));
    if (changes && !one.initial) changing.insert(one.number);
  }
}

/// The data that a formula of every pass would take back, or change again and again.
const Statement* dataSpoiltBy(const Statement& formula, const Model& model) {
  const auto givesTheSame = [&](const Statement& other) {
    return other.number == formula.number && (givesAll(other) || canMeet(other.target, formula.target));
  };
  const auto update = std::ranges::find_if(model.updates, givesTheSame);
  if (update != model.updates.end()) return &*update;
  bool canSpoil = changesItself(formula);  // or else only what comes later
  for (const Statement& one : model.formulas) {
    canSpoil |= &one == &formula;
    if (canSpoil && (isRead(one) || isFirstValue(one)) && givesTheSame(one)) return &one;
  }
  return nullptr;
}

void checkFormulasOfData(const Model& model) {
  for (const Statement& one : model.formulas) {
    if (one.kind != Statement::Kind::Formula || one.postSimulation || one.initial) continue;
    const Statement* data = dataSpoiltBy(one, model);
    if (data == nullptr) continue;
    const std::string_view origin = data->kind == Statement::Kind::Update ? "updated"
                                    : isRead(*data)                       ? "read"
                                                                          : "given at first";
    say("{}:{}: This formula would change '{}' in every pass,\n  although it is {} at {}:{}.\n"
        "  Write \"Formula (initial)\", or give the result to a coefficient of its own.",
        one.source.file, one.source.line, numbered(model.coefficients, one.number).name, origin,
        data->source.file, data->source.line);
    fail("E-Formula for data");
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

/// Whether data that no update changes go back to where they were read, although a formula made others of
/// them. The next run has the same formula, so it must find what this one found.
bool staysAsRead(const Model& model, const Statement& write) {
  const auto isItsRead = [&write](const Statement& one) {
    return isRead(one) && one.item == write.item && one.place.file == write.place.file && one.place.file > 0;
  };
  const auto isItsFormula = [&write](const Statement& one) {
    return one.kind == Statement::Kind::Formula && one.number == write.number;
  };
  return std::ranges::any_of(model.formulas, isItsRead) && std::ranges::any_of(model.formulas, isItsFormula);
}

}  // namespace

void settleData(Model& model) {
  checkTransfers(model);
  if (model.equations.empty()) return;  // there is only one pass
  makeFormulasOfDataInitial(model);
  checkFormulasOfData(model);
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
