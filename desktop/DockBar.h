#pragma once
// A bar that docks around a dialog, like a workspace tree or a list of quick commands.

#include <QDockWidget>

namespace desktop {

class DockBar : public QDockWidget {
public:
    DockBar(const QString& title, QWidget* dialog, Qt::DockWidgetAreas areas);

    QSize sizeHint() const override;

private:
    QSize firstSize_;
};

} // namespace desktop
