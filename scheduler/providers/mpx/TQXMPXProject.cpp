/*
 * Loads a plan by parsing the text and letting the import fill this project, and saves one by
 * letting the export make the whole text before the file is replaced. Properties of the project
 * carry the form and the unit from one save to the next, and the guard is told of the file on
 * loading and does each save.
 */
#include "scheduler/providers/mpx/TQXMPXProject.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/files.h"
#include "scheduler/providers/common/TQXStoreProvider.h"
#include "scheduler/providers/mpx/MPXExport.h"
#include "scheduler/providers/mpx/MPXImport.h"

#include <new>

// The result is always false, so callers can return it or put it behind an "or".
static bool fail(int code, const char* action, const dstring& path) {
    setLastError("QXMPX", code, errError, btnOk, action, path);
    return false;
}

bool TQXMPXProject::load(const IQXParams& params) {
    const dstring path = placeOf(params);
    // Asked before the file is opened, so that it can't tell of a later state than the text that
    // is read.
    const TQXLastSave there = TQXLastSave::ofFile(path);
    const std::istringstream text = openText(path);
    auto file = text ? MPXFile::parse(text.view()) : std::nullopt;
    if (!file) return fail(10000, "Loading project", path);
    MPXImport(*file, *this, getSession()).run();
    // The import itself changes the project, so the mark is cleared after it.
    setModified(false);
    guard.startWith(path, there);
    return true;
}

// From the first save on a plan keeps its form, and with it the day on which it begins, as long as its dates are those
// of the calendar that it has here.
bool TQXMPXProject::save(const IQXParams& params) {
    const TIValue *form = findProperty(MPXImport::formProperty), *found = findProperty(exchangeUnitProperty),
                  *calendar = findProperty(exchangeCalendarProperty);
    const dstring workingTime = calendar ? calendar->asString() : dstring();
    const double hour = 60, unit = found ? found->asReal() : hour;
    // Takes a copy, since the export keeps the file it gets while the forms are still needed for
    // the next one.
    const auto exportIn = [&](MPXFile file) {
        return MPXExport(*this, getSession().getIntInf(), std::move(file), unit);
    };
    MPXFile own = MPXFile::getOwnForm(workingTime.view());
    auto known = form && found ? MPXFile::parse(form->asString().view()) : std::nullopt;
    if (known && !known->getNotation().getCurrency().empty()) own.setCurrency(known->getNotation().getCurrency());
    // A form whose dates no longer fit is dropped. The plan then goes the way of a first save, and
    // its new form is kept below.
    if (known && calendar && !exportIn(own).hasDatesOf(*known)) known.reset();
    MPXExport exchange = exportIn(known.value_or(own));
    const std::string text = exchange.run();
    const dstring path = placeOf(params);
    const bool isSaved = guard.saveFile(path, [&] {
        return replaceFile(path, [&](std::ostream& out) { out << text; }) || fail(10001, "Saving project", path);
    });
    // Only after success, so a failed save leaves the kept form and unit as they were.
    if (isSaved && !known) {
        addProperty(MPXImport::formProperty, TIValue(exchange.getForm().asString().c_str(), TIValue::ttString));
        addProperty(exchangeUnitProperty, TIValue(unit));
    }
    return isSaved;
}

namespace {

class TQXMPXProvider : public TQXStoreProvider<TQXMPXProject> {
public:
    TQXMPXProvider()
        : TQXStoreProvider(exchangeProvider, "MPX file Provider", "Provider which can store data in the MPX format",
                           prtFile) {
        addParam(new TQXParam, "FileName", patFile, ".mpx");
    }
};

} // namespace

extern "C" int getSpecVersion() { return 2; }
extern "C" TExtension* getExtension(const TExtensionData*) { return new (std::nothrow) TQXMPXProvider; }
