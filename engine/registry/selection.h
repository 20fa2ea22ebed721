#pragma once
// A choice of components of the model's variables. What is exogenous, what is shocked, what a subtotal sums
// over and which results are kept are all held in this one form.

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <vector>

#include "support/store.h"

class Selection {
 public:
  /// The variables that can be chosen from, by their numbers in the model, ascending; nothing is chosen yet.
  explicit Selection(std::vector<int> variables = {});

  const std::vector<int>& variables() const { return variables_; }
  /// Also true of a variable over an empty set.
  bool offers(int variable) const { return std::ranges::binary_search(variables_, variable); }
  int components(int variable) const { return static_cast<int>(chosen_(variable).size()); }

  bool has(int variable, int component) const { return chosen_(variable)[component - 1]; }
  void set(int variable, int component, bool chosen = true) { chosen_(variable)[component - 1] = chosen; }
  void setAll(int variable, bool chosen = true);
  void setAll();

  /// All components that this choice leaves out.
  Selection others() const;

  int count(int variable) const;
  /// The components of a variable that are chosen, or the others.
  std::vector<int> chosen(int variable, bool areChosen = true) const;
  bool hasAll(int variable) const { return count(variable) == components(variable); }
  int total() const;

  /// Calls back for every chosen component in variable and component order.
  template <class Visit>
  void forEach(Visit visit) const {
    for (const int v : variables_) {
      for (int c = 1; c <= components(v); ++c) {
        if (has(v, c)) visit(v, c);
      }
    }
  }

  /// As files hold it: how many components of each variable, and the numbers of those of partly chosen
  /// variables.
  struct Lists {
    std::vector<int> counts, components;
  };
  Lists lists() const;
  /// Takes a choice from a file. Lists that don't fit the variables are refused, odd orders warned of.
  static Selection from(std::vector<int> variables, const Lists& lists, const std::filesystem::path& file);

 private:
  std::vector<int> variables_;
  Store<std::vector<bool>> chosen_;  // by variable number; empty for variables that aren't offered
};

/// The variables of the condensed system, and those that have results: they and the backsolved ones.
std::vector<int> condensedVariables();
std::vector<int> solutionVariables();
