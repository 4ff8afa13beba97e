// The two units of a chart's ruler.

#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/editors.h"

#include <QComboBox>
#include <QFormLayout>

#include <algorithm>

namespace {

constexpr TimeUnit largestMinor = tuDay;

// Works on the caller's two units by reference and writes them only in OnOK(), so cancelling
// leaves both as they were.
class QXUITimescaleDlg : public CScrollDialog {
public:
    QXUITimescaleDlg(TimeUnit lowest, TimeUnit& major, TimeUnit& minor)
        : CScrollDialog(QStringLiteral("Timescale")),
          majorUnit_(major),
          minorUnit_(minor),
          major_(makeBox(lowest, tuYear, major)),
          minor_(makeBox(lowest, largestMinor, minor)) {
        auto* form = new QFormLayout(content());
        form->addRow(QStringLiteral("Ma&jor scale"), major_);
        form->addRow(QStringLiteral("Mi&nor scale"), minor_);
        major_->setFocus();
    }

protected:
    void OnOK() override {
        const int major = major_->currentData().toInt(), minor = minor_->currentData().toInt();
        // A larger unit is a coarser one, and equal units are refused too. The lines below rely on
        // Refuse() to leave the method.
        if (minor >= major)
            Refuse(minor_,
                   desktop::GetText(txBadScales) + QStringLiteral("\nThe minor scale has to be the finer one."));
        majorUnit_ = TimeUnit(major);
        minorUnit_ = TimeUnit(minor);
    }

private:
    static QComboBox* makeBox(TimeUnit lowest, TimeUnit highest, TimeUnit chosen) {
        auto* box = new QComboBox;
        // If lowest is above the day, the minor box starts at the day and has one entry instead of
        // none. The texts have to follow txSecond in the order of the units.
        for (int unit = std::min(lowest, highest); unit <= highest; ++unit)
            box->addItem(desktop::GetText(txSecond + unit), unit);
        // Units are found by their data, since the index counts from the lowest one shown. A unit
        // that isn't in the box gives -1, which becomes the first entry.
        box->setCurrentIndex(std::max(box->findData(int(chosen)), 0));
        return box;
    }

    TimeUnit &majorUnit_, &minorUnit_;
    QComboBox *major_, *minor_;
};

} // namespace

bool runTimescale(TimeUnit lowest, TimeUnit& major, TimeUnit& minor) {
    return QXUITimescaleDlg(lowest, major, minor).exec() == QDialog::Accepted;
}
