/*
 * Builds the popup menu for a sketch: deleting and properties are always offered, and the spline
 * entries only when the selection or the drawing under way calls for them, each behind an empty
 * entry.
 */
#include "sketch/program/context_menu.h"

#include "desktop/menus.h"
#include "sketch/app/CDPKTestDoc.h"

void ShowContextMenu(const CDPKTestDoc& sketch, const QPoint& screenPosition) {
    std::vector<desktop::MenuEntry> entries{{QStringLiteral("&Delete\tDel"), DeleteSelected, {}},
                                            {{}, 0, {}},
                                            {QStringLiteral("&Properties"), ShowProperties, {}}};
    const std::vector<TDF_Label>& selection = sketch.GetSelection();
    // The size is tested first, as front() needs an element. With several selected, it would be
    // unclear which spline gets the point.
    if (selection.size() == 1 && IsSplineEdge(GetLabelShape(selection.front()), sketch.GetSketchFace())) {
        entries.push_back({});
        entries.push_back({QStringLiteral("&Insert Point Into Spline"), InsertPointIntoSpline, {}});
    }
    if (sketch.IsDrawingSpline()) {
        entries.push_back({});
        entries.push_back({QStringLiteral("&Finish spline creation\tEnter"), FinishSpline, {}});
    }
    desktop::ShowPopup(entries, screenPosition);
}
