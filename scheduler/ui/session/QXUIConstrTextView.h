#pragma once

#include "scheduler/ui/session/TextView.h"

// The text of a constraint in the modelling language.
class QXUIConstrTextView : public TextView {
public:
    QXUIConstrTextView();

    void OnInitialUpdate() override;
    // The names in a text that nobody is editing follow the model.
    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;
    void OnActivateView(bool active) override;

    // Compiles first and asks when that fails; a text that is empty takes its constraint with it.
    bool canCloseFrame() override;

protected:
    void commit() override { compile(); }
    void updateTitle() override;

private:
    IQXStatement* statement() const { return dynamic_cast<IQXStatement*>(object()); }
    // False, with the last error set, when the text has a mistake; it is kept all the same.
    bool compile();
    void showMistake();
    void showCaret();
};
