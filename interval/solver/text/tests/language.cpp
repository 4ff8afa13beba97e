/*
 * Tests the modelling language through the `uir_` and `meth_` calls, from text to narrowed values.
 * A test declares variables to get their handles, reads statements about them, narrows the model
 * and compares the bounds that remain. Statements add up within a test, so later checks build on
 * what was read before; each test starts with a model and an environment of its own.
 */
#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

class Language : public testing::Test {
protected:
    ~Language() override {
        uir_destroy(model);
        boxarith::env_destroy(environment);
    }

    unsigned declare(const char* name, unsigned kind = kind_integer) {
        return uir_scope_create_var(model, uir_get_main_system(model), name, kind);
    }

    // A failed ASSERT leaves only this helper, not the test that called it; the message shows the
    // text and the reason it was refused.
    void read(const std::string& text) {
        ASSERT_TRUE(uir_parse_system(model, environment, text.c_str())) << text << "\n" << uir_get_error(model);
    }

    // False: the model is inconsistent.
    bool narrow() {
        // Unfolding comes first, so that the method works on the model as it stands after the
        // latest `read`. Tests may read more and narrow again, since each call makes a new method.
        EXPECT_EQ(uir_unfold(model, environment), 0) << uir_get_error(model);
        const unsigned method = meth_create_cp();
        meth_set_uir(method, model);
        meth_set_env(method, environment);
        meth_init(method);
        meth_run(method);
        // The attribute belongs to the method and has to be fetched before that is destroyed.
        const bool consistent = !meth_get_attr_int(method, attr_inconsistent);
        meth_destroy(method);
        return consistent;
    }

    boxarith::int_ival value(unsigned variable) { return uir_addr_get_int(uir_get_value(model, variable)); }

    boxarith::env* environment = boxarith::env_create(1e-4);
    unsigned model = uir_create();
};

using boxarith::int_ival;

} // namespace

// What an expression reads as shows in its value.
TEST_F(Language, OperatorsBindAsUsual) {
    // Some results tell two readings apart: `2 ^ 3 ^ 2` is 64 as (2 ^ 3) ^ 2 and would be 512 the
    // other way round. `sum (i in 1..3) i * 2 + 1` is 12 + 1, as the sum takes one product only.
    // `0 +` turns a statement into a number, 1 if it holds and 0 if not.
    const std::pair<const char*, int> cases[] = {
        {"1 + 2 * 3", 7},
        {"2 * 3 - 4 - 1", 1},
        {"-2 ^ 2", -4},
        {"2 ^ 3 ^ 2", 64},
        {"2 * -3", -6},
        {"12 / 2 / 3", 2},
        {"sum (i in 1..3) i * 2 + 1", 13},
        {"prod (i in 1..4) i", 24},
        {"sum (i in 1..3, j in i..3) i * j", 25},
        {"sum (i in 1..0) i", 0},
        {"prod (i in 1..0) i", 1},
        {"max (i in 1..5) mod(i * i, 7) + 1", 5},
        {"min(4, 2, 7) + max(1, abs(-9))", 11},
        {"(1 < 2) + (2 < 1)", 1},
        {"floor(7 / 2.0) + ceil(0.5)", 4},
        {"/* a comment */ 3 // and another", 3},
        {"0 + (all (i in 1..3) i < 4 and i > 0)", 1},
        {"0 + (exists (i in 1..0) true)", 0},
        {"0 + (not 1 = 2)", 1},
        {"0 + (1 = 2 -> 2 = 3 or false)", 1},
        {"0 + (false <-> false or true)", 0},
        {"0 + (3 in {1, 2..4} and not 5 in {1, 2..4})", 1},
    };
    for (const auto& [text, expected] : cases) {
        // All cases share one model and their statements stay in it, so each one needs a variable
        // of its own.
        const std::string name = "x" + std::to_string(&text - &cases[0].first);
        const unsigned x = declare(name.c_str());
        // The newline ends a `//` comment within the case, which would otherwise swallow the
        // semicolon.
        read(name + " = " + text + "\n;");
        ASSERT_TRUE(narrow()) << text;
        EXPECT_EQ(value(x), (int_ival{expected, expected})) << text;
    }
}

TEST_F(Language, ErrorsNamePlaceAndCause) {
    // Places are those of the token at fault. Where a `}` is missing, that is the end of the text:
    // 24 characters, hence column 25.
    const std::pair<const char*, const char*> cases[] = {
        {"x = 1;\n  y = 2;", "line 2, column 3: 'y' is not declared"},
        {"x = ;", "line 1, column 5: expected an expression before ';'"},
        {"x + 1;", "line 1, column 1: a statement holds or not; this is no statement"},
        {"x < 3 < 5;", "line 1, column 7: comparisons don't chain; write 'a < b and b < c', or use parentheses"},
        {"(x = 1;", "line 1, column 7: expected ')' or ',' before ';'"},
        {"x = 1 x = 2;", "line 1, column 7: expected ';' before 'x'"},
        {"x and true;", "line 1, column 3: 'and' needs statements, not numbers"},
        {"int y; int y;", "line 1, column 12: 'y' is declared twice"},
        {"x = 1 /* and so on", "line 1, column 7: expected ';' before '/'"},
        {"x # 1;", "line 1, column 3: expected ';' before '#'"},
        {"model f(int a) { a > 0; } f(1, 2);", "line 1, column 27: 'f' takes 1 arguments"},
        {"model f(int a) { a > 0; } f(1.5);", "line 1, column 27: 'a' of 'f' needs another type of argument"},
        {"model f(int a) { f(a); }", "line 1, column 18: a model may not call itself"},
        {"for (i in 1..x) i = 1;", "line 1, column 11: the range of a loop must be made of numbers"},
        {"int a[1..3]; a[1, 2] = 0;", "line 1, column 14: 'a' takes 1 indexes, not 2"},
        {"int a[1..3]; a = 0;", "line 1, column 16: '=' needs an element of the array 'a'"},
        {"x = 99999999999999999999;", "line 1, column 5: expected an expression before '99999999999999999999'"},
        {"for (i in 1..3) { x = i;", "line 1, column 25: a '}' or a statement is missing"},
        {"}", "line 1, column 1: expected an expression before '}'"},
    };
    declare("x");
    // Several cases declare `f` or `a` anew, which also relies on refused texts leaving no names
    // behind.
    for (const auto& [text, error] : cases) {
        EXPECT_EQ(uir_parse_system(model, environment, text), 0) << text;
        EXPECT_STREQ(uir_get_error(model), error) << text;
    }
}

TEST_F(Language, RejectedTextLeavesTheModelAsItWas) {
    const unsigned x = declare("x");
    read("x in 1..9;");
    // Everything up to the last statement is right, so declarations and statements have been read
    // by the time the text is refused. Had any stayed, x would be 4 or 3, or the model
    // inconsistent, instead of 1..9.
    EXPECT_FALSE(uir_parse_system(model, environment, "int t = 4; x = t; model f(int a) { a = 3; } f(x); x = ;"));
    EXPECT_NE(uir_get_error(model), nullptr);
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(x), (int_ival{1, 9}));
    read("int t = 5; x > t;"); // the name is free again
    // A text that is accepted also clears the error of the one before.
    EXPECT_EQ(uir_get_error(model), nullptr);
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(x), (int_ival{6, 9}));
}

// Cut anywhere, or with a sign changed, a text is read or refused; nothing else happens.
TEST_F(Language, DamagedTextDoesNoHarm) {
    const std::string text = "int a[1..3] in {1, 3..5}; model f(int x, bool b) { b -> x > 2; }\n"
                             "for (i in 1..3, j in i + 1..3) { a[i] != a[j]; f(a[i], i < j); }\n"
                             "sum (i in 1..3) a[i] * 2 >= min(7, a[1] ^ 2) or not (a[2] / 2.5e0 <= 1.5);";
    read(text);
    for (std::size_t i = 0; i < text.size(); ++i) {
        // The result is not checked, because some of these texts are still valid. What they add
        // stays in the model, and the unfolding at the end has to cope with it.
        uir_parse_system(model, environment, text.substr(0, i).c_str());
        // The last of these is a byte outside ASCII, which the scanner has to take as unknown even
        // where `char` is signed.
        for (const char sign : {'(', ')', '}', ';', ',', '.', '-', '[', '1', 'i', '\x80'}) {
            std::string damaged = text;
            damaged[i] = sign;
            uir_parse_system(model, environment, damaged.c_str());
        }
    }
    EXPECT_EQ(uir_unfold(model, environment), 0);
}

TEST_F(Language, DepthCostsMemoryOnly) {
    constexpr int depth = 200000;
    const unsigned x = declare("x"), y = declare("y");
    std::string nots, sum = "x = y";
    // The number of `not` is even, so they cancel out and x > 0 remains.
    for (int i = 0; i < depth; ++i) nots += "not ";
    // A sum groups from the left, so its tree is as deep as it has signs. With y = 3, x becomes
    // 200003.
    for (int i = 0; i < depth; ++i) sum += " + 1";
    read(std::string(depth, '(') + "y = 3" + std::string(depth, ')') + ";");
    read(nots + "(x > 0);");
    read(sum + ";");
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(x), (int_ival{depth + 3, depth + 3}));
    EXPECT_EQ(value(y), (int_ival{3, 3}));
    std::ostringstream printed;
    uir_print(model, printed);
    EXPECT_GT(printed.str().size(), std::size_t{depth});
}

TEST_F(Language, ModelsAreCalledWithAnyArguments) {
    const unsigned y = declare("y");
    declare("x");
    declare("p", kind_boolean);
    // The model amounts to finish >= start + 3. It has a variable of its own, leaves out the last
    // semicolon inside the braces and puts one behind them.
    read("model cap(int start, int finish) {\nint middle; middle = start + 2; finish >= middle + 1\n};\n");
    read("cap(x, y);\n");
    // This asks for 2y - 10 >= y + 3, hence y >= 13, which is stronger than the y >= 7 that
    // follows from x = 4. If both calls shared one `middle`, y would have to equal x.
    read("cap(y, 2 * y - 10);\n");
    // The call would need 0 >= y + 3, which y >= 13 rules out. The model stays consistent as long
    // as p may be false, and stating p breaks it.
    read("p -> cap(y, 0);");
    read("x = 4;");
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(y).low, 13);
    read("p;");
    EXPECT_FALSE(narrow());
}

TEST_F(Language, SetsAreGivenOrFollowFromOthers) {
    const unsigned x = declare("x"), s = declare("s", kind_set), t = declare("t", kind_set);
    // From {2, 4, 8, 9}, x > 2 removes the 2 and t removes the 9. That leaves 4 and 8, whose
    // bounds are 4..8. The value of t is stated only after its use.
    read("set u = {2, 4, 8..9}; s = u; x in s; x > 2; not x in t; t = {9};");
    ASSERT_TRUE(narrow());
    EXPECT_EQ(value(x), (int_ival{4, 8}));
    const boxarith::set* known = uir_addr_get_set(uir_get_value(model, s));
    EXPECT_TRUE(known->contains(8) && !known->contains(5));
    EXPECT_EQ(uir_addr_get_set(uir_get_value(model, t))->runs.size(), 1u);
}

// What is printed reads as the same model.
TEST_F(Language, PrintedModelsReadBack) {
    // The text mixes what is hard to print: an array with two dimensions, a model with a variable
    // inside, a loop, nested parentheses, a negative number and a sum among the arguments of a
    // function.
    read("int x, y; bool p; real r; int a[0..2, 1..3] in 1..9;"
         "model f(int u, real v) { int w; w = u * 2; v > w; }"
         "for (i in 0..2) { a[i, 1] + x < 7; f(x, r); }"
         "p -> (x in {1, 3..5} <-> not (y >= 2.5 or x - (y - 1) = -3));"
         "x = max(abs(y), mod(x, 3), sum (i in 1..3) i ^ 2) / 2;");
    std::ostringstream first, second;
    uir_print(model, first);
    const unsigned again = uir_create();
    ASSERT_TRUE(uir_parse_system(again, environment, first.str().c_str())) << first.str() << uir_get_error(again);
    uir_print(again, second);
    // Two printed texts are compared, not the source with its print, because printing chooses its
    // own layout and parentheses. Reading and printing once more must change nothing.
    EXPECT_EQ(first.str(), second.str());
    uir_destroy(again);
}
