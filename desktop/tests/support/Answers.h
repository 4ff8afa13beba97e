#pragma once
// Somebody who answers a program's boxes in tests.

#include "desktop/Boxes.h"

#include <QCoreApplication>
#include <QStringList>
#include <QThread>
#include <gtest/gtest.h>

#include <deque>

// Gives the prepared answers in their order, then "Ok", and notes what was said. The last file serves again.
class Answers : public desktop::Boxes {
public:
    desktop::BoxAnswer Show(const QString& text, desktop::BoxIcon, desktop::BoxButtons) override {
        EXPECT_EQ(QThread::currentThread(), qApp->thread());
        said << text;
        if (answers.empty()) return desktop::BoxAnswer::Ok;
        const desktop::BoxAnswer answer = answers.front();
        answers.pop_front();
        return answer;
    }
    QString OpenFile(const desktop::FileQuestion&) override { return NextFile(); }
    QString SaveFile(const desktop::FileQuestion&) override { return NextFile(); }

    std::deque<desktop::BoxAnswer> answers;
    std::deque<QString> files; // empty: Cancel
    QStringList said;

private:
    QString NextFile() {
        if (files.empty()) return {};
        const QString file = files.front();
        if (files.size() > 1) files.pop_front();
        return file;
    }
};
