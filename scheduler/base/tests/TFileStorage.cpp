#include "scheduler/base/TFileStorage.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

std::string saved(const TFileStorage& storage) {
    std::ostringstream out;
    storage.save(out);
    return out.str();
}

TFileStorage loaded(const std::string& text) {
    std::istringstream in(text);
    TFileStorage storage;
    storage.load(in);
    return storage;
}

std::string composed(const TFSIniSection& section) { return std::string(section.asString().view()); }

} // namespace

TEST(TFileStorage, WrittenFile) {
    TFileStorage storage("Scheduler Data");
    TFSIniSection common;
    common.setInt("Version", 17);
    common.compose(storage["COMMON"]);
    storage["EMPTY"];
    EXPECT_EQ(saved(storage), "# This is the generated Scheduler Data file\n"
                              "# Do not edit or alter this file manually\n"
                              "\n"
                              "[COMMON]\n"
                              "Version=17\n"
                              "\n");
}

TEST(TFileStorage, ReadFile) {
    const TFileStorage storage =
        loaded("# comment\n\n[JOBSHIERARCHY]\n1,2\n\n[]\nlost\n[JOBS]\n [A]\n[B\n[C]\r\n[JOBS]\nsecond");
    ASSERT_EQ(storage.getCount(), 3);
    EXPECT_EQ(storage.find("JOBSHIERARCHY")->asString(), "1,2\r\n\r\n");
    EXPECT_EQ(storage.find("JOBS")->asString(), " [A]\r\n[B\r\n[C]\r\r\n");
    EXPECT_EQ(storage.find("jobs"), nullptr);
    EXPECT_EQ(storage.findNextSub("JOBS")->key, "JOBSHIERARCHY");
    EXPECT_EQ(storage.findNextSub("X"), nullptr);
    EXPECT_EQ(storage.findNextSub(""), nullptr);
    EXPECT_EQ(loaded("no section\n").getCount(), 0);
}

TEST(TFileStorage, IniEntries) {
    TFSIniSection section;
    section.asString("a=1\r\nb=2\r\na=3\r\nc\r\nd=\r\ne=x=y\r\nf=\"x=y\"\r\n");
    EXPECT_EQ(composed(section), "a=3\r\nb=2\r\nf=\"x=y\"\r\n");
    EXPECT_EQ(section.getInt("a", 7), 3);
    EXPECT_EQ(section.getInt("missing", 7), 7);
    EXPECT_EQ(section.getString("f", ""), "x=y");
    EXPECT_TRUE(section.getUid("missing").isEmpty());
}

TEST(TFileStorage, IniValuesSurvive) {
    for (char separator : {'=', ','}) {
        TFSIniSection section(separator);
        int number = 0;
        for (const char* value : {"", "=", "\"", "a=\"b\"", "x,y", " blank ", "\"\"", "Größe"})
            section.setString("key " + dstring(++number), value);
        section.setString("a=b,c", "odd key");
        section.setUid("id", TUid(1, 1, 0, 1));
        TFileStorage storage;
        section.compose(storage["X"]);
        const TFSIniSection read(*loaded(saved(storage)).find("X"), separator);
        EXPECT_EQ(composed(read), composed(section));
        EXPECT_EQ(read.entries().getCount(), 10);
        EXPECT_EQ(read.getUid("id"), TUid(1, 1, 0, 1));
    }
}

TEST(TFileStorage, Tables) {
    TFSTableSection table;
    table.asString("1,,3\r\n\r\n1,2,\r\n");
    ASSERT_EQ(table.getCount(), 2);
    EXPECT_EQ(table.getAt(0)->getInt(1, 9), 0);
    EXPECT_EQ(table.getAt(0)->getString(1, "default"), "");
    EXPECT_EQ(table.getAt(1)->getString(2, "default"), "default");
    EXPECT_EQ(table.getAt(1)->getInt(1, 9), 2);
    EXPECT_EQ(table.getAt(1)->getInt(-1, 9), 9);
    const TFSTableSection copy = table;
    (*table.getAt(0))[3] = "new";
    EXPECT_EQ(table.asString(), "1,,3,new\r\n1,2\r\n");
    EXPECT_EQ(copy.asString(), "1,,3\r\n1,2\r\n");
}

TEST(TFileStorage, MemoIsTheLinesAsOneText) {
    const TFSLines lines(dstring("a\r\n\r\nb"));
    const TFSMemoSection memo(lines);
    EXPECT_EQ(memo.text(), "a\r\n\r\nb\r\n");
    EXPECT_EQ(memo.compose()->getCount(), 3);
}

// Whatever happened to a file, reading it ends, stays in memory and gives something that can be written.
TEST(TFileStorage, DamagedFiles) {
    const std::string sound =
        "# header\n\n[COMMON]\nVersion=17\nName=\"a \"\"b\"\" = c\"\n\n[JOBS]\n"
        "{00000001-0001-3000-8000-000000000001},\"x,y\",,3\n1,2,\n\n[VALUES]\n000000FF,[1, 3]\n\n";
    const auto read = [](const std::string& text) {
        TFileStorage storage = loaded(text);
        for (const auto& [name, lines] : storage) {
            const TFSIniSection section(lines);
            section.getInt("Version", 0);
            const TFSTableSection table(lines);
            for (const TFSTableRow* row : table) row->getUid(0), row->getInt(3, 0);
            table.asString();
        }
        EXPECT_EQ(saved(loaded(saved(storage))).find('\0'), std::string::npos);
    };
    for (std::size_t i = 0; i < sound.size(); ++i) {
        read(sound.substr(0, i));
        for (char c : {'\0', '"', '[', ']', '\n', ',', '\xFF'}) {
            std::string changed = sound;
            changed[i] = c;
            read(changed);
        }
    }
}
