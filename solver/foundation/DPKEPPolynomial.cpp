/*
 * Does the algebra of polynomials of degree two or less on a flat list of terms, where an index
 * below 0 marks a missing factor. The same product may stand in the list more than once and either
 * way round, so coefficients are read as sums, and a term with coefficient 0 counts as absent.
 * Fixing a variable or clearing small terms only changes terms in place; Normalize is what orders,
 * merges and drops them, and Append and ReplaceVariable end with it. Value, gradient and Hessian
 * take the list as it stands.
 */
#include "solver/foundation/DPKEPPolynomial.h"
#include "solver/foundation/printing.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

namespace {

using Term = DPKEPPolynomial::Term;

bool isConstant(const Term& t) { return t.i < 0 && t.j < 0; }
bool isProduct(const Term& t) { return t.i >= 0 && t.j >= 0; }
// The variable of a linear term, whichever way round it was written.
int linearVariable(const Term& t) { return std::max(t.i, t.j); }
bool isPair(const Term& t, int i, int j) { return (t.i == i && t.j == j) || (t.i == j && t.j == i); }

// Later matches are cleared because coefficients are read as sums: setting the x1 term of 2*x1 + 7
// + 3*x1 to 5 leaves 5*x1 + 7 + 0*x1. Without a match the term is appended.
template <class Matches>
void setTerm(std::vector<Term>& terms, const Term& wanted, Matches matches) {
    double c = wanted.c;
    bool found = false;
    for (Term& t : terms) {
        if (!matches(t)) continue;
        t.c = found ? 0.0 : c;
        found = true;
    }
    if (!found) terms.push_back(wanted);
}

} // namespace

void DPKEPPolynomial::SetTerm(double c, int i, int j) {
    setTerm(terms_, {i, j, c}, [=](const Term& t) { return t.i == i && t.j == j; });
}

// Matches either way round, since FixVariable can leave a linear term as (-1, i).
void DPKEPPolynomial::SetLinearTerm(double c, int i) {
    setTerm(terms_, {i, -1, c}, [=](const Term& t) { return isPair(t, i, -1); });
}

void DPKEPPolynomial::SetConstant(double c) { setTerm(terms_, {-1, -1, c}, isConstant); }

// Adds up both ways of writing the product, so 2*x1*x2 + 3*x2*x1 gives 5. An index of -1 asks for
// a missing factor, which is how the linear and constant coefficients are read too.
double DPKEPPolynomial::QuadraticCoefficient(int i, int j) const {
    double sum = 0.0;
    for (const Term& t : terms_)
        if (isPair(t, i, j)) sum += t.c;
    return sum;
}

double DPKEPPolynomial::LinearCoefficient(int i) const { return QuadraticCoefficient(i, -1); }

double DPKEPPolynomial::ConstantTerm() const { return QuadraticCoefficient(-1, -1); }

void DPKEPPolynomial::Normalize() {
    auto rank = [](const Term& t) { return std::tuple(isConstant(t) ? 2 : isProduct(t) ? 0 : 1, t.i, t.j); };
    // Puts the smaller index first and a missing factor last, so that equal products look the same
    // and the sort brings them together.
    for (Term& t : terms_)
        if (t.i < 0 || (t.j >= 0 && t.j < t.i)) std::swap(t.i, t.j);
    std::stable_sort(terms_.begin(), terms_.end(), [&](const Term& a, const Term& b) { return rank(a) < rank(b); });

    // Merges in place: a sum is written at or before the place its first term was read from, so no
    // unread term is overwritten. Terms that cancel, such as 2*x1 - 2*x1, vanish here.
    size_t kept = 0;
    for (size_t from = 0; from < terms_.size();) {
        Term sum = terms_[from++];
        for (; from < terms_.size() && terms_[from].i == sum.i && terms_[from].j == sum.j; ++from)
            sum.c += terms_[from].c;
        if (sum.c != 0.0) terms_[kept++] = sum;
    }
    terms_.resize(kept);
}

// The array needs room for n_ numbers. Bits are set term by term, so a variable whose terms cancel
// each other is still marked until they are merged.
void DPKEPPolynomial::ClassifyVariables(int* out) const {
    std::fill(out, out + n_, 0);
    for (const Term& t : terms_) {
        if (t.c == 0.0 || isConstant(t)) continue;
        if (!isProduct(t)) {
            out[linearVariable(t)] |= OccursLinear;
        } else if (t.i == t.j) {
            out[t.i] |= OccursSquared;
        } else {
            out[t.i] |= OccursInProduct;
            out[t.j] |= OccursInProduct;
        }
    }
}

double DPKEPPolynomial::SecondOrderTerm(const double* d) const {
    double sum = 0.0;
    // A mixed term stands in the matrix twice with c, and a square once with 2c, so the factor 2
    // suits both.
    for (const Term& t : terms_)
        if (isProduct(t) && t.c != 0.0) sum += 2.0 * t.c * d[t.i] * d[t.j];
    return sum;
}

void DPKEPPolynomial::DropSmallTerms(bool absolute, double threshold) {
    double scale = absolute ? 1.0 : 0.0;
    if (!absolute)
        for (const Term& t : terms_) scale = std::max(scale, std::fabs(t.c));
    // Small terms stay in the list with coefficient 0 until Normalize. With a relative threshold
    // of 0.001 and a largest coefficient of 500, those below 0.5 go; the constant counts towards
    // the largest.
    for (Term& t : terms_)
        if (std::fabs(t.c) < threshold * scale) t.c = 0.0;
}

bool DPKEPPolynomial::IsSumOfSquares() const {
    // Squares of one variable are summed before their signs are compared: 3*x1^2 - 5*x1^2 counts
    // as -2. A polynomial without squares, a bare constant for one, passes as well.
    std::map<int, double> squares;
    for (const Term& t : terms_) {
        if (t.c == 0.0 || isConstant(t)) continue;
        if (t.i != t.j) return false;
        squares[t.i] += t.c;
    }
    bool positive = false, negative = false;
    for (const auto& [variable, c] : squares) (c > 0 ? positive : negative) |= c != 0.0;
    return !(positive && negative);
}

bool DPKEPPolynomial::IsUnitNorm(int x, int y) const {
    auto foreign = [=](int k) { return k >= 0 && k != x && k != y; };
    for (const Term& t : terms_)
        if (t.c != 0.0 && (foreign(t.i) || foreign(t.j))) return false;
    // The comparisons are exact, and a may be negative. With x and y the same variable the mixed
    // coefficient is a itself, so the answer is false.
    double a = QuadraticCoefficient(x, x);
    return a != 0.0 && QuadraticCoefficient(y, y) == a && ConstantTerm() == -a && QuadraticCoefficient(x, y) == 0.0 &&
           LinearCoefficient(x) == 0.0 && LinearCoefficient(y) == 0.0;
}

int DPKEPPolynomial::MultiplyByVariable(int k) {
    if (!IsLinear()) return 1;
    std::erase_if(terms_, isProduct); // only empty ones are left
    // A constant has no variable, so it becomes (-1, k), a linear term that Normalize turns round:
    // 2*x1 + 3 times x2 gives 2*x1*x2 + 3*x2.
    for (Term& t : terms_) t = {linearVariable(t), k, t.c};
    Normalize();
    return 0;
}

void DPKEPPolynomial::Append(const DPKEPPolynomial& other) {
    // The copy lets a polynomial be appended to itself: inserting a vector's own range into it
    // isn't allowed.
    std::vector<Term> added = other.terms_;
    terms_.insert(terms_.end(), added.begin(), added.end());
    Normalize();
}

void DPKEPPolynomial::ReplaceVariable(int variable, double factor, int other, double constant) {
    std::vector<Term> old = std::move(terms_);
    terms_.clear();
    // Each term is multiplied out. With x1 = 2*x2 + 5, 3*x1^2 becomes 12*x2^2, 30*x2 twice and 75;
    // Normalize then merges the two into 60*x2.
    for (const Term& t : old) {
        bool i = t.i == variable, j = t.j == variable;
        terms_.push_back({i ? other : t.i, j ? other : t.j, t.c * (i ? factor : 1.0) * (j ? factor : 1.0)});
        if (i) terms_.push_back({-1, j ? other : t.j, t.c * constant * (j ? factor : 1.0)});
        if (j) terms_.push_back({i ? other : t.i, -1, t.c * (i ? factor : 1.0) * constant});
        if (i && j) terms_.push_back({-1, -1, t.c * constant * constant});
    }
    Normalize();
}

bool DPKEPPolynomial::IsLinear() const {
    return std::none_of(terms_.begin(), terms_.end(), [](const Term& t) { return t.c != 0.0 && isProduct(t); });
}

bool DPKEPPolynomial::DependsOn(int variable) const {
    return variable >= 0 && std::any_of(terms_.begin(), terms_.end(), [=](const Term& t) {
               return t.c != 0.0 && (t.i == variable || t.j == variable);
           });
}

void DPKEPPolynomial::CollectVariables(std::vector<int>& variables) const {
    // An index rather than an iterator, as push_back may move the storage. Only what is added from
    // here on is sorted and freed of duplicates; earlier entries stay as they are.
    auto first = static_cast<std::ptrdiff_t>(variables.size());
    for (const Term& t : terms_) {
        if (t.c == 0.0) continue;
        if (t.i >= 0) variables.push_back(t.i);
        if (t.j >= 0) variables.push_back(t.j);
    }
    std::sort(variables.begin() + first, variables.end());
    variables.erase(std::unique(variables.begin() + first, variables.end()), variables.end());
}

double DPKEPPolynomial::Value(const double* x) const {
    double sum = 0.0;
    for (const Term& t : terms_) {
        // Skipping a cleared term also keeps an infinite variable in it from turning the sum into
        // NaN.
        if (t.c == 0.0) continue;
        sum += t.c * (t.i < 0 ? 1.0 : x[t.i]) * (t.j < 0 ? 1.0 : x[t.j]);
    }
    return sum;
}

double DPKEPPolynomial::Derivative(int variable, const double* x) const {
    double sum = 0.0;
    for (const Term& t : terms_) {
        // A square passes both tests below, which gives its factor 2: 3*x1^2 at x1 = 2 yields 6 +
        // 6 = 12.
        if (t.c == 0.0) continue;
        if (t.i == variable) sum += t.c * (t.j < 0 ? 1.0 : x[t.j]);
        if (t.j == variable) sum += t.c * (t.i < 0 ? 1.0 : x[t.i]);
    }
    return sum;
}

void DPKEPPolynomial::AddGradient(const double* x, double factor, double* gradient) const {
    for (const Term& t : terms_) {
        if (t.c == 0.0) continue;
        if (t.i >= 0) gradient[t.i] += factor * t.c * (t.j < 0 ? 1.0 : x[t.j]);
        if (t.j >= 0) gradient[t.j] += factor * t.c * (t.i < 0 ? 1.0 : x[t.i]);
    }
}

void DPKEPPolynomial::AddHessian(const double*, double factor, std::vector<EPEntry>& entries) const {
    for (const Term& t : terms_) {
        if (t.c == 0.0 || !isProduct(t)) continue;
        // For a square both entries fall on the same place of the diagonal, and together they make
        // its second derivative 2c.
        entries.push_back({t.i, t.j, factor * t.c});
        entries.push_back({t.j, t.i, factor * t.c});
    }
}

DPKEPEquation::Ptr DPKEPPolynomial::Substitute(unsigned newCount, const int* renumbering, const char* fixed,
                                               const double* values) const {
    auto result = std::make_unique<DPKEPPolynomial>(newCount);
    result->terms_.reserve(terms_.size());
    // Here the renumbering is read for each variable that occurs, and terms with coefficient 0 are
    // kept.
    if (!fixed || !values) {
        auto renumbered = [&](int k) { return k < 0 ? -1 : renumbering[k]; };
        for (const Term& t : terms_) result->terms_.push_back({renumbered(t.i), renumbered(t.j), t.c});
        return result;
    }

    // Products with one fixed factor join the linear terms of the other: with x1 fixed at 2,
    // 3*x1*x2 + 4*x2 becomes 10*x2. The map is keyed by new number, which gives the order. Fixed
    // variables need no new number.
    std::map<int, double> linear;
    double constant = 0.0;
    auto isFree = [&](int k) { return k >= 0 && !fixed[k]; };
    auto known = [&](int k) { return k < 0 ? 1.0 : values[k]; };
    for (const Term& t : terms_) {
        if (t.c == 0.0) continue;
        if (isFree(t.i) && isFree(t.j)) {
            result->AddTerm(t.c, renumbering[t.i], renumbering[t.j]);
        } else if (isFree(t.i)) {
            linear[renumbering[t.i]] += t.c * known(t.j);
        } else if (isFree(t.j)) {
            linear[renumbering[t.j]] += t.c * known(t.i);
        } else {
            constant += t.c * known(t.i) * known(t.j);
        }
    }
    for (const auto& [variable, c] : linear)
        if (c != 0.0) result->AddLinearTerm(c, variable);
    if (constant != 0.0) result->AddConstant(constant);
    return result;
}

DPKEPEquation::Ptr DPKEPPolynomial::Clone() const { return std::make_unique<DPKEPPolynomial>(*this); }

void DPKEPPolynomial::FixVariable(int variable, double value) {
    // -1 would match the missing factors and scale terms that have nothing to do with the
    // variable.
    if (variable < 0) return;
    for (Term& t : terms_) {
        if (t.i == variable) {
            t.i = -1;
            t.c *= value;
        }
        // Not an else: a square takes the value twice, so 3*x1^2 fixed at 2 becomes the constant
        // 12.
        if (t.j == variable) {
            t.j = -1;
            t.c *= value;
        }
    }
}

// Null means that no term with a coefficient has the variable. By x1, 3*x1^2 + 4*x1*x2 gives 3*x1
// twice and 4*x2, merged to 6*x1 + 4*x2; a linear term gives a constant, as its other index is -1.
DPKEPEquation::Ptr DPKEPPolynomial::DerivativeEquation(int variable) const {
    if (!DependsOn(variable)) return nullptr;
    auto result = std::make_unique<DPKEPPolynomial>(n_);
    for (const Term& t : terms_) {
        if (t.i == variable) result->AddLinearTerm(t.c, t.j);
        if (t.j == variable) result->AddLinearTerm(t.c, t.i);
    }
    result->Normalize();
    return result;
}

void DPKEPPolynomial::Print(std::ostream& out) const {
    bool first = true;
    for (const Term& t : terms_) {
        if (t.c == 0.0) continue;
        printSign(out, t.c, first);
        first = false;
        if (isConstant(t)) {
            out << std::fabs(t.c);
            continue;
        }
        printMagnitude(out, t.c);
        if (!isProduct(t)) {
            out << "x" << linearVariable(t) + 1;
        } else if (t.i == t.j) {
            out << "x" << t.i + 1 << "^2";
        } else {
            out << "x" << t.i + 1 << "*x" << t.j + 1;
        }
    }
    // Still first means that nothing was printed, as with an empty list or cleared terms only.
    if (first) out << "0";
}
