#pragma once

#include "solver/foundation/DPKEPSystem.h"
#include "solver/foundation/DPKGroups.h"
#include "solver/foundation/DPKLists.h"

#include <span>
#include <vector>

// Splits a system into blocks that can be solved one after another, from nothing but which equation has which
// unknowns: a maximum matching gives every equation an unknown to determine (Hopcroft and Karp), and what then depends
// on each other in a circle is a block (Tarjan). This is the decomposition of Dulmage and Mendelsohn:
//   - equations that compete for too few unknowns come first, in blocks that carry their surplus equations along;
//   - then the blocks with as many equations as unknowns;
//   - last, what keeps freedom. It isn't cut into blocks but only into pieces that have nothing in common: solved as
//     a whole, a piece moves as little as possible, while cut it would push its freedom ahead of itself.
// Equations without unknowns are in no block.
class DPKEPBlockSolver {
public:
    struct Block {
        std::span<const int> equations, unknowns;
        int component; // blocks of different components have no unknown in common
        bool free;     // fewer equations than unknowns
    };

    void Analyse(const DPKEPSystem& system);
    const std::vector<Block>& Blocks() const { return blocks_; }
    // Everything that hangs together, as one block each.
    const std::vector<Block>& Components() const { return components_; }

private:
    void Match();
    void FindParts();
    void FindStrongComponents();
    void FindComponents();
    void BuildBlocks();

    const DPKEPSystem* system_ = nullptr;
    std::vector<int> unknownOf_, equationOf_; // the matching, -1 for none
    enum Part : char { Over, Well, Under };
    std::vector<char> equationPart_, unknownPart_;
    std::vector<int> strong_; // strong component of an equation, numbered in solving order
    int strongCount_ = 0;
    DPKGroups groups_; // of unknowns
    DPKLists blockEquations_, blockUnknowns_, componentEquations_, componentUnknowns_;
    std::vector<Block> blocks_, components_;
};
