// economy PROGRAM DIRECTORY [option number ...]: writes the base-year data of a made-up country as the
// program's model reads them. Which file and header each array goes to stands in the program's auxiliary
// files.

#include <cstdlib>
#include <iostream>
#include <map>
#include <set>

#include "economy.h"
#include "harfile/header_array.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "registry/statement_file.h"
#include "registry/tables.h"
#include "support/failure.h"
#include "support/names.h"

namespace {

/// The elements of a set: those the country brings, or those that are listed in the model.
std::vector<std::string> elementsOf(const Economy& country, int set) {
  const auto brought = country.sets.find(rxinc5::stnm(set));
  if (brought != country.sets.end()) return brought->second;
  std::vector<std::string> elements;
  // The names of one set lie side by side in the registry: with elad 40 and szub 3 they are
  // numbers 40, 41 and 42. A size of 0 gives an empty list.
  for (int i = 0; i < rxinc5::szub(set); ++i) elements.push_back(rxinc3::stel(rxinc5::elad(set) + i));
  return elements;
}

// Rank, sizes and element names follow the sets in csstn, in that order. It must be the order of
// the table's arguments too, because write hands over the values as one flat run with the first
// argument fastest.
har::Header headerFor(const Economy& country, int coefficient, const std::string& name) {
  har::Header header;
  header.name = name;
  header.coefficient = rxinc1::csnam(coefficient);
  header.longName = rxinc1::cslb(coefficient).substr(0, 70);
  for (const int set : rxinc1::csstn(coefficient)) {
    const auto elements = elementsOf(country, set);
    header.sizes(++header.rank) = static_cast<int>(elements.size());
    header.arguments.push_back({rxinc5::stnm(set), har::Argument::Kind::Known, elements});
  }
  return header;
}

// The first statement that names a pair of file and header decides what is written there; later
// ones with the same pair are passed over.
void write(const Economy& country, const std::filesystem::path& directory) {
  std::map<int, har::Writer> files;
  const auto file = [&](int number) -> har::Writer& {
    const auto name = directory / (lowerCase(rxinc5::fllnam(number)) + ".har");
    // A writer is made when its file number first turns up, so a file that no statement needs is
    // not created. References into the map stay valid while further files are added.
    return files.try_emplace(number, name).first->second;
  };
  std::set<std::pair<int, std::string>> written;  // some headers serve several statements
  const auto isNew = [&](int number, const std::string& header) {
    return written.emplace(number, header).second;
  };

  for (int s = 1; s <= rxinc5::numst(); ++s) {
    // The file number is tested first, so a set without a file does not enter the list of written
    // headers.
    if (rxinc5::stelfn(s) <= 0 || !isNew(rxinc5::stelfn(s), rxinc5::stelhd(s))) continue;
    file(rxinc5::stelfn(s))
        .texts(rxinc5::stelhd(s), "Set " + rxinc5::stnm(s) + " " + rxinc5::stlb(s), elementsOf(country, s),
               12);
  }
  for (int read = 1; read <= rxinc1::numrd(); ++read) {
    const int coefficient = rxinc1::rdcsn(read);
    if (coefficient <= 0 || !isNew(rxinc1::rdfln(read), rxinc1::rdhd(read))) continue;
    har::Writer& to = file(rxinc1::rdfln(read));
    const std::string& name = rxinc1::csnam(coefficient);
    // A mapping goes out as the names of codomain elements, not as numbers. If the country lacks
    // it, at() throws and main prints the message.
    if (rxinc1::csmpdm(coefficient) > 0) {
      to.texts(rxinc1::rdhd(read), "Mapping " + name + " " + rxinc1::cslb(coefficient),
               country.mappings.at(name), 12);
      continue;
    }
    const auto table = country.tables.find(name);
    if (table == country.tables.end()) throw std::runtime_error("The country has no " + name);
    // The tables are kept in double precision and narrowed to float here, in unchanged order.
    const std::vector<float> values(table->second.values.begin(), table->second.values.end());
    to.reals(headerFor(country, coefficient, rxinc1::rdhd(read)), values);
  }
  // Files stay open until all statements are done, since sets and coefficients may share one.
  for (auto& [number, writer] : files) writer.close();
}

}  // namespace

int main(int count, char** words) {
  EconomySize size;
  // The pointers lead into size, so a number that is read lands there directly.
  const std::map<std::string, int*> numbers{{"--goods", &size.goods},
                                            {"--occupations", &size.occupations},
                                            {"--households", &size.householdGroups},
                                            {"--survey", &size.surveyHouseholds}};
  std::vector<std::string> places;
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    if (word == "--uniform-growth") {
      size.uniformGrowth = true;
    } else if (word == "--seed" && i + 1 < count) {
      size.seed = static_cast<unsigned>(std::atoi(words[++i]));
    } else if (numbers.contains(word) && i + 1 < count) {
      *numbers.at(word) = std::atoi(words[++i]);
    } else {
      // An option that lacks its value as the last word also ends up here, which makes the count
      // of places wrong and brings up the usage text.
      places.push_back(word);
    }
  }
  if (places.size() != 2) {
    std::cerr << "economy PROGRAM DIRECTORY [--goods N] [--occupations N] [--households N] [--survey N] "
                 "[--seed N]\n        [--uniform-growth]\n";
    return 2;
  }
  try {
    const har::Unnoticed quietly;
    // The registry has to be filled before write, which takes sets, reads, files and headers from
    // it.
    axs::kgraxs(places[0] + ".axs");
    har::Reader tables(places[0] + ".axt");
    kgrxt1(tables);
    std::filesystem::create_directories(places[1]);
    write(makeEconomy(size), places[1]);
  } catch (const Failure&) {
    return 1;  // the user has been told
  } catch (const std::exception& problem) {
    std::cerr << problem.what() << '\n';
    return 1;
  }
}
