// A journal is a program: it is compiled as it stands and run.

#include "solver/api/DPKAuxilary.h"
#include "solver/api/tests/support/Sketch.h"
#include "solver/api/tests/support/fullModel.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

// Binary mode and stream buffer iterators keep the bytes as they are. A file that can't be opened
// gives an empty string.
std::string ReadFile(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

// Compares a session with a run of its own journal. The environment must be set before a context
// is made. A test then saves the session as first.dkx, removes the context and calls Replay, which
// leaves again.dkx beside it. DPK_SCR has to be unset before ExpectSame, or the contexts loaded
// for comparison would be journaled as well.
class Journal : public testing::Test {
protected:
    // The process id keeps test programs that run at the same time out of each other's folder. The
    // variables hold for the whole process, so the destructor takes them back.
    Journal() : folder(fs::temp_directory_path() / ("journal" + std::to_string(getpid()))) {
        fs::create_directories(folder);
        setenv("TEMP", folder.c_str(), 1);
        setenv("DPK_SCR", "TRUE", 1);
    }
    ~Journal() override {
        unsetenv("DPK_SCR");
        unsetenv("TEMP");
        fs::remove_all(folder);
    }

    // Builds and runs the program with one line more, which saves what it made.
    void Replay() {
        std::string program = ReadFile(folder / "dpk_scr.cpp");
        // The save goes in before this call, since there is no context left to save after it.
        const std::string last = "DPKRemoveContext( ctx );";
        EXPECT_NE(program.find(last), std::string::npos);
        program.insert(program.find(last), "DPKSaveContextToFile(ctx, \"again.dkx\");\n  ");
        // The temporary stream closes at the end of the statement, so the file is complete when
        // the compiler reads it.
        std::ofstream(folder / "replay.cpp") << program;
        // The program saves under a relative name, so it must run in the folder for its file to
        // land beside first.dkx. Joined by &&, the commands give 0 only if changing the folder,
        // compiling and running have each succeeded.
        const std::string in = "cd " + folder.string() + " && ";
        EXPECT_EQ(std::system((in + COMPILE + " replay.cpp " + LIBRARY + " -o replay && ./replay").c_str()), 0)
            << program;
    }

    // The same objects under the same handles with the same values, as far as the journal's digits go.
    void ExpectSame() {
        DPKContext first = DPKLoadContextFromFile((folder / "first.dkx").c_str(), nullptr);
        DPKContext again = DPKLoadContextFromFile((folder / "again.dkx").c_str(), nullptr);
        ASSERT_TRUE(first && again);
        EXPECT_EQ(DPKGetPrecision(again), DPKGetPrecision(first));
        // The walk below visits the objects of the first model only. Equal counts make sure that
        // the replay has made nothing beyond them.
        EXPECT_EQ(DPKGetObjectCount(again, DPK_ANY_OBJECT, 0), DPKGetObjectCount(first, DPK_ANY_OBJECT, 0));
        for (DPKHandle object = DPKGetFirstObject(first, DPK_ANY_OBJECT, 0); object;
             object = DPKGetNextObject(first, DPK_ANY_OBJECT, 0, object)) {
            EXPECT_EQ(DPKGetObjectType(again, object), DPKGetObjectType(first, object)) << object;
            for (int32_t i = 0; i < DPKGetObjectRefCount(first, object); ++i)
                EXPECT_EQ(DPKGetObjectRef(again, object, i), DPKGetObjectRef(first, object, i)) << object;
            for (int32_t i = 0; i < DPKGetObjectParamCount(first, object); ++i)
                EXPECT_NEAR(DPKGetObjectParam(again, object, i), DPKGetObjectParam(first, object, i), 1e-9) << object;
        }
        DPKRemoveContext(first);
        DPKRemoveContext(again);
    }

    fs::path folder;
};

TEST_F(Journal, RepeatsASessionWithEveryKindOfCall) {
    DPKContext context = DPKCreateContext(1e-6, 1e-6);
    DPKSetPrecision(context, 1e-7);
    const double pair[] = {1, 0};
    EXPECT_EQ(DPKCreateCurve(context, pair, pair), 0u);
    // Looked up at this point because the parabola and hyperbola calls further down have the word
    // in their names.
    EXPECT_EQ(ReadFile(folder / "dpk_scr.cpp").find("Curve"), std::string::npos) << "it can't be repeated";
    CreateFullModel(context);
    const double nowhere[] = {std::nan(""), INFINITY};
    DPKCreatePoint(context, nowhere); // refused in the replay, too
    const DPKHandle curves[] = {DPKCreateCurveParabola(context, 2, pair, pair, -3, 3),
                                DPKCreateCurveHyperbola(context, 5, 1.25, pair, pair, -1, 1)};
    DPKModifyCurveParabola(context, curves[0], 3, pair, pair, -2, 2);
    DPKCreateFixation(context, curves[1]);
    const std::string program = ReadFile(folder / "dpk_scr.cpp");
    EXPECT_NE(program.find("vect_6_1, vect_6_2"), std::string::npos) << "two vectors of one call";
    DPKSaveContextToFile(context, (folder / "first.dkx").c_str());
    DPKRemoveContext(context);
    Replay();
    // From here to the next setenv no journal is wanted, as ExpectSame loads two contexts of its
    // own.
    unsetenv("DPK_SCR");
    ExpectSame();
    setenv("DPK_SCR", "TRUE", 1);

    // A loaded model is repeated with its tolerances and handles; not its curves, which only their calls can make.
    context = DPKLoadContextFromFile((folder / "first.dkx").c_str(), nullptr);
    EXPECT_EQ(DPKGetObjectCount(context, DPK_CURVE, 0), 2);
    for (const DPKHandle curve : curves) DPKRemoveObject(context, curve);
    const double place[] = {50, 50};
    // ExpectSame looks objects up by handle, so the replay has to give this point the same one,
    // although the curves that came before it aren't there.
    DPKCreatePoint(context, place);
    DPKSaveContextToFile(context, (folder / "first.dkx").c_str());
    DPKRemoveContext(context);
    Replay();
    unsetenv("DPK_SCR");
    ExpectSame();
}

TEST_F(Journal, OfSeveralContextsTheLastKeepsIts) {
    const double place[] = {1, 0};
    DPKContext older = DPKCreateContext(1e-6, 1e-6), context = DPKCreateContext(1e-6, 1e-6);
    DPKCreatePoint(older, place);
    CreateFullModel(context);
    // The older context is still in use after the newer one was made, and is removed last. None of
    // its calls may end up in the program, which has to rebuild the newer model alone.
    DPKApplyChanges(older);
    DPKSaveContextToFile(context, (folder / "first.dkx").c_str());
    DPKRemoveContext(context);
    DPKRemoveContext(older);
    Replay();
    unsetenv("DPK_SCR");
    ExpectSame();
}

TEST_F(Journal, IsOffUnlessAskedForExactly) {
    // The variable is set but differs in case, which must count as off. The folder is new for each
    // test, so a journal found in it could only come from this context.
    setenv("DPK_SCR", "true", 1);
    DPKRemoveContext(DPKCreateContext(1e-6, 1e-6));
    EXPECT_FALSE(fs::exists(folder / "dpk_scr.cpp"));
}

} // namespace
