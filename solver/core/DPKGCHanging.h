// Hangs the pieces of a figure on each other again, which was cut at its hinges (DPKGCHinges).
//
// A piece is all that constraints or a shared direction connect. What is held stays, then the largest piece that
// needn't change. Whatever hinges on one that is in place follows it.
#pragma once

#include "solver/core/DPKGCBodies.h"
#include "solver/foundation/DPKGroups.h"

#include <array>

class DPKGCHanging {
public:
    struct Joint {
        int objects[2]; // copies of one point
    };

    // The bodies, and the constraints that are left between them.
    DPKGCHanging(DPKGCBodies& bodies, const std::vector<int>& topBodies, const std::vector<int>& ties,
                 double tolerance);
    const std::vector<Joint>& Joints() const { return joints_; }
    // After the pieces were laid out, each for itself.
    void HangUp(const std::vector<char>& surplus);

    // Bodies that ties or a shared direction connect. `without`: one that connects nothing, nor does its direction.
    static DPKGroups Connect(const DPKGCBodies& bodies, const std::vector<int>& topBodies, const std::vector<int>& ties,
                             int without);

private:
    struct Piece {
        std::vector<int> bodies;
        std::vector<int> joints;
        int points = 0;
        bool hasLines = false;
    };

    void notePoints();
    int pieceOf(int object) const { return pieceOfBody_[bodies_.Top(object)]; }
    std::vector<int> orderPieces(const std::vector<char>& surplus) const;
    void hangOn(int here, int there);
    // The turn about one of its points that brings a piece nearest to how it was drawn around that point.
    double turnAbout(int hinge, int piece) const;
    double directionChange(int body) const;
    // Whether the way between two points has a direction.
    bool areApart(const Geo2DPoint& a, const Geo2DPoint& b) const {
        return std::hypot(a.x - b.x, a.y - b.y) > 1e3 * tolerance_;
    }

    DPKGCBodies& bodies_;
    double tolerance_;
    std::vector<Piece> pieces_;
    std::vector<int> pieceOfBody_; // by top body
    std::vector<Joint> joints_;
    std::vector<std::array<int, 2>> firstPoints_; // of a top body, in the order of objects
};
