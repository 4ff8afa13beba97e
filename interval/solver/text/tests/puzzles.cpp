#include "interval/solver/solver.h"

#include <gtest/gtest.h>

#include <memory>

// Small puzzles in the language of models. They show how a model reads and how a program asks for its solutions.

namespace {

class Puzzle {
public:
    explicit Puzzle(const char* text) {
        slv_init();
        read(text);
    }
    ~Puzzle() {
        meth_destroy(search);
        uir_destroy(model);
        boxarith::env_destroy(environment);
    }

    void read(const char* text) {
        if (!uir_parse_system(model, environment, text)) ADD_FAILURE() << uir_get_error(model);
    }

    // Declared here, so that the program has a handle; texts know it by name.
    unsigned number(const char* name) {
        return uir_scope_create_var(model, uir_get_main_system(model), name, kind_integer);
    }

    // The next solution, all of them one after the other.
    bool solve() {
        if (search == 0) {
            if (uir_unfold(model, environment) != 0) ADD_FAILURE() << uir_get_error(model);
            search = meth_create_depth_bisect();
            meth_set_uir(search, model);
            meth_set_env(search, environment);
            meth_init(search);
        }
        int answer = bisect_choice;
        while (answer == bisect_choice) answer = meth_run(search);
        return answer == bisect_solution;
    }

    int operator[](unsigned variable) const {
        const boxarith::int_ival value = uir_addr_get_int(uir_get_value(model, variable));
        EXPECT_EQ(value.low, value.high);
        return value.low;
    }

private:
    boxarith::env* environment = boxarith::env_create(1e-4);
    unsigned model = uir_create();
    unsigned search = 0;
};

} // namespace

//    S E N D
//  + M O R E
//  ---------
//  M O N E Y
TEST(Puzzles, SendMoreMoney) {
    Puzzle puzzle("");
    const unsigned send = puzzle.number("send"), more = puzzle.number("more"), money = puzzle.number("money");
    puzzle.read(R"(
        int letter[1..8] in 0..9;                         // S E N D M O R Y
        for (i in 1..8, j in i + 1..8) letter[i] != letter[j];
        letter[1] > 0;
        letter[5] > 0;

        send  = 1000 * letter[1] + 100 * letter[2] + 10 * letter[3] + letter[4];
        more  = 1000 * letter[5] + 100 * letter[6] + 10 * letter[7] + letter[2];
        money = 10000 * letter[5] + 1000 * letter[6] + 100 * letter[3] + 10 * letter[2] + letter[8];
        send + more = money;
    )");
    ASSERT_TRUE(puzzle.solve());
    EXPECT_EQ(puzzle[send], 9567);
    EXPECT_EQ(puzzle[more], 1085);
    EXPECT_EQ(puzzle[money], 10652);
    EXPECT_FALSE(puzzle.solve());
}

// The numbers 1 to 9 in a square; all rows, columns and diagonals have the same sum. Turned and mirrored, there are 8.
TEST(Puzzles, MagicSquare) {
    Puzzle puzzle("");
    const unsigned middle = puzzle.number("middle");
    puzzle.read(R"(
        int square[1..3, 1..3] in 1..9;
        for (i in 1..3, j in 1..3, k in 1..3, l in 1..3)
            3 * i + j < 3 * k + l -> square[i, j] != square[k, l];

        for (i in 1..3) {
            sum (j in 1..3) square[i, j] = 15;
            sum (j in 1..3) square[j, i] = 15;
        }
        sum (i in 1..3) square[i, i] = 15;
        sum (i in 1..3) square[i, 4 - i] = 15;
        middle = square[2, 2];
    )");
    int squares = 0;
    for (; puzzle.solve(); ++squares) EXPECT_EQ(puzzle[middle], 5);
    EXPECT_EQ(squares, 8);
}

// Queens on a board, none in the row, column or diagonal of another.
TEST(Puzzles, Queens) {
    Puzzle puzzle(R"(
        int row[1..6] in 1..6;                            // of the queen in each column
        model safe(int a, int b, int distance) {
            a != b;
            abs(a - b) != distance;
        }
        for (i in 1..6, j in i + 1..6) safe(row[i], row[j], j - i);
    )");
    int boards = 0;
    while (puzzle.solve()) ++boards;
    EXPECT_EQ(boards, 4);
}
