#pragma once
// A document and what its windows need of it: path, title, modified mark, saving, closing, and hints to its views.
//
// A document lives in its template until it closes. By default it closes with its last window and asks before that
// whether to save.

#include "desktop/CommandTarget.h"

#include <QDateTime>
#include <QObject>
#include <QString>

#include <vector>

namespace desktop {

class Archive;
class ChildFrame;
class DocumentTemplate;
class View;

// Tells views what changed. Programs derive from it and add the objects that the code speaks of.
struct Hint {
    int code = 0; // 0: anything may have changed
};

class Document : public QObject, public CommandTarget {
public:
    Document();
    ~Document() override;

    const QString& GetTitle() const { return title_; }
    virtual void SetTitle(const QString& title);
    const QString& GetPathName() const { return path_; }
    // Takes the title from the file's name and enters it among the recent files.
    virtual void SetPathName(const QString& path, bool addToRecent = true);
    virtual bool IsModified() const { return modified_; }
    virtual void SetModified(bool modified = true);

    const std::vector<View*>& GetViews() const { return views_; }
    std::vector<ChildFrame*> GetFrames() const;
    // Tells every view but the sender.
    void UpdateAllViews(View* sender = nullptr, const Hint& hint = {});

    // Steps that programs replace. False: it failed and the user knows why.
    virtual bool OnNewDocument();
    virtual bool OnOpenDocument(const QString& path); // reads with Serialize
    virtual bool OnSaveDocument(const QString& path); // writes with Serialize, beside the old file
    virtual void Serialize(Archive& archive);
    virtual void DeleteContents() {}
    // Closes every window and gives the document up; it dies when control returns to the event loop.
    virtual void OnCloseDocument();
    // The last window closes a document that doesn't live on without one.
    virtual void OnChangedViewList();
    // Asked before a window closes; the last one of a document asks about saving.
    virtual bool CanCloseFrame(ChildFrame& frame);
    // Offers to save changes. False: Cancel, or the save failed.
    virtual bool SaveModified();

    // Saves under the present path; asks for one when there is none.
    virtual bool DoFileSave();
    // Saves under that path, or asks when it is empty. False: cancelled or failed.
    virtual bool DoSave(const QString& path);

protected:
    // A sentence for the question whether to save: what goes with the changes and isn't in sight.
    virtual QString GetStake() const { return {}; }
    // The file's time when its content was read. Who saves over a later one is asked first.
    void SetFileTime(const QDateTime& time) { fileTime_ = time; }

    bool livesWithoutViews = false;

private:
    friend class ChildFrame;
    friend class DocumentTemplate;
    friend class View;
    void AddView(View* view);
    void RemoveView(View* view);
    bool MayReplaceFile() const;

    DocumentTemplate* template_ = nullptr;
    std::vector<View*> views_;
    QString title_;
    QString path_;
    QDateTime fileTime_; // of the file as it was opened or saved here
    bool modified_ = false;
    bool closing_ = false;
};

} // namespace desktop
