#pragma once
// A window with the text of one model object: it follows the object to another session, and closes when the object
// goes.

#include "desktop/View.h"
#include "scheduler/ui/session/QXUISession.h"

#include <memory>

class QPlainTextEdit;
class QTextDocument;

class TextView : public desktop::View {
public:
    TextView();
    ~TextView() override;

    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;
    int GetPageCount(QPrinter& printer) override;
    bool IsPrintable() override { return true; }
    void OnPrint(QPainter& painter, QPrinter& printer, int page) override;
    // When it shows the object, it comes to the front; then a text that was only to be read may be changed, too.
    bool comeUp(const IQXObject& shown, bool readOnly);
    // Asked before the window closes.
    virtual bool canCloseFrame() {
        commit();
        return true;
    }

protected:
    QXUISession* getSession() const { return static_cast<QXUISession*>(GetDocument()); }
    // Takes the text over into the model; nothing is left to do when nobody edited it.
    virtual void commit() = 0;
    virtual void updateTitle() = 0;
    void setTitle(const QString& title);
    void show(IQXObject& object, const QString& text, bool readOnly);
    void forgetObject() { object_ = nullptr; }
    IQXObject* object() const { return object_; }
    QPlainTextEdit& edit() const { return *edit_; }
    bool isReadOnly() const { return readOnly_; }

private:
    void addEditCommands();

    QPlainTextEdit* edit_;
    std::unique_ptr<QTextDocument> pages_; // the text as it is printed
    IQXObject* object_ = nullptr;
    const IQXObject* subject_ = nullptr; // whose text it is, for comparing only
    bool readOnly_ = false;
    bool titleStays_ = false;
};
