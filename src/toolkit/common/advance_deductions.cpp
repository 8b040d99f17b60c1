#include "toolkit/common/advance_deductions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/loans/advances.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "toolkit/common/employee_lock.h"

namespace ravo {
namespace {

constexpr int droitAcomptes = 14200;
constexpr int droitIntegration = 14400; // of everybody, whatever his level

// A colleague may have done both meanwhile.
bool isWithheld(SalarieEnPaie& salarie, const F_RUB& rubrique, const AcompteVerse& acompte,
                DayNumber date)
{
    const AcomptesIntegres result =
        verseEtIntegre(salarie, rubrique, acompte.numero, acompte.saisi, date);
    return result.issue == AcomptesIntegres::Integres ||
           (result.issue == AcomptesIntegres::Aucun &&
            acompteIntegre(salarie.donnees.owner(), salarie.salarie->SA_No_Salarie,
                           acompte.numero) != 0);
}

} // namespace

bool mayWithholdAcompte(const F_SAL& salarie)
{
    if (!parametresPaie().PP_Mois_Ouvert || !UFILED_FonctionAutorisee(droitIntegration) ||
        !hasOpenBulletin(salarie) ||
        !UFILED_FonctionAutorisee(droitAcomptes, salarie.SA_Confidentialite))
        return false;
    const auto rubriques = openFile<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    return retientUnAcompte(*rubriques);
}

QStringList withholdAcomptes(std::span<const AcompteVerse> acomptes, DayNumber date)
{
    QStringList refus;
    const auto rubriques = openFile<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    const Reservation sorties = ReserveSorties();
    FileOwner owner;
    DonneesDePaie donnees;
    SalarieEnPaie courant(owner, donnees);
    for (const AcompteVerse& acompte : acomptes) {
        if (!sorties || !found(ChercheSalarie(courant.salarie, acompte.salarie.SA_Matricule)) ||
            !VerrouSalarie(courant.salarie.recordNumber(), true) ||
            !isWithheld(courant, *rubriques, acompte, date))
            refus << matriculeEtNom(acompte.salarie);
    }
    return refus;
}

} // namespace ravo
