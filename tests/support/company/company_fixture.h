// A new, empty company, open in January 2026, for tests that need no window.
//
//     class Primes : public CompanyTest {};
//     TEST_F(Primes, ...)
//     {
//         const int numero = hire("0001", "DUPONT");
//         ASSERT_TRUE(LIRE_SAL(files(), numero, LireSal::Tout));
//     }
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "support/core/recorded_interaction.h"

#include <gtest/gtest.h>

namespace ravo::test {

class SqlServer;

// Open for as long as it lives. A fixture that has another base class holds one as a member.
class OpenCompany {
public:
    explicit OpenCompany(int annee = 2026, int mois = 1);
    ~OpenCompany();
    OpenCompany(const OpenCompany&) = delete;

    const QString& companyPath() const { return path_; }

    // An owner whose set holds F_SAL and F_RENSSAL. reopen() makes a new one.
    FileOwner& owner() { return *owner_; }
    TBaseF& files() { return owner_->files(); }

    // Hires an employee of the main establishment, to be calculated, with no payslip line and no
    // cumul; `adjust` completes his record first. Answers his number, and leaves files() on him.
    int hire(const QString& matricule, const QString& nom = "DUPONT",
             const std::function<void(F_RENSSAL&)>& adjust = {});
    // Puts files() on an employee, with his lines and cumuls. Answers his number; 0 when unknown.
    int select(const QString& matricule);

    // Changes and saves the payroll parameters.
    void setParameters(const std::function<void(F_PAI&)>& change);

    // Closes the company and opens it again: what is then read was really stored.
    void reopen();

    // Creates a record of any file and answers it as stored.
    template <DictionaryRecord R>
    R create(const std::function<void(R&)>& fill)
    {
        const File<R> file = openFile<R>();
        fill(*file);
        EXPECT_TRUE(written(SCREER(file))) << R::table().name;
        return *file;
    }

    // Every record of a file.
    template <DictionaryRecord R>
    std::vector<R> all(int index = 1)
    {
        std::vector<R> result;
        for (const R& record : records(openFile<R>(), index))
            result.push_back(record);
        return result;
    }

private:
    void openFiles();

    std::unique_ptr<SqlServer> server_; // when RAVO_TEST_SQL asks for one
    QString path_;
    std::unique_ptr<FileOwner> owner_;
};

class CompanyTest : public ::testing::Test, public OpenCompany {
protected:
    // The messages that the test caused, and the answers to give.
    RecordedInteraction user;
};

} // namespace ravo::test
