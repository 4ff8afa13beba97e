#pragma once

#include "scheduler/base/TIValue.h"
#include "scheduler/base/text.h"
#include "scheduler/model/tables/TQXTable.h"

#include <array>
#include <initializer_list>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// What a store keeps beside the tables.
struct TQXCommonData {
    static constexpr int currentVersion = 17;

    int version = currentVersion;
    TUid project;
    TUid mainJob;
    TUid activeProfile;
};

// The cells of one row. Rows of older stores may have fewer than their table has columns: what is missing reads as the
// empty text, the nil identifier or the fallback. Where there is no row, none has any cell.
class TQXRow {
public:
    TQXRow() = default;
    explicit TQXRow(std::span<std::string_view> cells) : cells(cells) {}

    int getCount() const { return int(cells.size()); }
    bool has(int column) const { return column < getCount(); }
    std::string_view getText(int column) const { return has(column) ? cells[column] : std::string_view(); }
    dstring getString(int column) const;
    int getInt(int column, int fallback) const { return has(column) ? leadingInt(cells[column]) : fallback; }
    // Codes count from 0 to the last one; any other reads as the first.
    template <class Code>
    Code getCode(int column, Code last) const {
        const int code = getInt(column, 0);
        return code >= 0 && code <= last ? Code(code) : Code();
    }
    TUid getUid(int column) const { return TUid(getText(column)); }

private:
    friend class TQXRows;
    std::span<std::string_view> cells;
};

// The rows of one table. A large project has more than a million cells, so their texts share a few large blocks, which
// are freed as a whole.
class TQXRows {
public:
    int getCount() const { return int(rows.size()); }
    const TQXRow& operator[](int i) const { return rows[i]; }
    auto begin() const { return rows.begin(); }
    auto end() const { return rows.end(); }

    void append(std::span<const std::string_view> cells) { appendTexts(cells); }
    void append(const std::vector<std::string>& cells) { appendTexts(cells); }
    void setText(const TQXRow& row, int column, std::string_view text) { row.cells[column] = keep(text); }
    void remove(int row) { rows.erase(rows.begin() + row); }
    void clear();

private:
    template <class Texts>
    void appendTexts(const Texts& cells);
    std::string_view keep(std::string_view text);

    std::pmr::monotonic_buffer_resource blocks;
    std::vector<TQXRow> rows;
};

// A stored project as rows of texts. Every store that keeps whole projects has these tables: the project file as
// sections, a database as tables of the same names and columns.
struct TQXRowSets {
    TQXRows& operator[](const TQXTable& table) { return tables[table.getNumber()]; }
    const TQXRows& operator[](const TQXTable& table) const { return tables[table.getNumber()]; }
    // Every project has one. Without it rows were lost, and the next save would make that final.
    bool hasMainJob() const;

    TQXCommonData common;
    std::array<TQXRows, allTables.size()> tables;
    // Of each row of values, for stores that keep numbers as numbers. Only a project that is written knows them;
    // readers go by the type of what they fill.
    std::vector<TIValue::TType> valueTypes;
};

// Finds the rows of one owner, wherever they stand in their table. Each row is given out once: objects of one store
// may share an identifier, and then each gets the rows that were written for it.
class TQXRowIndex {
public:
    using Rows = std::vector<TQXRow>;
    // Up to four key cells. An empty cell and a zero are the nil identifier; numbers take part through keyOf.
    using Key = std::array<TUid, 4>;
    static constexpr TUid keyOf(int number) { return TUid(std::uint32_t(number), 0, 0, 0); }

    TQXRowIndex(const TQXRowSets& rows, const TQXTable& table, std::initializer_list<int> keyColumns);

    // All rows with that key, in their order.
    Rows takeAll(const Key& key);
    // The first one of each value of the column, in the order of those numbers.
    Rows takeOrdered(const Key& key, int orderColumn);
    // The first one of each text of the column, in the order of the table.
    Rows takeDistinct(const Key& key, int column);
    // The first one, or none.
    TQXRow takeOne(const Key& key);

private:
    struct Hash {
        std::size_t operator()(const Key& key) const noexcept;
    };
    template <class Column>
    Rows takeFirsts(const Key& key, Column column);

    std::unordered_map<Key, Rows, Hash> rows;
};
