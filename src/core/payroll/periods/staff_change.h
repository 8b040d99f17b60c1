// The frame of the batches that change employees in bulk: the raise and the global modification.
// Applying them twice would not be the same as once, so a run is one transaction, which the caller
// commits when it has been through everybody. What is not committed is undone.
#pragma once

#include "core/database/transaction.h"
#include "core/datamodel/histories/histories.h"
#include "core/payroll/constants/period_totals.h"

namespace ravo {

struct OptionsChangement {
    bool simulation = true; // everything is worked out, and nothing written
    // A raise always has its history: this flag then adds the kinds of lesser importance.
    bool historique = true;
    DayNumber dateEffet = 0; // 0: each employee's last closing
};

class ChangementDuPersonnel {
public:
    // False, with nothing changed, when a write has failed.
    [[nodiscard]] bool commit();

protected:
    ChangementDuPersonnel(FileOwner& fichiers, const OptionsChangement& options);

    ValeursSalaire valeursSalaire() const;
    DayNumber dateEffet(const F_RENSSAL& fiche) const;
    // From the record and the pay of before the change: its histories, if `types` has any, and its
    // reasons for the annual declaration.
    [[nodiscard]] bool followChangement(const F_RENSSAL& avant, const ValeursSalaire& salaire,
                                        const EnsembleHistoriques& types);

    const OptionsChangement options_;
    const BSEL_D_ChargeConstantesLocales plan_;
    const std::shared_ptr<DonneesDePaie> donnees_;
    SalarieEnPaie salarie_;
    bool failed_ = false;

private:
    std::optional<Transaction> transaction_;
};

} // namespace ravo
