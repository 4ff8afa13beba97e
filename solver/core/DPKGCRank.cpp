/*
 * Works out which rows of a set of linear conditions are sums of others, and keeps the sums that
 * still hold when the figure moves a little. FindSums scales what was added, lets Peeling fill
 * pivots_ and sequence_, and hands the rows set aside to Reduction, which adds rows and pivots of
 * its own. One rule carries all of it: a row that went with an object touches, besides it, only
 * objects that were peeled later. So Reduction runs forward through sequence_, and findMotion runs
 * backward.
 */
#include "solver/core/DPKGCRank.h"

#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <random>
#include <unordered_map>
#include <utility>

namespace {

// Rows that stand this far from each other are independent beyond doubt; scaled rows have length 1.
constexpr double SurelyIndependent = 1e-2;
// What is left of a row is nothing when it is below this part of the largest factor that was needed.
constexpr double Nothing = 1e-6;
// Less than this may come from a solution that isn't quite exact, where conditions only touch.
constexpr double Doubtful = 1e-3;
// In bendOf the freedom that moves the most goes this far to either side, in scaled units.
constexpr double SmallWay = 1e-3;

// Adds factor * other, row by row.
void addTo(DPKGCRank::Sum& sum, double factor, const DPKGCRank::Sum& other) {
    for (const auto& [row, f] : other) sum.push_back({row, factor * f});
}

// Each row once, the largest factor 1.
void tidy(DPKGCRank::Sum& sum) {
    // Sorting brings the terms of one row side by side, so that one pass can merge them in place:
    // (5, 2), (3, -4), (5, 2) becomes (3, -4), (5, 4), and after the division below (3, -1), (5,
    // 1).
    std::sort(sum.begin(), sum.end(), [](const auto& a, const auto& b) { return a.row < b.row; });
    std::size_t count = 0;
    for (const DPKGCRank::Term& term : sum) {
        if (count && sum[count - 1].row == term.row)
            sum[count - 1].factor += term.factor;
        else
            sum[count++] = term;
    }
    sum.resize(count);
    double largest = 0;
    for (const DPKGCRank::Term& term : sum) largest = std::max(largest, std::abs(term.factor));
    // When all terms cancel, largest is 0 and this drops every one of them, so the division below
    // never meets a zero.
    std::erase_if(sum, [&](const DPKGCRank::Term& term) { return std::abs(term.factor) <= Nothing * largest; });
    for (DPKGCRank::Term& term : sum) term.factor /= largest;
}

} // namespace

// --- the rows of one object ------------------------------------------------------------------------------------------

bool DPKGCRank::Pivots::Add(int row, const double* slopes, double leastRest) {
    if (count == freedoms) return false;
    double* rest = axes[count];
    std::copy_n(slopes, freedoms, rest);
    // Gram-Schmidt: what the row shares with the earlier axes goes into lower, and the rest
    // becomes a new axis of length 1. Rows (2, 0) and (1, 1) give the axes (1, 0) and (0, 1), with
    // 2 and then 1, 1 in lower.
    for (int i = 0; i < count; ++i) {
        const double along = std::inner_product(axes[i], axes[i] + freedoms, slopes, 0.0);
        lower[count][i] = along;
        for (int k = 0; k < freedoms; ++k) rest[k] -= along * axes[i][k];
    }
    const double length = std::sqrt(std::inner_product(rest, rest + freedoms, rest, 0.0));
    // A refused row leaves count as it was, so the next Add overwrites the half-made axis.
    if (length <= leastRest) return false;
    for (int k = 0; k < freedoms; ++k) rest[k] /= length;
    lower[count][count] = length;
    rows[count++] = row;
    return true;
}

// First finds the factors of the axes, then turns them into factors of the rows. With the rows (2,
// 0) and (1, 1), slopes of (3, 1) lie 3 and 1 along the axes; the second row gets 1, which leaves
// (3 - 1) / 2 = 1 for the first.
void DPKGCRank::Pivots::Express(double* slopes, double* factors) const {
    for (int i = 0; i < count; ++i) {
        factors[i] = std::inner_product(axes[i], axes[i] + freedoms, slopes, 0.0);
        for (int k = 0; k < freedoms; ++k) slopes[k] -= factors[i] * axes[i][k];
    }
    // Backwards, because the last axis occurs in the last row alone; each factor found takes its
    // row's share off the axes before it.
    for (int i = count; i-- > 0;) {
        factors[i] /= lower[i][i];
        for (int j = 0; j < i; ++j) factors[j] -= factors[i] * lower[i][j];
    }
}

// Turns the wanted values into places along the axes and shifts the way along each axis just as
// far as it is off. The axes stand at right angles, so a later shift doesn't spoil an earlier one.
// For a row (2, 0) with 4 wanted, the way (5, 7) becomes (2, 7).
void DPKGCRank::Pivots::Follow(const double* wanted, double* way) const {
    double along[MostFreedoms];
    for (int i = 0; i < count; ++i) {
        along[i] = wanted[i];
        for (int j = 0; j < i; ++j) along[i] -= lower[i][j] * along[j];
        along[i] /= lower[i][i];
        const double off = along[i] - std::inner_product(axes[i], axes[i] + freedoms, way, 0.0);
        for (int k = 0; k < freedoms; ++k) way[k] += off * axes[i][k];
    }
}

// --- peeling ---------------------------------------------------------------------------------------------------------

class DPKGCRank::Peeling {
public:
    // Lists the entries by object: starts_ first counts them, then holds where those of each
    // object begin, while rowsLeft_ is the next place to fill and ends up as the count. The
    // entries point into slopes_, so no row may be added during peeling.
    explicit Peeling(DPKGCRank& rank)
        : rank_(rank), rowsLeft_(rank.pivots_.size()), isGone_(rank.pivots_.size()), isStuck_(rank.pivots_.size()) {
        const int rows = static_cast<int>(rank.rowStarts_.size()) - 1;
        isRowGone_.assign(rows, false);
        starts_.assign(rank.pivots_.size() + 1, 0);
        for (const Slopes& slopes : rank.slopes_) ++starts_[slopes.object + 1];
        std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
        entries_.resize(rank.slopes_.size());
        for (int row = 0; row < rows; ++row)
            for (const Slopes& slopes : rank.row(row))
                entries_[starts_[slopes.object] + rowsLeft_[slopes.object]++] = {row, &slopes};
    }

    // Answers the rows that were set aside, the oldest first.
    std::vector<int> Run() {
        // No object would ever lead to a row without slopes, so it is set aside here; Reduction
        // makes a sum of that row alone.
        for (int row = 0; row < static_cast<int>(isRowGone_.size()); ++row)
            if (rank_.row(row).empty()) aside_.push_back(row);
        for (int object = 0; object < static_cast<int>(rowsLeft_.size()); ++object) wait(object);
        // Takes the object with the least excess first. Any step can lower the level of others, so
        // the search then starts again at 0. Every object gets peeled in the end, since setting
        // rows aside leaves it with few enough.
        for (int level = 0; level < Levels;) {
            if (waiting_[level].empty()) {
                ++level;
                continue;
            }
            const int object = waiting_[level].back();
            waiting_[level].pop_back();
            if (isGone_[object] || levelOf(object) != level) continue; // it waits elsewhere by now
            if (level > 0)
                setAsideYoungestOf(object);
            else if (!peel(object))
                isStuck_[object] = true, wait(object);
            level = 0;
        }
        // Oldest first, because Reduction turns an independent row into a pivot that the rows
        // after it can use.
        std::sort(aside_.begin(), aside_.end());
        return std::move(aside_);
    }

private:
    struct Entry {
        int row;
        const Slopes* slopes;
    };
    static constexpr int Levels = 8;

    // By how many rows an object has too many to go.
    int levelOf(int object) const {
        // With 3 freedoms and 5 rows the level is 2; an excess of 7 or more shares the last list.
        // A stuck object has few enough rows, but they aren't independent: it counts as 1 at
        // least, or it would be tried again without end.
        return std::clamp(rowsLeft_[object] - rank_.freedoms(object), int{isStuck_[object]}, Levels - 1);
    }
    // An object isn't taken out of its old list when its level changes, so it may lie in several;
    // Run skips the entries that are out of date.
    void wait(int object) { waiting_[levelOf(object)].push_back(object); }
    std::span<const Entry> entriesOf(int object) const {
        return {entries_.data() + starts_[object], entries_.data() + starts_[object + 1]};
    }

    // Succeeds when all rows left at the object are clearly independent in its own freedoms; they
    // then leave with it as its pivots. An object without rows goes at once.
    bool peel(int object) {
        Pivots& pivots = rank_.pivots_[object];
        pivots.count = 0;
        for (const Entry& entry : entriesOf(object))
            if (!isRowGone_[entry.row] && !pivots.Add(entry.row, entry.slopes->along, SurelyIndependent)) {
                pivots.count = 0;
                return false;
            }
        // Marked before its rows are removed, so that remove doesn't put it on a list again.
        isGone_[object] = true;
        rank_.sequence_.push_back(object);
        for (int i = 0; i < pivots.count; ++i) remove(pivots.rows[i]);
        return true;
    }

    // Needs an object with a row left. Run sees to that: above level 0 it has more rows than
    // freedoms, or peel has refused one and none has gone since.
    void setAsideYoungestOf(int object) {
        int youngest = -1;
        for (const Entry& entry : entriesOf(object))
            if (!isRowGone_[entry.row]) youngest = std::max(youngest, entry.row);
        aside_.push_back(youngest);
        remove(youngest);
    }

    void remove(int row) {
        isRowGone_[row] = true;
        for (const Slopes& slopes : rank_.row(row)) {
            --rowsLeft_[slopes.object];
            // With one row fewer, peeling may work after all.
            isStuck_[slopes.object] = false;
            if (!isGone_[slopes.object]) wait(slopes.object);
        }
    }

    DPKGCRank& rank_;
    std::vector<int> starts_; // of the entries of an object
    std::vector<Entry> entries_;
    std::vector<int> rowsLeft_;
    std::vector<char> isGone_, isStuck_, isRowGone_;
    std::vector<int> waiting_[Levels];
    std::vector<int> aside_;
};

// --- expressing ------------------------------------------------------------------------------------------------------

class DPKGCRank::Reduction {
public:
    // givenRows_ is taken before keepRest adds any row: numbers from there on belong to restSums_,
    // in the same order.
    explicit Reduction(DPKGCRank& rank)
        : rank_(rank),
          givenRows_(static_cast<int>(rank.rowStarts_.size()) - 1),
          placeOf_(rank.pivots_.size()),
          isOpen_(rank.pivots_.size()),
          rest_(rank.firstFreedom_.back()) {
        for (std::size_t i = 0; i < rank.sequence_.size(); ++i) placeOf_[rank.sequence_[i]] = static_cast<int>(i);
    }

    // The sum that cancels the row; empty when it is independent. Then what was left of it joins the others: nothing is
    // done, and null answered, when that would be less than wanted.
    std::optional<Sum> Run(int number, double leastLeft) {
        Sum sum{{number, 1}};
        // The whole row is the rest to cancel at first; -1 matches no object, so none is left out.
        add(1, number, -1);
        double largest = 1;
        while (!open_.empty()) {
            const int object = takeNext();
            const Pivots& pivots = rank_.pivots_[object];
            double own[MostFreedoms] = {}, slopes[MostFreedoms] = {}, factors[MostFreedoms];
            double* rest = &rest_[rank_.firstFreedom_[object]];
            // Express uses slopes up, but keepRest needs the rest as it was, because none of this
            // object's factors has entered the sum yet.
            std::copy_n(rest, pivots.freedoms, own);
            std::copy_n(rest, pivots.freedoms, slopes);
            std::fill_n(rest, pivots.freedoms, 0.0);
            pivots.Express(slopes, factors);
            const double left = std::max({std::abs(slopes[0]), std::abs(slopes[1]), std::abs(slopes[2])});
            // Measured against the largest factor, as errors grow with it: after a factor of 100,
            // a rest of up to 1e-4 counts as nothing.
            if (left > Nothing * largest) {
                if (left <= leastLeft * largest) {
                    // Called only to empty open_ and set rest_ back to 0, which the next Run
                    // relies on.
                    takeRest();
                    return std::nullopt;
                }
                keepRest(object, own, left, std::move(sum));
                return Sum{};
            }
            for (int i = 0; i < pivots.count; ++i) {
                largest = std::max(largest, std::abs(factors[i]));
                // A pivot may be a row that keepRest added. It is replaced by what it is made of,
                // so that sums speak of given rows only.
                if (pivots.rows[i] < givenRows_)
                    sum.push_back({pivots.rows[i], -factors[i]});
                else
                    addTo(sum, -factors[i], restSums_[pivots.rows[i] - givenRows_]);
                // The object itself is left out, since Express has cancelled its part already. The
                // others were peeled later, so no finished object opens again.
                add(-factors[i], pivots.rows[i], object);
            }
        }
        tidy(sum);
        return sum;
    }

private:
    bool isLater(int a, int b) const { return placeOf_[a] > placeOf_[b]; }

    void add(double factor, int row, int besides) {
        for (const Slopes& slopes : rank_.row(row)) {
            if (slopes.object == besides) continue;
            double* rest = &rest_[rank_.firstFreedom_[slopes.object]];
            for (int k = 0; k < rank_.freedoms(slopes.object); ++k) rest[k] += factor * slopes.along[k];
            // Several rows may add to one object, but it must enter the heap only once.
            if (std::exchange(isOpen_[slopes.object], true)) continue;
            open_.push_back(slopes.object);
            std::push_heap(open_.begin(), open_.end(), [this](int a, int b) { return isLater(a, b); });
        }
    }

    int takeNext() {
        std::pop_heap(open_.begin(), open_.end(), [this](int a, int b) { return isLater(a, b); });
        const int object = open_.back();
        open_.pop_back();
        isOpen_[object] = false;
        return object;
    }

    // What hasn't been looked at yet.
    std::vector<Slopes> takeRest() {
        std::vector<Slopes> all;
        for (int object : std::exchange(open_, {})) {
            all.push_back({object});
            double* rest = &rest_[rank_.firstFreedom_[object]];
            std::copy_n(rest, rank_.freedoms(object), all.back().along);
            std::fill_n(rest, rank_.freedoms(object), 0.0);
            isOpen_[object] = false;
        }
        return all;
    }

    // Makes a new row of what is left and gives it to the object as one more pivot, so that later
    // rows can be cancelled by it. Row and sum are divided by the same size and so still match.
    void keepRest(int object, const double* own, double size, Sum sum) {
        std::vector<Slopes> row = takeRest();
        row.insert(row.begin(), {object, {own[0], own[1], own[2]}});
        for (Slopes& slopes : row)
            for (double& along : slopes.along) along /= size;
        for (Term& term : sum) term.factor /= size;
        const int number = static_cast<int>(rank_.rowStarts_.size()) - 1;
        // The least rest is 0 here because Run has judged the size already.
        rank_.pivots_[object].Add(number, row.front().along, 0);
        rank_.AddRow(row);
        restSums_.push_back(std::move(sum));
    }

    DPKGCRank& rank_;
    int givenRows_;
    std::vector<int> placeOf_; // of an object in the sequence
    std::vector<int> open_;    // a heap of the objects with a rest, the one that was peeled first on top
    std::vector<char> isOpen_;
    std::vector<double> rest_;  // by freedom; 0 for all others
    std::vector<Sum> restSums_; // what the rows behind the given ones are made of
};

// --- bending ---------------------------------------------------------------------------------------------------------

// A random way for all freedoms that keeps every row as it is, to first order.
std::vector<double> DPKGCRank::findMotion(int seed) const {
    std::mt19937 random(seed);
    std::normal_distribution<double> anyWay;
    std::vector<double> motion(firstFreedom_.back());
    for (double& way : motion) way = anyWay(random);
    // Backwards, since the pivots of an object touch only objects peeled later, whose ways are
    // final by then. wanted is what the object itself must add to bring its rows to 0: if the
    // others add up to 3, that is -3.
    for (auto object = sequence_.rbegin(); object != sequence_.rend(); ++object) {
        const Pivots& pivots = pivots_[*object];
        double wanted[MostFreedoms] = {};
        for (int i = 0; i < pivots.count; ++i)
            for (const Slopes& slopes : row(pivots.rows[i]))
                if (slopes.object != *object)
                    wanted[i] -= std::inner_product(slopes.along, slopes.along + freedoms(slopes.object),
                                                    &motion[firstFreedom_[slopes.object]], 0.0);
        pivots.Follow(wanted, &motion[firstFreedom_[*object]]);
    }
    return motion;
}

// What a figure hardly resists it does nearly alone whenever it moves, and nothing else would show: so the motion is
// taken at right angles to the other one. Where it is the only one, nothing is left but rounding.
void DPKGCRank::turnAway(std::vector<double>& motion, const std::vector<double>& other) {
    const auto product = [](const auto& a, const auto& b) {
        return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
    };
    const double square = product(other, other), whole = product(motion, motion);
    if (square == 0) return;
    const double along = product(motion, other) / square;
    for (std::size_t i = 0; i < motion.size(); ++i) motion[i] -= along * other[i];
    constexpr double rounding = 1e-7;
    // bendOf divides by the largest way, so such a remainder would be blown up there and rounding
    // would pass for a motion.
    if (product(motion, motion) < rounding * rounding * whole) std::fill(motion.begin(), motion.end(), 0);
}

// The second derivative of the sum along a motion.
double DPKGCRank::bendOf(const Sum& sum, const std::vector<double>& motion, const Evaluate& evaluate,
                         std::vector<double>& ways) const {
    // Keeps the divisions from meeting a zero where none of the sum's freedoms moves; the bend is
    // 0 then.
    double size = 1e-9;
    const auto forEachFreedom = [&](const auto& visit) {
        for (const Term& term : sum)
            for (const Slopes& slopes : row(term.row))
                for (int i = firstFreedom_[slopes.object]; i < firstFreedom_[slopes.object + 1]; ++i) visit(i);
    };
    forEachFreedom([&](int i) { size = std::max(size, std::abs(motion[i])); });
    std::vector<Slopes> slopesThere;
    double bend = 0;
    // Takes the slope of the sum along the motion on both sides. The divisor 2 * step is negative
    // on the second, so adding up gives the difference of the two slopes over 0.002.
    for (const double step : {SmallWay, -SmallWay}) {
        // Motions are in scaled units and evaluate gets unscaled ways. Only the freedoms of the
        // sum's rows are set, while others keep old values, so evaluate must look at the objects
        // of its row alone.
        forEachFreedom([&](int i) { ways[i] = step * motion[i] / size * columnScales_[i]; });
        for (const Term& term : sum) {
            // These slopes are unscaled, but the factors belong to scaled rows, hence both scales
            // below.
            evaluate(term.row, ways, slopesThere);
            for (const Slopes& slopes : slopesThere)
                for (int k = 0, i = firstFreedom_[slopes.object]; k < freedoms(slopes.object); ++k, ++i)
                    bend += term.factor * rowScales_[term.row] * slopes.along[k] * columnScales_[i] * motion[i] / size /
                            (2 * step);
        }
    }
    return bend;
}

std::vector<DPKGCRank::Sum> DPKGCRank::dropBending(const std::vector<Sum>& sums, const Evaluate& evaluate) const {
    // Only sums that share rows can make up for each other's bends.
    DPKGroups groups(static_cast<int>(sums.size()));
    std::unordered_map<int, int> userOf;
    // The first sum with a row stands for it, and later ones with the same row join its group.
    for (int i = 0; i < groups.Count(); ++i)
        for (const Term& term : sums[i])
            if (const auto [user, isFirst] = userOf.try_emplace(term.row, i); !isFirst) groups.Join(i, user->second);
    std::vector<int> sizes(sums.size());
    for (int i = 0; i < groups.Count(); ++i) ++sizes[groups.Find(i)];

    constexpr int spare = 2; // so many motions that nothing seems to be made up for by chance
    std::vector<std::vector<double>> motions;
    // The largest group decides how many motions are needed; sums must not be empty here.
    for (int i = *std::max_element(sizes.begin(), sizes.end()) + spare; i > 0; --i) motions.push_back(findMotion(i));
    for (std::size_t i = 1; i < motions.size(); ++i) turnAway(motions[i], motions.front());

    struct Bending {
        std::vector<double> bends; // along each motion, of length 1
        Sum sum;
    };
    std::vector<std::vector<Bending>> bending(sums.size()); // by group
    std::vector<Sum> straight;
    std::vector<double> ways(firstFreedom_.back());
    for (int i = 0; i < groups.Count(); ++i) {
        // A group of 3 sums looks at 5 motions, so two earlier sums can hardly match all the bends
        // of the third by chance.
        const std::size_t samples = sizes[groups.Find(i)] + spare;
        Sum sum = sums[i];
        std::vector<double> bends;
        for (std::size_t m = 0; m < samples; ++m) bends.push_back(bendOf(sum, motions[m], evaluate, ways));
        const auto length = [&] {
            return std::sqrt(std::inner_product(bends.begin(), bends.end(), bends.begin(), 0.0));
        };
        const double whole = length();
        // Gram-Schmidt on the bends, with each subtraction done to the sum as well, so that sums
        // which bend alike can leave a combination that doesn't.
        for (const Bending& other : bending[groups.Find(i)]) {
            const double same = std::inner_product(bends.begin(), bends.end(), other.bends.begin(), 0.0);
            for (std::size_t m = 0; m < samples; ++m) bends[m] -= same * other.bends[m];
            addTo(sum, -same, other.sum);
        }
        constexpr double noBend = 1e-6, noBendOfItsOwn = 1e-4;
        const double left = length();
        // The second limit allows for rounding in the subtractions: with a whole of 5, a rest of
        // 4e-4 is below 5e-4 and counts as none.
        if (left <= noBend || left <= noBendOfItsOwn * whole) {
            tidy(sum);
            if (!sum.empty()) straight.push_back(std::move(sum));
            continue;
        }
        for (double& bend : bends) bend /= left;
        for (Term& term : sum) term.factor /= left;
        // It bends, so it is no answer by itself, but later sums of its group can make up for
        // their bends with it.
        bending[groups.Find(i)].push_back({std::move(bends), std::move(sum)});
    }
    return straight;
}

// --- all of it -------------------------------------------------------------------------------------------------------

int DPKGCRank::AddObject(int freedoms) {
    // firstFreedom_ has one place more than there are objects: adding 3 and then 2 freedoms makes
    // it 0, 3, 5 and answers 0 and 1. More than MostFreedoms wouldn't fit into Slopes and Pivots.
    firstFreedom_.push_back(firstFreedom_.back() + freedoms);
    return static_cast<int>(firstFreedom_.size()) - 2;
}

// Reduction calls this too while FindSums runs. slopes_ may move as it grows, so spans from row()
// don't outlast the call.
void DPKGCRank::AddRow(std::span<const Slopes> slopes) {
    slopes_.insert(slopes_.end(), slopes.begin(), slopes.end());
    rowStarts_.push_back(static_cast<int>(slopes_.size()));
}

// Columns to a largest slope of 1, then rows to length 1.
void DPKGCRank::scale() {
    columnScales_.assign(firstFreedom_.back(), 0);
    const auto forEachSlope = [this](std::span<Slopes> row, const auto& visit) {
        for (Slopes& slopes : row)
            for (int k = 0; k < freedoms(slopes.object); ++k) visit(slopes.along[k], firstFreedom_[slopes.object] + k);
    };
    // Puts freedoms of different units on one footing, which the limits above count on. A column
    // with the slopes 4 and -2 gets the scale 0.25.
    forEachSlope(slopes_, [&](double slope, int i) { columnScales_[i] = std::max(columnScales_[i], std::abs(slope)); });
    // A freedom that hardly any condition feels keeps its scale, or rounding would be blown up to
    // 1.
    for (double& scale : columnScales_) scale = scale > 1e-9 ? 1 / scale : 1;
    for (std::size_t i = 0; i + 1 < rowStarts_.size(); ++i) {
        const std::span<Slopes> row{slopes_.data() + rowStarts_[i], slopes_.data() + rowStarts_[i + 1]};
        double squares = 0;
        forEachSlope(row, [&](double& slope, int column) {
            slope *= columnScales_[column];
            squares += slope * slope;
        });
        constexpr double rounding = 1e-9; // where a condition has no slope at all
        const double length = std::sqrt(squares);
        rowScales_.push_back(length > rounding ? 1 / length : 1);
        forEachSlope(row, [&](double& slope, int) { slope = length > rounding ? slope / length : 0; });
    }
}

// Works once, after all objects and rows have been added: it scales slopes_ in place, and
// sequence_, rowScales_ and the rows themselves grow. The factors in the answer belong to the
// scaled rows.
std::vector<DPKGCRank::Sum> DPKGCRank::FindSums(const Evaluate& evaluate) {
    scale();
    pivots_.resize(firstFreedom_.size() - 1);
    for (std::size_t i = 0; i < pivots_.size(); ++i) pivots_[i].freedoms = freedoms(static_cast<int>(i));
    const std::vector<int> aside = Peeling(*this).Run();
    std::vector<Sum> sums;
    // Doubtful rows come last: others, cancelled by the little that is left of them, would need it many times over, and
    // its errors would pass for what is missing.
    Reduction reduction(*this);
    std::vector<int> doubtful;
    // The first pass puts off rows whose rest lies between Nothing and Doubtful. In the second
    // both limits are the same, so Run can't answer null and each row is settled.
    for (const double leastLeft : {Doubtful, Nothing})
        for (const int row : leastLeft == Doubtful ? aside : std::exchange(doubtful, {})) {
            std::optional<Sum> sum = reduction.Run(row, leastLeft);
            if (!sum)
                doubtful.push_back(row);
            else if (!sum->empty())
                sums.push_back(std::move(*sum));
        }
    // With no sums there is nothing to bend, and evaluate is never called.
    return sums.empty() ? sums : dropBending(sums, evaluate);
}
