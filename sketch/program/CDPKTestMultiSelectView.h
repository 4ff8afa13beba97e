#pragma once
// The left pane of a sketch window: the whole sketch as an outline, and its keys.

#include "desktop/View.h"

class OutlineList;

class CDPKTestMultiSelectView : public desktop::View {
public:
    CDPKTestMultiSelectView();

    void OnInitialUpdate() override;
    void OnUpdate(desktop::View* sender, const desktop::Hint& hint) override;
    OutlineList& GetList() { return *list_; }

private:
    OutlineList* list_;
};
