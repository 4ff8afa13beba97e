#include "scheduler/base/files.h"

#include "scheduler/base/paths.h"
#include "scheduler/base/platform.h"
#include "scheduler/base/tests/support/TempFolder.h"

#include <gtest/gtest.h>
#include <iterator>
#include <ostream>

TEST(Paths, Parts) {
    struct Row {
        const char *path, *folder, *file, *extension, *withQxp;
    };
    const Row rows[] = {
        {"C:\\a\\b.txt", "C:\\a\\", "b.txt", ".txt", "C:\\a\\b.qxp"},
        {"C:\\x\\", "C:\\x\\", "", "", "C:\\x\\.qxp"},
        {"/home/u/a.b.c", "/home/u/", "a.b.c", ".c", "/home/u/a.b.qxp"},
        {"/home/u.v/plain", "/home/u.v/", "plain", "", "/home/u.v/plain.qxp"},
        {"name", "", "name", "", "name.qxp"},
    };
    for (const Row& row : rows) {
        EXPECT_EQ(XPExtractDirName(row.path), row.folder);
        EXPECT_EQ(XPExtractFileName(row.path), row.file);
        EXPECT_EQ(XPGetFileExt(row.path), row.extension);
        EXPECT_EQ(XPChangeFileExt(row.path, "qxp"), row.withQxp);
    }
    EXPECT_EQ(XPChangeFileExt("a.txt", ""), "a");
}

TEST(Paths, RelativePathsLeadBack) {
    struct Row {
        const char *path, *base, *relative;
    };
    const Row rows[] = {
        {"C:\\proj\\data\\x.qxp", "C:\\proj\\sessions\\s.qxs", "../data/x.qxp"},
        {"C:\\A\\x.txt", "c:\\a\\y.txt", "C:\\A\\x.txt"},
        {"C:\\A\\x.txt", "C:\\a\\y.txt", "x.txt"},
        {"/home/u/data/x.qxp", "/home/u/s.qxs", "data/x.qxp"},
        {"/home/U/x.qxp", "/home/u/s.qxs", "../U/x.qxp"},
        {"/home/users/x.qxp", "/home/user/deep/s.qxs", "../../users/x.qxp"},
        {"/x.qxp", "/home/u/s.qxs", "../../x.qxp"},
    };
    for (const Row& row : rows) EXPECT_EQ(XPGetRelativePath(row.path, row.base), row.relative);
    for (const char* path : {"/home/u/data/x.qxp", "/home/U/x.qxp", "/x.qxp"})
        EXPECT_EQ(XPGetFullPath(XPGetAbsolutePath(XPGetRelativePath(path, "/home/u/s.qxs"), "/home/u/s.qxs")), path);
    EXPECT_EQ(XPGetAbsolutePath("..\\data\\x.qxp", "/home/u/s.qxs"), "/home/u/../data/x.qxp");
    const std::string deep = "/" + std::string(3000, 'd') + "/x";
    EXPECT_EQ(XPGetFullPath(deep.c_str()).view(), deep);
}

std::string found(const TempFolder& folder, const char* pattern, bool recursive) {
    TFileNames files;
    files.findFiles(folder.path(), pattern, recursive);
    std::string all;
    for (const dstring& file : files) (all += file.view().substr(folder.path().len())) += ' ';
    return all;
}

TEST(Paths, FindingFiles) {
    const TempFolder folder;
    for (const char* name : {"b.msg", "A.MSG", "c.msg~", "sub/d.msg", "sub/x/e.Msg", "sub.msg/f.msg", "plain"})
        folder.write(name, "");
    std::filesystem::create_directory_symlink(folder / "", folder / "sub/again");
    EXPECT_EQ(found(folder, "*.msg", false), "A.MSG b.msg ");
    EXPECT_EQ(found(folder, "*.msg", true), "A.MSG b.msg sub/d.msg sub/x/e.Msg sub.msg/f.msg ");
    EXPECT_EQ(found(folder, "*.*", false), "A.MSG b.msg c.msg~ plain ");
    EXPECT_EQ(found(folder, "?l*n", false), "plain ");

    XPFindFile missing(folder.path("missing"), "");
    EXPECT_EQ(missing.getName(), "");
    EXPECT_FALSE(missing.isFile());
    EXPECT_FALSE(missing.next());
}

TEST(Paths, WildcardsOfNames) {
    struct Row {
        const char *pattern, *name;
        bool matches;
    };
    const Row rows[] = {{"*", "any", true},       {"*", "", true},           {"ab", "ab", true},
                        {"ab", "abc", true},      {"ab", "abcd", false},     {"a?c", "abc", true},
                        {"*.txt", "a.txt", true}, {"*.txt", "a.doc", false}, {"a*b*c", "axxbyyc", true},
                        {"AB", "ab", false},      {"abcd", "ab", false},     {"*???", "ab", false}};
    for (const Row& row : rows)
        EXPECT_EQ(isNameMatched(row.pattern, row.name), row.matches) << row.pattern << ' ' << row.name;
    EXPECT_TRUE(isPathWild("a?b"));
    EXPECT_FALSE(isPathWild("ab"));
}

TEST(Files, TextFromWindows) {
    const TempFolder folder;
    std::istringstream in = openText(folder.write("text", "\xEF\xBB\xBF"
                                                          "a\r\nb\rc\n\r"));
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(in), {}), "a\nb\rc\n\r");
    EXPECT_TRUE(openText(folder.write("empty", "")));
    EXPECT_FALSE(openText(folder.path("missing")));
    EXPECT_FALSE(openText(folder.path()));
}

TEST(Files, ReplacingKeepsTheOldFileUntilTheNewOneIsWhole) {
    const TempFolder folder;
    folder.write("file", "old");
    std::filesystem::permissions(folder / "file", std::filesystem::perms(0640));
    std::filesystem::create_symlink("file", folder / "link");
    EXPECT_FALSE(
        replaceFile(folder.path("file"), [](std::ostream& out) { (out << "half").setstate(std::ios::badbit); }));
    EXPECT_EQ(folder.read("file"), "old");
    EXPECT_TRUE(replaceFile(folder.path("link"), [](std::ostream& out) { out << "new"; }));
    EXPECT_EQ(folder.read("file"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
    EXPECT_EQ(std::filesystem::status(folder / "file").permissions(), std::filesystem::perms(0640));
    EXPECT_TRUE(replaceFile(folder.path("fresh"), [](std::ostream& out) { out << "x"; }));
    EXPECT_FALSE(replaceFile(folder.path("missing/file"), [](std::ostream&) {}));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / ""), {}), 3);
}

TEST(Files, RunningPrograms) {
    EXPECT_EQ(executeWait("sh -c \"exit 3\""), 3);
    EXPECT_EQ(executeWait("no-such-program x"), 1);
    EXPECT_EQ(executeWait(""), 1);
    const TempFolder folder;
    const dstring odd = folder.path("a b;$(x)");
    EXPECT_EQ(executeWait("touch \"" + odd + "\""), 0);
    EXPECT_TRUE(folder.has("a b;$(x)"));
}

TEST(Files, Updates) {
    const TempFolder folder;
    folder.write("prog.exe", "old");
    EXPECT_TRUE(updateFile(folder.write("prog.exe.new", "new")));
    EXPECT_EQ(folder.read("prog.exe"), "new");
    EXPECT_FALSE(folder.has("prog.exe.new"));

    EXPECT_FALSE(updateFile(folder.path("prog.exe.new"))); // missing: the target stays
    EXPECT_TRUE(folder.has("prog.exe"));
    EXPECT_FALSE(updateFile(folder.write("dir.d/README", "")));
    EXPECT_TRUE(folder.has("dir.d/README"));
}

// The archive holds "prog [1].new" and "other".
TEST(Files, UpdatesFromArchives) {
    if (executeWait("unzip -v -qq") == 1) GTEST_SKIP() << "unzip is not installed";
    const TempFolder folder;
    std::filesystem::copy(TEST_DATA "/update.zip", folder / "prog [1].new.ZIP");
    folder.write("prog [1]", "old");
    EXPECT_TRUE(updateFile(folder.path("prog [1].new.ZIP")));
    EXPECT_EQ(folder.read("prog [1]"), "new\n");
    EXPECT_FALSE(folder.has("prog [1].new.ZIP"));
    EXPECT_FALSE(folder.has("other"));

    folder.write("bad.new.zip", "no archive");
    folder.write("bad", "old");
    EXPECT_FALSE(updateFile(folder.path("bad.new.zip")));
    EXPECT_EQ(folder.read("bad"), "old");
    EXPECT_TRUE(folder.has("bad.new.zip"));
}

TEST(Platform, Services) {
    unsigned char time[8];
    XPGetCurrentTime(time);
    std::uint64_t steps = 0;
    for (int i = 7; i >= 0; --i) steps = steps << 8 | time[i];
    EXPECT_NEAR(double(steps) / 1e7 - 11644473600.0, double(std::time(nullptr)), 5);

    XPUuid id, read;
    XPUuidCreate(&id);
    char text[37];
    XPUuidToString(&id, text);
    EXPECT_TRUE(XPUuidFromString(text, &read));
    EXPECT_EQ(XPUuidCompare(&id, &read), 0);
    EXPECT_FALSE(XPUuidFromString("x", &read));
    EXPECT_TRUE(XPUuidEqual(&id, &read));
    EXPECT_TRUE(XPSetPriority(ppIdle)); // that much anybody may do
    EXPECT_EQ(XPGetPriority(), ppIdle);
    const dstring temp = getTempFile();
    EXPECT_TRUE(std::filesystem::exists(temp.str()));
    std::filesystem::remove(temp.str());
}
