#pragma once
// A window with the text of one model object: it follows the object to another session, and closes when the object
// goes.

#include "desktop/View.h"
#include "scheduler/ui/session/QXUISession.h"

class QPlainTextEdit;

class TextView : public desktop::View {
public:
    TextView();

    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;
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
    IQXObject* object_ = nullptr;
    bool readOnly_ = false;
    bool titleStays_ = false;
};
