// The module that tests/core/workstation/modules_test.cpp loads.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_COL.h"
#include "core/runtime/exceptions.h"
#include "core/workstation/library_session.h"
#include "core/workstation/modules.h"
#include "core/workstation/workstation.h"

using namespace ravo;

namespace {

int calls = 0;

// `finish` runs once the agreement is written, and before the commit.
int addAgreement(const char* company, const char* code, void (*finish)())
{
    Workstation workstation(WorkstationRole::Guest);
    if (!workstation.admit(UserSession::borrow("   ")) ||
        workstation.openCompany(company) != Workstation::Opening::Done)
        return 0;
    const auto conventions = openFile<F_COL>();
    conventions->CO_Code = code;
    Transaction transaction;
    if (!written(SCREER(conventions)) || SLOCK(conventions) != Status::Done)
        return 0;
    finish();
    return transaction.commit() ? ++calls : 0;
}

} // namespace

// Answers how many calls have succeeded since the module was loaded.
extern "C" std::int16_t AddAgreement(const char* company, const char* code)
{
    return moduleEntry([&] { return addAgreement(company, code, [] {}); });
}

extern "C" std::int16_t FailFatally(const char* company, const char* code)
{
    return moduleEntry(
        [&] { return addAgreement(company, code, [] { SPREMIERE(File<F_COL>(), 1); }); });
}

extern "C" std::int16_t Throw(const char* company, const char* code)
{
    return moduleEntry([&] { return addAgreement(company, code, [] { throw Error("essai"); }); });
}

// Runs the steps of a module and answers the code of the first that fails.
extern "C" std::int16_t Join(const EnteteLibrairie* entete)
{
    return moduleEntry([&] {
        SessionLibrairie session;
        if (const int code = session.connecte(*entete))
            return code | CodeLibrairie::Connexion;
        if (const int code = session.openBase(*entete))
            return code | CodeLibrairie::Ouverture;
        session.closeBase();
        session.deconnecte();
        return int(CodeLibrairie::Succes);
    });
}
