#include "scheduler/base/CGIQuery.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <iostream>
#include <sstream>

namespace {

std::string variablesOf(const char* method, const char* query, const char* length = "", const char* body = "") {
    setenv("REQUEST_METHOD", method, 1);
    setenv("QUERY_STRING", query, 1);
    setenv("CONTENT_LENGTH", length, 1);
    std::istringstream input(body);
    std::streambuf* terminal = std::cin.rdbuf(input.rdbuf());
    std::cin.clear();
    const CGIQuery request;
    std::cin.rdbuf(terminal);
    std::string all = request.isQuery() ? "" : "none";
    for (const auto& [name, value] : request.getVariables()) all += name.str() + std::string(":") + value.str() + "|";
    return all;
}

} // namespace

TEST(CGIQuery, Requests) {
    struct Row {
        const char *method, *query, *length, *body, *variables;
    };
    const Row rows[] = {
        {"GET", "a=1&b=x+y%21&a=", "", "", "a:1|b:x y!|a:|"},
        {"GET", "n&&m=2&", "", "", "n:|:|m:2|"},
        {"GET", "k%3Dv=1", "", "", "k:v=1|"},
        {"GET", "", "", "", ""},
        {"get", "a=1", "", "", "none"},
        {"POST", "", "7", "x=1&y=2&z=3", "x:1|y:2|"},
        {"POST", "", "100", "x=1&y", "x:1|y:|"},
        {"POST", "", "-5", "x=1", ""},
    };
    for (const Row& row : rows)
        EXPECT_EQ(variablesOf(row.method, row.query, row.length, row.body), row.variables) << row.query << row.body;

    variablesOf("GET", "a=1");
    EXPECT_EQ(CGIQuery().getVariables().getCount(), 0); // the request has been read
}
