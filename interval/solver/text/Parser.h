#pragma once
#include "interval/solver/model/Model.h"
#include <string_view>

// Reads the text of a model and adds it to the main block.
//
//     int letter[1..8] in 0..9;                    // variables: bool, int, real, set; arrays; what they may be
//     int sum = 3 * letter[1] + 2;                 // with a first value, which holds
//     for (i in 1..8, j in i + 1..8)               // one statement or { several }, once for each i and j
//         letter[i] != letter[j];
//     letter[1] = 0 -> sum < 5 or not letter[2] in {1, 3..5};
//     sum (i in 1..8) letter[i] = 40;              // also prod, min, max; all and exists of statements
//     model apart(int a, int b) { a + 2 <= b or b + 2 <= a; }
//     apart(letter[1], letter[2]);                 // the statements of the model, for these arguments
//
// Binds from loose to tight: <->  ->  or  and  not  = != < <= > >= in  ..  + -  * /  unary -  ^ . "all" and "exists"
// reach as far as they can, "sum" and its like take one product. Functions: abs, mod, floor, ceil, sqrt, exp, log, sin,
// cos, tan, asin, acos, atan, min and max of several. Division of whole numbers is exact: 7 / 2 has no value, and a
// statement around something without a value is false.
//
// Sets hold whole numbers. A real is "in" a range or set when it lies between the ends of one of its runs.
//
// A name means the variable that this text declared, or else the first of that name in the model.
namespace interval {

// False: the model is as it was, and its `problem` says where and why the text is wrong.
bool parse(Model& model, std::string_view text);

} // namespace interval
