/*
 * Read and write whole files in one call, failing the running test when a file can't be opened.
 */
#pragma once

#include <QByteArray>
#include <QFile>
#include <gtest/gtest.h>

inline QByteArray contentOf(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

inline void store(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}
