// The amounts that the company has defined for its declarations, and what each comes to on a
// payslip.
#pragma once

#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/lists/xml_list_document.h"
#include "core/payroll/constants/paid_history.h"

namespace ravo {

struct MontantDefini {
    F_MONTANT montant;
    std::vector<F_MONTANTDEF> lignes;
};

// Of a payslip: whole, or for one item code, with its contract or its fund.
struct PartDeMontant {
    QString item;
    QString contrat;
    int caisse = 0;
    double valeur = 0;
};

class MontantsDefinis {
public:
    // Those of that belonging come first; with 0, no other.
    explicit MontantsDefinis(int appartenance);

    const std::vector<MontantDefini>& montants() const { return montants_; }
    std::vector<PartDeMontant> parts(const MontantDefini& montant, const BulletinPaye& bulletin);

private:
    int niveau(const MontantDefini& montant, std::vector<PartDeMontant>& parts) const;
    double valeur(const F_MONTANTDEF& ligne, const BulletinPaye& bulletin) const;

    std::vector<MontantDefini> montants_;
    std::map<int, F_RUB> rubriques_;
    std::map<QString, int> niveaux_; // by correspondence code
};

// The cumuls that a line adds (false) or subtracts (true).
std::vector<std::pair<int, bool>> cumulsDeLaLigne(const F_MONTANTDEF& ligne);

} // namespace ravo
