// Each starter on a small medium of its own, with a stand-in for the desktop's opener.

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

void write(const fs::path& path, const std::string& text, bool executable) {
    fs::create_directories(path.parent_path());
    std::ofstream(path) << text;
    if (executable) fs::permissions(path, fs::perms::owner_all);
}

// Waits up to five seconds (500 times 10 ms), because a starter ends before its target has run.
// The shell creates the file before echo fills it, hence the short extra wait. If no file appears,
// the line is empty and the comparison fails.
std::string waitFor(const fs::path& path) {
    for (int i = 0; i < 500 && !fs::exists(path); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    std::string line;
    std::ifstream in(path);
    std::getline(in, line);
    return line;
}

} // namespace

TEST(Starters, OpenTheirTargets) {
    // The starters are expected in the directory of this test program.
    const fs::path programs = fs::read_symlink("/proc/self/exe").parent_path();
    const fs::path medium = fs::temp_directory_path() / ("medium" + std::to_string(getpid()));
    write(medium / "tools/xdg-open", "#!/bin/sh\necho opened $1 > ../said\n", true);
    write(medium / "scheduler/qxui", "#!/bin/sh\necho scheduler runs > ../said\n", true);
    // Not executable, so it runs only if the starter hands it to a shell.
    write(medium / "sketch/start-sketch.sh", "echo sketch runs > ../said\n", false);
    write(medium / "documents/scheduler-manual.pdf", "%PDF", false);
    fs::create_directories(medium / "bin");

    const struct {
        const char* starter;
        const char* said;
    } cases[] = {{"start-scheduler", "scheduler runs"},
                 {"start-sketch", "sketch runs"},
                 {"manual-scheduler", "opened ../documents/scheduler-manual.pdf"}};
    for (const auto& [starter, said] : cases) {
        // Otherwise waitFor could read what the previous case left.
        fs::remove(medium / "said");
        const std::string command = "cd '" + (medium / "bin").string() + "' && PATH='" + (medium / "tools").string() +
                                    "':$PATH '" + (programs / starter).string() + "'";
        // The status tells nothing about the target; only the file shows what ran.
        EXPECT_EQ(std::system(command.c_str()), 0) << starter;
        EXPECT_EQ(waitFor(medium / "said"), said) << starter;
    }
    // Nothing there, and nobody to open it: still a success.
    const std::string alone = "cd / && PATH= '" + (programs / "slides").string() + "'";
    EXPECT_EQ(std::system(alone.c_str()), 0);
    fs::remove_all(medium);
}
