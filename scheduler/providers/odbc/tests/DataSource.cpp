#include "scheduler/providers/odbc/DataSource.h"

#include "scheduler/providers/odbc/Database.h"

#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <chrono>
#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

struct Folder {
    Folder() {
        std::string name = fs::temp_directory_path() / "sourceXXXXXX";
        path = mkdtemp(name.data());
    }
    ~Folder() { fs::remove_all(path); }
    fs::path path;
};

TEST(DataSource, NamesAndConnectionTextsReachTheDriverManager) {
    const std::pair<const char*, const char*> cases[] = {
        {"plans", "DSN=plans;"},
        {" my plans ", "DSN=my plans;"},
        {"plans 2024/25", "DSN=plans 2024/25;"},
        {"dsn=plans;uid=ann", "DSN=plans;UID=ann;"},
        {" /home/me/a=b c.db ", "DRIVER=SQLite3;Database=/home/me/a=b c.db;"},
        {"Driver=SQLite3;Database=/home/me/plans.db", "DRIVER=SQLite3;Database=/home/me/plans.db;"},
        {"driver = {sqlite3} ; DATABASE = /home/me/a=b c.db ; timeout=50;", //
         "DRIVER=SQLite3;Database=/home/me/a=b c.db;Timeout=50;"},
        {"Driver=PostgreSQL Unicode;Servername=db.example;Port=5432;Username=ann;Database=plans;SSLmode=require",
         "DRIVER=PostgreSQL Unicode;Servername=db.example;Port=5432;Username=ann;Database=plans;SSLmode=require;"}};
    for (const char* locale : {"C", "tr_TR.UTF-8"}) {
        std::setlocale(LC_ALL, locale);
        for (const auto& [text, expected] : cases) EXPECT_EQ(DataSource(text).connectionText(), expected) << locale;
    }
    std::setlocale(LC_ALL, "C");
}

// A program is started here today and there tomorrow.
TEST(DataSource, ADatabaseFileKeepsItsPlace) {
    const std::string here = fs::current_path() / "plans.db";
    EXPECT_EQ(DataSource("Driver=SQLite3;Database=./plans.db").getText(), "DRIVER=SQLite3;Database=" + here);
    EXPECT_EQ(DataSource("./plans.db").getText(), "DRIVER=SQLite3;Database=" + here);
    for (const char* text : {"plans", "Driver=SQLite3; Database=/plans.db", "Driver=PostgreSQL Unicode;Database=plans"})
        EXPECT_EQ(DataSource(text).getText(), text);
}

TEST(DataSource, WhatHarmsIsRefused) {
    const Folder folder;
    const std::string pipe = folder.path / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const std::string sqlite = "Driver=SQLite3;Database=/tmp/x.db;", server = "Driver=PostgreSQL Unicode;Database=x;";
    const std::string cases[] = {
        "",
        " ",
        ";",
        "plans;x",
        "plans{",
        "Driver=/tmp/evil.so",
        "Driver=evil.so;Database=x",
        "Driver=../evil;Database=x",
        "Database=/tmp/x.db",
        "FILEDSN=/tmp/evil.dsn",
        "SAVEFILE=/tmp/x;DSN=plans",
        "DSN=plans;Driver=SQLite3",
        "DSN=plans;Server=evil.example",
        "DSN=plans;Port=1",
        sqlite + "LoadExt=/tmp/evil.so",
        sqlite + "{LoadExt}=/tmp/evil.so",
        sqlite + "TraceFile=/tmp/x",
        sqlite + "JournalMode=x",
        sqlite + "Database=/tmp/y.db",
        sqlite + "Timeout={1;LoadExt=/tmp/evil.so}",
        sqlite + "Timeout=1\nLoadExt=/tmp/evil.so",
        "Driver=SQLite3;Database=file:/tmp/x.db?mode=rwc",
        "Driver=SQLite3;Database=/dev/zero",
        "Driver=SQLite3;Database=" + pipe,
        server + "pqopt={hostaddr=10.0.0.1}",
        server + "ConnSettings=DROP TABLE x",
        server + "A6=DROP TABLE x",
        server + "PWD=secret",
        server + "Password = secret",
        server + "{PWD}=secret",
        server + "Passwd=secret",
        server + "pqopt={password=secret}",
        std::string(5000, 'x'),
    };
    for (const std::string& text : cases) EXPECT_THROW(DataSource(text).connectionText(), DatabaseError) << text;
}

// Lets everybody in and then says nothing.
class SilentServer {
public:
    SilentServer() {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(listener, reinterpret_cast<sockaddr*>(&address), size);
        listen(listener, 5);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~SilentServer() { close(listener); }
    int port = 0;

private:
    int listener = socket(AF_INET, SOCK_STREAM, 0);
};

TEST(Database, ASilentHostIsGivenUp) {
    const SilentServer server;
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_THROW(Database("Driver=PostgreSQL Unicode;Servername=127.0.0.1;Database=x;Username=y;Port=" +
                              std::to_string(server.port),
                          Database::Use::Read),
                 DatabaseError);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(20));
}

// The driver offers statements a function that writes files.
TEST(Database, AStrangersDatabaseWritesNoFiles) {
    const Folder folder;
    const std::string place = "Driver=SQLite3;Database=" + (folder.path / "plans.db").string();
    const fs::path written = folder.path / "written";
    {
        Database database(place, Database::Use::Write);
        database.execute("CREATE VIEW \"JOBS\" AS SELECT blob_export(x'6869', '" + written.string() + "') AS \"ID\"");
        database.commit();
    }
    Database database(place, Database::Use::Read);
    EXPECT_THROW(database.select("SELECT * FROM \"JOBS\"", [](Database::Row&) {}), DatabaseError);
    EXPECT_FALSE(fs::exists(written));
}

} // namespace
