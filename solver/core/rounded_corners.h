// Finds where a point lies on a circle and on a line that touches it, as at a rounded corner.
//
// Said like that, with one distance from the centre and one from the line, the point can be in one place only; but the
// distance from the centre is least there, so nothing near that place has a slope that tells. Iterations crawl, and
// what is rigid doesn't look it. So the distance of such a point from the centre is marked (DPKIntPointsDistance::
// FootLine): it is solved as what follows from all of them, that the point is the foot of the centre on the line.
//
// Sizes are told apart by their variables, and those that an equation makes equal count as one. So it needs no kinds of
// constraints, and finds what equal distances make as well. Takes a time that grows with the constraints.
#pragma once

class DPKCluster;

void DPKMarkRoundedCorners(const DPKCluster& cluster);
