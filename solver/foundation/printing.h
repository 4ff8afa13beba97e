#pragma once

#include <cmath>
#include <ostream>

// The sign that stands before a term of a sum.
inline void printSign(std::ostream& out, double c, bool first) {
    out << (first ? (c < 0 ? " -" : "") : (c < 0 ? " - " : " + "));
}

inline void printMagnitude(std::ostream& out, double c) {
    if (std::fabs(c) != 1.0) out << std::fabs(c) << "*";
}
