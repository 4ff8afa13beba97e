/*
 * Loads small plug-ins from shared libraries into a registry and checks which of them are listed,
 * in what order, and how they leave again. Each plug-in receives a pointer to the journal of the
 * fixture, where its steps are written down, so their order can be compared afterwards. Every test
 * gets a fixture of its own and thus starts with an empty journal and registry.
 */
#include "scheduler/base/TExtension.h"

#include "scheduler/base/tests/plugins/Journal.h"

#include <gtest/gtest.h>

// Runs beside the folder of the test plug-ins.
class Registry : public testing::Test {
protected:
    const dstring folder = "test_plugins/";
    // Stands before the registry so that it is destroyed after it: a plug-in deleted along with
    // the registry can still write here.
    std::vector<std::string> journal;
    const TExtensionData data{&journal};
    TExtensionRegistry registry;

    void load(const char* plugin) { registry.loadExtension(folder + plugin + ".so", &data); }
    std::string names() const {
        std::string all;
        for (const TExtension* extension : registry.getExtensions())
            (all += extension->getName().view()) += extension->isLoaded() ? " " : "(unloaded) ";
        return all;
    }
};

TEST_F(Registry, ListsAndUnloadsInItsOrders) {
    registry.loadExtensions(folder, "qx", &data);
    EXPECT_EQ(names(), "qxB qxc qxa ");
    // The list doesn't follow the order of loading: qxa has a lower index than qxB but stands
    // last. Unloading goes by yet another order, and each plug-in is deleted before the next one
    // unloads.
    EXPECT_LT(registry.getExtensions().getAt(2)->getIndex(), registry.getExtensions().getAt(0)->getIndex());
    journal.clear();
    registry.unloadExtensions();
    EXPECT_EQ(journal, (std::vector<std::string>{"qxc unloads", "qxc deleted", "qxB unloads", "qxB deleted",
                                                 "qxa unloads", "qxa deleted"}));
    EXPECT_EQ(names(), "");
}

TEST_F(Registry, LeavesOutWhatIsNoPlugin) {
    for (const char* file : {"old_version", "without_object", "without_exports", "missing"}) load(file);
    EXPECT_EQ(names(), "");
    EXPECT_TRUE(journal.empty());
}

TEST_F(Registry, AFailedLoadLeavesADescriptionAndNoOtherPluginSuffers) {
    for (const char* file : {"qxa", "qxB", "not_loading", "qxc"}) load(file);
    EXPECT_EQ(names(), "qxB qxc not_loading(unloaded) qxa ");
    EXPECT_EQ(journal[3], "not_loading deleted");
    // The object of the plug-in is gone, but its name and file stay in the list, without a handle.
    // Unloading the others doesn't remove this entry.
    const TExtension* failed = registry.getExtensions().getAt(2);
    EXPECT_EQ(failed->getHandle(), nullptr);
    EXPECT_EQ(failed->getFile(), folder + "not_loading.so");
    registry.unloadExtensions();
    EXPECT_EQ(names(), "not_loading(unloaded) ");
}

TEST_F(Registry, APluginMayRefuseToUnload) {
    load("not_unloading");
    load("qxa");
    // The refusal of one plug-in must not keep qxa from leaving, and the one that refuses stays
    // listed as loaded.
    registry.unloadExtensions();
    EXPECT_EQ(names(), "not_unloading ");
    registry.getExtensions().clear();
    EXPECT_EQ(journal.back(), "not_unloading deleted"); // its code is still there
}
