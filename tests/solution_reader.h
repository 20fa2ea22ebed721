#pragma once
// Reads a Solution file as another program would.

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "harfile/header_array.h"

class SolutionReader {
 public:
  /// One value a component; nothing where the file holds none.
  using Components = std::vector<std::optional<float>>;

  explicit SolutionReader(const std::filesystem::path& name)
      : file_(name),
        names_(file_.texts("VARS")),
        types_(file_.texts("VCTP")),
        sizes_(file_.integers("VNCP").values) {}

  const std::vector<std::string>& variables() const { return names_; }
  /// p for percentage changes, c for others.
  char type(const std::string& variable) const { return types_[place(variable)][0]; }

  /// The retained results of a variable, under the header of the whole result or of a subtotal.
  Components results(const std::string& variable, const std::string& header = "CUMS") {
    return values({"CMND", "CMNL", "PCUM"}, header).at(place(variable));
  }
  Components shocks(const std::string& variable) {
    return values({"SHCK", "SHCL", "PSHK"}, "SHOC").at(place(variable));
  }
  /// What happened to all components of a variable, whether it was computed or set from outside.
  std::vector<float> changes(const std::string& variable) {
    const Components computed = results(variable), set = shocks(variable);
    std::vector<float> all;
    for (std::size_t c = 0; c < set.size(); ++c) all.push_back(computed[c].value_or(set[c].value_or(0)));
    return all;
  }
  har::Reader& file() { return file_; }

 private:
  struct Headers {
    const char *counts, *list, *starts;
  };

  std::size_t place(const std::string& variable) const {
    const auto found = std::ranges::find(names_, variable);
    if (found == names_.end()) throw std::out_of_range("No variable " + variable);
    return static_cast<std::size_t>(found - names_.begin());
  }

  const std::vector<Components>& values(const Headers& headers, const std::string& header) {
    const auto [known, isNew] = known_.try_emplace(header);
    if (!isNew) return known->second;
    const auto counts = file_.integers(headers.counts).values, list = file_.integers(headers.list).values,
               starts = file_.integers(headers.starts).values;
    const auto all = file_.reals(header).values;
    std::size_t listed = 0;  // only variables that are there in part are listed
    for (std::size_t j = 0; j < names_.size(); ++j) {
      Components components(static_cast<std::size_t>(sizes_[j]));
      const bool isWhole = counts[j] == sizes_[j];
      for (int k = 0; k < counts[j]; ++k) {
        const int component = isWhole ? k + 1 : list[listed++];
        components.at(component - 1) = all.at(starts[j] - 1 + k);
      }
      known->second.push_back(std::move(components));
    }
    return known->second;
  }

  har::Reader file_;
  std::vector<std::string> names_, types_;
  std::vector<int> sizes_;
  std::map<std::string, std::vector<Components>> known_;
};
