// Numbers that the core, the decomposition and the context share.
#pragma once

#include <cstdint>

// What an internal object is; points and lines have the numbers of the public kinds.
enum DPKIntKind : int {
    DPKIntKindCluster = 1,
    DPKIntKindPoint = 3,
    DPKIntKindLine = 4,
    DPKIntKindVariable = 6,
    DPKIntKindLinesAngle = 8,
    DPKIntKindPointLineDistance = 9,
    DPKIntKindPointsDistance = 10,
    DPKIntKindDependency = 11,
    DPKIntKindEquation = 12,
};

// Answers of every operation of the core.
enum DPKResult : int {
    DPKDone = 0,
    DPKFailed = 1,         // failure, refusal or not applicable
    DPKStopped = 2,        // stopped by the user; from a solving block: cannot place, solve numerically
    DPKRejected = 6,       // the model contradicts itself
    DPKNoRealSolution = 7, // a construction has no real solution for the given values
    DPKNotSolved = 8,      // given up
};

// How a cluster came about, which decides how it is solved.
enum DPKClusterState : int {
    DPKClusterRoot = 0,         // the root, or a wrapper around parts that still move
    DPKClusterRigid = 1,        // a rigid part that the clustering found
    DPKClusterRigidSet = 3,     // keeps its shape as it is: a rigid set, or a group frozen for one solve
    DPKClusterDependencies = 4, // components that are solved in the order of their curve dependencies
};

// Bits of the status word; the low ones are those of the public interface.
namespace DPKStatus {
inline constexpr uint32_t Satisfied = 1;      // every check passed
inline constexpr uint32_t Violated = 2;       // solved, but something doesn't hold
inline constexpr uint32_t Rejected = 4;       // redundant, or dependent in a circle
inline constexpr uint32_t NoRealSolution = 8; // some value admits no solution
inline constexpr uint32_t CheckFailed = 0x10;
inline constexpr uint32_t NotConverged = 0x40;
} // namespace DPKStatus

// What happened beside the road during a solve.
namespace DPKFallback {
inline constexpr uint32_t Construction = 1; // a solving block placed something from the present figure: solve again
inline constexpr uint32_t Request = 2;      // the application didn't answer a request; whoever asked clears it
inline constexpr uint32_t Unanswered = 4;   // the same, known until the next solve begins
} // namespace DPKFallback

// What waits for the next solve.
namespace DPKPending {
inline constexpr uint32_t Structure = 1;
inline constexpr uint32_t Values = 2;
} // namespace DPKPending
