#include "features/payments/paid_advances.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/periods/advances.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "toolkit/common/employee_lock.h"

namespace ravo {
namespace {

constexpr int droitAcomptes = 14200;
constexpr int droitIntegration = 14400; // of everybody, whatever his level

struct AcompteAVerser {
    F_SAL salarie;
    int numero = 0; // from 1
};

// A payment that is made again may be of an advance that a payslip has already taken back.
std::vector<AcompteAVerser> acomptesARetenir(std::span<const Paiement> paiements)
{
    std::vector<AcompteAVerser> acomptes;
    if (!parametresPaie().PP_Mois_Ouvert || !UFILED_FonctionAutorisee(droitIntegration))
        return acomptes;
    for (const Paiement& paiement : paiements) {
        const F_SAL& salarie = paiement.salarie;
        for (const PartDePaiement& part : paiement.parts) {
            if (part.piece.acompte != PieceVersee::Net && part.piece.bulletin == DateSansFin &&
                hasOpenBulletin(salarie) &&
                UFILED_FonctionAutorisee(droitAcomptes, salarie.SA_Confidentialite))
                acomptes.push_back({salarie, part.piece.acompte});
        }
    }
    return acomptes;
}

// A colleague may have done both while the question was asked.
bool estRetenu(SalarieEnPaie& salarie, const F_RUB& rubrique, int numero, DayNumber date)
{
    const AcomptesIntegres result = verseEtIntegre(salarie, rubrique, numero, date);
    return result.issue == AcomptesIntegres::Integres ||
           (result.issue == AcomptesIntegres::Aucun &&
            acompteIntegre(salarie.donnees.owner(), salarie.salarie->SA_No_Salarie, numero) != 0);
}

// Names those who are not taken back.
QStringList retiens(std::span<const AcompteAVerser> acomptes, const F_RUB& rubrique, DayNumber date)
{
    QStringList refus;
    const Reservation sorties = ReserveSorties();
    FileOwner owner;
    DonneesDePaie donnees;
    SalarieEnPaie courant(owner, donnees);
    for (const auto& [salarie, numero] : acomptes) {
        if (!sorties || !found(ChercheSalarie(courant.salarie, salarie.SA_Matricule)) ||
            !VerrouSalarie(courant.salarie.recordNumber(), true) ||
            !estRetenu(courant, rubrique, numero, date))
            refus << matriculeEtNom(salarie);
    }
    return refus;
}

} // namespace

bool proposeDeRetenir(std::span<const Paiement> paiements, DayNumber date, const QString& payes)
{
    const std::vector<AcompteAVerser> acomptes = acomptesARetenir(paiements);
    const auto rubriques = openFile<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    if (acomptes.empty() || !retientUnAcompte(*rubriques))
        return false;
    QStringList noms;
    for (const AcompteAVerser& acompte : acomptes)
        noms << matriculeEtNom(acompte.salarie);
    if (MAIN_AfficheBoite(Boite::Question, payes, programText(u"ACORET").arg(quelquesUns(noms)),
                          programText(u"ACOCAL")) != Reponse::Oui)
        return true;
    const QStringList refus = retiens(acomptes, *rubriques, date);
    if (!refus.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"ACOREF"), quelquesUns(refus),
                          programText(u"ACOREP"));
    return true;
}

} // namespace ravo
