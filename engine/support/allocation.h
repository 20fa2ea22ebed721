#pragma once
// The one gate for large allocations: containers grow through it, so that a limit or a full memory ends the
// run with a message the user can act on, and tests can lower the limit to see that it does.

#include <cstdint>
#include <limits>
#include <new>
#include <stdexcept>
#include <type_traits>
#include <utility>

#include "support/failure.h"
#include "support/messages.h"

namespace allocation {

inline std::int64_t largestRequest = std::numeric_limits<std::int64_t>::max();  ///< bytes; tests lower it

[[noreturn]] inline void refuse(std::int64_t bytes) {
  say("\n %% Unable to allocate sufficient memory.");
  say(" (The request was for {} bytes.)", bytes);
  fail("E-Insufficient memory");
}

/// Runs an action that makes a container hold this many elements, and ends the run when there is no room for
/// them.
template <class Element, class Action>
void request(std::int64_t count, Action action) {
  constexpr std::int64_t size = sizeof(Element);
  const std::int64_t most = std::numeric_limits<std::int64_t>::max() / size;
  if (count < 0 || count > most || count * size > largestRequest) refuse(count > most ? -1 : count * size);
  try {
    action();
  } catch (const std::bad_alloc&) {
    refuse(count * size);
  } catch (const std::length_error&) {
    refuse(count * size);
  }
}

template <class Container>
using ElementOf = std::remove_cvref_t<decltype(*std::declval<Container&>().begin())>;

/// Gives a container this many elements; those it has keep their values.
template <class Container>
void resize(Container& container, std::int64_t count) {
  request<ElementOf<Container>>(count, [&] { container.resize(static_cast<std::size_t>(count)); });
}

/// Gives a container this many elements, all of one value.
template <class Container>
void assign(Container& container, std::int64_t count, const ElementOf<Container>& value) {
  request<ElementOf<Container>>(count, [&] { container.assign(static_cast<std::size_t>(count), value); });
}

}  // namespace allocation
