// All kinds of equations: slopes against central differences, and the same function after fixing and substituting.
#include "solver/foundation/DPKEPBlackBox.h"
#include "solver/foundation/DPKEPComposite.h"
#include "solver/foundation/DPKEPEllipse.h"
#include "solver/foundation/DPKEPMonomial.h"
#include "solver/foundation/DPKEPPolynomial.h"
#include "solver/foundation/DPKEPProduct.h"
#include "solver/foundation/DPKEPRatio.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>
#include <sstream>

namespace {

constexpr unsigned N = 5;

// The curve (sin t, exp t) and its derivatives, as an application would answer.
void curve(void* calls, int tag, double t, double* value, int selector) {
    // The tag and the selector are what SetFunction was given; the equation has to hand them
    // through.
    EXPECT_EQ(tag, 7);
    if (calls) ++*static_cast<int*>(calls);
    // Integer division makes selector / 2 the order of the derivative: 0 and 1 ask for values, 2
    // and 3 for first derivatives. Each order turns the sine by a quarter, so selector 2 gives
    // sin(t + pi/2) = cos t. The exponential is its own derivative and uses the plain t.
    double turned = t + selector / 2 * M_PI / 2;
    *value = selector % 2 == 0 ? std::sin(turned) : std::exp(t);
}

// A term is c * xi * xj, with -1 for a missing factor: {3, -1, 2.0} is 2*x4 and {-1, -1, 0.7} the
// constant 0.7.
DPKEPPolynomial polynomial(std::initializer_list<DPKEPPolynomial::Term> terms) {
    DPKEPPolynomial p(N);
    for (const auto& t : terms) p.AddTerm(t.c, t.i, t.j);
    return p;
}

DPKEPBlackBox blackBox(int parameter, int selector) {
    DPKEPBlackBox b(N);
    b.SetFunction(parameter, curve, nullptr, 7, selector);
    // Wide enough for every point() and the small steps around it. Outside the range the slope is
    // 0, which would not match the curve.
    b.SetRange(0.0, 5.0);
    return b;
}

std::string text(const DPKEPEquation& e) {
    std::ostringstream out;
    out << e;
    return out.str();
}

// Makes a new equation at each call, because the tests change theirs by fixing variables.
struct Kind {
    const char* name;
    std::function<DPKEPEquation::Ptr()> make;
};

void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }

// x1 occurs in the ratio and in the polynomial, so their slopes have to be added up. The terms are
// temporaries, so the composite can't rely on them after AddTerm.
DPKEPEquation::Ptr makeComposite() {
    auto c = std::make_unique<DPKEPComposite>(N);
    c->AddTerm(-2.0, DPKEPRatio(N, 0, 4, 2));
    c->AddTerm(1.0, blackBox(1, 1));
    c->AddTerm(0.5, polynomial({{0, 0, 1.0}, {3, -1, 2.0}}));
    return c;
}

DPKEPEquation::Ptr makeMonomial() {
    auto m = std::make_unique<DPKEPMonomial>(N, -1.5);
    m->AddFactor(2, 3);
    m->AddFactor(0, -2);
    m->AddFactor(4, 1);
    return m;
}

// Several entries use one variable twice, where a slope has more than one part: one radius for
// both axes, a squared numerator, and a product with x2, on which its composite depends as well.
const Kind kinds[] = {
    {"Polynomial",
     [] {
         // The first two terms are the same product in both orders, together 1.5*x1*x2. Single
         // variables stand once in the first and once in the second place.
         return polynomial({{0, 1, 2.0}, {1, 0, -0.5}, {2, 2, 3.0}, {-1, 3, 1.5}, {0, -1, -4.0}, {-1, -1, 0.7}})
             .Clone();
     }},
    {"BlackBox", [] { return blackBox(2, 0).Clone(); }},
    {"Composite", makeComposite},
    {"Ellipse", [] { return std::make_unique<DPKEPEllipse>(N, 0, 1, 2, 3); }},
    {"EllipseWithOneRadius", [] { return std::make_unique<DPKEPEllipse>(N, 0, 0, 2, 3); }},
    {"Ratio", [] { return std::make_unique<DPKEPRatio>(N, 3, 1, 0); }},
    {"RatioOfASquare", [] { return std::make_unique<DPKEPRatio>(N, 3, 3, 0); }},
    {"Monomial", makeMonomial},
    {"ProductWithVariable", [] { return std::make_unique<DPKEPProduct>(N, 1, *makeComposite()); }},
    {"ProductWithNumber", [] { return std::make_unique<DPKEPProduct>(N, 3.0, DPKEPEllipse(N, 0, 1, 2, 3)); }},
};

class EveryKind : public testing::TestWithParam<Kind> {
protected:
    // Stays well away from 0, since radii, divisors and negative powers would blow up there.
    std::vector<double> point() {
        std::vector<double> x(N);
        for (double& v : x) v = std::uniform_real_distribution(0.5, 2.5)(random);
        return x;
    }
    // Central difference: the error shrinks with the square of h. The point is a copy, so the
    // caller's stays as it was.
    static double difference(const DPKEPEquation& f, std::vector<double> x, int i) {
        const double h = 1e-5;
        x[i] += h;
        double up = f.Value(x.data());
        x[i] -= 2 * h;
        return (up - f.Value(x.data())) / (2 * h);
    }
    // Compares Gradient, Derivative and DerivativeEquation with the same difference, and the
    // Hessian with differences of the slope equation. The gradient starts at 1e9, so an element
    // that isn't written fails. Tolerances grow with the size of the number.
    static void expectTrueSlopes(const DPKEPEquation& f, const std::vector<double>& x) {
        std::vector<double> gradient(N, 1e9), hessian(N * N, 0.0);
        f.Gradient(x.data(), gradient.data());
        std::vector<EPEntry> entries;
        f.AddHessian(x.data(), 1.0, entries);
        // Several entries may name the same place and are summed. Both triangles of the matrix are
        // compared, so entries for one of them would not be enough.
        for (const EPEntry& e : entries) hessian[e.row * N + e.column] += e.value;
        for (int i = 0; i < int(N); ++i) {
            double expected = difference(f, x, i), near = 1e-6 * (1 + std::fabs(expected));
            EXPECT_NEAR(gradient[i], expected, near) << text(f) << " for x" << i + 1;
            EXPECT_NEAR(f.Derivative(i, x.data()), expected, near) << text(f) << " for x" << i + 1;
            // No equation at all stands for a slope that is zero everywhere.
            DPKEPEquation::Ptr slope = f.DerivativeEquation(i);
            EXPECT_NEAR(slope ? slope->Value(x.data()) : 0.0, expected, near) << text(f) << " for x" << i + 1;
            for (int j = 0; slope && j < int(N); ++j) {
                double second = difference(*slope, x, j);
                EXPECT_NEAR(hessian[i * N + j], second, 1e-5 * (1 + std::fabs(second))) << text(f);
            }
        }
    }
    std::mt19937 random{5};
};

TEST_P(EveryKind, HasTrueSlopesAlsoAfterFixing) {
    for (int round = 0; round < 20; ++round) {
        DPKEPEquation::Ptr f = GetParam().make();
        std::vector<double> x = point();
        expectTrueSlopes(*f, x);
        // Goes on until nothing is left free and the equation is a mere number, whose slopes must
        // be 0. Each variable is fixed at the value it has in x, so the function may not change
        // there.
        for (int i : {2, 0, 1, 3, 4}) {
            double before = f->Value(x.data());
            f->FixVariable(i, x[i]);
            EXPECT_FALSE(f->DependsOn(i));
            EXPECT_NEAR(f->Value(x.data()), before, 1e-12 * (1 + std::fabs(before))) << text(*f);
            expectTrueSlopes(*f, x);
        }
    }
}

TEST_P(EveryKind, MeansTheSameAfterSubstituting) {
    for (int round = 0; round < 100; ++round) {
        DPKEPEquation::Ptr f = GetParam().make();
        // NAN marks what Substitute and the new equation have no business reading: if one gets
        // into the result, the comparison fails.
        std::vector<double> x = point(), values(N), reduced(N, NAN);
        std::vector<int> places(N, -1);
        std::vector<char> fixed(N);
        int next = 0;
        // Counting down reverses the order of the free variables, so that a mix-up of old and new
        // indices shows. With x3 alone fixed, places becomes {3, 2, -1, 1, 0}.
        for (unsigned i = N; i-- > 0;) {
            fixed[i] = random() % 3 == 0;
            values[i] = fixed[i] ? x[i] : NAN;
            if (fixed[i]) continue;
            places[i] = next;
            reduced[next++] = x[i];
        }
        DPKEPEquation::Ptr g = f->Substitute(N, places.data(), fixed.data(), values.data());
        double expected = f->Value(x.data());
        EXPECT_NEAR(g->Value(reduced.data()), expected, 1e-12 * (1 + std::fabs(expected)))
            << text(*f) << " | " << text(*g);
        // The slopes are asked for all N places, so those without a variable now need a finite
        // number.
        std::fill(reduced.begin() + next, reduced.end(), 1.0);
        expectTrueSlopes(*g, reduced);
    }
}

INSTANTIATE_TEST_SUITE_P(Equations, EveryKind, testing::ValuesIn(kinds),
                         [](const auto& kind) { return std::string(kind.param.name); });

TEST(Polynomial, NormalizesPrintsAndSubstitutes) {
    // x2*x1 and x1*x2 are one product, so the coefficients add up to 1 + 1 - 2 = 0 and the term
    // goes.
    DPKEPPolynomial p = polynomial({{1, 0, 1.0}, {0, 1, 1.0}, {0, 1, -2.0}});
    p.Normalize();
    EXPECT_EQ(text(p), "0");

    EXPECT_EQ(text(polynomial({{0, 0, 1.0}, {1, -1, -2.0}, {-1, -1, 3.0}})), "x1^2 - 2*x2 + 3");
    EXPECT_EQ(text(polynomial({{0, 1, -1.0}})), " -x1*x2");

    // x1 becomes 2 and the others move down by one: x1*x2 + x1 - 5 turns into 2*x2 + 2 - 5, and x2
    // is now called x1.
    const int places[N] = {-1, 0, 1, 2, 3};
    const char fixed[N] = {1};
    const double values[N] = {2.0};
    DPKEPPolynomial q = polynomial({{0, 1, 1.0}, {0, -1, 1.0}, {-1, -1, -5.0}});
    EXPECT_EQ(text(*q.Substitute(1, places, fixed, values)), "2*x1 - 3");

    q = polynomial({{-1, 1, 2.0}, {-1, -1, 3.0}});
    EXPECT_EQ(q.MultiplyByVariable(0), 0);
    EXPECT_EQ(text(q), "2*x1*x2 + 3*x1");
    // A term holds two variables at most, and x1*x1*x2 would need three. Any result but 0 means
    // refused.
    EXPECT_EQ(q.MultiplyByVariable(0), 1);
}

TEST(Polynomial, RecognisesUnitNormsAndSumsOfSquares) {
    // A common factor, 2 here, doesn't matter. A constant that doesn't match, a mixed term or a
    // third variable does.
    EXPECT_TRUE(polynomial({{0, 0, 2.0}, {1, 1, 2.0}, {-1, -1, -2.0}}).IsUnitNorm(0, 1));
    EXPECT_FALSE(polynomial({{0, 0, 1.0}, {1, 1, 1.0}, {-1, -1, -2.0}}).IsUnitNorm(0, 1));
    EXPECT_FALSE(polynomial({{0, 0, 1.0}, {1, 1, 1.0}, {-1, -1, -1.0}, {0, 1, 0.5}}).IsUnitNorm(0, 1));
    EXPECT_FALSE(polynomial({{0, 0, 1.0}, {1, 1, 1.0}, {-1, -1, -1.0}, {2, 2, 1.0}}).IsUnitNorm(0, 1));
    EXPECT_TRUE(polynomial({{0, 0, 2.0}, {1, 1, 3.0}, {-1, -1, 5.0}}).IsSumOfSquares());
    EXPECT_FALSE(polynomial({{0, 0, 2.0}, {1, 1, -3.0}}).IsSumOfSquares());
    EXPECT_FALSE(polynomial({{0, 0, 2.0}, {1, -1, 3.0}}).IsSumOfSquares());
}

TEST(BlackBox, AsksOnlyInsideItsRangeAndOnceWhenFixed) {
    int calls = 0;
    DPKEPBlackBox b(N);
    b.SetFunction(2, curve, &calls, 7, 1);
    const double beyond[N] = {0, 0, 1.5};
    EXPECT_DOUBLE_EQ(b.Value(beyond), std::exp(1.0)); // the range is [0, 1] unless set
    EXPECT_EQ(b.Derivative(2, beyond), 0.0);
    b.FixVariable(2, 0.5);
    // Calls made while fixing don't count; from here on the value has to be known without asking
    // the curve.
    calls = 0;
    EXPECT_DOUBLE_EQ(b.Value(beyond), std::exp(0.5));
    EXPECT_EQ(calls, 0);
}

TEST(Printing, ShowsFixedValuesSquared) {
    DPKEPEllipse e(N, 0, 1, 2, 3);
    EXPECT_EQ(text(e), "x3^2/x1^2 + x4^2/x2^2 - 1");
    e.FixVariable(2, 3.0);
    EXPECT_EQ(text(e), "9/x1^2 + x4^2/x2^2 - 1");
    DPKEPMonomial m(N, 2.0);
    m.AddFactor(2, 1);
    m.AddFactor(0, -2);
    EXPECT_EQ(text(m), "2 * x3^1 * x1^(-2)");
}

} // namespace
