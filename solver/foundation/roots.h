#pragma once

// Real roots of polynomials with the highest coefficient first.

// c3*x^3 + c2*x^2 + c1*x + c0: the number of roots found (a double root counts twice), ascending. With leading
// coefficients 0 the roots of the lower degree.
int EPCubicRoots(const double c[4], double roots[3]);
// c4*x^4 + ... + c0: the number of roots at which the polynomial changes its sign, ascending.
int EPQuarticRoots(const double c[5], double roots[4]);
// A root of the quartic between a and b: 0 found, 1 when the polynomial has the same sign at both ends.
int EPBisect(const double c[5], double a, double b, double* root);
