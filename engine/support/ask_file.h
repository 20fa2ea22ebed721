#pragma once
// Opening a file whose name the user types.

#include <functional>
#include <optional>
#include <string>
#include <string_view>

/// Whether the user wants to give another name after one that couldn't be opened.
bool ovdfnm();

/// Asks for a name until open() can open it, and gives it, or none when the user gives up. The suffix is
/// added to a name that hasn't got it.
std::optional<std::string> opsfl(const std::function<bool(const std::string&)>& open,
                                 std::string_view suffix = {});
