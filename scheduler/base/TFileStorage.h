#pragma once

#include "scheduler/base/TDArray.h"
#include "scheduler/base/TILArray.h"
#include "scheduler/base/TSDMap.h"
#include "scheduler/base/TUid.h"
#include "scheduler/base/dstring.h"

#include <deque>
#include <iosfwd>
#include <memory>
#include <vector>

// Session files, project files and message files are texts of named sections:
//
//     [COMMON]
//     Version=17
//
// TFileStorage reads and writes the whole file; each section is a list of raw lines. The section classes below turn
// lines into keys and values, rows of cells or one text, and back. To read: load the storage, find the section,
// construct a view from its lines. To write: compose the view into the section's lines, then save.

class TFSLines {
public:
    explicit TFSLines(const char* separator = "\r\n") : separator_(separator) {}
    explicit TFSLines(const dstring& text, const char* separator = "\r\n");

    int getCount() const { return int(lines_.size()); }
    const dstring& operator[](int i) const { return lines_[i]; }
    auto begin() const { return lines_.begin(); }
    auto end() const { return lines_.end(); }
    void append(dstring line) { lines_.push_back(std::move(line)); }
    void clear() { lines_.clear(); }

    void asString(const dstring& text); // cut at the separator
    dstring asString() const;           // each line followed by the separator

private:
    std::vector<dstring> lines_;
    const char* separator_;
};

class TFileStorage {
public:
    using Section = TPair<dstring, TFSLines>; // name and lines

    explicit TFileStorage(const dstring& title = {}) : title_(title) {}

    void load(std::istream& in);
    void save(std::ostream& out) const; // the stream tells whether it worked

    int getCount() const { return int(sections_.size()); }
    auto begin() const { return sections_.begin(); }
    auto end() const { return sections_.end(); }

    const TFSLines* find(const dstring& name) const; // the first section of exactly that name, or null
    TFSLines* find(const dstring& name);
    TFSLines& operator[](const dstring& name); // the same; a missing one is appended

    // From the current section on, the first one whose name begins with the given name or is a beginning of it; it
    // becomes the current one. Null at the end.
    const Section* findNextSub(const dstring& name) const;
    Section* findNextSub(const dstring& name);
    void setPosition(int i) { position_ = i; }
    int getPosition() const { return position_; }

private:
    dstring title_;
    std::deque<Section> sections_; // references stay valid while sections are appended
    mutable int position_ = 0;
};

// The lines as one text.
class TFSMemoSection {
public:
    explicit TFSMemoSection(const char* separator = "\r\n") : separator_(separator) {}
    explicit TFSMemoSection(const TFSLines& lines, const char* separator = "\r\n");

    dstring& text() { return text_; }
    const dstring& text() const { return text_; }

    void extract(const TFSLines& lines);
    void compose(TFSLines& lines) const;
    std::unique_ptr<TFSLines> compose() const;

private:
    dstring text_;
    const char* separator_;
};

// One key and value a line. Keys are unique; an entry keeps its first place and its last value.
class TFSIniSection {
public:
    explicit TFSIniSection(char separator = '=') : separator_(separator) {}
    explicit TFSIniSection(const TFSLines& lines, char separator = '=');

    TSDMap<dstring, dstring>& entries() { return entries_; }
    const TSDMap<dstring, dstring>& entries() const { return entries_; }

    void extract(const TFSLines& lines);
    void compose(TFSLines& lines) const;
    std::unique_ptr<TFSLines> compose() const;
    void asString(const dstring& text);
    dstring asString() const;

    int getInt(const dstring& key, int fallback) const;
    dstring getString(const dstring& key, const dstring& fallback) const;
    TUid getUid(const dstring& key) const; // nil when missing
    void setInt(const dstring& key, int value) { setString(key, dstring(value)); }
    void setString(const dstring& key, const dstring& value);
    void setUid(const dstring& key, const TUid& value) { setString(key, value.asString()); }

private:
    TSDMap<dstring, dstring> entries_;
    char separator_;
};

// The cells of one line.
class TFSTableRow : public TDArray<dstring> {
public:
    int getInt(int column, int fallback) const;
    dstring getString(int column, const dstring& fallback) const;
    TUid getUid(int column) const;
};

// One row of cells a line. The rows are a list with a current position.
class TFSTableSection : public TILArray<TFSTableRow> {
public:
    explicit TFSTableSection(char separator = ',') : separator_(separator) {}
    explicit TFSTableSection(const TFSLines& lines, char separator = ',');

    void extract(const TFSLines& lines);
    void compose(TFSLines& lines) const;
    std::unique_ptr<TFSLines> compose() const;
    void asString(const dstring& text);
    dstring asString() const;

private:
    char separator_;
};
