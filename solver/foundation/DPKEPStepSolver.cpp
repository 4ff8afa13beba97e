#include "solver/foundation/DPKEPStepSolver.h"

#include "solver/foundation/DPKEPNormalEquations.h"

#include <Eigen/SparseLU>

#include <algorithm>
#include <cmath>

namespace {

constexpr int MostDenseUnknowns = 20;
// Rows have length 1: a pivot, or a singular value beside the largest, below this means dependent equations.
constexpr double Dependent = 1e-10;
constexpr double Regularisation = 1e-12;
constexpr int MostRefinements = 3;
// Errors of a step that aren't worth refining: by themselves, and as a part of the right side (curvature makes the step
// miss by more).
constexpr double Rounding = 1e-12, Negligible = 1e-7;
// Equations that depend on each other in the solution nearly do so beside it: what they seem to contradict each other
// by could only be mended far away, and is gone when the others hold. So a step leaves out what would take it this much
// farther than the largest error for so little of that.
constexpr double Far = 10.0, LittleGain = 1e-2;

double largestOf(const std::vector<double>& values) {
    double largest = 0.0;
    for (double value : values) largest = std::max(largest, std::fabs(value));
    return largest;
}

double rowLength(const EPRows& rows, int i) {
    double sum = 0.0;
    for (int k = rows.starts[i]; k < rows.starts[i + 1]; ++k) sum += rows.value[k] * rows.value[k];
    return sum > 0.0 ? std::sqrt(sum) : 1.0;
}

bool isFinite(const std::vector<double>& d) {
    return std::all_of(d.begin(), d.end(), [](double v) { return std::isfinite(v); });
}

DPKEPNormalEquations::Rows matrixOf(const EPRows& rows, const std::vector<double>& values) {
    return {rows.Count(),       rows.columns,       static_cast<int>(values.size()),
            rows.starts.data(), rows.column.data(), values.data()};
}

Vector scaled(const std::vector<double>& b, const std::vector<double>& scales) {
    return Vector::Map(b.data(), static_cast<int>(b.size()))
        .cwiseProduct(Vector::Map(scales.data(), static_cast<int>(scales.size())));
}

bool take(const Vector& step, std::vector<double>& d) {
    d.assign(step.begin(), step.end());
    return isFinite(d);
}

} // namespace

struct DPKEPStepSolver::Sparse {
    using Rows = DPKEPNormalEquations::Rows;

    bool SolveSquare(const Rows& j, const Vector& b, Vector& d);
    bool SolveShortest(const Rows& j, const Vector& b, Vector& d);
    // With the factors of the last solve; makes up for what they miss.
    void Refine(const Rows& j, const Vector& b, Vector& d);
    double Error() const { return error_; }

private:
    enum class Factors { Elimination, Normal, Augmented };

    bool FactoriseAugmented(const Rows& rows);
    Vector Answer(const Rows& j, const Vector& right);

    Factors factors_ = Factors::Normal;
    double error_ = 0;
    Eigen::SparseLU<SparseMatrix> elimination_;
    DPKEPNormalEquations normal_;
    Eigen::SimplicialLDLT<SparseMatrix> augmented_;
    SparsePattern eliminationPattern_, augmentedPattern_;
};

bool DPKEPStepSolver::Sparse::SolveSquare(const Rows& j, const Vector& b, Vector& d) {
    factors_ = Factors::Elimination;
    const SparseMatrix byColumns = j;
    eliminationPattern_.Analyse(elimination_, byColumns);
    elimination_.factorize(byColumns);
    if (elimination_.info() != Eigen::Success) return false;
    d = elimination_.solve(b);
    // Equations that depend on each other often get through elimination by rounding, with an absurdly long step.
    constexpr double LongestSoundStep = 1e5;
    const double size = b.cwiseAbs().maxCoeff();
    error_ = (j * d - b).cwiseAbs().maxCoeff();
    return d.cwiseAbs().maxCoeff() <= LongestSoundStep * size && error_ <= 1e-9 * (1.0 + size);
}

bool DPKEPStepSolver::Sparse::SolveShortest(const Rows& j, const Vector& b, Vector& d) {
    const bool isNormal = normal_.Analyse(j);
    factors_ = isNormal ? Factors::Normal : Factors::Augmented;
    if (!(isNormal ? normal_.Factorise(j, Regularisation) : FactoriseAugmented(j))) return false;
    Refine(j, b, d);
    return true;
}

void DPKEPStepSolver::Sparse::Refine(const Rows& j, const Vector& b, Vector& d) {
    d = Answer(j, b);
    Vector rest = b - j * d;
    error_ = rest.cwiseAbs().maxCoeff();
    const double enough = std::max(Rounding, Negligible * b.cwiseAbs().maxCoeff());
    for (int i = 0; i < MostRefinements && error_ > enough; ++i) {
        const Vector better = d + Answer(j, rest);
        rest = b - j * better;
        const double before = error_, betterError = rest.cwiseAbs().maxCoeff();
        if (!(betterError < before)) return;
        d = better;
        error_ = betterError;
        if (betterError > before / 2) return; // equations that contradict each other by rounding
    }
}

Vector DPKEPStepSolver::Sparse::Answer(const Rows& j, const Vector& right) {
    switch (factors_) {
    case Factors::Elimination:
        return elimination_.solve(right);
    case Factors::Normal:
        return j.transpose() * normal_.Solve(right);
    case Factors::Augmented:
        break;
    }
    Vector whole = Vector::Zero(j.cols() + j.rows());
    whole.tail(j.rows()) = right;
    return Vector(augmented_.solve(whole)).head(j.cols());
}

bool DPKEPStepSolver::Sparse::FactoriseAugmented(const Rows& rows) {
    const SparseMatrix j = rows;
    const int m = static_cast<int>(j.rows()), n = static_cast<int>(j.cols());
    SparseMatrix k(n + m, n + m); // lower half of [I J'; J -r]
    k.reserve(j.nonZeros() + n + m);
    for (int c = 0; c < n; ++c) {
        k.startVec(c);
        k.insertBack(c, c) = 1.0;
        for (SparseMatrix::InnerIterator i(j, c); i; ++i) k.insertBack(n + i.row(), c) = i.value();
    }
    for (int i = 0; i < m; ++i) {
        k.startVec(n + i);
        k.insertBack(n + i, n + i) = -Regularisation;
    }
    k.finalize();
    augmentedPattern_.Analyse(augmented_, k);
    augmented_.factorize(k);
    return augmented_.info() == Eigen::Success;
}

DPKEPStepSolver::DPKEPStepSolver() = default;
DPKEPStepSolver::~DPKEPStepSolver() = default;

bool DPKEPStepSolver::Solve(const EPRows& rows, const std::vector<double>& b, const char* held,
                            std::vector<double>& d) {
    const int m = rows.Count(), n = rows.columns;
    d.assign(n, 0.0);
    isKept_ = false;
    auto isHeld = [&](int column) { return held && held[column]; };

    if (n <= MostDenseUnknowns) {
        matrix_.assign(static_cast<size_t>(m) * n, 0.0);
        right_.resize(m);
        int count = 0; // without rows that no unknown can do anything for: the others would seem to depend on them
        for (int i = 0; i < m; ++i) {
            double scale = 1.0 / rowLength(rows, i);
            right_[count] = b[i] * scale;
            bool isAnyFree = false;
            for (int k = rows.starts[i]; k < rows.starts[i + 1]; ++k) {
                if (isHeld(rows.column[k]) || rows.value[k] == 0.0) continue;
                matrix_[count * n + rows.column[k]] = rows.value[k] * scale;
                isAnyFree = true;
            }
            count += isAnyFree;
        }
        right_.resize(count);
        bool found = count == n && !held ? Eliminate(n, d) : Orthogonalise(count, n, d);
        if (!found || largestOf(d) > Far * largestOf(right_)) LeastSquares(count, n, d);
        return isFinite(d);
    }

    if (!sparse_) sparse_ = std::make_unique<Sparse>();
    scales_.resize(m);
    scaled_.resize(rows.value.size());
    for (int i = 0; i < m; ++i) {
        scales_[i] = 1.0 / rowLength(rows, i);
        for (int k = rows.starts[i]; k < rows.starts[i + 1]; ++k)
            scaled_[k] = isHeld(rows.column[k]) ? 0.0 : rows.value[k] * scales_[i];
    }
    const Sparse::Rows j = matrixOf(rows, scaled_);
    const Vector right = scaled(b, scales_);
    Vector step;
    isKept_ = (!held && m == n && sparse_->SolveSquare(j, right, step)) || sparse_->SolveShortest(j, right, step);
    return isKept_ && take(step, d);
}

bool DPKEPStepSolver::SolveAgain(const EPRows& rows, const std::vector<double>& b, std::vector<double>& d) {
    if (!isKept_) return false;
    Vector step;
    sparse_->Refine(matrixOf(rows, scaled_), scaled(b, scales_), step);
    return take(step, d);
}

double DPKEPStepSolver::Error(const EPRows& rows, const std::vector<double>& b, const std::vector<double>& d) const {
    if (isKept_) return sparse_->Error();
    double worst = 0.0;
    for (int i = 0; i < rows.Count(); ++i) {
        double sum = -b[i];
        for (int k = rows.starts[i]; k < rows.starts[i + 1]; ++k) sum += rows.value[k] * d[rows.column[k]];
        worst = std::max(worst, std::fabs(sum) / rowLength(rows, i));
    }
    return worst;
}

// Gauss with row exchanges on copies; false when the equations depend on each other.
bool DPKEPStepSolver::Eliminate(int n, std::vector<double>& d) {
    if (n == 1) {
        if (std::fabs(matrix_[0]) < Dependent) return false;
        d[0] = right_[0] / matrix_[0];
        return true;
    }
    rotated_ = matrix_;
    double* a = rotated_.data();
    d = right_;
    for (int c = 0; c < n; ++c) {
        int pivot = c;
        for (int i = c + 1; i < n; ++i)
            if (std::fabs(a[i * n + c]) > std::fabs(a[pivot * n + c])) pivot = i;
        if (!(std::fabs(a[pivot * n + c]) >= Dependent)) return false;
        if (pivot != c) {
            std::swap_ranges(a + pivot * n, a + pivot * n + n, a + c * n);
            std::swap(d[pivot], d[c]);
        }
        for (int i = c + 1; i < n; ++i) {
            double f = a[i * n + c] / a[c * n + c];
            if (f == 0.0) continue;
            for (int k = c + 1; k < n; ++k) a[i * n + k] -= f * a[c * n + k];
            d[i] -= f * d[c];
        }
    }
    for (int i = n; i-- > 0;) {
        for (int k = i + 1; k < n; ++k) d[i] -= a[i * n + k] * d[k];
        d[i] /= a[i * n + i];
    }
    return true;
}

// J = L*Q with orthogonal rows in Q (Gram and Schmidt, done twice for full accuracy), so d = Q'z with L*z = b; z comes
// out row by row on the way. A row that says the same as earlier ones is left out; false when one contradicts them.
bool DPKEPStepSolver::Orthogonalise(int rows, int columns, std::vector<double>& d) {
    const double size = largestOf(right_);
    rotated_.resize(static_cast<size_t>(columns + 1) * columns); // the rows of Q, and the one at hand
    turned_.resize(columns);                                     // z
    std::fill(d.begin(), d.end(), 0.0);
    int count = 0; // of rows in Q
    for (int i = 0; i < rows; ++i) {
        double* row = &rotated_[count * columns];
        std::copy_n(&matrix_[i * columns], columns, row);
        double z = right_[i];
        for (int round = 0; round < 2; ++round)
            for (int j = 0; j < count; ++j) {
                const double* earlier = &rotated_[j * columns];
                double part = 0.0;
                for (int k = 0; k < columns; ++k) part += row[k] * earlier[k];
                for (int k = 0; k < columns; ++k) row[k] -= part * earlier[k];
                z -= part * turned_[j];
            }
        double length = 0.0;
        for (int k = 0; k < columns; ++k) length += row[k] * row[k];
        length = std::sqrt(length);
        if (!(length >= Dependent) || count == columns) {
            if (!(std::fabs(z) <= Dependent * size)) return false;
            continue;
        }
        turned_[count] = z / length;
        for (int k = 0; k < columns; ++k) {
            row[k] /= length;
            d[k] += turned_[count] * row[k];
        }
        ++count;
    }
    return true;
}

// One-sided Jacobi: rotations make the columns of W = A*V orthogonal; their lengths are then the singular values and
// x = sum V_k * (W_k.b) / |W_k|^2. A wide matrix is taken transposed, where W and V change places.
void DPKEPStepSolver::LeastSquares(int rows, int columns, std::vector<double>& d) {
    const bool wide = rows < columns;
    const int length = wide ? columns : rows, count = wide ? rows : columns;
    rotated_.resize(static_cast<size_t>(length) * count); // vector k starts at k * length
    turned_.assign(static_cast<size_t>(count) * count, 0.0);
    for (int k = 0; k < count; ++k) {
        turned_[k * count + k] = 1.0;
        for (int i = 0; i < length; ++i)
            rotated_[k * length + i] = wide ? matrix_[k * columns + i] : matrix_[i * columns + k];
    }

    auto dot = [](const double* p, const double* q, int n) {
        double sum = 0.0;
        for (int i = 0; i < n; ++i) sum += p[i] * q[i];
        return sum;
    };
    auto rotate = [](double* p, double* q, int n, double c, double s) {
        for (int i = 0; i < n; ++i) {
            double old = p[i];
            p[i] = c * old - s * q[i];
            q[i] = s * old + c * q[i];
        }
    };
    // What is left of a column that follows from others is rounding, which no rotation makes orthogonal.
    constexpr double Nothing = 1e-12;
    const double nothing = Nothing * Nothing * dot(rotated_.data(), rotated_.data(), length * count);
    constexpr int MostSweeps = 40;
    bool rotating = true;
    for (int sweep = 0; rotating && sweep < MostSweeps; ++sweep) {
        rotating = false;
        for (int p = 0; p < count; ++p)
            for (int q = p + 1; q < count; ++q) {
                double *wp = &rotated_[p * length], *wq = &rotated_[q * length];
                double pp = dot(wp, wp, length), qq = dot(wq, wq, length), pq = dot(wp, wq, length);
                if (std::min(pp, qq) <= nothing || !(std::fabs(pq) > 1e-15 * std::sqrt(pp * qq))) continue;
                rotating = true;
                double z = (qq - pp) / (2.0 * pq);
                double t = std::copysign(1.0, z) / (std::fabs(z) + std::sqrt(1.0 + z * z));
                double c = 1.0 / std::sqrt(1.0 + t * t), s = c * t;
                rotate(wp, wq, length, c, s);
                rotate(&turned_[p * count], &turned_[q * count], count, c, s);
            }
    }

    double largest = 0.0;
    for (int k = 0; k < count; ++k)
        largest = std::max(largest, dot(&rotated_[k * length], &rotated_[k * length], length));
    const double error = largestOf(right_);
    std::fill(d.begin(), d.end(), 0.0);
    for (int k = 0; k < count; ++k) {
        const double *w = &rotated_[k * length], *v = &turned_[k * count];
        double square = dot(w, w, length), value = std::sqrt(square);
        if (!(square > Dependent * Dependent * largest)) continue;
        double part = dot(wide ? v : w, right_.data(), rows) / square;
        double way = std::fabs(part) * (wide ? value : 1.0);
        if (way > Far * error && way * value < LittleGain * error) continue;
        for (int i = 0; i < columns; ++i) d[i] += part * (wide ? w : v)[i];
    }
}
