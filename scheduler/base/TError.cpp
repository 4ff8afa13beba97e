#include "scheduler/base/TError.h"

#include "scheduler/base/boxes.h"
#include "scheduler/base/messages.h"

#include <cstdio>
#include <map>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace {

// What all threads share.
struct Reports {
    std::mutex mutex;
    TErrorPtr lastError;
    TErrorPtr globalError;
    std::map<dstring, std::unordered_map<int, dstring>> messages; // by module and number
    StringTable stringTable;
};

Reports& reports() {
    static Reports shared;
    return shared;
}

// Puts a record into a slot; the old one is deleted outside the lock.
TErrorPtr exchange(TErrorPtr Reports::*slot, TErrorPtr error) {
    const std::lock_guard guard(reports().mutex);
    return std::exchange(reports().*slot, std::move(error));
}

} // namespace

void setLastError(const dstring& module, int messageId, TErrorType type, TErrorButtons buttons, const dstring& caption,
                  const dstring& argument) {
    exchange(&Reports::lastError, TErrorPtr(new TError{module, messageId, {}, type, caption, argument, buttons}));
}

void setLastError(const dstring& text, TErrorType type, TErrorButtons buttons, const dstring& caption,
                  const dstring& argument) {
    exchange(&Reports::lastError, TErrorPtr(new TError{{}, 0, text, type, caption, argument, buttons}));
}

TErrorPtr getLastError() { return exchange(&Reports::lastError, nullptr); }
void setGlobalError(TErrorPtr error) { exchange(&Reports::globalError, std::move(error)); }
TErrorPtr getGlobalError() { return exchange(&Reports::globalError, nullptr); }

void setStringTable(StringTable table) {
    const std::lock_guard guard(reports().mutex);
    reports().stringTable = std::move(table);
}

void replaceMessages(const std::vector<Message>& messages) {
    const std::lock_guard guard(reports().mutex);
    reports().messages.clear();
    for (const Message& message : messages) reports().messages[message.module][message.id] = message.text;
}

dstring loadMessage(const dstring& module, int id) {
    const std::lock_guard guard(reports().mutex);
    const auto& modules = reports().messages;
    const auto texts = modules.find(module);
    if (texts == modules.end()) return {};
    const auto text = texts->second.find(id);
    return text == texts->second.end() ? dstring() : text->second;
}

dstring loadMessage(const char* module, int id) { return loadMessage(dstring(module), id); }

dstring loadMessage(LibraryHandle instance, int id) {
    StringTable table;
    {
        const std::lock_guard guard(reports().mutex);
        table = reports().stringTable;
    }
    return table ? table(instance, id) : dstring();
}

namespace {

dstring missingText(int id) {
    char text[64];
    std::snprintf(text, sizeof text, "Can't load string #%i (0x%X) !!!", id, unsigned(id));
    return text;
}

struct Box {
    dstring text;
    dstring caption;
    unsigned short style;
};

// Message texts come from files, so "%s" is replaced as text and never read as a format. Without an argument it goes
// together with the blanks before it.
dstring insertArgument(const dstring& text, const dstring& argument) {
    const int place = text.find("%s");
    if (place < 0) return text;
    const dstring before = text.subString(0, place);
    return (argument.isEmpty() ? before.trimRight() : before + argument) + text.subString(place + 2);
}

Box compose(const TError& error, LibraryHandle instance) {
    static constexpr const char* captions[] = {"Message", "Warning", "Error", "Fatal Error"};
    static constexpr BoxStyle icons[] = {boxQuestion, boxInformation, boxExclamation, boxStop};
    static constexpr BoxStyle buttons[] = {boxOk,    boxOkCancel,    boxRetryCancel,
                                           boxYesNo, boxYesNoCancel, boxAbortRetryIgnore};

    dstring text = error.text;
    if (!text) {
        const bool isInFiles = !error.module.isEmpty() || !instance;
        text = isInFiles ? loadMessage(error.module, error.messageId) : loadMessage(instance, error.messageId);
    }
    if (!text) return {missingText(error.messageId), "Load String", boxStop | boxOk};
    return {insertArgument(text, error.argument), !error.caption ? dstring(captions[error.type]) : error.caption,
            static_cast<unsigned short>(icons[error.type] | buttons[error.buttons])};
}

} // namespace

int showLastError(void* owner, TErrorPtr error, LibraryHandle instance) {
    if (!error) return 0;
    const Box box = compose(*error, instance);
    error.reset();
    return mbox(owner, box.text, box.caption, box.style);
}

int showLastError(TErrorPtr error, LibraryHandle instance) {
    return showLastError(nullptr, std::move(error), instance);
}

dstring parseLastError(TErrorPtr error, LibraryHandle instance) {
    return error ? compose(*error, instance).text : dstring();
}

std::unique_ptr<TError> getMeridexError(int id, int line, bool askToCorrect, LibraryHandle instance) {
    auto error = std::make_unique<TError>();
    const dstring message = instance ? loadMessage(instance, id) : loadMessage("MERIDEX", id);
    if (!message) {
        error->type = errFatalError;
        error->text = missingText(id);
        error->caption = "Load String";
        return error;
    }
    error->type = errError;
    error->text = "Line %s: " + message;
    error->caption = "Compiling Error";
    error->argument = line;
    if (askToCorrect) {
        error->text += "\n\nDo you want to correct?";
        error->buttons = btnYesNoCancel;
    }
    return error;
}
