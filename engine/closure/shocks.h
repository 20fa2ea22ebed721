#pragma once
// The shocks of a simulation: by how much exogenous components change. They are gathered once; every pass
// applies its part of them (shock_shares.h).

#include <vector>

#include "registry/selection.h"

/// A shocked component and its whole change: percent or absolute, as its variable is measured.
struct Shock {
  int variable, component;
  float value;
  bool isLocal = false;  ///< the change within the current subinterval alone
  int statement = 0;     ///< the last one of the Command file that gave it; 0 when none did
};

/// All of them, in variable and component order.
class Shocks {
 public:
  explicit Shocks(std::vector<int> variables = {}) : components_(std::move(variables)) {}
  void add(const Shock& shock);
  const Selection& components() const { return components_; }
  auto begin() const { return all_.begin(); }
  auto end() const { return all_.end(); }
  std::size_t size() const { return all_.size(); }
  const Shock& operator[](std::size_t i) const { return all_[i]; }

 private:
  Selection components_;
  std::vector<Shock> all_;
};

namespace closure {
inline Shocks shocks;
}

/// Gathers the shocks from the statements of the Command file, in the order that gives additional and target
/// shocks their meaning, and drops zeros.
void kgshk();

bool areShocksGiven();

/// Whether shocks are taken from coefficients, or may be: then these must be worked out before.
bool shocksNeedCoefficients();
