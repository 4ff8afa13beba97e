/*
 * Saves drawings to streams and files, reads them back and compares the results byte by byte, by
 * handle and by solved geometry. Streams pass through memory, while files go through one temporary
 * path that each test owns and its fixture deletes. The tests also pin sizes and offsets of the
 * format, pass application data through a callback, and feed in damaged bytes and a failing write.
 * A context that is read back belongs to the test, which removes it itself, apart from the one
 * that the fixture holds.
 */
#include "solver/api/DPKAuxilary.h"
#include "solver/api/tests/support/Sketch.h"
#include "solver/api/tests/support/fullModel.h"

#include <algorithm>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

// The length is passed on because the bytes contain zeros, at which a plain C string would end.
// The result is a copy, so it can be compared after the context has changed.
std::string Stream(DPKContext context) {
    int32_t length = 0;
    const char* bytes = static_cast<const char*>(DPKGetContextBuffer(context, &length));
    return {bytes, static_cast<std::size_t>(length)};
}

// A file that cannot be opened gives an empty string and no error.
std::string ReadFile(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

class Exchange : public Sketch {
protected:
    // The process number in the name keeps test processes that run at the same time off each
    // other's files.
    Exchange() : path(fs::temp_directory_path() / ("sketch" + std::to_string(getpid()) + ".dkx")) {}
    ~Exchange() override { fs::remove(path); }

    DPKContext Load(const std::string& bytes, DPKRequestCallback callback = nullptr) {
        // The stream is a temporary that ends with this statement, so the bytes are written out
        // and the file is closed before it is loaded.
        std::ofstream(path, std::ios::binary) << bytes;
        return DPKLoadContextFromFile(path.c_str(), callback);
    }

    fs::path path;
};

TEST_F(Exchange, KeepsEveryKindOfObject) {
    CreateFullModel(context);
    ASSERT_EQ(DPKSaveContextToFile(context, path.c_str()), 0);
    const std::string saved = ReadFile(path);
    DPKContext again = DPKLoadContextFromFile(path.c_str(), nullptr);
    ASSERT_TRUE(again);
    // The streams are compared before either context is solved, since solving may move the
    // geometry.
    EXPECT_EQ(Stream(again), Stream(context));
    EXPECT_EQ(DPKGetObjectCount(again, DPK_ANY_OBJECT, 0), DPKGetObjectCount(context, DPK_ANY_OBJECT, 0));

    // Both models are solved on their own and then compared under the same handles, which shows
    // that the loaded one also behaves like the first and not just looks like it.
    DPKApplyChanges(context);
    DPKApplyChanges(again);
    for (DPKHandle object = DPKGetFirstObject(context, DPK_ANY_GEOMETRY, 0); object;
         object = DPKGetNextObject(context, DPK_ANY_GEOMETRY, 0, object))
        for (int32_t i = 0; i < DPKGetObjectParamCount(context, object); ++i)
            EXPECT_NEAR(DPKGetObjectParam(again, object, i), DPKGetObjectParam(context, object, i), 1e-5)
                << object << " " << i;
    DPKRemoveContext(again);
}

TEST_F(Exchange, HasTheLayoutThatOtherProgramsRead) {
    EXPECT_EQ(Stream(context).size(), 36u);
    DPKSaveContextToFile(context, path.c_str());
    // A file carries 20 bytes more than the stream of the same empty context, 56 against 36.
    EXPECT_EQ(ReadFile(path).size(), 56u);
    // The length of 8 is given because the text holds zeros and would otherwise end after the
    // fifth byte.
    EXPECT_EQ(ReadFile(path).substr(0, 8), std::string("DPK1\1\0\0\0", 8));

    DPKRemoveContext(context);
    context = DPKCreateContext(1e-3, 1e-4);
    Point(1, 2);
    const std::string stream = Stream(context);
    double linear = 0;
    // The tolerance fills bytes 28 to 35, the last of the 36-byte header. It is copied out because
    // a double at offset 28 need not be aligned.
    std::memcpy(&linear, stream.data() + 28, sizeof linear);
    EXPECT_EQ(linear, 1e-3) << "the tolerance of now";
    DPKContext again = DPKCreateContextFromBuffer(stream.data(), nullptr);
    EXPECT_EQ(Stream(again), stream);
    // The one point in the stream has handle 1, so a context that is read back must go on with 2
    // and not hand out 1 again.
    EXPECT_EQ(DPKCreatePoint(again, std::vector<double>{0, 0}.data()), 2u);
    DPKRemoveContext(again);
}

TEST_F(Exchange, KeepsEveryHandleThatAContextTakes) {
    const double place[] = {1, 2};
    // The highest handle that is taken is 4194303, which is 2^22 - 1. The other two are refused,
    // so just one point is counted below.
    for (const DPKHandle handle : {4194303u, 4194304u, 10000000u})
        DPKCreateObject(context, DPK_POINT, handle, 2, place, 0, nullptr, 0, nullptr);
    DPKContext again = DPKCreateContextFromBuffer(Stream(context).data(), nullptr);
    EXPECT_EQ(DPKGetObjectCount(context, DPK_POINT, 0), 1);
    EXPECT_EQ(DPKGetObjectCount(again, DPK_POINT, 0), 1);
    EXPECT_EQ(DPKGetObjectType(again, 4194303), DPK_POINT);
    DPKRemoveContext(again);
}

TEST_F(Exchange, KeepsAFixedSetInAnotherOne) {
    const DPKHandle spare = Point(0, 0), inner = RigidSet({Point(1, 2), Point(4, 6)});
    const DPKHandle outer = RigidSet({Point(7, 7), inner});
    DPKRemoveObject(context, spare);
    // The fixation takes over the freed handle, so it has a lower number than the set it refers
    // to. In order of handles it would come before that set.
    EXPECT_EQ(DPKCreateFixation(context, inner), spare);
    // Older streams begin with the lowest handle.
    std::string stream = Stream(context), old = stream;
    constexpr std::size_t header = 36, fixation = 28;
    // Moves the last 28 bytes, the record of the fixation, to just behind the header. The reader
    // then meets a reference to a set that it has not read yet.
    std::rotate(old.begin() + header, old.end() - fixation, old.end());
    for (const std::string& bytes : {stream, old}) {
        DPKContext again = DPKCreateContextFromBuffer(bytes.data(), nullptr);
        EXPECT_EQ(DPKGetObjectRefCount(again, outer), 2);
        EXPECT_EQ(DPKGetObjectType(again, spare), DPK_FIXATION);
        DPKRemoveContext(again);
    }
}

// The application hands over its own data as bytes and gets them back.
int32_t KeepText(DPKContext, DPKHandle, int32_t request, void* data) {
    static const char text[] = "a text";
    // The reference is formed for any request, but its fields are touched only for the two that
    // carry this data.
    auto& asked = *static_cast<DPKDataRequest*>(data);
    if (request == DPK_REQUEST_SAVE_DATA) {
        asked.bytes = text;
        // An object without user data saves no bytes. Otherwise the length is 7, since sizeof
        // counts the closing zero, and so the text can be read as a C string after loading.
        asked.length = asked.userData ? sizeof text : 0;
        return 0;
    }
    if (request != DPK_REQUEST_LOAD_DATA) return 1;
    // The length is compared first, so that memcmp never reads past shorter bytes.
    const bool isSame = asked.length == sizeof text && std::memcmp(asked.bytes, text, sizeof text) == 0;
    asked.userData = isSame ? const_cast<char*>(text) : nullptr;
    return 0;
}

TEST_F(Exchange, KeepsTheApplicationsData) {
    DPKContext told = DPKCreateContextWithCallback(1e-6, 1e-6, KeepText);
    const double place[] = {1, 2};
    const DPKHandle with = DPKCreatePoint(told, place), without = DPKCreatePoint(told, place);
    // Any pointer other than null will do here: KeepText saves its own text and not what the
    // pointer leads to.
    DPKSetObjectUserData(told, with, this);
    ASSERT_EQ(DPKSaveContextToFile(told, path.c_str()), 0);
    DPKContext again = DPKLoadContextFromFile(path.c_str(), KeepText);
    EXPECT_STREQ(static_cast<const char*>(DPKGetObjectUserData(again, with)), "a text");
    EXPECT_EQ(DPKGetObjectUserData(again, without), nullptr);
    DPKRemoveContext(again);
    DPKRemoveContext(told);
}

TEST_F(Exchange, KeepsParabolasAndHyperbolas) {
    const double location[] = {1, 2}, direction[] = {0, 1}, place[] = {3, 3.5};
    const DPKHandle curves[] = {DPKCreateCurveParabola(context, 0.5, location, direction, -3, 3),
                                DPKCreateCurveHyperbola(context, 5, 1.25, location, direction, -1, 1)};
    for (const DPKHandle curve : curves) {
        DPKCreateFixation(context, curve);
        DPKCreateIncidence(context, DPKCreatePoint(context, place), curve);
    }
    ASSERT_EQ(DPKSaveContextToFile(context, path.c_str()), 0);
    // These curves load without a callback, so the stream alone must describe them.
    DPKContext again = DPKLoadContextFromFile(path.c_str(), nullptr);
    ASSERT_TRUE(again);
    EXPECT_EQ(Stream(again), Stream(context));
    EXPECT_EQ(DPKGetObjectCount(again, DPK_CURVE, 0), 2);
    EXPECT_EQ(DPKApplyChanges(again), DPK_OK);
    EXPECT_TRUE(DPKGetStatus(again) & DPK_STATUS_SATISFIED);
    const DPKHandle point = DPKGetFirstObject(again, DPK_POINT, 0);
    const double x = DPKGetObjectParam(again, point, 0) - 1, y = DPKGetObjectParam(again, point, 1) - 2;
    // With 0.5 as focal length the parabola is y = x*x / (4 * 0.5) in its own frame, whose origin
    // is (1, 2). The point starts there at (2, 1.5), where the curve has 2, so the solver has to
    // move it.
    EXPECT_NEAR(y, x * x / 2, 2e-6);
    DPKRemoveContext(again);
}

TEST_F(Exchange, DamagedFilesGiveNothingOrASoundModel) {
    // Every byte of a small model; a large one in steps that meet each field of a record sooner or later.
    const DPKHandle members[] = {Point(1, 2), Point(4, 6)};
    DPKCreateDistance(context, 5, members[0], members[1]);
    DPKCreateRigidSet(context, 2, members);
    for (const std::size_t step : {1, 11}) {
        DPKSaveContextToFile(context, path.c_str());
        // Load writes to the same path, so the sound bytes must be in memory before the first
        // damaged file replaces them.
        const std::string sound = ReadFile(path);
        // A file cut short at any length tried, 0 included, must be refused.
        for (std::size_t length = 0; length < sound.size(); length += step)
            EXPECT_EQ(Load(sound.substr(0, length)), nullptr) << length;
        for (std::size_t at = 0; at < sound.size(); at += step)
            for (const char change : {'\x01', '\x80', '\xFF'}) {
                std::string damaged = sound;
                damaged[at] = static_cast<char>(damaged[at] ^ change);
                DPKContext read = Load(damaged);
                // Both outcomes are allowed: a refusal, or a context that can be solved, in the
                // small model, and removed.
                if (!read) continue;
                if (step == 1) DPKApplyChanges(read);
                DPKRemoveContext(read);
            }
        // Fills the same context for the second round, which saves it afresh and takes every
        // eleventh byte.
        CreateFullModel(context);
    }
}

TEST_F(Exchange, AFullDiskKeepsTheOldFile) {
    Point(1, 2);
    ASSERT_EQ(DPKSaveContextToFile(context, path.c_str()), 0);
    const std::string old = ReadFile(path);
    CreateFullModel(context);
    // The limit on file size holds for a whole process, so it is set in a child and the test
    // itself can go on writing.
    const pid_t child = fork();
    if (child == 0) {
        // By default this signal ends a process that writes past its limit. Ignored, it lets the
        // write fail with an error that the save can report.
        std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{500, 500};
        setrlimit(RLIMIT_FSIZE, &limit);
        // The result of the save becomes the exit status. _exit skips destructors and exit
        // handlers, so the child does not delete the file that the parent is about to compare.
        _exit(DPKSaveContextToFile(context, path.c_str()));
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 1);
    // A failed save must leave the earlier file as it was, byte for byte.
    EXPECT_EQ(ReadFile(path), old);
    EXPECT_EQ(DPKSaveContextToFile(context, "/nowhere/at/all.dkx"), 1);
    EXPECT_EQ(DPKLoadContextFromFile("/nowhere/at/all.dkx", nullptr), nullptr);
}

} // namespace
