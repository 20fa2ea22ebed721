#pragma once
// The one gate for large allocations: containers grow through it, so that a limit or a full memory ends the
// run with a message the user can act on, and tests can lower the limit to see that it does.

#include <cstdint>
#include <limits>
#include <new>
#include <stdexcept>

namespace allocation {

inline std::int64_t largestRequest = std::numeric_limits<std::int64_t>::max();  ///< bytes; tests lower it

[[noreturn]] void refuse(std::int64_t bytes);

/// Ends the run when there is no room for this many more bytes. The system grants memory that it doesn't have
/// and ends whoever uses it, so it is asked before large requests.
void checkRoom(std::int64_t bytes);

/// Runs an action that makes a container hold this many elements, and ends the run when there is no room for
/// them.
template <class Container, class Action>
void grow(const Container& container, std::int64_t count, Action action) {
  constexpr std::int64_t size = sizeof(*container.begin());
  if (count < 0 || count > std::numeric_limits<std::int64_t>::max() / size) refuse(-1);
  if (count > static_cast<std::int64_t>(container.capacity())) checkRoom(count * size);
  try {
    action();
  } catch (const std::bad_alloc&) {
    refuse(count * size);
  } catch (const std::length_error&) {
    refuse(count * size);
  }
}

/// Makes room for this many elements.
template <class Container>
void reserve(Container& container, std::int64_t count) {
  grow(container, count, [&] { container.reserve(count); });
}

/// Gives a container this many elements; those it has keep their values.
template <class Container>
void resize(Container& container, std::int64_t count) {
  grow(container, count, [&] { container.resize(count); });
}

/// Gives a container this many elements, all of one value.
template <class Container>
void assign(Container& container, std::int64_t count, const typename Container::value_type& value) {
  grow(container, count, [&] { container.assign(count, value); });
}

}  // namespace allocation
