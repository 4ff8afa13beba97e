#pragma once

#include "scheduler/engine/PDParse.h"
#include "scheduler/engine/plandef/PDReader.h"

#include <optional>

// Writes a text anew in one fixed layout, with other names in place of those that it doesn't declare. Comments stay
// between their two tokens. Names that nobody knows stay too, and so does all behind a mistake of grammar: whatever is
// wrong with a text, none of it gets lost.
class PDRewriter : private PDReader {
public:
    PDRewriter(std::string_view text, QXEFindName& find) : PDReader(text), text_(text), find_(find) {}

    std::string write();                                           // answers the new text
    const std::optional<PDError>& error() const { return error_; } // the first one

private:
    std::string_view text_;
    QXEFindName& find_;
    std::optional<PDError> error_;

    void refuse(const PDError& error) override;
    void variable(PDToken& name) override;
    void member(PDToken& owner, PDToken& member, const PDLocal* local) override;
    void argument(PDToken& name, const PDParameter& parameter) override;
    void objectClass(PDToken& name) override;

    std::string find(const PDToken& name, std::initializer_list<int> kinds);
};
