#pragma once

#include <optional>
#include <string>
#include <string_view>

// Exchange files are written in the code page that their first line names: "ANSI", "1251", "850", "MAC" or none. All
// texts of ours are UTF-8.

// What is UTF-8 already stays as it is, whatever the file says.
std::string fromCodePage(std::string_view bytes, const std::string& page);
// Nothing when the code page lacks one of the characters.
std::optional<std::string> toCodePage(std::string_view text, const std::string& page);
