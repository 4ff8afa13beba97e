/*
 * Wraps a dialog in a dockable bar that prefers the dialog's own size plus its frame: 200 by 300
 * becomes 209 by 309.
 */
#include "desktop/DockBar.h"

namespace desktop {

static constexpr int smallest = 32;
static constexpr int frameWidth = 9; // edge and border around the dialog

DockBar::DockBar(const QString& title, QWidget* dialog, Qt::DockWidgetAreas areas)
    : QDockWidget(title), firstSize_(dialog->sizeHint() + QSize(frameWidth, frameWidth)) {
    // QMainWindow::saveState identifies bars by this name.
    setObjectName(title);
    setAllowedAreas(areas);
    dialog->setWindowFlags(Qt::Widget);
    dialog->setMinimumSize(smallest, smallest);
    setWidget(dialog);
}

QSize DockBar::sizeHint() const { return firstSize_; }

} // namespace desktop
