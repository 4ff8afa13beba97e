/*
 * Turns the patterns of a constraint type into text, a heading and then one line for each pattern,
 * with the words for each kind of object taken from a fixed table.
 */
#include "sketch/program/accepted_objects.h"

#include "sketch/app/constraint_types.h"

#include <QStringList>

namespace {

struct KindNames {
    const char* one;
    const char* two;
};

KindNames NamesOf(ArgumentKind kind) {
    switch (kind) {
    case ArgumentKind::Point:
        return {"a point", "two points"};
    case ArgumentKind::Line:
        return {"a line", "two lines"};
    case ArgumentKind::Circle:
        return {"a circle", "two circles"};
    case ArgumentKind::Ellipse:
        return {"an ellipse", "two ellipses"};
    case ArgumentKind::CircleOrEllipse:
        return {"a circle or ellipse", "two circles or ellipses"};
    case ArgumentKind::Conic:
        return {"a parabola or hyperbola", "two parabolas or hyperbolas"};
    case ArgumentKind::Spline:
        return {"a spline", "two splines"};
    case ArgumentKind::FreeCurve:
        return {"a spline, parabola or hyperbola", "two splines, parabolas or hyperbolas"};
    case ArgumentKind::None:
        break;
    }
    return {"", ""};
}

QString Describe(const CDPKTestConstrArgs& choice) {
    const auto [first, second, last] = choice.kinds;
    QString text = QString::fromLatin1(NamesOf(first).one);
    // Two of a kind are told together. Point, point, line gives "two points, then a line"; point
    // and line give "a point and a line". Kinds beyond the count are not put into words.
    if (choice.count > 1 && first == second) text = QString::fromLatin1(NamesOf(first).two);
    if (choice.count > 1 && first != second) text += QStringLiteral(" and ") + QLatin1String(NamesOf(second).one);
    if (choice.count > 2) text += QStringLiteral(", then ") + QLatin1String(NamesOf(last).one);
    return text;
}

} // namespace

QString TellAcceptedObjects(const CDPKTestConstrProp& type) {
    // Without patterns not even the name is told.
    if (type.patterns.empty()) return {};
    QStringList lines{type.GetName() +
                      (type.argumentCount == 4 ? QStringLiteral(" takes, twice") : QStringLiteral(" takes"))};
    for (const CDPKTestConstrArgs& choice : type.patterns) lines << QStringLiteral("- ") + Describe(choice);
    return lines.join(QLatin1Char('\n'));
}
