#pragma once

// Schedules look the same when time runs backward: a task starts at minus its finish then, and waits for those behind
// it. So each rule is written once, for one direction, and holds for both.
namespace interval {

enum Direction : int { forward = 0, backward = 1 };
constexpr Direction reverse(Direction d) { return d == forward ? backward : forward; }

} // namespace interval
