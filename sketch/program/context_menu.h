#pragma once

class CDPKTestDoc;
class QPoint;

// What can be done with the selection, and what the tools at work add.
void ShowContextMenu(const CDPKTestDoc& sketch, const QPoint& screenPosition);
