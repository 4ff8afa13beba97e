#pragma once

#include "scheduler/base/dstring.h"

#include <functional>

// Message boxes and texts of system errors. The style combines one of each group; the result is the pressed button.
enum BoxStyle : unsigned short {
    boxOk = 0,
    boxOkCancel = 1,
    boxAbortRetryIgnore = 2,
    boxYesNoCancel = 3,
    boxYesNo = 4,
    boxRetryCancel = 5,

    boxStop = 0x10,
    boxQuestion = 0x20,
    boxExclamation = 0x30,
    boxInformation = 0x40,

    boxSecondIsDefault = 0x100,
    boxThirdIsDefault = 0x200
};
enum BoxResult : int {
    boxNotShown = 0,
    boxPressedOk = 1,
    boxPressedCancel = 2,
    boxPressedAbort = 3,
    boxPressedRetry = 4,
    boxPressedIgnore = 5,
    boxPressedYes = 6,
    boxPressedNo = 7
};

int mbox(void* owner, const dstring& text, const dstring& caption, unsigned short style);
int mbox(const dstring& text, const dstring& caption, unsigned short style);

// The arguments behind the style are formatted as printf does.
int vmbox(void* owner, const char* format, const dstring& caption, int style, ...)
    __attribute__((format(printf, 2, 5)));
int vmbox(const char* format, const dstring& caption, int style, ...) __attribute__((format(printf, 1, 4)));

// This library knows no window system: the program registers what shows a box. The function may be called from any
// thread and brings the box to the window's own. Without it the text goes to the standard error stream and the
// default button is answered.
using BoxFunction = std::function<int(void* owner, const dstring& text, const dstring& caption, unsigned short style)>;
void setBoxFunction(BoxFunction function);

// The system's text for the calling thread's last error: as a string, on the standard error stream, in a box.
dstring error();
void cerror();
void cerrorEx(unsigned long code); // nothing for 0
void ebox(const dstring& caption);
