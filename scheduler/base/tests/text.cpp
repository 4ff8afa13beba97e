#include "scheduler/base/text.h"

#include <gtest/gtest.h>
#include <sstream>

TEST(Text, LineEnds) {
    dstring text = "a\r\nb\n\n";
    EXPECT_EQ(normalize(text, false), "a\nb\n\n");
    EXPECT_EQ(normalize(text, true), "a\nb\n");
    dstring blank;
    EXPECT_EQ(normalize(blank, true), "");
    dstring windows;
    EXPECT_EQ(denormalize(windows, "a\nb"), "a\r\nb");
    dstring indented = "  a b  ";
    EXPECT_EQ(trim(indented), "a b  ");
    std::istringstream in("\r\nx");
    skipeol(in);
    EXPECT_EQ(in.get(), 'x');
}

TEST(Text, CaseOfAllAlphabetsKeepsTheLength) {
    struct Row {
        const char *text, *lower, *upper;
    };
    for (const Row& row :
         {Row{"Job 12", "job 12", "JOB 12"}, Row{"Größe É", "größe é", "GRÖßE É"}, Row{"Проект", "проект", "ПРОЕКТ"},
          Row{"\xC4\xF6\x8A", "\xE4\xF6\x9A", "\xC4\xD6\x8A"}}) { // no UTF-8: the code page
        EXPECT_EQ(dstring(row.text).lower(), row.lower);
        EXPECT_EQ(dstring(row.text).upper(), row.upper);
    }
}

TEST(Text, ForDisplay) {
    EXPECT_EQ(toUTF8("Größe 5 €"), "Größe 5 €");
    EXPECT_EQ(toUTF8("Gr\xF6\xDF"
                     "e 5 \x80 \x84x\x93"),
              "Größe 5 € „x“");
    EXPECT_EQ(toUTF8(""), "");
}

std::string cellsOf(const char* line) {
    TDArray<dstring> cells;
    cells.append(new dstring("old"));
    decodeFromCSV(line, cells, ',');
    std::string all = std::to_string(cells.getCount()) + ":";
    for (const dstring* cell : cells) (all += cell->view()) += '|';
    return all;
}

TEST(Text, Cells) {
    struct Row {
        const char *line, *cells;
    };
    for (const Row& row : {Row{"", "0:"}, Row{"a,b,", "2:a|b|"}, Row{"\"a\",b,", "3:a|b||"}, Row{"a,,b", "3:a||b|"},
                           Row{"1,\"x,y\",3", "3:1|x,y|3|"}, Row{"\"say \"\"hi\"\"\",2", "2:say \"hi\"|2|"},
                           Row{"\"open,1", "1:open,1|"}})
        EXPECT_EQ(cellsOf(row.line), row.cells) << row.line;
}

TEST(Text, CellsSurviveWritingAndReading) {
    const char* values[] = {"plain", "", "a,b", "\"", "\"\"quoted\"\",", " blank ", "=\\n"};
    TDArray<dstring> cells;
    for (const char* value : values) cells.append(new dstring(value));
    dstring line;
    encodeToCSV(line, cells, ',');
    TDArray<dstring> read;
    decodeFromCSV(line, read, ',');
    ASSERT_EQ(read.getCount(), cells.getCount());
    for (int i = 0; i < read.getCount(); ++i) EXPECT_EQ(*read.getAt(i), *cells.getAt(i));
}

TEST(Text, Codes) {
    char buffer[16] = {};
    EXPECT_EQ(x2c("ff"), 255);
    EXPECT_EQ(x2c("FF"), 255);
    EXPECT_EQ(std::string(c2x(buffer, 171), 2), "ab");
    EXPECT_STREQ(n2x(buffer, 255, 4), "00ff");
    const char bytes[] = {0x12, 0x34};
    EXPECT_EQ(std::string(b2x(buffer, bytes, 4), 4), "3412");
    char back[2];
    EXPECT_EQ(std::string(x2b("3412", back, 4), 2), std::string(bytes, 2));
    EXPECT_EQ(x2l("00000102"), 258u);
}

TEST(Text, Escapes) {
    struct Row {
        const char *escaped, *plain;
    };
    for (const Row& row : {Row{"\\101", "A"}, Row{"\\q", "q"}, Row{"a\\", "a"}, Row{"\\x41g", "Ag"},
                           Row{"\\n\\t\\\\", "\n\t\\"}, Row{"\\x", ""}, Row{"\\1012", "A2"}}) {
        dstring text = row.escaped;
        EXPECT_EQ(unescapeCPP(text), row.plain) << row.escaped;
    }
    const dstring all = "\a\b\t\n\v\f\r\"'?\\ ~\x01\x7F"
                        "8 \xC4 Größe";
    dstring escaped = escapeCPP(all);
    EXPECT_EQ(escaped, "\\a\\b\\t\\n\\v\\f\\r\\\"\\'\\?\\\\ ~\\001\\1778 \xC4 Größe");
    EXPECT_EQ(unescapeCPP(escaped), all);

    for (const Row& row : {Row{"x+y%21", "x+y!"}, Row{"100%", "100%"}, Row{"%4", "%4"}, Row{"%zz", "%zz"}}) {
        dstring text = row.escaped;
        EXPECT_STREQ(unescapeURL(text.str()), row.plain);
    }
}

TEST(Text, NamesWithNumbers) {
    EXPECT_EQ(extractName("Job12", "none"), "Job");
    EXPECT_EQ(extractNum("Job12", 7), 12);
    EXPECT_EQ(extractName("12", "none"), "none");
    EXPECT_EQ(extractNum("Job", 7), 7);
    EXPECT_EQ(extractNum("Job99999999999", 7), 2147483647);
    EXPECT_EQ(leadingInt(" -12x"), -12);
    EXPECT_EQ(leadingInt("\t+7"), 7);
    EXPECT_EQ(leadingInt("-99999999999999999999"), -2147483647 - 1);
    for (const char* none : {"", "-", "+-1", "x1"}) EXPECT_EQ(leadingInt(none), 0) << none;
}
