#include "core/payroll/periods/leave_rights.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/settled_leave.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <utility>

namespace ravo {
namespace {

constexpr Byte soldes = IndicateurCloture::CongesSoldes;

// What this payslip pays for untaken leave.
void addPaid(F_CONGESSOLDES& gardes, SalarieEnPaie& salarie)
{
    for (const int item : {Rubrique::CongesAuDepart, Rubrique::ComplementDesConges}) {
        const F_RUB* rubrique = salarie.donnees.rubrique(item);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        if (!ligne.estActive())
            continue;
        gardes.SO_Montant = gardes.SO_Montant + ligne.valeur(Element::MontantSalarial);
        if (item == Rubrique::CongesAuDepart)
            gardes.SO_Nombre = gardes.SO_Nombre + ligne.valeur(Element::Nombre);
    }
}

// A departure that was put off is settled more than once. The leave of a fixed term stays paid when
// it is prolonged.
bool gardeLesDroits(SalarieEnPaie& salarie, const F_CONGESSOLDES& perdus)
{
    F_RENSSAL& fiche = salarie.fiche;
    const auto& presence = fiche.FP_Societe_;
    if (isFixedTerm(fiche))
        return true;
    const auto file = salarie.donnees.file<F_CONGESSOLDES>();
    PrepareCleCongesSoldes(*file, fiche.SA_No_Salarie);
    const bool isKnown = found(SCHERCHER(file, 1));
    if (isKnown && file->SO_Embauche > presence.DateDepart) // of a later stay
        return true;
    F_CONGESSOLDES gardes;
    if (isKnown && file->SO_Depart >= presence.DateDEmbauche) {
        gardes = *file;
        suisLesAnnees(gardes, salarie.donnees.moisClotureConges(fiche));
    }
    // What an older version settled before is kept nowhere: this payslip only corrects it.
    const bool isFirst =
        perdus.SO_Nombre > 0 || isBefore(fiche.FP_Salaire_.DateDeCloture, presence.DateDepart);
    if (gardes.SO_Nombre == 0 && (perdus.SO_Nombre == 0 || !isFirst))
        return true;
    gardes.SA_No_Salarie = fiche.SA_No_Salarie;
    gardes.SO_Embauche = presence.DateDEmbauche;
    gardes.SO_Depart = presence.DateDepart;
    gardes.SO_Mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (const auto valeur :
         {&F_CONGESSOLDES::SO_Nombre, &F_CONGESSOLDES::SO_Montant, &F_CONGESSOLDES::SO_Jours,
          &F_CONGESSOLDES::SO_PartDeJour, &F_CONGESSOLDES::SO_Marge,
          &F_CONGESSOLDES::SO_AcquisEnCours, &F_CONGESSOLDES::SO_AcquisPrecedent,
          &F_CONGESSOLDES::SO_BrutEnCours, &F_CONGESSOLDES::SO_BrutPrecedent})
        gardes.*valeur = gardes.*valeur + perdus.*valeur;
    fiche.FP_Salaire_.Clot |= soldes;
    gardes.NoEnreg = file->NoEnreg;
    *file = gardes;
    return written(isKnown ? SMODIFIER(file) : SCREER(file));
}

} // namespace

// The leave that a leaver is paid for goes with the pay that earned it, and so does that which he
// has taken whole. His departure may not be the end: the days that he earns next are then priced on
// what earns them. The history keeps what is taken off the cumul, as the totals are worked out
// again from it.
std::optional<bool> settlePaidLeave(SalarieEnPaie& salarie)
{
    F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(salarie.cumuls, Cumul::BrutConges);
    const DayNumber depart = salarie.fiche.FP_Societe_.DateDepart;
    const SoldeConges solde = soldeDesConges(salarie.fiche, salarie.cumuls);
    const double ajoutes = salarie.cumul(Cumul::CongesSupplementaires).Intermediaire;
    const bool isSettled = ajoutes < 0 || (solde.enCours == 0 && solde.restants == 0);
    if (!brut || depart == 0 || isBefore(salarie.fiche.FP_Salaire_.FinPeriodePaie, depart) ||
        !isSettled)
        return false;
    auto& conges = salarie.fiche.FP_Conges_;
    const TValeursPeriodes acquis = salarie.cumul(Cumul::CongesAcquis);
    const double earned = conges.AcquisEnCours + acquis.Mois + acquis.Intermediaire;
    // Stays so if the departure is taken back before the month is closed.
    conges.AcquisEnCours += solde.enCours - earned;
    conges.ResteAPrendre -= solde.enCours - earned;

    F_CONGESSOLDES perdus;
    perdus.SO_AcquisEnCours = earned - solde.enCours;
    const double left = earned > 0 ? std::clamp(solde.enCours / earned, 0.0, 1.0) : 0;
    TValeursPeriodes& total = brut->VB_.ValeurCum_;
    const double before = total.Mois + total.Annee;
    perdus.SO_BrutEnCours = (1 - left) * (before + total.Intermediaire);
    total.Intermediaire = left * (before + total.Intermediaire) - before;
    if (solde.restants <= 0) {
        perdus.SO_AcquisPrecedent = std::exchange(conges.AcquisPrecedent, 0.0);
        perdus.SO_BrutPrecedent = std::exchange(conges.CumulsBrutPrecedent, 0.0);
    }
    addPaid(perdus, salarie);
    perdus.SO_PartDeJour = salarie.cumul(Cumul::PartDeJourAuDepart).Intermediaire;
    perdus.SO_Marge = salarie.cumul(Cumul::MargeAuDepart).Intermediaire;
    // Days that the winter gave on this payslip were paid too, and are his.
    perdus.SO_Jours = perdus.SO_Nombre > 0
                          ? std::max(-ajoutes, perdus.SO_Nombre - perdus.SO_PartDeJour)
                          : -ajoutes;
    return gardeLesDroits(salarie, perdus) ? std::optional(true) : std::nullopt;
}

bool rendLesDroitsSoldes(SalarieEnPaie& salarie)
{
    F_RENSSAL& fiche = salarie.fiche;
    const auto gardes = congesARendre(salarie.donnees, fiche, fiche.FP_Salaire_.FinPeriodePaie);
    const auto part =
        gardes ? partReprise(salarie.donnees, salarie.bulletin, *gardes) : std::nullopt;
    if (!part)
        return true;
    // The payslip's extra days give him all of them as days that are left.
    auto& conges = fiche.FP_Conges_;
    conges.AcquisEnCours += *part * gardes->SO_AcquisEnCours;
    conges.ResteAPrendre -= *part * gardes->SO_AcquisEnCours;
    conges.AcquisPrecedent += *part * gardes->SO_AcquisPrecedent;
    conges.CumulsBrutPrecedent += *part * gardes->SO_BrutPrecedent;
    if (F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(salarie.cumuls, Cumul::BrutConges))
        brut->VB_.ValeurCum_.Intermediaire += *part * gardes->SO_BrutEnCours;
    fiche.FP_Salaire_.Clot &= Byte(~soldes);
    const auto file = salarie.donnees.file<F_CONGESSOLDES>();
    return found(readRecord(file, gardes->NoEnreg)) && written(SDETRUIRE(file));
}

} // namespace ravo
