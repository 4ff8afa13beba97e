/*
 * Checks the text that PDParse writes anew: its layout, the names put in by a QXEFindName, and the
 * code, line and names told for a mistake. rewrite does one pass and gathers everything in a
 * Rewritten, which the tests compare with tables. Marked adds the kind asked for to each name, so
 * the tables show how the parser understood it; Same leaves names alone, so a second pass can be
 * compared with the first. The tests go from correct texts through mistakes of grammar and unknown
 * names to nesting that is too deep.
 */
#include "scheduler/engine/PDParse.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Knows every name but those that begin with "no", and answers it with the kind it was asked for.
class Marked : public QXEFindName {
public:
    dstring find(const dstring& name, int& kind) override {
        asked.push_back(kind);
        return name.find("no") == 0 ? dstring() : mark(name, kind);
    }
    // The owner is the name before the dot or, for a loop variable or parameter, its class:
    // Cut.Start becomes Cut_0.Cut_Start_14, but j.Start becomes j.Job_Start_14. These questions
    // aren't noted in asked.
    dstring findMember(const dstring& owner, const dstring& member, int& kind) override {
        return member.find("no") == 0 ? dstring() : (owner + "_") + mark(member, kind);
    }
    std::vector<int> asked;

private:
    static dstring mark(const dstring& name, int kind) { return (name + "_") + dstring(kind); }
};

// Leaves names as they are.
class Same : public QXEFindName {
public:
    dstring find(const dstring& name, int&) override { return name; }
    dstring findMember(const dstring&, const dstring& member, int&) override { return member; }
};

struct Rewritten {
    std::string text;
    int code = 0, line = 0;
    std::string name, extra;
};

template <class Names>
Rewritten rewrite(const std::string& text) {
    Names names;
    dstring out;
    PDParseError error;
    const bool read = PDParse(text.c_str(), names, out, &error);
    EXPECT_EQ(read, error.code == 0);
    // The text is handed on after a mistake as well. The two names in the error may be null, which
    // std::string can't be built from, so null becomes an empty string.
    return {out.str(), error.code, error.line, error.text ? error.text : "", error.extra ? error.extra : ""};
}

TEST(PlandefRewriting, EveryConstructHasItsLayout) {
    // The kinds in the results are 13 for a name in an expression, 0 for a job or resource, 5 for
    // a class and 14 for a member. Names declared in the text itself, like a after int a, stay
    // bare.
    const std::pair<const char*, const char*> texts[] = {
        {"", ""},
        {" /* only\nthis */ ", "/* only\nthis */"},
        {"x>0;", "x_13 > 0;"},
        {"x>0 ;; y<1 ; ", "x_13 > 0;\r\n;\r\ny_13 < 1;"},
        {"a&b|!c->not d and e or f;", "a_13 and b_13 or  not c_13 ->  not d_13 and e_13 or f_13;"},
        {"a+b-c*d/e^f=-g;", "a_13 + b_13 - c_13 * d_13 / e_13 ^ f_13 = -g_13;"},
        {"(a)<=+b;a>=b;a!=b;", "(a_13) <= +b_13;\r\na_13 >= b_13;\r\na_13 != b_13;"},
        {"x in{1,3..5 , y}\\{ };", "x_13 in {1, 3..5, y_13} \\ {};"},
        {"int a,b=1.5e3,c ;a=true;a=.5;a=indef;", "int a, b = 1.5e3, c;\r\na = true;\r\na = .5;\r\na = indef;"},
        {"Cut.Start>0;", "Cut_0.Cut_Start_14 > 0;"},
        {"min(a,b+1,3)=sin(a);", "min(a_13, b_13 + 1, 3) = sin(a_13);"},
        {"NumRequired(j,p)=0;", "NumRequired(j_0, p_0) = 0;"},
        {"bool constraint f(Job j){j.Start>0;};", "bool constraint f(Job_5 j)\r\n{\r\nj.Job_Start_14 > 0;\r\n};"},
        {"int constraint f(int a,Job j){int b=a;f=b;}; x=f(2,Cut);",
         "int constraint f(int a, Job_5 j)\r\n{\r\nint b = a;\r\nf = b;\r\n};\r\nx_13 = f(2, Cut_0);"},
        {"for Job j in Subjobs(Cut) all j.Start>i;", "for Job_5 j in Subjobs(Cut_0)\r\nall j.Job_Start_14 > i_13;"},
        {"(for int i in<1..4>sum i*x)=20;", "(for int i in <1..4>\r\nsum i * x_13) = 20;"},
        {"for int i in <1..2> all for Job j in Resources(p) exists Eq(j,k);i;",
         "for int i in <1..2>\r\nall for Job_5 j in Resources(p_0)\r\nexists Eq(j, k_0);\r\ni_13;"},
        {"a/*1*/+/*2*/b;/*3*/c;/*4*/", "a_13/*1*/ + /*2*/b_13;\r\n/*3*/c_13;/*4*/"},
    };
    for (const auto& [text, expected] : texts) {
        const Rewritten once = rewrite<Marked>(text);
        EXPECT_EQ(once.text, expected);
        EXPECT_EQ(once.code, 0) << text;
        // This needs Same: Marked would turn x_13 into x_13_13 in the second pass, and no text
        // would ever settle.
        const std::string plain = rewrite<Same>(text).text;
        EXPECT_EQ(rewrite<Same>(plain).text, plain) << "the layout stays";
    }
}

TEST(PlandefRewriting, MistakesOfGrammarLoseNothing) {
    // Text, code, line and result. What was read before the mistake is rewritten and the rest is
    // copied: in the first text y becomes y_13, but z=1 doesn't get its spaces. A null result
    // isn't compared.
    const std::tuple<const char*, int, int, const char*> texts[] = {
        {"x > 5;\ny > ;  z=1", 10000, 2, "x_13 > 5;\r\ny_13 > ;  z=1"},
        {"x > 0", 10000, 1, "x_13 > 0"},
        {"x > 0\n\n", 10000, 3, "x_13 > 0\n\n"},
        {"a < b < c;", 10000, 1, "a_13 < b_13 < c;"},
        {"a = b = c;", 10000, 1, "a_13 = b_13 = c;"},
        {"a in b in c;", 10000, 1, "a_13 in b_13 in c;"},
        {"a;\n b $ c;", 10021, 2, "a_13;\r\nb_13 $ c;"},
        {"a; /* b\nc;", 10020, 2, "a_13; /* b\nc;"},
        {"(a;", 10000, 1, "(a_13;"},
        {"a);", 10000, 1, "a_13);"},
        {"a, b;", 10000, 1, "a_13, b;"},
        {"(a, b);", 10000, 1, "(a_13, b);"},
        {"{1..2 + 3};", 10000, 1, "{1..2 + 3};"},
        {"sum;", 10000, 1, "sum;"},
        {"int sum;", 10000, 1, "int sum;"},
        {"for real i in <1..2> sum i;", 10000, 1, "for real i in <1..2> sum i;"},
        {"bool constraint f() { };", 10000, 1, "bool constraint f()\r\n{ };"},
        {"bool constraint f() { int constraint g() {;}; };", 10055, 1, nullptr},
    };
    for (const auto& [text, code, line, expected] : texts) {
        const Rewritten found = rewrite<Marked>(text);
        EXPECT_EQ(found.code, code) << text;
        EXPECT_EQ(found.line, line) << text;
        if (expected) {
            EXPECT_EQ(found.text, expected);
        }
        const std::string plain = rewrite<Same>(text).text;
        EXPECT_EQ(rewrite<Same>(plain).text, plain) << "it doesn't grow";
    }
}

TEST(PlandefRewriting, UnknownNamesStayAndAreTold) {
    const std::tuple<const char*, int, const char*, const char*, const char*> texts[] = {
        {"a > 1;\nnone > a;", 10045, "none", "", "a_13 > 1;\r\nnone > a_13;"},
        {"\nnone.x > a;", 10042, "none", "x", "none.x > a_13;"},
        {"\nb.none > a;", 10042, "b", "none", "b_0.none > a_13;"},
        {"\nEq(a, none); a;", 10048, "none", "", "Eq(a_0, none);\r\na_13;"},
        {"\nfor none j in Subjobs(a) all j.x > 1;", 10051, "none", "", nullptr},
        {"\nmissing(a);", 10041, "missing", "", "missing(a_0);"},
        {"int x;\nint x;", 10058, "x", "", "int x;\r\nint x;"},
        {"int x;\nbool constraint x() {;};", 10057, "x", "", nullptr},
        {"bool constraint x() {;};\nint x;", 10059, "x", "", nullptr},
        {"bool constraint x() {;};\nbool constraint x() {;};", 10056, "x", "", nullptr},
        {"\nbool constraint x(int a, int a) {;};", 10052, "a", "", nullptr},
        {"\nreal sin;", 10049, "sin", "", nullptr},
        {"bool constraint x(int a) {;};\nx();", 10053, "x", "", nullptr},
    };
    for (const auto& [text, code, name, extra, expected] : texts) {
        const Rewritten found = rewrite<Marked>(text);
        EXPECT_EQ(found.code, code) << text;
        EXPECT_EQ(found.line, 2) << text;
        EXPECT_EQ(found.name, name) << text;
        EXPECT_EQ(found.extra, extra) << text;
        if (expected) {
            EXPECT_EQ(found.text, expected);
        }
    }
    Marked names;
    dstring out;
    EXPECT_TRUE(PDParse("IsSubjob(none, a);", names, out, nullptr)) << "nobody asks for errors";
    // Four questions for two names: one that isn't found under the first kind is asked for under
    // others before it is given up. The order of the kinds is part of the check.
    EXPECT_EQ(names.asked, (std::vector<int>{0, 15, 13, 0}));
}

TEST(PlandefRewriting, DepthHasALimitOfItsOwn) {
    const auto nested = [](int depth) { return std::string(depth, '(') + "1" + std::string(depth, ')') + ";"; };
    EXPECT_EQ(rewrite<Same>(nested(9000)).code, 0);
    // Nesting that is too deep shares the code 10000 with mistakes of grammar, so the name is
    // needed to tell them apart. The text must still come back whole.
    const Rewritten found = rewrite<Same>(nested(10'000));
    EXPECT_EQ(found.code, 10000);
    EXPECT_EQ(found.name, "parser stack overflow");
    EXPECT_EQ(found.text, nested(10'000));
}

} // namespace
