/*
 * Saves into a real temporary folder and checks what a caller, a colleague or another program
 * finds there afterwards. The fixture gives each test a fresh folder with one file that says
 * "old"; the tests call ReplaceFile and compare contents, permissions, errno and the listing of
 * the folder, which also shows leftovers. Where a test has to change its user, limit file sizes or
 * be killed, a forked child does the saving and the parent judges by its exit status or by what it
 * leaves on disk.
 */
#include "solver/foundation/ReplaceFile.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <set>
#include <sstream>

#include <grp.h>
#include <sys/resource.h>
#include <sys/wait.h>

namespace {

namespace fs = std::filesystem;

class ReplacingAFile : public testing::Test {
protected:
    void SetUp() override {
        std::string name = fs::temp_directory_path() / "replaceXXXXXX";
        // mkdtemp overwrites the six X in place, so it needs the string's own writable buffer.
        folder = mkdtemp(name.data());
        file = folder / "plan.qxp";
        std::ofstream(file) << "old";
    }
    void TearDown() override { fs::remove_all(folder); }

    static std::string read(const fs::path& path) {
        std::ostringstream all;
        all << std::ifstream(path).rdbuf();
        return all.str();
    }
    std::set<std::string> names() const {
        std::set<std::string> all;
        for (const auto& each : fs::directory_iterator(folder)) all.insert(each.path().filename());
        return all;
    }

    fs::path folder, file;
};

TEST_F(ReplacingAFile, KeepsWhoMayUseIt) {
    for (const mode_t mode : {0600, 0640, 0664, 0666}) {
        ASSERT_EQ(chmod(file.c_str(), mode), 0);
        const bool mayGive = geteuid() == 0 && chown(file.c_str(), 1234, 2345) == 0;
        struct stat before, after;
        stat(file.c_str(), &before);
        ASSERT_TRUE(ReplaceFile(file, "new"));
        stat(file.c_str(), &after);
        EXPECT_EQ(after.st_mode, before.st_mode);
        EXPECT_EQ(after.st_uid, before.st_uid);
        EXPECT_EQ(after.st_gid, before.st_gid) << mayGive;
        // Another inode proves that a new file took the place of the old one, instead of the old
        // one being written over.
        EXPECT_NE(after.st_ino, before.st_ino);
    }
    // A new one as any program makes it.
    std::ofstream(folder / "other") << "x";
    // Both are made under the same umask, so the comparison holds whatever the umask is.
    ASSERT_TRUE(ReplaceFile(folder / "fresh", "new"));
    EXPECT_EQ(fs::status(folder / "fresh").permissions(), fs::status(folder / "other").permissions());
}

// Two colleagues of one group, neither of whom may give files away.
TEST_F(ReplacingAFile, ColleaguesSaveInTurn) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can be two users";
    constexpr gid_t team = 2345;
    ASSERT_EQ(chown(folder.c_str(), 1001, team) | chmod(folder.c_str(), 0770), 0);
    ASSERT_EQ(chown(file.c_str(), 1001, team) | chmod(file.c_str(), 0660), 0);
    // The child gives up root for good, hence the fork. Groups have to be set before setuid, which
    // takes away the right to set them. The team is just a supplementary group here; the primary
    // one is the user's own.
    const auto saveAs = [&](uid_t user) {
        const pid_t child = fork();
        if (child == 0) {
            const bool isUser = setgroups(1, &team) == 0 && setgid(user) == 0 && setuid(user) == 0;
            _exit(isUser && ReplaceFile(file, std::to_string(user)) ? 0 : 1);
        }
        int status = 0;
        waitpid(child, &status, 0);
        return status == 0;
    };
    // Each save meets a file that belonged to, or was last saved by, the other colleague.
    for (const uid_t user : {1002, 1001, 1002}) {
        EXPECT_TRUE(saveAs(user)) << user;
        EXPECT_EQ(read(file), std::to_string(user));
    }
}

TEST_F(ReplacingAFile, FollowsLinks) {
    fs::create_directory(folder / "deep");
    // A relative link counts from the folder it lies in: first leads to deep/second, and that to
    // deep/../plan.qxp.
    fs::create_symlink("../plan.qxp", folder / "deep/second");
    fs::create_symlink("deep/second", folder / "first");
    ASSERT_TRUE(ReplaceFile(folder / "first", "new"));
    EXPECT_EQ(read(file), "new");
    EXPECT_TRUE(fs::is_symlink(folder / "first") && fs::is_symlink(folder / "deep/second"));

    fs::create_symlink("not/yet", folder / "open");
    fs::create_directory(folder / "not");
    ASSERT_TRUE(ReplaceFile(folder / "open", "made"));
    EXPECT_EQ(read(folder / "not/yet"), "made");
}

TEST_F(ReplacingAFile, RefusesWhatIsNoFile) {
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    fs::create_symlink("/dev/null", folder / "device");
    fs::create_symlink("round", folder / "round");
    const auto before = names();
    for (const fs::path& path :
         {folder, folder / "pipe", folder / "device", folder / "round", folder / "no/such", {}}) {
        // Cleared each time, so that a value other than 0 must come from this very call.
        errno = 0;
        EXPECT_FALSE(ReplaceFile(path, "new")) << path;
        EXPECT_NE(errno, 0) << path;
    }
    EXPECT_EQ(names(), before);
}

TEST_F(ReplacingAFile, AFullDiskLeavesTheOldOne) {
    const pid_t child = fork();
    if (child == 0) {
        // Writing past the limit raises SIGXFSZ, which would end the child; ignored, it lets write
        // fail with EFBIG instead. The exit code is 1 for a save that claims success and 2 for a
        // failure with another errno.
        std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{10'000, 10'000};
        setrlimit(RLIMIT_FSIZE, &limit);
        _exit(ReplaceFile(file, std::string(20'000, 'x')) ? 1 : errno == EFBIG ? 0 : 2);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(read(file), "old");
    EXPECT_EQ(names(), std::set<std::string>{"plan.qxp"});
}

TEST_F(ReplacingAFile, TheNextSaveTidiesUpAfterAKilledOne) {
    // Different letters and lengths, so that a mixed or shortened file equals neither.
    const std::string contents[] = {std::string(2'000'000, 'a'), std::string(3'000'000, 'b')};
    ASSERT_TRUE(ReplaceFile(file, contents[0]));
    std::size_t most = 0;
    for (int delay = 0; delay < 20; ++delay) {
        const pid_t child = fork();
        if (child == 0)
            for (int i = 0;; ++i) ReplaceFile(file, contents[i % 2]);
        usleep(1000 + 300 * delay);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        const std::string now = read(file);
        ASSERT_TRUE(now == contents[0] || now == contents[1]) << now.size();
        most = std::max(most, names().size());
    }
    // Two names mean plan.qxp and one leftover. Three would mean that a later save didn't remove
    // an earlier leftover, one that no kill came in the middle.
    EXPECT_EQ(most, 2u) << "no save was killed half-way, or its rest stayed after the next one";

    // Other files stay, and so does what another program is just writing.
    const int running = open((folder / "plan.qxp.0123abcd.new").c_str(), O_CREAT | O_WRONLY, 0600);
    ASSERT_EQ(flock(running, LOCK_EX), 0);
    const std::set<std::string> others = {"plan.qxp", "plan.qxp.0123abcd.new", "plan.qxp.new", "plan.qxp.mine.new",
                                          "myplan.qxp.0123abcd.new"};
    for (const std::string& name : others) std::ofstream(folder / name, std::ios::app).flush();
    ASSERT_TRUE(ReplaceFile(file, "new"));
    EXPECT_EQ(names(), others);
    // Closing gives up the lock. The file now counts as a leftover, and the next save takes it
    // away: four of five names remain.
    close(running);
    ASSERT_TRUE(ReplaceFile(file, "newer"));
    EXPECT_EQ(names().size(), others.size() - 1);
}

} // namespace
