#pragma once

#include "scheduler/base/dstring.h"

struct TIValueFormat;

// What is known of a quantity: the closed interval it lies in, or one of four states of a yes-or-no decision.
// An interval is "empty" when nothing is known (both bounds infinite) and "exact" when its bounds coincide.
enum TIBool : int { ibFalse = 0, ibTrue = 1, ibUndefined = 2, ibContradictory = 3 };

struct TIInt {
    int lo;
    int hi;
};

struct TIReal {
    double lo;
    double hi;
};

enum TIValueRound : int { vrDown = -1, vrNearest = 0, vrUp = 1 };
enum TIValueBound : int { vbLower = 0, vbUpper = 1, vbBoth = 2 };

// All functions below take the default format when they get none.

constexpr TIInt iint(int value) { return {value, value}; }
constexpr TIInt iint(int lo, int hi) { return {lo, hi}; }
constexpr TIReal ireal(const double& value) { return {value, value}; }
constexpr TIReal ireal(const double& lo, const double& hi) { return {lo, hi}; }

// Conversions. Infinities become infinities; reals are truncated toward zero; an empty interval becomes 0 and any
// other its lower bound.
TIInt ib2ii(TIBool value);
TIReal ib2ir(TIBool value);
double i2r(int value, const TIValueFormat* format = nullptr);
int r2i(const double& value, const TIValueFormat* format = nullptr, TIValueRound = vrNearest);
TIReal i2ir(int value, const TIValueFormat* format = nullptr);
TIInt r2ii(const double& value, const TIValueFormat* format = nullptr);
int ii2i(const TIInt& value, const TIValueFormat* format = nullptr);
double ir2r(const TIReal& value, const TIValueFormat* format = nullptr);
TIReal ii2ir(const TIInt& value, const TIValueFormat* format = nullptr);
TIInt ir2ii(const TIReal& value, const TIValueFormat* format = nullptr);

// Tests within the format's absolute precision. isValid posts a last error when it answers false.
bool isEqual(const double& a, const double& b, const TIValueFormat* format = nullptr);
bool isEqual(const TIReal& a, const TIReal& b, const TIValueFormat* format = nullptr);
bool isEmpty(const TIInt& value, const TIValueFormat* format = nullptr);
bool isEmpty(const TIReal& value, const TIValueFormat* format = nullptr);
bool isExact(const TIReal& value, const TIValueFormat* format = nullptr);
bool isValid(int value, const TIValueFormat* format = nullptr);
bool isValid(const TIInt& value, const TIValueFormat* format = nullptr);
bool isValid(const double& value, const TIValueFormat* format = nullptr);
bool isValid(const TIReal& value, const TIValueFormat* format = nullptr);

// Clamps a number between the infinities.
void check(int& value, const TIValueFormat* format = nullptr);
void check(double& value, const TIValueFormat* format = nullptr);

// Decimal texts, rounded as the format says: lower bounds down and upper bounds up.
dstring b2s(bool value, const TIValueFormat* format = nullptr);
dstring ib2s(TIBool value, const TIValueFormat* format = nullptr);
dstring i2s(int value, const TIValueFormat* format = nullptr, TIValueRound round = vrNearest);
dstring ii2s(const TIInt& value, const TIValueFormat* format = nullptr, TIValueBound bound = vbBoth);
dstring r2s(double value, const TIValueFormat* format = nullptr, TIValueRound round = vrNearest);
dstring ir2s(const TIReal& value, const TIValueFormat* format = nullptr, TIValueBound bound = vbBoth);

// And back: "2.5" or "[1, 3]". Booleans are read as numbers, not as words.
bool s2b(const dstring& text);
TIBool s2ib(const dstring& text);
int s2i(const dstring& text, const TIValueFormat* format = nullptr);
TIInt s2ii(const dstring& text, const TIValueFormat* format = nullptr);
double s2r(const dstring& text, const TIValueFormat* format = nullptr);
TIReal s2ir(const dstring& text, const TIValueFormat* format = nullptr);

// Hexadecimal texts keep every bit: 8 digits for an integer, 16 for a real, two words for an interval.
dstring b2h(bool value);
dstring ib2h(TIBool value);
dstring i2h(int value);
dstring ii2h(const TIInt& value);
dstring r2h(const double& value);
dstring ir2h(const TIReal& value);
bool h2b(const dstring& text);
TIBool h2ib(const dstring& text);
int h2i(const dstring& text);
TIInt h2ii(const dstring& text);
double h2r(const dstring& text);
TIReal h2ir(const dstring& text);
