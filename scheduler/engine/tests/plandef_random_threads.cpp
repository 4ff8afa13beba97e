/*
 * Writes strange constraint texts, gives them to PDParse and to the engine, and checks that each
 * is either refused or becomes part of a model. tryText is the common path: it rewrites a text,
 * rewrites the result, and lets two projects read the text and its rewriting. tryRandomTexts feeds
 * it from a seeded generator, so a failure comes back on the next run. The last test sends long
 * and deeply nested texts through threads with so little stack that recursion by depth would
 * overflow it.
 */
#include "scheduler/engine/tests/support/NamedProject.h"

#include <pthread.h>

#include <functional>
#include <random>
#include <thread>

// Texts that nobody would write, small stacks, and two documents at the same time.
namespace {

struct SmallProject : NamedProject {
    SmallProject() : NamedProject(20) {
        names.insert({{"Job", s.QXIGetStandardJobClass()}, {"Project", s.QXIGetMainJob()}});
        for (const char* name : {"x", "y"}) integer(name, 0, 3);
        boolean("b");
        pool("P", {&resource("R"), &resource("Q")});
        job("A", 2).QXIAttachPool(dynamic_cast<IQXEResourcePool*>(names["P"]), 1, true, true, nullptr, nullptr);
        job("B", 1);
        // Texts are read between PreGenerate and Generate, so the constructor stops here and the
        // tests make the remaining calls after read.
        s.PreGenerate();
    }
};

class SameNames : public QXEFindName {
public:
    dstring find(const dstring& name, int&) override { return name; }
    dstring findMember(const dstring&, const dstring& member, int&) override { return member; }
};

// An error, or a model that the solver takes. The text written anew says the same.
void tryText(const std::string& text) {
    SameNames names;
    dstring once, twice;
    PDParseError error;
    const bool isWritten = PDParse(text.c_str(), names, once, &error);
    // Rewriting has to settle after one round, for refused texts too: the second pass gives the
    // same verdict and the same text.
    EXPECT_EQ(PDParse(once, names, twice, &error), isWritten) << text;
    EXPECT_EQ(once.view(), twice.view()) << text;

    SmallProject project, other;
    const PDParseError first = project.read(text), second = other.read(once.str());
    EXPECT_EQ(first.code, second.code) << text;
    EXPECT_EQ(project.s.Generate(), 0) << text;
    EXPECT_EQ(project.s.PostGenerate(), 0) << text;
    // Only a refused text promises a result here, because the project without it has a schedule.
    // An accepted one may contradict itself, as 1 = 2 does, so its calculation isn't judged.
    if (first.code) {
        EXPECT_EQ(project.s.Calculate(), 0) << text;
    }
}

const char* const sound[] = {
    "int z = x + 1, w; w = z * z; y <= w / 2;",
    "for Job j in Subjobs(Project) all A.Start >= j.Finish - 3 or b;",
    "(for int i in <1..3> sum i * x) = 6; /* six */",
    "int constraint f(int a, Job j) { f = a + j.Duration; }; f(2, A) = 4;",
    "IsChosen(A, R, P) -> not VoidAssignment(A, P) and HasResource(P, Q);",
    "x in ({0..3} \\ {y, 2}); min(x, y, 2) >= 0.5 ^ 2;",
    "for Job r in AssignedResources(A) exists b = (NumRequired(A, P) = 1);",
};

const char* const words[] = {
    "x",       "y",         "b",          "A",  "P",   "R",      "j",     "Job",         "(",          ")",   "{",
    "}",       ";",         ",",          ".",  "..",  "Start",  "=",     "<",           ">=",         "!=",  "+",
    "-",       "*",         "/",          "^",  "and", "or",     "not",   "->",          "\\",         "in",  "for",
    "all",     "sum",       "min",        "1",  "2",   "0.5",    "true",  "int",         "bool",       "set", "real",
    "Subjobs", "Resources", "constraint", "Eq", "f",   "exists", "indef", "NumRequired", "IsAssigned", "abs",
};

void tryRandomTexts(unsigned seed, int count) {
    std::mt19937 random(seed);
    const auto below = [&](std::size_t limit) { return std::size_t(random() % limit); };
    for (int i = 0; i < count; ++i) {
        std::string text;
        if (i % 3 == 0)
            for (std::size_t length = below(25); length > 0; --length)
                text += words[below(std::size(words))] + std::string(" ");
        else
            text = sound[below(std::size(sound))];
        for (std::size_t changes = i % 3 == 1 ? 1 + below(3) : 0; changes > 0 && !text.empty(); --changes) {
            const std::size_t at = below(text.size());
            // Erasing, overwriting and inserting are equally likely: one third, then half of the
            // other two thirds. The overwriting byte runs from 1 to 255, since a 0 would end the
            // text early for c_str().
            if (below(3) == 0)
                text.erase(at, 1 + below(4));
            else if (below(2) == 0)
                text[at] = char(1 + below(255));
            else
                text.insert(at, words[below(std::size(words))]);
        }
        if (i % 3 == 2) { // one word for another
            const std::size_t at = text.find(' ', below(text.size()));
            // If the word is the last one, the inner find gives npos and the count becomes huge;
            // replace cuts it off at the end of the text.
            if (at != text.npos) text.replace(at + 1, text.find(' ', at + 1) - at - 1, words[below(std::size(words))]);
        }
        text += ";";
        tryText(text);
        if (testing::Test::HasFailure()) return;
    }
}

TEST(PlandefRandom, AnyTextIsAnErrorOrAModel) { tryRandomTexts(1, 6000); }

TEST(PlandefRandom, TwoThreadsReadAtOnce) {
    std::thread other([] { tryRandomTexts(2, 300); });
    tryRandomTexts(3, 300);
    other.join();
}

// Runs work to its end with 128 KiB of stack. The thread gets the address of the parameter, which
// stays alive because the join comes before the return.
void runOnSmallStack(std::function<void()> work) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, 128 * 1024);
    pthread_t thread;
    const auto run = [](void* work) -> void* {
        (*static_cast<std::function<void()>*>(work))();
        return nullptr;
    };
    ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
}

TEST(PlandefRandom, DepthNeedsNoStack) {
    const auto repeated = [](const char* text, int count) {
        std::string all;
        while (count-- > 0) all += text;
        return all;
    };
    // The number is the code that read must answer. 10,000 brackets pass the parser's own limit
    // and 9,000 don't, while chains of 50,000 operators add no depth. The loops run over <1..1>,
    // because 9,000 nested loops of two values each would mean 2^9000 cases.
    const std::pair<std::string, int> texts[] = {
        {repeated("(", 10'000) + "x" + repeated(")", 10'000) + " = 1;", 10000},
        {repeated("(", 9'000) + "x" + repeated(")", 9'000) + " = 1;", 0},
        {repeated("(1 + ", 4'000) + "x" + repeated(")", 4'000) + " > 1;", 0},
        {repeated("not ", 9'000) + "b;", 0},
        {repeated("for int i in <1..1> all ", 9'000) + "b;", 0},
        {repeated("x in ({1} \\ ({y} \\ ", 1) + "{x}));", 0},
        {"x in ({1..3}" + repeated(" \\ {y}", 20'000) + ");", 0},
        {"x > 0" + repeated(" + 1", 50'000) + ";", 0},
        {repeated("x = 1 or ", 50'000) + "b;", 0},
    };
    for (const auto& [text, code] : texts)
        runOnSmallStack([&text = text, code = code] {
            SmallProject project;
            EXPECT_EQ(project.read(text).code, code) << text.substr(0, 40);
            EXPECT_EQ(project.s.Generate() || project.s.PostGenerate(), false);
            SameNames names;
            dstring out;
            // Without a PDParseError to fill in, PDParse answers true even for the first text,
            // which read refuses with 10000.
            EXPECT_EQ(PDParse(text.c_str(), names, out, nullptr), true);
        });
}

} // namespace
