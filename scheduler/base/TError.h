#pragma once

#include "scheduler/base/dstring.h"
#include "scheduler/base/platform.h"

#include <functional>
#include <memory>

// A library reports a failure by posting the process's one last error and returning false; the window takes the
// record and shows it. Texts come from message files, looked up by module and number, or stand in the record.
enum TErrorType : int { errMessage = 0, errWarning = 1, errError = 2, errFatalError = 3 };
enum TErrorButtons : int {
    btnOk = 0,
    btnOkCancel = 1,
    btnRetryCancel = 2,
    btnYesNo = 3,
    btnYesNoCancel = 4,
    btnAbortRetryIgnore = 5
};

struct TError {
    dstring module; // section of the message files; empty with a ready text
    int messageId = 0;
    dstring text; // a ready text; then nothing is looked up
    TErrorType type = errMessage;
    dstring caption;  // empty: the name of the type
    dstring argument; // stands in for the text's "%s"
    TErrorButtons buttons = btnOk;
};
using TErrorPtr = std::unique_ptr<const TError>;

void setLastError(const dstring& module, int messageId, TErrorType type = errError, TErrorButtons buttons = btnOk,
                  const dstring& caption = {}, const dstring& argument = {});
void setLastError(const dstring& text, TErrorType type = errError, TErrorButtons buttons = btnOk,
                  const dstring& caption = {}, const dstring& argument = {});
TErrorPtr getLastError(); // hands the record over; null when there is none

void setGlobalError(TErrorPtr error);
TErrorPtr getGlobalError();

// Shows the error in a box over the owner window and returns the pressed button (boxes.h), 0 without an error.
int showLastError(void* owner, TErrorPtr error, LibraryHandle instance = nullptr);
int showLastError(TErrorPtr error, LibraryHandle instance = nullptr);
dstring parseLastError(TErrorPtr error, LibraryHandle instance = nullptr); // the text that the box would show

// The record for a message of the formula compiler at a line.
std::unique_ptr<TError> getMeridexError(int id, int line, bool askToCorrect, LibraryHandle instance = nullptr);

// Message texts; empty when missing. loadMessages replaces them all by those of the folder's *.msg files.
dstring loadMessage(const dstring& module, int id);
dstring loadMessage(const char* module, int id);
dstring loadMessage(LibraryHandle instance, int id);
void loadMessages(const dstring& folder, int flags = 0);

// Where texts of a program's own string table come from; the program registers it.
using StringTable = std::function<dstring(LibraryHandle instance, int id)>;
void setStringTable(StringTable table);
