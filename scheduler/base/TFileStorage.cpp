#include "scheduler/base/TFileStorage.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <istream>
#include <ostream>
#include <string>

TFSLines::TFSLines(const dstring& text, const char* separator) : separator_(separator) { asString(text); }

void TFSLines::asString(const dstring& text) {
    lines_.clear();
    dstring::token line;
    while (text.getLine(line, separator_)) lines_.push_back(line.value);
}

dstring TFSLines::asString() const {
    std::string text;
    for (const dstring& line : lines_) (text += line.view()) += separator_;
    return text.c_str();
}

void TFileStorage::load(std::istream& in) {
    sections_.clear();
    position_ = 0;
    TFSLines* open = nullptr; // lines before the first section, and those of a nameless one, are dropped
    for (dstring line; line.getLine(in); line.clear()) {
        const std::string_view text = line.view();
        if (text.size() < 2 || text.front() != '[' || text.back() != ']') {
            if (open) open->append(line);
            continue;
        }
        const dstring name = line.subString(1, int(text.size()) - 1);
        open = !name ? nullptr : &sections_.emplace_back(Section{name}).value;
    }
}

void TFileStorage::save(std::ostream& out) const {
    if (!title_.isEmpty())
        out << "# This is the generated " << title_ << " file\n"
            << "# Do not edit or alter this file manually\n\n";
    for (const auto& [name, lines] : sections_) {
        if (lines.getCount() == 0) continue;
        out << '[' << name << "]\n";
        for (const dstring& line : lines) out << line << '\n';
        out << '\n';
    }
    out.flush();
}

const TFSLines* TFileStorage::find(const dstring& name) const {
    const auto found = std::find_if(begin(), end(), [&](const Section& section) { return section.key == name; });
    return found == end() ? nullptr : &found->value;
}

TFSLines* TFileStorage::find(const dstring& name) { return const_cast<TFSLines*>(std::as_const(*this).find(name)); }

TFSLines& TFileStorage::operator[](const dstring& name) {
    TFSLines* lines = find(name);
    return lines ? *lines : sections_.emplace_back(Section{name}).value;
}

const TFileStorage::Section* TFileStorage::findNextSub(const dstring& name) const {
    for (; position_ < getCount(); ++position_) {
        const Section& section = sections_[std::max(position_, 0)];
        const std::size_t common = std::min(section.key.len(), name.len());
        if (section.key.view().substr(0, common) == name.view().substr(0, common)) return &section;
    }
    return nullptr;
}

TFileStorage::Section* TFileStorage::findNextSub(const dstring& name) {
    return const_cast<Section*>(std::as_const(*this).findNextSub(name));
}

TFSMemoSection::TFSMemoSection(const TFSLines& lines, const char* separator) : separator_(separator) { extract(lines); }
void TFSMemoSection::extract(const TFSLines& lines) { text_ = lines.asString(); }
void TFSMemoSection::compose(TFSLines& lines) const { lines.asString(text_); }
std::unique_ptr<TFSLines> TFSMemoSection::compose() const { return std::make_unique<TFSLines>(text_, separator_); }

TFSIniSection::TFSIniSection(const TFSLines& lines, char separator) : separator_(separator) { extract(lines); }

// A line that isn't a key and a value is ignored.
void TFSIniSection::extract(const TFSLines& lines) {
    entries_.clear();
    TDArray<dstring> cells;
    for (const dstring& line : lines) {
        decodeFromCSV(line, cells, separator_);
        if (cells.getCount() == 2) setString(*cells.getAt(0), *cells.getAt(1));
    }
}

// An empty value is written as two quotes, otherwise the line would read as a key alone.
void TFSIniSection::compose(TFSLines& lines) const {
    lines.clear();
    for (const auto& [key, value] : entries_) {
        dstring line;
        encodeToCSV(line, key, separator_);
        line += separator_;
        if (value.isEmpty())
            line += "\"\"";
        else
            encodeToCSV(line, value, value.find(',') >= 0 ? ',' : separator_);
        lines.append(line);
    }
}

std::unique_ptr<TFSLines> TFSIniSection::compose() const {
    auto lines = std::make_unique<TFSLines>();
    compose(*lines);
    return lines;
}

void TFSIniSection::asString(const dstring& text) { extract(TFSLines(text)); }
dstring TFSIniSection::asString() const { return compose()->asString(); }

int TFSIniSection::getInt(const dstring& key, int fallback) const {
    const dstring* value = entries_.find(key);
    return value ? leadingInt(*value) : fallback;
}

dstring TFSIniSection::getString(const dstring& key, const dstring& fallback) const {
    const dstring* value = entries_.find(key);
    return value ? *value : fallback;
}

TUid TFSIniSection::getUid(const dstring& key) const { return TUid(getString(key, {})); }

void TFSIniSection::setString(const dstring& key, const dstring& value) {
    if (dstring* old = entries_.find(key))
        *old = value;
    else
        entries_.append(key, value);
}

int TFSTableRow::getInt(int column, int fallback) const {
    const dstring* cell = getAt(column);
    return cell ? leadingInt(*cell) : fallback;
}

dstring TFSTableRow::getString(int column, const dstring& fallback) const {
    const dstring* cell = getAt(column);
    return cell ? *cell : fallback;
}

TUid TFSTableRow::getUid(int column) const { return TUid(getString(column, {})); }

TFSTableSection::TFSTableSection(const TFSLines& lines, char separator) : separator_(separator) { extract(lines); }

void TFSTableSection::extract(const TFSLines& lines) {
    clear(true);
    for (const dstring& line : lines) {
        if (line.isEmpty()) continue;
        auto row = std::make_unique<TFSTableRow>();
        decodeFromCSV(line, *row, separator_);
        append(row.release());
    }
}

void TFSTableSection::compose(TFSLines& lines) const {
    lines.clear();
    for (const TFSTableRow* row : *this) {
        dstring line;
        encodeToCSV(line, *row, separator_);
        lines.append(line);
    }
}

std::unique_ptr<TFSLines> TFSTableSection::compose() const {
    auto lines = std::make_unique<TFSLines>();
    compose(*lines);
    return lines;
}

void TFSTableSection::asString(const dstring& text) { extract(TFSLines(text)); }
dstring TFSTableSection::asString() const { return compose()->asString(); }
