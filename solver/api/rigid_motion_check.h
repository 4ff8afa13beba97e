#pragma once

#include <vector>

class DPKExtGeoObject;

// Whether geometry moved as one body from its saved to its present parameters. Only what has a place of its own is
// looked at: points, lines, circles, ellipses and curves.
bool DPKMovedRigidly(const std::vector<const DPKExtGeoObject*>& objects, double linearTolerance,
                     double angularTolerance);
