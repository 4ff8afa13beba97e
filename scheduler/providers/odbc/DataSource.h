#pragma once

#include <string>
#include <vector>

// Where a project is kept, as users type it and files store it: the name of a data source that is set up on this
// machine, the path of a database file, or the parts of a connection text:
//
//   plans
//   /home/me/plans.db
//   Driver=SQLite3;Database=/home/me/plans.db
//
// Drivers have dozens of keys, among them such that load a library, run a statement, write a file or send a stored
// password elsewhere, and anyone may have written the text. So it is taken apart: only keys that say which database is
// meant are let through, only to drivers that are installed. A password has no place in it.
class DataSource {
public:
    // Throws a DatabaseError that names what is refused.
    explicit DataSource(const std::string& text);

    // For the driver manager, in the spelling that it knows in every locale.
    std::string connectionText() const;
    // As it was given, but a database file is found wherever the program is started the next time. A path has become a
    // connection text, which older programs read, too.
    std::string getText() const { return text; }
    bool hasTimeout() const { return find("Timeout"); }

private:
    struct Part {
        std::string key, value;
    };

    void add(std::string_view key, std::string_view value);
    const std::string* find(std::string_view key) const;
    void checkPlace() const;
    void makeAbsolute();

    std::string text;
    std::vector<Part> parts;
};
