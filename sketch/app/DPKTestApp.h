#pragma once
// Makes, opens and saves the data of sketch documents.

#include <TDocStd_Application.hxx>
#include <TDocStd_Document.hxx>

#include <QString>

// An answer of Read: it failed, and the user needs no message.
inline constexpr int silentFailure = 2;

class DPKTestApp : public TDocStd_Application {
public:
    // The program's only one.
    static const Handle(DPKTestApp) & Get();

    DPKTestApp();
    Standard_CString ResourcesName() override { return "DPKTestRes"; }

    Handle(TDocStd_Document) Make();
    // Writes beside the old file and renames over it. Answers what went wrong, or nothing.
    QString Write(const Handle(TDocStd_Document) & document, const QString& path);
    // Damaged files are read in a process of their own first, so that they can't end this one. Answers the number of
    // the text that says what went wrong, or 0 when the document is open.
    int Read(const QString& path, Handle(TDocStd_Document) & document);

    DEFINE_STANDARD_RTTI_INLINE(DPKTestApp, TDocStd_Application)
};
