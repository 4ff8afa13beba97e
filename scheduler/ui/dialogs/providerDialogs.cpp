/*
 * Finds the provider a project is read from or written to, and turns it into a session whose
 * parameters are filled in. chooseSession narrows the providers down and hands one to
 * prepareSession, either directly or through the list dialog, which stays open until a session is
 * ready. The session is made before its parameters are asked, so giving up means destroying it
 * again at its provider. The small questions at the end return an empty optional for Cancel, which
 * keeps it apart from every real answer.
 */
#include "scheduler/ui/dialogs/providerDialogs.h"

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Dialog.h"
#include "desktop/MainFrame.h"
#include "scheduler/ui/common/itemKinds.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/QXUITuneSessionDlg.h"

#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QListWidget>
#include <QRadioButton>

#include <algorithm>

namespace {

// Item data of the None entry in chooseDefaultProvider, and therefore what that function returns
// when the user picks None.
constexpr int noProvider = -1;

// OK and Cancel below what a dialog asks.
void addButtons(QDialog& dialog, QBoxLayout& layout) {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    // accept() is virtual, so OK in the provider list runs that dialog's own accept(), which may
    // refuse to close.
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, [&dialog] { dialog.accept(); });
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    layout.addWidget(buttons);
}

// Null: the user cancelled the parameters, and the session is gone again.
IQXSession* prepareSession(IQXProvider& provider, bool forSave, const QString& name) {
    // The parameters belong to the session, so it has to exist before anything can be asked. From
    // here on, each path that doesn't return it must reach destroySession below.
    IQXSession& session = createSession(provider);
    IQXParams& params = session.getParams();
    if (params.getCount() == 0) return &session;

    // A single file parameter needs only the usual file dialog. The provider's default for that
    // parameter serves as the file extension.
    if (params.getCount() == 1 && params.getAt(0)->getType() == patFile) {
        const QString path = askProjectFile(toQString(provider.getDefaultParams().getAt(0)->getValue()), forSave, name);
        // An empty path means the user cancelled, which passes silently. A path that setValue
        // turns down is reported before the session goes.
        if (!path.isEmpty() && params.getAt(0)->setValue(toDstring(path))) return &session;
        if (!path.isEmpty()) showRefusal();
    } else if (QXUITuneSessionDlg(session, forSave, desktop::GetDialogParent()).exec() == QDialog::Accepted) {
        return &session;
    }
    // Reached after a cancelled dialog as well as after a refused path.
    provider.destroySession(session);
    return nullptr;
}

// A list of providers whose OK prepares the session while the list is still open. Cancelling the
// parameters therefore leads back to the list and not out of the whole question.
class QXUIChooseProviderDlg : public desktop::Dialog {
public:
    QXUIChooseProviderDlg(const std::vector<IQXProvider*>& providers, bool forSave, const QString& name,
                          QWidget* parent)
        : Dialog(QStringLiteral("Choose data provider"), parent),
          providers_(providers),
          forSave_(forSave),
          name_(name) {
        auto* layout = new QVBoxLayout(this);
        list_ = new QListWidget;
        for (const IQXProvider* provider : providers)
            list_->addItem(new QListWidgetItem(objectImage(ikProvider), toQString(provider->getDescr())));
        // Files first, unless the user says otherwise.
        const auto isLess = [](IQXProvider* a, IQXProvider* b) {
            // The type decides first and the ID only among equal types: (1, 7) comes before (2,
            // 3), and (1, 3) before (1, 7).
            return std::pair(a->getType(), a->getID()) < std::pair(b->getType(), b->getID());
        };
        // The rows were added in the order of providers_, so the position of the smallest element
        // is also its row. Nothing is sorted.
        list_->setCurrentRow(int(std::min_element(providers_.begin(), providers_.end(), isLess) - providers_.begin()));
        list_->setMinimumWidth(list_->sizeHintForColumn(0) + 4 * list_->frameWidth());
        connect(list_, &QListWidget::itemDoubleClicked, this, [this] { accept(); });
        layout->addWidget(list_);
        addButtons(*this, *layout);
    }
    // It closes only with a session that is ready.
    void accept() override {
        // Without a chosen row there is no index into providers_, and OK does nothing.
        if (list_->currentRow() < 0) return;
        session_ = prepareSession(*providers_[std::size_t(list_->currentRow())], forSave_, name_);
        if (session_) Dialog::accept();
    }
    IQXSession* getSession() const { return session_; }

private:
    std::vector<IQXProvider*> providers_;
    bool forSave_;
    QString name_;
    QListWidget* list_;
    // Stays null until accept() has prepared a session, and the dialog closes as accepted only
    // then.
    IQXSession* session_ = nullptr;
};

} // namespace

void calculateRanges(IQXSession& session) {
    session.calculateDiscreteRanges(true);
    session.calculatePoolRanges(true);
    session.calculateResourceRanges(true);
}

IQXSession& createSession(IQXProvider& provider) {
    IQXSession& session = provider.createSession();
    calculateRanges(session);
    return session;
}

QString askProjectFile(const QString& extension, bool forSave, const QString& start) {
    // The extension brings its own dot: ".abc" gives "Scheduler Projects (*.abc);;All (*)".
    const QString filter = QStringLiteral("Scheduler Projects (*%1);;All (*)").arg(extension);
    const desktop::FileQuestion question{forSave ? QStringLiteral("Save Project As") : QStringLiteral("Open Project"),
                                         filter, extension, start};
    return forSave ? desktop::AskSaveFile(question) : desktop::AskOpenFile(question);
}

IQXSession* chooseSession(IQXProviders& providers, IQXProvider* preset, bool forSave, const QString& name) {
    const desktop::ArrowCursor asking;
    std::vector<IQXProvider*> offered;
    // Providers of type prtMemory are never offered. For saving, a provider must be able both to
    // create and to write; one that can only write is still offered for opening.
    for (IQXProvider& provider : providers)
        if (provider.getType() != prtMemory && (!forSave || (provider.canCreate() && provider.canWrite())))
            offered.push_back(&provider);
    // A preset provider is used without passing the filter above, so an empty list matters only
    // when there is none.
    if (!preset && offered.empty()) {
        showText(txNoProviders);
        return nullptr;
    }
    if (!preset && offered.size() == 1) preset = offered.front();
    if (preset) return prepareSession(*preset, forSave, name);

    QWidget* const owner = desktop::GetDialogParent();
    QXUIChooseProviderDlg dialog(offered, forSave, name, owner);
    // No session is left to destroy here, because accept() closes the dialog as soon as it has
    // one.
    if (dialog.exec() != QDialog::Accepted) return nullptr;
    // The dialog with the parameters gave the focus back to this one, which closed at once.
    if (owner) owner->activateWindow();
    return dialog.getSession();
}

bool correctDatabase(IQXSession& session, bool forSave) {
    // The caller gets the same false as for Cancel, and no dialog appears.
    if (session.getProvider().getType() != prtDatabase) return false;
    const desktop::ArrowCursor asking;
    QWidget* const owner = desktop::Application::Get().GetMainFrame();
    // The dialog works on the caller's session, which is kept on Cancel too, unlike in
    // prepareSession.
    const bool corrected = QXUITuneSessionDlg(session, forSave, owner).exec() == QDialog::Accepted;
    owner->activateWindow();
    return corrected;
}

IQXProvider* findFileProvider(IQXProviders& providers, const QString& path) {
    for (IQXProvider& provider : providers) {
        // The file's name is all that such a provider asks for, and begins as the extension.
        const IQXParams& params = provider.getDefaultParams();
        const QString extension = params.getCount() == 1 ? toQString(params.getAt(0)->getValue()) : QString();
        // The first match in the order of the providers wins, and case doesn't matter: ".abc" fits
        // "Plan.ABC". A lone parameter whose default doesn't begin with a dot is no extension and
        // is passed over.
        if (extension.startsWith(QLatin1Char('.')) && path.endsWith(extension, Qt::CaseInsensitive)) return &provider;
    }
    return nullptr;
}

std::optional<bool> askNewWorkspace() {
    const desktop::ArrowCursor asking;
    desktop::Dialog dialog(QStringLiteral("Project's place"), desktop::GetDialogParent());
    auto* layout = new QVBoxLayout(&dialog);
    auto* current = new QRadioButton(QStringLiteral("&Add to current workspace"));
    auto* created = new QRadioButton(QStringLiteral("&Create new workspace"));
    // Preselected, so that a plain OK returns false, which means the current workspace.
    current->setChecked(true);
    layout->addWidget(current);
    layout->addWidget(created);
    addButtons(dialog, *layout);
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    return created->isChecked();
}

std::optional<int> chooseDefaultProvider(IQXProviders& providers, int current) {
    desktop::Dialog dialog(QStringLiteral("Default Data Provider"), desktop::GetDialogParent());
    auto* layout = new QVBoxLayout(&dialog);
    auto* list = new QComboBox;
    list->addItem(objectImage(ikNone), desktop::GetText(txNone), noProvider);
    for (IQXProvider& provider : providers)
        if (provider.getType() != prtMemory)
            list->addItem(objectImage(ikProvider), toQString(provider.getDescr()), provider.getID());
    // findData returns -1 for an id that isn't listed, and max turns that into row 0, the None
    // entry. noProvider itself is found there directly.
    list->setCurrentIndex(std::max(list->findData(current), 0));
    auto* form = new QFormLayout;
    form->addRow(QStringLiteral("&Default data provider"), list);
    layout->addLayout(form);
    addButtons(dialog, *layout);
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    return list->currentData().toInt();
}
