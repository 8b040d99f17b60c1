// Which payslips pay the last month of somebody who left, and the end of his contract.
#pragma once

#include "core/payroll/documents/paid_items.h"

namespace ravo {

struct BulletinsDuDepart {
    std::vector<BulletinDeDocument> dernierMois;
    // Later ones, of a departure that was learnt late: they take back what he was paid for the days
    // that followed it, or pay what the end of his contract gives, or hours that were learnt late.
    std::vector<BulletinDeDocument> apres;
    // All that may pay the end of his contract, those too that follow his last month until he left.
    // One that was prolonged after its last payslip had been paid its end before.
    std::vector<BulletinDeDocument> finDeContrat;
};
struct ContratQuitte {
    DayNumber debut = 0;
    DayNumber depart = 0;
    DayNumber retour = 0; // when he came back; 0 while he hasn't
};
BulletinsDuDepart bulletinsDuDepart(const PaieDesDocuments& paie, DayNumber dernierJour,
                                    const ContratQuitte& contrat);

// Of the days that others have paid: it takes some back, or pays hours that were learnt since.
bool corrigeSesHeures(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin);
// The same of who left on `depart`, or a whole month after it that a later payslip takes back.
bool regleSonDepart(const PaieDesDocuments& paie, const BulletinDeDocument& bulletin,
                    DayNumber depart);
// The days of his contract that it pays.
Periode joursDuContrat(const BulletinDeDocument& bulletin, const TPresenceSociete& presence);
// The one that tells the hours of his contract.
const BulletinDeDocument* bulletinDuContrat(const PaieDesDocuments& paie, DayNumber dernierJour,
                                            const TPresenceSociete& presence);

} // namespace ravo
