/*
 * Walks a project and appends its objects line by line to a single stream. The entry point makes a
 * fresh dump and calls writeProject, which hands each list to the writer of its kind. The writers
 * build on each other: a job is written as a struct, a struct as a compound, a compound as a
 * component, and each layer adds its own cells to the head line or its own parts below it. The
 * nesting depth is shared state, raised and lowered by a guard, so a writer must open its own
 * guard before writing parts.
 */
#pragma once

#include "scheduler/base/TIValue.h"
#include "scheduler/base/text.h"
#include "scheduler/model/model.h"
#include "scheduler/model/visit.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

// A project as text, for comparing two of them: every object with its identifier, texts, values and references, one a
// line, read through the interfaces alone. Two projects that planners could not tell apart give the same text, however
// they came about: usages stand under the job or struct that has them, and lists whose order says nothing (who uses a
// resource, the values of a solution) are sorted.
class TQXDump {
public:
    static std::string of(const IQXProject& project) {
        TQXDump dump;
        dump.writeProject(project);
        return dump.out.str();
    }

private:
    // The lines of an object's parts are indented below it.
    class Indent {
    public:
        // Depth goes up for as long as the guard lives, and falls back when the writer returns.
        explicit Indent(TQXDump& dump) : dump(dump) { ++dump.depth; }
        ~Indent() { --dump.depth; }

    private:
        TQXDump& dump;
    };

    // The first cell follows the indent directly and the rest are set apart by one blank: at depth
    // 1, the cells arg and none give two blanks, then "arg none".
    template <class... Cells>
    void line(const Cells&... cells) {
        out << std::string(2 * depth, ' ');
        const char* separator = "";
        ((out << separator << cells, separator = " "), ...);
        out << '\n';
    }

    // Quotes and escapes keep a name that contains blanks apart from the cells around it.
    static std::string text(const dstring& value) { return '"' + std::string(escapeCPP(value).view()) + '"'; }
    // The type stands in front, so values with the same bytes but different types do not look
    // equal.
    static std::string text(const TIValue& value) {
        return std::to_string(value.getType()) + ":" + text(value.asHexString());
    }

    // Slots are unique only within their struct or class.
    static std::string reference(const IQXObject* object) {
        if (!object) return "none";
        // The identifiers of two slots may match, so the owner's is put between the type and the
        // slot's own; without an owner it is left out.
        const bool slot = object->getObjectType() == otSlot || object->getObjectType() == otClassSlot;
        const std::string owner = slot && object->getOwner() ? id(*object->getOwner()) : "";
        return std::to_string(object->getObjectType()) + owner + id(*object);
    }
    static std::string id(const IQXObject& object) { return std::string(object.getID().asString().view()); }

    // Sorting compares the finished texts, not the numbers in them, which is enough to give equal
    // lists equal text. Two entries a and b become "[a b ]", and an empty list "[]".
    template <class I>
    static std::string references(const IQXContainer<I>& objects, bool sorted = false) {
        std::vector<std::string> all;
        for (const I& object : objects) all.push_back(reference(&object));
        if (sorted) std::sort(all.begin(), all.end());
        std::string joined = "[";
        for (const std::string& one : all) joined += one + ' ';
        return joined + ']';
    }

    void writeProperties(const IQXObject& object) {
        for (const IQXProperty& property : object.getProperties())
            line("property", text(property.getName()), text(property.getValue()));
    }

    template <class... Cells>
    void writeComponent(const char* kind, const IQXComponent& object, const Cells&... cells) {
        line(kind, reference(&object), text(object.getName()), text(object.getDescr()), cells...);
        // Ends with this method, so callers that add parts indent again themselves.
        Indent parts(*this);
        writeProperties(object);
    }

    template <class... Cells>
    void writeCompound(const char* kind, const IQXCompound& object, const Cells&... cells) {
        writeComponent(kind, object, cells...);
        Indent parts(*this);
        for (const IQXStatement& statement : object.getStatements()) writeStatement(statement);
    }

    void writeStatement(const IQXStatement& statement) {
        // Lends getModel a buffer that lasts until the line is written.
        dstring model;
        writeComponent("statement", statement, reference(&statement.getBaseClass()),
                       text(statement.getModel(model, false)), statement.isParsed());
        Indent parts(*this);
        // An argument shows its object or its value, whichever its type puts in force.
        for (const IQXArg& arg : statement.getArgs()) {
            line("arg", reference(&arg), reference(arg.getParameter()),
                 arg.getType() == artObject ? reference(arg.getObject()) : text(arg.getValue()));
            Indent properties(*this);
            writeProperties(arg);
        }
    }

    void writeVariable(const char* kind, const IQXVariable& variable) {
        writeComponent(kind, variable, variable.getKind(), variable.getType(), text(variable.getValue()));
    }

    // Extra cells go on the head line behind the base class, before any statement, slot or usage.
    template <class... Cells>
    void writeStruct(const char* kind, const IQXStruct& item, const Cells&... cells) {
        writeCompound(kind, item, reference(&item.getBaseClass()), cells...);
        Indent parts(*this);
        for (const IQXSlot& slot : item.getSlots()) writeVariable("slot", slot);
        for (const IQXQuantityUsage& usage : item.getQuantities()) {
            // Only the source in use is written, so an amount left over in the other one makes no
            // difference between two projects.
            const bool byVariable = usage.getType() == qutVariable;
            writeComponent("consumes", usage, reference(usage.getQuantity()), usage.getConsumptionType(),
                           byVariable ? reference(usage.getConsumptionVariable()) : text(usage.getConsumptionValue()),
                           reference(usage.getStruct()));
        }
    }

    // Serves both the usages of a job and the records of a solution.
    void writeUsage(const IQXResourceUsage& usage) {
        writeComponent("uses", usage, usage.getType(), reference(usage.getResource()), usage.isExclusive(),
                       usage.getQuantity(), usage.isArbitrary(), reference(usage.getPower()),
                       reference(usage.getVolume()), references(usage.getResources()), reference(usage.getJob()));
    }

    void writeJob(const IQXJob& job) {
        writeStruct("job", job, job.isMainJob(), job.isTightSubjobs(), references(job.getJobs()));
        Indent parts(*this);
        for (const IQXDiscreteUsage& usage : job.getDiscretes()) {
            const bool byVariable = usage.getType() == dutVariable;
            writeComponent("takes", usage, reference(usage.getDiscrete()),
                           byVariable ? reference(usage.getConsumptionVariable()) : text(usage.getConsumptionValue()),
                           reference(usage.getJob()));
        }
        for (const IQXResourceUsage& usage : job.getResources()) writeUsage(usage);
    }

    void writeClass(const IQXClass& item) {
        // The base class is known by its identifier only, so it is written as such instead of as a
        // reference.
        writeCompound("class", item, std::string(item.getBaseClass().asString().view()), item.isPredefined());
        Indent parts(*this);
        for (const IQXClassSlot& slot : item.getSlots()) writeVariable("slot", slot);
    }

    void writeStatementClass(const IQXStatementClass& item) {
        writeCompound("statement class", item, item.getType(), item.isPredefined());
        Indent parts(*this);
        for (const IQXParameter& parameter : item.getParameters())
            writeComponent("parameter", parameter, parameter.getType(), parameter.getSubType(),
                           text(parameter.getValue()));
    }

    void writeSolution(const IQXSolution& solution) {
        writeComponent("solution", solution, solution.isRefined());
        Indent parts(*this);
        // Collected first so that they can be sorted; the usages below keep their order.
        std::vector<std::string> values;
        for (const IQXSolutionValue& value : solution.getObjects())
            values.push_back(reference(value.getObject()) + ' ' + text(value.getValue()));
        std::sort(values.begin(), values.end());
        for (const std::string& value : values) line("value", value);
        for (const IQXSolutionUsage& usage : solution.getUsages()) {
            line("job", reference(usage.getJob()));
            Indent records(*this);
            for (const IQXResourceUsage& record : usage.getUsages()) writeUsage(record);
        }
    }

    // Heuristics appear by index and state, which tell them apart without a name.
    void writeProfile(const IQXProfile& profile) {
        writeCompound("profile", profile, profile.getAccuracyDigits(), profile.getMaxSolutions());
        Indent parts(*this);
        for (const IQXEnumValue& heuristic : profile.getHeuristics().getValues())
            line("heuristic", heuristic.getIndex(), heuristic.getState());
    }

    void writeProject(const IQXProject& project) {
        // Without an active profile the last cell reads "none".
        writeCompound("project", project, reference(project.getActiveProfile()));
        for (const IQXVariable& variable : project.getVariables()) writeVariable("variable", variable);
        forEachClass(project, [this](const IQXClass& item) { writeClass(item); });
        for (const IQXStatementClass& item : project.getConstraintClasses()) writeStatementClass(item);
        for (const IQXQuantity& quantity : project.getQuantities()) {
            writeStruct("quantity", quantity);
            Indent parts(*this);
            for (const IQXBreak& item : quantity.getBreaks())
                line("break", reference(&item), text(item.getTime()), text(item.getAddition()));
        }
        for (const IQXDiscrete& discrete : project.getDiscretes())
            writeStruct("discrete", discrete, references(discrete.getDiscreteUsages(), true));
        for (const IQXResource& resource : project.getResources())
            writeStruct("resource", resource, references(resource.getResourceUsages(), true));
        // The order of resources in a pool counts as a difference, that of its usages does not.
        for (const IQXResourcePool& pool : project.getResourcePools())
            writeComponent("pool", pool, references(pool.getResources()), references(pool.getResourceUsages(), true));
        // Written apart because the list of jobs does not hold it.
        writeJob(project.getMainJob());
        for (const IQXJob& job : project.getJobs()) writeJob(job);
        for (const IQXSolution& solution : project.getSolutions()) writeSolution(solution);
        for (const IQXProfile& profile : project.getProfiles()) writeProfile(profile);
    }

    std::ostringstream out;
    // Counted in levels, each of which stands for two blanks in the line.
    int depth = 0;
};
