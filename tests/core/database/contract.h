// What a back end supplies to join the contract suite of contract_test.cpp:
//     INSTANTIATE_TEST_SUITE_P(Engine, Contract, testing::Values(makeStore<EngineStore>));
#pragma once

#include "support/core/recorded_interaction.h"
#include "support/database/test_dictionary.h"

#include <gtest/gtest.h>

namespace ravo::test {

// An empty employee file.
class Store {
public:
    virtual ~Store() = default;

    // Each call gives a new variable.
    virtual File<TestEmployee> open() = 0;
    // The same file as a second workstation has it.
    virtual File<TestEmployee> openElsewhere() = 0;
    // Closes everything, as when the program ends, and starts again.
    virtual void restart() {}
    virtual Status duplicateStatus() const { return Status::Refused; }
};

using StoreFactory = std::unique_ptr<Store> (*)();

template <typename Kind>
std::unique_ptr<Store> makeStore()
{
    return std::make_unique<Kind>();
}

// Holds for every back end.
class Contract : public testing::TestWithParam<StoreFactory> {
protected:
    RecordedInteraction user;
    std::unique_ptr<Store> store = GetParam()();
    File<TestEmployee> file = store->open();

    void add(const QStringList& codes);
    Status search(const QString& matricule);
};

// Holds for those that keep companies.
class CompanyContract : public Contract {};

} // namespace ravo::test
