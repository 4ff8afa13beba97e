#include "scheduler/ui/session/dump.h"

#include "scheduler/base/text.h"
#include "scheduler/model/model.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <ostream>
#include <string>
#include <typeinfo>

namespace {

template <class T>
std::string typeName(const T& object) {
    int status = 0;
    const char* name = typeid(object).name();
    const std::unique_ptr<char, void (*)(void*)> readable(abi::__cxa_demangle(name, nullptr, nullptr, &status),
                                                          std::free);
    return readable ? readable.get() : name;
}

class ModelDump {
public:
    ModelDump(std::ostream& out, int indentation) : out_(out), depth_(indentation) {}

    void write(const IQXVM& vm) {
        block(vm, [&] {
            list(vm.getSessions(), [&](const IQXSession& session) { block(session, [&] { writeName(session); }); });
            list(vm.getProviders(), [&](const IQXProvider& provider) { write(provider); });
        });
    }

private:
    // Lines ---------------------------------------------------------------------------------------------------------
    template <class Text>
    void line(const char* label, const Text& text) {
        out_ << std::string(std::size_t(depth_), ' ') << label << ": " << text << '\n';
    }
    void number(const char* label, long long value) { line(label, value); }
    template <class Text>
    void quoted(const char* label, const Text& text) {
        out_ << std::string(std::size_t(depth_), ' ') << label << ": \"" << text << '"' << '\n';
    }
    void value(const char* label, const TIValue& shown) { quoted(label, shown.asString(vbBoth, &getDefaultFormat())); }
    void address(const char* label, const void* object) {
        out_ << std::string(std::size_t(depth_), ' ') << label << ": <" << object << '>' << '\n';
    }

    template <class T, class Content>
    void block(const T& object, Content content) {
        const std::string indentation(std::size_t(depth_), ' '), name = typeName(object);
        out_ << indentation << name << " <" << dynamic_cast<const void*>(&object) << "> {" << '\n';
        depth_ += 2;
        content();
        depth_ -= 2;
        out_ << indentation << "} // " << name << '\n';
    }
    template <class I, class Write>
    void list(const IQXContainer<I>& items, Write writeItem) {
        block(items, [&] {
            number("Count", items.getCount());
            for (const I& item : items) writeItem(item);
        });
    }
    template <class I>
    void all(const IQXContainer<I>& items) {
        list(items, [this](const I& item) { write(item); });
    }
    template <class I>
    void references(const IQXContainer<I>& items) {
        list(items, [this](const I& item) { reference(item); });
    }

    // What many objects have ----------------------------------------------------------------------------------------
    void objectFields(const IQXObject& object) {
        quoted("ID", object.getID().asString());
        number("Predefined", object.isPredefined());
        address("Handle", object.getHandle());
    }
    void componentFields(const IQXComponent& component) {
        objectFields(component);
        quoted("Name", component.getName());
        quoted("Descr", component.getDescr());
    }
    template <class T>
    void reference(const T& component) {
        block(component, [&] {
            quoted("ID", component.getID().asString());
            quoted("Name", component.getName());
        });
    }
    template <class T>
    void referenceTo(const T* component) {
        if (component) reference(*component);
    }
    void writeName(const IQXSession& session) { quoted("Name", session.getName()); }

    // Session layer -------------------------------------------------------------------------------------------------
    void write(const IQXProvider& provider) {
        block(provider, [&] {
            quoted("ID", provider.getID());
            number("Type", const_cast<IQXProvider&>(provider).getType());
            quoted("Name", provider.getName());
            quoted("Descr", provider.getDescr());
            number("Flags", provider.getFlags());
            number("Can create", provider.canCreate());
            number("Can read", provider.canRead());
            number("Can write", provider.canWrite());
            all(provider.getDefaultParams());
            all(provider.getSessions());
        });
    }
    void write(const IQXParam& param) {
        block(param, [&] {
            number("Type", const_cast<IQXParam&>(param).getType());
            quoted("Name", param.getName());
            quoted("Descr", param.getDescr());
            quoted("Value", param.getValue());
            number("Enabled", param.isEnabled());
            number("Required", param.isRequired());
        });
    }
    void write(const IQXSession& session) {
        block(session, [&] {
            writeName(session);
            quoted("Real Inf", session.getRealInf());
            quoted("Int Inf", session.getIntInf());
            all(session.getParams());
            const IQXProject& project = session.getProject();
            write(project);
            getDefaultFormat().setRelativeDigits(-1);
            writeRanges(session, project);
        });
    }
    void writeRanges(const IQXSession& session, const IQXProject& project) {
        if (session.isCalculatedDiscreteRanges()) {
            for (const IQXDiscrete& discrete : project.getDiscretes()) {
                quoted("Discrete", discrete.getName());
                ranges(session.getDiscreteRanges(discrete, nullptr));
            }
            for (const IQXSolution& solution : project.getSolutions()) {
                quoted("Solution", solution.getName());
                for (const IQXDiscrete& discrete : project.getDiscretes()) {
                    line("Discrete", discrete.getName());
                    ranges(session.getDiscreteRanges(discrete, &solution));
                }
            }
        }
        if (session.isCalculatedPoolRanges())
            for (const IQXResourcePool& pool : project.getResourcePools()) {
                quoted("ResourcePool", pool.getName());
                ranges(session.getPoolRanges(pool));
            }
        if (session.isCalculatedResourceRanges()) {
            const auto writeResources = [&](const IQXSolution* solution) {
                for (const IQXResource& resource : project.getResources()) {
                    quoted("Resource", resource.getName());
                    ranges(session.getResourceRanges(resource, solution));
                }
            };
            writeResources(nullptr);
            for (const IQXSolution& solution : project.getSolutions()) {
                quoted("Solution", solution.getName());
                writeResources(&solution);
            }
        }
    }
    template <class Range>
    void ranges(const IQXContainer<Range>* items) {
        if (items) all(*items);
    }
    template <class Range>
    void amountRange(const Range& range) {
        block(range, [&] {
            value("Range", TIValue(TIInt{range.getBegin(), range.getEnd()}));
            value("Value", TIValue(TIInt{range.getFrom(), range.getTo()}));
        });
    }
    void write(const IQXDiscreteRange& range) { amountRange(range); }
    void write(const IQXPoolRange& range) { amountRange(range); }
    void write(const IQXResourceRange& range) {
        block(range, [&] {
            value("Range", TIValue(TIInt{range.getBegin(), range.getEnd()}));
            number("State", range.getState());
        });
    }

    // Model ---------------------------------------------------------------------------------------------------------
    void write(const IQXProject& project) {
        block(project, [&] {
            objectFields(project);
            number("Modified", project.isModified());
            write(project.getMainJob());
            all(project.getJobs());
            all(project.getDiscretes());
            all(project.getQuantities());
            all(project.getResources());
            all(project.getResourcePools());
            all(project.getProfiles());
            all(project.getStatements());
            all(project.getVariables());
            all(project.getSolutions());
            all(project.getJobClasses());
            all(project.getDiscreteClasses());
            all(project.getQuantityClasses());
            all(project.getResourceClasses());
            all(project.getGoalClasses());
            all(project.getConstraintClasses());
            write(project.getVariableKinds());
            write(project.getVariableTypes());
            write(project.getConsumptionTypes());
        });
    }
    void structFields(const IQXStruct& item) {
        all(item.getSlots());
        all(item.getStatements());
    }
    void write(const IQXJob& job) {
        block(job, [&] {
            componentFields(job);
            number("Tight", job.isTightSubjobs());
            structFields(job);
            references(job.getDiscretes());
            all(job.getQuantities());
            references(job.getResources());
            references(job.getJobs());
        });
    }
    void write(const IQXDiscrete& discrete) {
        block(discrete, [&] {
            componentFields(discrete);
            structFields(discrete);
            references(discrete.getDiscreteUsages());
        });
    }
    void write(const IQXQuantity& quantity) {
        block(quantity, [&] {
            componentFields(quantity);
            structFields(quantity);
            all(quantity.getBreaks());
        });
    }
    void write(const IQXBreak& point) {
        block(point, [&] {
            objectFields(point);
            value("Time", point.getTime());
            value("Addition", point.getAddition());
        });
    }
    void write(const IQXQuantityUsage& usage) {
        block(usage, [&] {
            componentFields(usage);
            number("Type", usage.getType());
            referenceTo(usage.getQuantity());
            number("ConsumptionType", usage.getConsumptionType());
        });
    }
    void write(const IQXResource& resource) {
        block(resource, [&] {
            componentFields(resource);
            structFields(resource);
            all(resource.getQuantities());
            references(resource.getResourceUsages());
        });
    }
    void write(const IQXResourcePool& pool) {
        block(pool, [&] {
            componentFields(pool);
            references(pool.getResources());
            references(pool.getResourceUsages());
        });
    }
    void write(const IQXProfile& profile) {
        block(profile, [&] {
            componentFields(profile);
            number("MaxSolutions", profile.getMaxSolutions());
            number("AccuracyDigits", profile.getAccuracyDigits());
            all(profile.getStatements());
            write(profile.getHeuristics());
        });
    }
    void write(const IQXStatement& statement) {
        block(statement, [&] {
            componentFields(statement);
            if (statement.getBaseClass().getType() == stFreeHand) {
                dstring text, escaped;
                number("Parsed", statement.isParsed());
                quoted("Model", escapeCPP(escaped, statement.getModel(text, true)));
            }
            reference(statement.getBaseClass());
            all(statement.getArgs());
        });
    }
    void write(const IQXArg& arg) {
        block(arg, [&] {
            objectFields(arg);
            number("Type", arg.getType());
            referenceTo(arg.getParameter());
            if (arg.getType() == artObject)
                quoted("Object", arg.getObject() ? arg.getObject()->getID().asString() : dstring());
            else
                value("Value", arg.getValue());
        });
    }
    void write(const IQXStatementClass& item) {
        block(item, [&] {
            componentFields(item);
            number("Type", item.getType());
            all(item.getParameters());
            all(item.getStatements());
        });
    }
    void write(const IQXParameter& parameter) {
        block(parameter, [&] {
            componentFields(parameter);
            number("Type", parameter.getType());
            if (parameter.getType() == ptObject) number("SubType", parameter.getSubType());
            if (parameter.getType() == ptValue) value("Value", parameter.getValue());
            if (parameter.getType() == ptEnum && parameter.getEnum()) write(*parameter.getEnum());
        });
    }
    void write(const IQXClass& item) {
        block(item, [&] {
            componentFields(item);
            quoted("Base Class", item.getBaseClass().asString());
            all(item.getSlots());
            all(item.getStatements());
        });
    }
    void write(const IQXClassSlot& slot) {
        block(slot, [&] { write(static_cast<const IQXVariable&>(slot)); });
    }
    void write(const IQXVariable& variable) {
        block(variable, [&] {
            componentFields(variable);
            value("Value", variable.getValue());
            number("Kind", variable.getKind());
            number("Type", variable.getType());
        });
    }
    void write(const IQXSlot& slot) {
        block(slot, [&] {
            address("Struct", dynamic_cast<const void*>(&slot.getStruct()));
            value("Value", slot.getValue());
            reference(slot.getBaseSlot());
        });
    }
    void write(const IQXSolution& solution) {
        block(solution, [&] {
            componentFields(solution);
            all(solution.getObjects());
            all(solution.getUsages());
        });
    }
    void write(const IQXSolutionValue& item) {
        block(item, [&] {
            const IQXObject* object = item.getObject();
            if (const auto* slot = dynamic_cast<const IQXSlot*>(object))
                write(*slot);
            else if (const auto* variable = dynamic_cast<const IQXVariable*>(object))
                block(*variable, [&] { value("Value", variable->getValue()); });
            else if (object)
                block(*object, [&] { objectFields(*object); });
            value("New value", item.getValue());
        });
    }
    void write(const IQXSolutionUsage& usage) {
        block(usage, [&] {
            quoted("Job", usage.getJob() ? usage.getJob()->getName() : dstring());
            out_ << std::string(std::size_t(depth_), ' ') << "Usages:" << '\n';
            references(usage.getUsages());
        });
    }
    void write(const IQXEnum& item) {
        block(item, [&] {
            number("Type", item.getType());
            all(item.getValues());
        });
    }
    void write(const IQXEnumValue& item) {
        block(item, [&] {
            number("Index", item.getIndex());
            quoted("Name", item.getName());
            quoted("Descr", item.getDescr());
            number("Default State", item.getDefaultState());
            number("State", item.getState());
            all(item.getValues());
        });
    }

    std::ostream& out_;
    int depth_;
};

} // namespace

void dumpVM(std::ostream& out, int indentation, IQXVM& vm) { ModelDump(out, indentation).write(vm); }
