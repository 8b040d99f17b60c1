// How other features take part in the employee record. They register at start-up.
#pragma once

#include "toolkit/common/employee_numbers.h"
#include "toolkit/screens/standard/record_context.h"

#include <map>
#include <memory>

namespace ravo {

struct F_RENSSAL;
struct F_SAL;

// --- Data edited with the record, and saved or abandoned with it

// One is made for each record screen. Its constructor binds values and declares handlers, lists
// and commands on that screen's context.
class ExtensionFiche {
public:
    virtual ~ExtensionFiche() = default;

    // Another employee is shown, or a new one is started. What a crash left may be undone here
    // when the screen's FIN_STD_FicheModifiable() holds.
    virtual void recordLoaded() {}
    virtual bool modified() const { return false; }
    // In the transaction of the save, which may yet fail: keep the "modified" state until saved().
    [[nodiscard]] virtual bool commit() { return true; }
    virtual void saved() {}
    // The edit is given up; in a transaction.
    [[nodiscard]] virtual bool rollback() { return true; }
};

// `personnel` is the edited personnel record, which is also the screen's temporary file 11.
using FabriqueExtension =
    std::function<std::unique_ptr<ExtensionFiche>(ContexteFiche& fiche, F_RENSSAL& personnel)>;

// One for each name. `page`, if any, is the page of the record that is only offered with this
// extension, and where `useful` says that this company has something for it.
void addRecordExtension(const QString& nom, FabriqueExtension fabrique,
                        std::optional<int> page = {}, std::function<bool()> useful = {});

// --- Pages of the explorer window that are screens of their own

struct DemandeModule {
    int page;
    const F_SAL& salarie; // for the time of the call; the parent context's file 5 stays on him
    bool consultation;
};

struct ModuleSalarie {
    std::function<int(int page)> ecran;
    // The context must answer Close to command 2 to be left. It may step to another employee by
    // calling followRecord() on its parent.
    std::function<std::shared_ptr<ContexteEcran>(const DemandeModule&)> cree;
};

// The explorer bar only shows the pages from PageSalarie::PremierHistorique on that have a module.
void registerEmployeeModule(const std::vector<int>& pages, const ModuleSalarie& module);

// --- For the record screen itself

const std::map<QString, FabriqueExtension>& recordExtensions();
bool hasExtensionPage(int page);
const ModuleSalarie* findEmployeeModule(int page);

} // namespace ravo
