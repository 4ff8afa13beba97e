/*
 * Runs a database server for as long as the object lives: the constructor makes a folder and
 * starts the server through a script, the destructor stops it and deletes the folder. Tests hand
 * the string from createDatabase to their connection.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <unistd.h>

// A folder with a database server that belongs to one test program alone.
class TestServer {
public:
    explicit TestServer(const std::string& name)
        : folder(std::filesystem::temp_directory_path() / (name + std::to_string(getpid()))) {
        std::filesystem::create_directories(folder);
        std::filesystem::permissions(folder, std::filesystem::perms::all);
        run(script("start ") + " 54329");
        // unixODBC looks for its driver list in the folder this variable names, so the object must
        // exist before the first connection.
        setenv("ODBCSYSINI", (folder / "server").c_str(), 1);
    }
    ~TestServer() {
        // Not through run, which throws: the folder is removed even when stopping fails.
        [[maybe_unused]] const int ignored = std::system(script("stop ").c_str());
        std::filesystem::remove_all(folder);
    }
    TestServer(const TestServer&) = delete;
    TestServer& operator=(const TestServer&) = delete;

    // The data source of a new database.
    std::string createDatabase(const std::string& name) const {
        const std::string server = folder / "server";
        // psql takes a host that begins with a slash as the folder of a Unix socket.
        run("psql -q -h " + server + " -p 54329 -U tester postgres -c 'CREATE DATABASE " + name + "'");
        return "Driver=PostgreSQL Unicode;Servername=" + server + ";Port=54329;Username=tester;Database=" + name + ";";
    }

    const std::filesystem::path folder;

private:
    std::string script(const char* command) const {
        return (std::filesystem::path(TEST_DATA) / "postgres.sh ").string() + command + (folder / "server").string();
    }
    static void run(const std::string& command) {
        if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
    }
};
