// The lines of the exchange file about pay: the payslips, with the items and cumuls that their
// lines name, or with the amounts to declare and what makes these.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/paid_history.h"
#include "features/exchange/rules/defined_amounts.h"
#include "features/exchange/rules/exchange_data.h"

#include <optional>

namespace ravo {

class SectionBulletins {
public:
    explicit SectionBulletins(DonneesEchange& donnees) : donnees_(donnees) {}

    void writeWholePlan();
    void writeBulletins(const SalarieEchange& salarie);
    void writeAllDefinitions();

    int bulletins() const { return bulletins_; }
    // A payslip wanted amounts, and the company has defined none: no other one is written.
    bool sansMontant() const { return sansMontant_; }

private:
    bool ouvertDemande(const SalarieEchange& salarie) const;
    void writeBulletin(const F_RENSSAL& fiche, const BulletinPaye& bulletin);
    void writeLignes(const BulletinPaye& bulletin);
    void writeCumuls(const BulletinPaye& bulletin);
    void writeMontants(const BulletinPaye& bulletin);
    void writeConstantesDe(const MontantDefini& montant);
    void writeRubriquesDe(const MontantDefini& montant);

    DonneesEchange& donnees_;
    HistoriqueDePaie paie_;
    std::map<int, F_RUB> rubriques_;
    std::map<int, QString> cumuls_;           // the codes of their constants, by number
    std::optional<MontantsDefinis> montants_; // unless the payslips come with their lines
    int bulletins_ = 0;
    bool sansMontant_ = false;
};

} // namespace ravo
