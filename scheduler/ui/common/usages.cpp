/*
 * Puts model objects into words and finds who uses them. The texts are built mostly from names,
 * and a usage without a name leaves no stray separator behind; the searches compare objects by
 * address, not by name. No model state is kept between calls, so each answer shows the model as it
 * is at that moment.
 */
#include "scheduler/ui/common/usages.h"

#include "scheduler/ui/common/text.h"

#include <QRegularExpression>
#include <QStringList>

namespace {

// "drill" and "Job 3" linked by " in " give "drill in Job 3"; without a name just "Job 3" remains.
QString joined(const QString& name, const char* link, const QString& other) {
    return name.isEmpty() ? other : name + QLatin1String(link) + other;
}

} // namespace

ItemKind getObjectImage(const IQXObject* object) {
    if (!object) return ikWorkspace;
    switch (object->getObjectType()) {
    case otJob:
        return ikJob;
    case otResource:
        return ikResource;
    case otResourcePool:
        return ikPool;
    case otQuantity:
        return ikQuantity;
    case otQuantityUsage:
        return ikConsumption;
    case otDiscrete:
        return ikDiscrete;
    case otDiscreteUsage:
        return ikDiscreteUsage;
    default:
        return ikWorkspace;
    }
}

QString formatResourceUsage(const IQXResourceUsage& usage, const IQXObject* chosen, bool jobSide) {
    const bool fromPool = usage.getType() == rutPool;
    const QString name = nameOf(&usage), target = nameOf(usage.getResource());
    // `chosen` matters only for a usage from a pool. Null, or an object that is no component,
    // means that nothing is chosen yet: "Possibly" on the job's side, quantity and pool on the
    // other.
    const auto* resource = fromPool ? dynamic_cast<const IQXComponent*>(chosen) : nullptr;
    QString text;
    if (jobSide)
        text = joined(fromPool && !resource ? (QStringLiteral("Possibly ") + name).trimmed() : name, " in ",
                      nameOf(usage.getJob()));
    else if (!fromPool)
        text = joined(name, ": ", target);
    else if (resource)
        text = joined(name, ": ", nameOf(resource));
    else
        text = joined(name, ": ", QStringLiteral("%1 from %2").arg(usage.getQuantity()).arg(target));
    return resource ? text + QStringLiteral(", choosed from ") + target : text;
}

QString formatDiscreteUsage(const IQXDiscreteUsage& usage, bool jobSide) {
    return jobSide ? joined(nameOf(&usage), " in ", nameOf(usage.getJob()))
                   : joined(nameOf(&usage), ": ", nameOf(usage.getDiscrete()));
}

QString formatQuantityUsage(const IQXQuantityUsage& usage, bool consumerSide) {
    return consumerSide ? desktop::GetText(txConsumptionBy) + nameOf(usage.getStruct())
                        : desktop::GetText(txConsumptionOf) + nameOf(usage.getQuantity());
}

QString variableName(const IQXVariable& variable) {
    const auto* owner = dynamic_cast<const IQXComponent*>(variable.getOwner());
    return dynamic_cast<const IQXSlot*>(&variable) && owner ? nameOf(owner) + QLatin1Char('.') + nameOf(&variable)
                                                            : nameOf(&variable);
}

// Texts keep the identifier of what was deleted, which tells nobody anything.
static QString withoutIdentifiers(QString text) {
    static const QString id = QStringLiteral("id_[0-9a-f]{8}(_[0-9a-f]{4}){3}_[0-9a-f]{12}");
    // The optional second half takes two identifiers joined by a dot together, so that the pair
    // becomes one "(deleted)".
    static const QRegularExpression deleted(QStringLiteral("\\b%1(\\.%1)?\\b").arg(id));
    return text.replace(deleted, QStringLiteral("(deleted)"));
}

QString formatStatement(const IQXStatement& statement) {
    constexpr int most = 100; // characters
    QStringList parts;
    for (const IQXArg& arg : statement.getArgs()) {
        // Variables are tried first, so that a slot comes with its owner's name. Arguments that
        // are neither, or null, are left out.
        if (const auto* variable = dynamic_cast<const IQXVariable*>(arg.getObject()))
            parts << variableName(*variable);
        else if (const auto* object = dynamic_cast<const IQXComponent*>(arg.getObject()))
            parts << nameOf(object);
    }
    dstring text;
    // The free text follows the names of the arguments; simplified() makes one line of it.
    if (statement.getBaseClass().getType() == stFreeHand)
        parts << withoutIdentifiers(toQString(statement.getModel(text, true))).simplified();
    const QString about = parts.join(QStringLiteral(", "));
    // A text of 130 characters shows its first 100 and three dots; the name in front isn't
    // counted.
    return nameOf(&statement.getBaseClass()) + QStringLiteral(": ") +
           (about.size() > most ? about.left(most) + QStringLiteral("...") : about);
}

// Without a solution, or with the refined one, the job's own container is the answer, which is
// never null. Only findUsages() can give null, so callers must check for it.
IQXObjectContainer<IQXResourceUsage>* getJobUsages(IQXJob& job, IQXSolution* solution) {
    return solution && !solution->isRefined() ? solution->findUsages(job) : &job.getResources();
}

IQXObjectContainer<IQXResourceUsage>* getResourceUsages(IQXResource& resource, IQXSolution* solution) {
    return solution && !solution->isRefined() ? solution->findUsages(resource) : &resource.getResourceUsages();
}

// Only a direct usage counts: one from a pool refers to the pool, even if the resource belongs to
// it. With null for `edited` no usage is skipped.
bool isResourceUsedByJob(const IQXResource& resource, const IQXJob& job, const IQXResourceUsage* edited) {
    for (const IQXResourceUsage& usage : job.getResources())
        if (&usage != edited && usage.getResource() == static_cast<const IQXComponent*>(&resource)) return true;
    return false;
}

bool isDiscreteUsedByJob(const IQXDiscrete& discrete, const IQXJob& job, const IQXDiscreteUsage* edited) {
    for (const IQXDiscreteUsage& usage : job.getDiscretes())
        if (&usage != edited && usage.getDiscrete() == &discrete) return true;
    return false;
}

void forEachQuantityUsage(const IQXQuantity& quantity, IQXProject& project,
                          const std::function<void(IQXQuantityUsage&, ItemKind image)>& action) {
    // Generic, because the three containers differ in type while their elements can all be taken
    // as IQXStruct. A consumer with two usages of the quantity leads to two calls.
    const auto visit = [&](auto& consumers, ItemKind image) {
        for (IQXStruct& consumer : consumers)
            for (IQXQuantityUsage& usage : consumer.getQuantities())
                if (usage.getQuantity() == &quantity) action(usage, image);
    };
    visit(project.getJobs(), ikAssignment);
    visit(project.getResources(), ikUsage);
    visit(project.getDiscretes(), ikDiscreteConsumes);
}
