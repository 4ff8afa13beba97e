#pragma once
// File names in workspace files: relative to the workspace where that is possible, so that both can move together.

#include <QString>

// Turns an absolute path into one relative to the reference file's folder, with backslashes. False, and unchanged, when
// that can't be done without loss.
bool makeRelativePath(QString& path, const QString& reference);
// The way back; reads slashes and backslashes. An absolute path stays.
QString makeAbsolutePath(const QString& relative, const QString& reference);
