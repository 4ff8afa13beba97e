#include "sketch/program/tests/support/ProgramTest.h"

#include <QMouseEvent>
#include <QSettings>
#include <QTimer>

using desktop::BoxAnswer;

BoxAnswer Answers::Show(const QString& text, desktop::BoxIcon, desktop::BoxButtons) {
    said << text;
    if (answers.empty()) return BoxAnswer::Ok;
    const BoxAnswer answer = answers.front();
    answers.pop_front();
    return answer;
}

void ProgramTest::SetUpTestSuite() {
    static int argc = 1;
    static char name[] = "tamrel", *argv[] = {name, nullptr};
    static const QTemporaryDir settings;
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, settings.path());
    new CDPKTestApp(argc, argv);
}

void ProgramTest::TearDownTestSuite() { delete qApp; }

void ProgramTest::SetUp() {
    auto installed = std::make_unique<Answers>();
    boxes = installed.get();
    desktop::InstallBoxes(std::move(installed));
    held = {};
    App().Start();
    Main().showNormal();
    Main().resize(1280, 720);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&Main()));
    Main().activateWindow();
    Settle();
    View().setFocus();
}

void ProgramTest::TearDown() {
    App().CloseAllDocuments();
    Settle();
    App().SetMainFrame(nullptr);
}

OutlineList& ProgramTest::Outline() {
    return static_cast<CDPKTestMultiSelectView*>(Frame().GetViews().front())->GetList();
}

QPointF ProgramTest::Pixel(double x, double y) {
    const gp_XY pixel = View().GetMapping().ToWindow({x, y});
    return {pixel.X(), pixel.Y()};
}

void ProgramTest::Send(QEvent::Type type, const QPointF& pixel, Qt::MouseButton button,
                       Qt::KeyboardModifiers modifiers) {
    held.setFlag(button, type != QEvent::MouseButtonRelease && type != QEvent::MouseMove);
    QMouseEvent event(type, pixel, View().mapToGlobal(pixel), button, held, modifiers);
    QCoreApplication::sendEvent(&View(), &event);
}

void ProgramTest::Move(double x, double y, Qt::KeyboardModifiers modifiers) {
    QMouseEvent event(QEvent::MouseMove, Pixel(x, y), View().mapToGlobal(Pixel(x, y)), Qt::NoButton, held, modifiers);
    QCoreApplication::sendEvent(&View(), &event);
}

void ProgramTest::Press(double x, double y, Qt::KeyboardModifiers modifiers) {
    Send(QEvent::MouseButtonPress, Pixel(x, y), Qt::LeftButton, modifiers);
}

void ProgramTest::Release(double x, double y, Qt::KeyboardModifiers modifiers) {
    Send(QEvent::MouseButtonRelease, Pixel(x, y), Qt::LeftButton, modifiers);
}

void ProgramTest::Click(double x, double y, Qt::KeyboardModifiers modifiers) {
    Move(x, y, modifiers);
    Press(x, y, modifiers);
    Release(x, y, modifiers);
}

void ProgramTest::Drag(double x1, double y1, double x2, double y2, Qt::KeyboardModifiers modifiers) {
    Move(x1, y1, modifiers);
    Press(x1, y1, modifiers);
    for (const double part : {0.3, 0.7, 1.0}) Move(x1 + part * (x2 - x1), y1 + part * (y2 - y1), modifiers);
    Release(x2, y2, modifiers);
}

TDF_Label ProgramTest::Add(const TopoDS_Shape& shape, bool withEnds) {
    CommandScope command(Sketch());
    const TDF_Label label = Sketch().CreateShapeLabel(Sketch().GetSketchLabel(), shape, withEnds);
    command.Commit();
    return label;
}

TDF_Label ProgramTest::Constrain(int code, const std::vector<TDF_Label>& objects, double value) {
    std::vector<ConstraintArgument> arguments;
    for (const TDF_Label& object : objects)
        arguments.push_back({GetLabelShape(object), Sketch().LabelPathText(object)});
    return Sketch().AddConstraint(*FindConstraintType(code), value, arguments);
}

bool ProgramTest::IsLit(const TDF_Label& label) {
    const CDPKTestAISShape* object = View().GetContext().FindLabel(label);
    return object && ISession2D_InteractiveContext::IsSelected(*object);
}

void ProgramTest::InDialog(std::function<void(QDialog&)> action) {
    QTimer::singleShot(20, &App(), [action = std::move(action)] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog) << "no dialog opened";
        action(*dialog);
    });
}

QImage ProgramTest::Picture() { return Main().grab().toImage(); }
