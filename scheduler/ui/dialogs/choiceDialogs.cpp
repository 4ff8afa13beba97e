// One entry of a short list: a double click takes it.

#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/editors.h"

#include <QListWidget>
#include <QVBoxLayout>

namespace {

class ChoiceDlg : public CScrollDialog {
public:
    explicit ChoiceDlg(const QString& title) : CScrollDialog(title), list_(new QListWidget) {
        auto* layout = new QVBoxLayout(content());
        layout->setContentsMargins({});
        layout->addWidget(list_);
        connect(list_, &QListWidget::itemDoubleClicked, this, [this] { accept(); });
    }
    void add(const QString& text, const QIcon& image = {}) { list_->addItem(new QListWidgetItem(image, text)); }
    // The position of the entry, -1 for Cancel. With a text for it, OK on an empty list is refused.
    int run(int missingText = 0) {
        missingText_ = missingText;
        list_->setCurrentRow(0);
        list_->setFocus();
        return exec() == Accepted ? list_->currentRow() : -1;
    }

protected:
    void OnOK() override {
        if (missingText_ && list_->currentRow() < 0) Refuse(list_, desktop::GetText(missingText_));
    }

private:
    QListWidget* list_;
    int missingText_ = 0;
};

} // namespace

IQXClass* runClassChoice(const QString& title, int image, IQXObjectContainer<IQXClass>& classes) {
    ChoiceDlg dialog(title);
    for (const IQXClass& each : classes) dialog.add(nameOf(&each), objectImage(image));
    return classes.getAt(dialog.run(txClassMissing));
}

int runStringChoice(const QString& title, const QStringList& names) {
    ChoiceDlg dialog(title);
    for (const QString& name : names) dialog.add(name);
    return dialog.run();
}
