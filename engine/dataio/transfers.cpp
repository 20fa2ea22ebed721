// Transfer statements.

#include "dataio/transfers.h"

#include "dataio/data_files.h"
#include "registry/rxinc1.h"
#include "registry/rxinc5.h"
#include "setup/options.h"
#include "support/failure.h"
#include "support/messages.h"
#include "support/names.h"
#include "support/settings.h"

namespace {

using rxinc5::allUnread, rxinc5::allUnwritten;

/// Whether an entry of these lists names this header of this file.
bool isListed(const Store<int>& files, const Store<std::string>& headers, int number, int file,
              std::string_view header) {
  // Entries count from 1, and the two lists run in step: files(i) belongs to headers(i).
  for (int i = 1; i <= number; ++i) {
    if (files(i) == file && sameName(headers(i), header)) return true;
  }
  return false;
}

bool isRead(int file, std::string_view header) {
  using namespace rxinc5;
  // Data reads are not the only readers: a header that one of the two lists from rxinc5 names for
  // this file counts as read too.
  return isListed(rxinc1::rdfln, rxinc1::rdhd, rxinc1::numrd(), file, header) ||
         isListed(stelfn, stelhd, numst(), file, header) || isListed(ssenfn, ssenhd, numss(), file, header);
}

bool namesHeader(int t) {
  // The two markers stand in the same field as a header name, so anything else there is taken as a
  // name.
  return rxinc5::trhd(t) != allUnread && rxinc5::trhd(t) != allUnwritten;
}

void announce(int t) {
  const std::string& header = rxinc5::trhd(t);
  const std::string what = header == allUnread      ? "unread"
                           : header == allUnwritten ? "unwritten"
                                                    : "\"" + header + "\"";
  const std::string& from = rxinc5::fllnam(rxinc5::trfln1(t));
  // A positive number is another logical file; otherwise the target is the updated version of the
  // source.
  if (rxinc5::trfln2(t) > 0) {
    say("Transferring {} from file '{}' to file '{}'", what, from, rxinc5::fllnam(rxinc5::trfln2(t)));
  } else {
    say("Transferring {} from file '{}' to updated file", what, from);
  }
}

/// A file that holds a header twice is deleted when it's closed, which may be after the whole simulation.
void refuseDouble(const har::Writer& out, const std::string& header, int file) {
  // Has to be asked before the array is written, since afterwards the header would be on the file
  // in any case. Under the other settings a double passes here.
  if (settings.doubleHeaders != Settings::DoubleHeaders::DeleteFile || !out.has(header)) return;
  say("\n %% The header \"{}\" would stand twice on the file '{}'.", header, rxinc5::fllnam(file));
  fail("E-Duplicate headers");
}

}  // namespace

std::vector<std::size_t> placesTransferred(int t) {
  const int from = rxinc5::trfln1(t), to = rxinc5::trfln2(t);
  const std::string& wanted = rxinc5::trhd(t);
  const std::vector<std::string> names = headerArrayFile(from).names();
  std::vector<std::size_t> places;
  for (std::size_t place = 0; place < names.size(); ++place) {
    const std::string& name = names[place];
    if (namesHeader(t)) {
      // A named header gives one place at most: the first match ends the search, even if the name
      // stands on the file again.
      if (sameName(name, wanted)) return {place};
      continue;
    }
    // Names that begin with XX are left out of both general forms, but can still be transferred by
    // name. Whether the model reads an array matters only for "unread".
    if (sameName(name.substr(0, 2), "XX") || (wanted == allUnread && isRead(from, name))) continue;
    // What the model itself writes to the target would otherwise arrive there twice.
    if (isListed(rxinc5::wrfln, rxinc5::wrhd, rxinc5::numwr(), to, name)) continue;
    // An array that a transfer statement names for the same target is left to that statement.
    if (isListed(rxinc5::trfln2, rxinc5::trhd, rxinc5::numtr(), to, name)) continue;
    places.push_back(place);
  }
  return places;
}

void kgtrhd(const Pass& pass, int t) {
  Routine here{"KGTRHD"};
  const int from = rxinc5::trfln1(t), to = rxinc5::trfln2(t);
  // A transfer to another file goes with the writes; one to the updated version needs a simulation
  // that makes final updates.
  const bool isWanted =
      to > 0 ? setup::options.writes : setup::options.simulation && setup::options.finalUpdates;
  if (!pass.first || !isWanted) return;
  require(from >= 1 && from <= rxinc5::numfl(), "E-FLN1 problem");
  // A negative target can only be the source's own updated version: from file 3 it must be -3.
  require((to >= 1 && to <= rxinc5::numfl()) || to == -from, "E-FLN2 problem");
  require(rxinc5::flfm(from) == FileForm::HeaderArray && rxinc5::fltyp(from) == FileOrigin::Old,
          "E-FLFM(FLN1) problem");
  announce(t);
  if (to < 0 && rxinc5::afn(from).updated.empty()) {
    say("\n %% File '{}' has no updated version, so nothing can be transferred to it.", rxinc5::fllnam(from));
    fail("E-No updated file to transfer to");
  }
  har::Reader& source = headerArrayFile(from);
  const std::vector<std::size_t> places = placesTransferred(t);
  // Finding nothing is fine for "unread" and "unwritten". For a named header it is an error,
  // unless the statement allows for its absence.
  if (places.empty() && namesHeader(t)) {
    if (rxinc5::trifheaderexists(t))
      return say("[Header \"{}\" does not exist. Nothing to transfer.]", rxinc5::trhd(t));
    say("\n %% while searching the file {},\n unable to find header \"{}\".\n", source.path().string(),
        rxinc5::trhd(t));
    fail(filled("E-header \"{}\" not found", rxinc5::trhd(t)));
  }
  // A transfer to the updated version has now been checked and announced. Its places are looked up
  // again through placesTransferred when the contents of that version are planned.
  if (to < 0) return;
  require(rxinc5::flfm(to) == FileForm::HeaderArray && rxinc5::fltyp(to) == FileOrigin::New,
          "E-FLFM(FLN2) problem");
  har::Writer& out = newHeaderArrayFile(to);
  for (const std::size_t place : places) {
    const har::Array array = source.array(place);
    // Each array is tested against what is already written, including those from earlier rounds of
    // this loop, so a header that stands twice on the source is caught at its second place.
    refuseDouble(out, array.header.name, to);
    out.write(array);
  }
}
