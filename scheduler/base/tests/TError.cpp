/*
 * Checks the slots for the last and the global error, the text that an error record turns into,
 * and the boxes that show it. Reading a slot empties it, so a test stores an error before each
 * read that should find one. The texts come from message files written to a temporary folder, and
 * Screen replaces the box function to record what a box would show. Messages, string table and box
 * function are set through free functions, not on an object, so a test has to set up what it
 * relies on.
 */
#include "scheduler/base/TError.h"

#include "scheduler/base/boxes.h"
#include "scheduler/base/tests/support/TempFolder.h"

#include <gtest/gtest.h>

namespace {

// Shows boxes in a record instead of a window.
struct Screen {
    dstring text, caption;
    int style = 0, shown = 0;
    Screen() {
        setBoxFunction([this](void*, const dstring& boxText, const dstring& boxCaption, unsigned short boxStyle) {
            text = boxText;
            caption = boxCaption;
            style = boxStyle;
            ++shown;
            // The answer is yes for every style, even where the box has no such button, so a
            // result of boxPressedYes only proves that this value was passed back.
            return int(boxPressedYes);
        });
    }
    // The function holds a pointer to this object and must not outlive it.
    ~Screen() { setBoxFunction(nullptr); }
};

void loadTexts(const std::string& content) {
    const TempFolder folder;
    folder.write("texts.MSG", content);
    // The ending in capitals has to be accepted, while this copy with a tilde must not replace
    // text 12.
    folder.write("texts.msg~", "[QXVM]\n12,backup\n");
    loadMessages(folder.path());
}

} // namespace

TEST(TError, OnlyTheLastOneIsKept) {
    setLastError("first", errWarning);
    setLastError("QXVM", 5);
    const TErrorPtr error = getLastError();
    ASSERT_TRUE(error);
    EXPECT_EQ(error->module, "QXVM");
    EXPECT_FALSE(getLastError());
    setGlobalError(std::make_unique<TError>());
    EXPECT_TRUE(getGlobalError());
    EXPECT_FALSE(getGlobalError());
}

TEST(TError, Boxes) {
    loadTexts("[QXVM]\r\n12,\"Job %s, 100%\"\r\n");
    const Screen screen;
    EXPECT_EQ(showLastError(nullptr), 0);
    EXPECT_EQ(screen.shown, 0);

    // The argument contains format signs itself. It has to go in for %s as plain text, and the
    // lone % at the end of the message must survive too. The empty caption is replaced by one
    // chosen from the error type.
    setLastError("QXVM", 12, errError, btnYesNo, "", "%s%n");
    EXPECT_EQ(showLastError(getLastError()), boxPressedYes);
    EXPECT_EQ(screen.text, "Job %s%n, 100%");
    EXPECT_EQ(screen.caption, "Error");
    EXPECT_EQ(screen.style, 0x34);

    // Without an argument %s vanishes together with one of the blanks around it, so no double
    // blank remains.
    setLastError("The file %s is gone.", errFatalError, btnRetryCancel, "Caption");
    showLastError(getLastError());
    EXPECT_EQ(screen.text, "The file is gone.");
    EXPECT_EQ(screen.caption, "Caption");
    EXPECT_EQ(screen.style, 0x15);

    EXPECT_EQ(vmbox("%d of %d", "Caption", boxYesNo | boxQuestion, 3, 7), boxPressedYes);
    EXPECT_EQ(screen.text, "3 of 7");
    const std::string longText(5000, 'x');
    vmbox("%s", "", boxOk, longText.c_str());
    EXPECT_EQ(screen.text.view(), longText);
}

TEST(TError, Texts) {
    // With neither a module nor a string table the text falls back to the number, in decimal and
    // hexadecimal.
    setLastError("", 7);
    EXPECT_EQ(parseLastError(getLastError()), "Can't load string #7 (0x7) !!!");
    EXPECT_EQ(parseLastError(nullptr), "");

    setStringTable([](LibraryHandle, int id) { return id == 7 ? dstring("from the program") : dstring(); });
    int program = 0;
    setLastError("", 7);
    EXPECT_EQ(parseLastError(getLastError(), &program), "from the program");
    // The table would otherwise stay in force for the tests that follow.
    setStringTable(nullptr);

    loadTexts("[MERIDEX]\n3,Bad word\n");
    EXPECT_EQ(parseLastError(getMeridexError(3, 12, true)), "Line 12: Bad word\n\nDo you want to correct?");
    EXPECT_EQ(getMeridexError(3, 12, true)->buttons, btnYesNoCancel);
    // Code 9 has no text in the loaded file, and such an error becomes a fatal one.
    EXPECT_EQ(getMeridexError(9, 12, true)->type, errFatalError);
}

TEST(TError, MessageFiles) {
    const TempFolder folder;
    folder.write("b.msg", "[QXVM]\n12,later\n");
    // For 12 the text of b.msg has to win although that file was written first, so this one must
    // be read before it. Text 13 loses its outer blanks, and its backslash and n become a line
    // break.
    folder.write("A.msg", "[QXVM]\n12,first\n13, two\\nlines \n[OTHER]\n1,x\n");
    folder.write("below/c.msg", "[QXVM]\n12,not read\n");
    loadMessages(folder.path());
    EXPECT_EQ(loadMessage("QXVM", 12), "later");
    EXPECT_EQ(loadMessage("QXVM", 13), "two\nlines");
    EXPECT_EQ(loadMessage("OTHER", 1), "x");
    EXPECT_EQ(loadMessage("qxvm", 12), "");
    // Loading from a folder that doesn't exist still drops the texts loaded before.
    loadMessages(folder.path("missing"));
    EXPECT_EQ(loadMessage("QXVM", 12), "");
}

TEST(Boxes, WithoutAWindowTheDefaultButtonAnswers) {
    EXPECT_EQ(mbox("text", "caption", boxYesNoCancel), boxPressedYes);
    EXPECT_EQ(mbox("text", "caption", boxYesNoCancel | boxThirdIsDefault), boxPressedCancel);
    // A box with one button has no second one to be the default, so the first answers.
    EXPECT_EQ(mbox("text", "caption", boxOk | boxSecondIsDefault), boxPressedOk);
}
