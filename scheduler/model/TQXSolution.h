/*
 * Keeps a schedule as records: one kind pairs an object with a value, the other pairs a job with
 * its resource usages. TQXRecords holds either kind as a list plus an index by subject address, so
 * a lookup needs no scan. Its add, forget and clear change list and index together; changing the
 * list alone would leave the index out of step. TQXSolution has one such list of each kind and a
 * map from resources to the records that use them. All these keys are bare addresses, so an object
 * has to be passed to forget when it is destroyed.
 */
#pragma once

#include "scheduler/model/IQXSolution.h"
#include "scheduler/model/TQXJob.h"
#include "scheduler/model/TQXResource.h"

#include <map>
#include <memory>
#include <unordered_map>

class TQXSolution;

class TQXSolutionValue : public IQXSolutionValue {
public:
    // Takes over the value, which must not be null: both getValue methods dereference it without a
    // check.
    TQXSolutionValue(TQXSolution& solution, TQXObject& object, std::unique_ptr<TIValue> value);

    const IQXObject* getObject() const override { return subject.get(); }
    IQXObject* getObject() override { return subject.get(); }
    const TIValue& getValue() const override { return *value; }
    TIValue& getValue() override { return *value; }

    // TQXRecords::add reads this link to get the key, so it has to be set before the record is
    // added.
    TQXLink<TQXObject> subject;

private:
    std::unique_ptr<TIValue> value;
};

class TQXSolutionUsage : public IQXSolutionUsage {
public:
    TQXSolutionUsage(TQXSolution& solution, TQXJob& job);

    const IQXJob* getJob() const override { return subject.get(); }
    IQXJob* getJob() override { return subject.get(); }
    const IQXObjectContainer<IQXResourceUsage>& getUsages() const override { return usages; }
    IQXObjectContainer<IQXResourceUsage>& getUsages() override { return usages; }
    IQXResourceUsage& addUsage(const IQXResourceUsage& usage) override;
    IQXResourceUsage& addUsage() override;

    TQXLink<TQXJob> subject;
    TQXObjectContainer<IQXResourceUsage, TQXResourceUsage> usages;

private:
    IQXResourceUsage& append(TQXResourceUsage& record);
};

// Records of which each is about one object, its subject, and is found by it; the first one when there are several.
template <class I, class T>
class TQXRecords : public TQXContainer<I, T> {
public:
    // The record is filed under the address its subject has now, and the key does not follow a
    // later change of the link. A multimap puts an equal key behind those already there, so find
    // meets the earliest record first.
    T& add(T* record) {
        bySubject.emplace(record->subject.get(), record);
        return this->append(record);
    }
    // When the object has no record, lower_bound stops at the next higher address or at the end.
    // With records for 0x10 and 0x30, a search for 0x20 lands on the one for 0x30, and the target
    // test turns that into null.
    T* find(const TQXObject& object) const {
        const auto found = bySubject.lower_bound(&object);
        // An object may have been destroyed and another one made in its place.
        return found != bySubject.end() && found->second->subject.target == &object ? found->second : nullptr;
    }
    void forget(const TQXObject& object) {
        const auto [first, last] = bySubject.equal_range(&object);
        // The index entries stay until the erase below, which keeps the iterators of this loop
        // valid while the records themselves are deleted.
        for (auto at = first; at != last; ++at) delete this->remove(this->indexOf(at->second));
        bySubject.erase(first, last);
    }
    // The index is emptied even when the elements are to be kept, because find must not return a
    // record that has left the list.
    void clear(bool deleteElements) override {
        bySubject.clear();
        TQXContainer<I, T>::clear(deleteElements);
    }

private:
    std::multimap<const TQXObject*, T*> bySubject;
};

class TQXSolution : public TQXComponent, public virtual IQXSolution {
public:
    TQXSolution(TQXProject* project, bool refined);
    ~TQXSolution() override;

    void setNextName() override;

    bool isRefined() const override { return refined; }
    const IQXContainer<IQXSolutionValue>& getObjects() const override { return values; }
    IQXContainer<IQXSolutionValue>& getObjects() override { return values; }
    const IQXContainer<IQXSolutionUsage>& getUsages() const override { return usages; }
    IQXContainer<IQXSolutionUsage>& getUsages() override { return usages; }
    void addObject(IQXObject& object, TIValue& value) override;
    IQXSolutionUsage& addUsage(IQXJob& job) override;
    IQXSolutionUsage* getUsage(const IQXJob& job) override;
    const IQXSolutionUsage* getUsage(const IQXJob& job) const override;
    TIValue* findObject(const IQXObject& object) override;
    const TIValue* findObject(const IQXObject& object) const override;
    IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXResource& resource) override;
    const IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXResource& resource) const override;
    IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXJob& job) override;
    const IQXObjectContainer<IQXResourceUsage>* findUsages(const IQXJob& job) const override;
    void createValues() override;
    void createUsages() override;
    void linkUsages() override;

    // Drops the value, the usages and the list of an object that is being destroyed.
    void forget(const TQXObject& object);

private:
    // The records that use one resource, directly or chosen from a pool.
    struct ResourceUsages {
        ResourceUsages(TQXSolution& solution, TQXResource& resource);

        TQXLink<TQXResource> resource;
        TQXObjectContainer<IQXResourceUsage, TQXResourceUsage> usages;
    };

    void addValue(TQXObject& object, const TIValue& value);
    void addSlots(const TQXStruct& item);
    void link(TQXResource& resource, TQXResourceUsage& record);

    bool refined;
    TQXRecords<IQXSolutionValue, TQXSolutionValue> values;
    TQXRecords<IQXSolutionUsage, TQXSolutionUsage> usages;
    // Each list has its own allocation, so growth of the map does not move it and a pointer to it
    // stays good.
    std::unordered_map<const TQXObject*, std::unique_ptr<ResourceUsages>> byResource;
};
