#include "scheduler/base/boxes.h"

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <iostream>
#include <mutex>
#include <string>
#include <utility>

namespace {

std::mutex registration;
BoxFunction& registeredFunction() {
    static BoxFunction function;
    return function;
}

// The button that Enter would press.
int defaultButton(unsigned short style) {
    static constexpr BoxResult buttons[][3] = {
        {boxPressedOk},
        {boxPressedOk, boxPressedCancel},
        {boxPressedAbort, boxPressedRetry, boxPressedIgnore},
        {boxPressedYes, boxPressedNo, boxPressedCancel},
        {boxPressedYes, boxPressedNo},
        {boxPressedRetry, boxPressedCancel},
    };
    const auto& row = buttons[std::min<std::size_t>(style & 0xF, std::size(buttons) - 1)];
    const BoxResult chosen = row[std::min(style >> 8 & 0xF, 2)];
    return chosen == boxNotShown ? row[0] : chosen;
}

dstring formatted(const char* format, va_list arguments) {
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    std::string text(std::size_t(std::max(length, 0)), 0);
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text.c_str();
}

} // namespace

void setBoxFunction(BoxFunction function) {
    const std::lock_guard guard(registration);
    registeredFunction() = std::move(function);
}

int mbox(void* owner, const dstring& text, const dstring& caption, unsigned short style) {
    BoxFunction show;
    {
        const std::lock_guard guard(registration);
        show = registeredFunction();
    }
    if (show) return show(owner, text, caption, style);
    std::cerr << caption << ": " << text << std::endl;
    return defaultButton(style);
}

int mbox(const dstring& text, const dstring& caption, unsigned short style) {
    return mbox(nullptr, text, caption, style);
}

int vmbox(void* owner, const char* format, const dstring& caption, int style, ...) {
    va_list arguments;
    va_start(arguments, style);
    const dstring text = formatted(format, arguments);
    va_end(arguments);
    return mbox(owner, text, caption, static_cast<unsigned short>(style));
}

int vmbox(const char* format, const dstring& caption, int style, ...) {
    va_list arguments;
    va_start(arguments, style);
    const dstring text = formatted(format, arguments);
    va_end(arguments);
    return mbox(text, caption, static_cast<unsigned short>(style));
}

dstring error() {
    char buffer[256];
    return errno == 0 ? "" : strerror_r(errno, buffer, sizeof buffer);
}

void cerror() { std::cerr << "--! " << error() << std::endl; }

void cerrorEx(unsigned long code) {
    if (code != 0) cerror();
}

void ebox(const dstring& caption) { mbox(error(), caption, boxExclamation | boxOk); }
