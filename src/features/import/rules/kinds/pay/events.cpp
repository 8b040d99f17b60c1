#include "features/import/rules/kinds/pay/events.h"

#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/events/withheld_hours.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/lookups.h"

namespace ravo {

using namespace ErreurImportation;

// --- Reading

ValueRef EvenementsLus::champ(const DescripteurChamp& champ)
{
    constexpr int groupeEvenement = 215;
    if (const NamedField& named = namedField(champ.NomDonnee); named.table == &F_GHRSAL::table())
        return fieldValue({reinterpret_cast<Byte*>(&evenement_), sizeof evenement_}, *named.field);
    if (champ.CodeFile != groupeEvenement)
        return {};
    F_GHRSAL& e = evenement_;
    const std::map<int, ValueRef> fields = {
        {2, e.NE_CodeNature},    {3, e.EV_PeriodeDebut}, {4, e.EV_PeriodeFin},
        {5, e.CT_Nombre},        {21, e.TA_Motif},       {24, e.EV_Commentaire},
        {35, e.EV_DateValidite}, {36, e.EV_ApresMidi},   {37, e.EV_Matin}};
    const auto known = fields.find(champ.CodeChamp);
    return known != fields.end() ? known->second : ValueRef();
}

void EvenementsLus::commence(bool parBadge)
{
    evenement_ = {};
    heuresLues_ = 0;
    horaires_ = false;
    parBadge_ = parBadge;
    absences_.commence();
}

void EvenementsLus::declare()
{
    constexpr int nature = 166;
    constexpr int date = 169;
    constexpr int assignment = 170;
    constexpr int reason = 172;
    // As on the screens, 100 is 0100: a spreadsheet drops the zeros that a code starts with.
    checkChamp(nature, [this](const ChampLu& champ) {
        const QString typed = champ.valeur.text().trimmed();
        champ.valeur.setText(typed == ligneDesHeures ? parametresTemps().NatureHTrav.text()
                                                     : codeDeNature()(typed));
        const F_GHR* known = lu_.donnees.nature(champ.valeur.text());
        if (!known)
            return refuseChamp(NatureEvenement);
        giveNatureTo(evenement_, *known);
        return true;
    });
    checkChamp(date, [this](const ChampLu& champ) {
        const bool ordered = evenement_.EV_PeriodeFin == 0 ||
                             !isBefore(evenement_.EV_PeriodeFin, evenement_.EV_PeriodeDebut);
        const F_GHR* known = lu_.donnees.nature(evenement_.NE_CodeNature);
        const bool open = parBadge_ || champ.valeur != ValueRef(evenement_.EV_DateValidite) ||
                          evenement_.EV_DateValidite >= premierJourOuvert(known, *lu_.fiche);
        return (ordered && open) || refuseChamp(DateEvenement);
    });
    checkChamp(assignment, [this](const ChampLu& champ) {
        const Recherche table{&F_GHRTAB::table(),
                              "GT_Code",
                              1,
                              {{"GT_TypeAffectation", champ.rang}},
                              codeDeTemps(champ.rang)};
        return findRecord(lu_.owner, table, champ.valeur) || refuseChamp(Affectation);
    });
    checkChamp(reason, [this](const ChampLu& champ) {
        const F_GHR* own = lu_.donnees.nature(evenement_.NE_CodeNature);
        if (!own || own->NE_SaisieMotifArret != MotifSaisi) {
            champ.reprend();
            return true;
        }
        const QString code = codeDeTableComplet(TypeTable::MotifAbsence, champ.valeur.text());
        return TABLE_ChercheCode(openFile<F_TAB>(), TypeTable::MotifAbsence, code)
                   ? champ.valeur.setText(code)
                   : refuseChamp(MotifAbsence);
    });
}

// --- The end of the line

void EvenementsLus::take(bool pointage)
{
    if (pointage && evenement_.NE_CodeNature.isBlank())
        prendLesHeuresTravaillees();
    if (pointage && evenement_.EV_PeriodeFin == 0) // hours are clocked day by day
        evenement_.EV_PeriodeFin = evenement_.EV_PeriodeDebut;
    if (const int error = refus(pointage))
        return lu_.journal.refuse(error);
    if (const int error = lisLesHeures(pointage))
        return lu_.journal.refuse(error);
    if (pointage)
        pointages_.take(evenement_, horaires_);
    else
        absences_.take(evenement_);
}

// A time clock needs not say what it counts.
void EvenementsLus::prendLesHeuresTravaillees()
{
    const F_GHR* travail = lu_.donnees.nature(parametresTemps().NatureHTrav);
    if (!travail)
        return;
    evenement_.NE_CodeNature = travail->NE_Code;
    if (!evenement_.CT_Nombre.isEntered())
        evenement_.CT_Nombre = travail->NE_NombreDefaut;
}

int EvenementsLus::refus(bool pointage)
{
    const F_GHR* nature = lu_.donnees.nature(evenement_.NE_CodeNature);
    if (!nature)
        return NatureEvenement;
    if (evenement_.EV_PeriodeDebut == 0 || evenement_.EV_PeriodeFin == 0 ||
        (parBadge_ && evenement_.EV_DateValidite != 0 &&
         evenement_.EV_DateValidite < premierJourOuvert(nature, *lu_.fiche)))
        return DateEvenement;
    if (nature->NE_ImprimableBulletin) { // as the leave that it may repeat is stored
        LIRE_SAL(lu_.owner.files(), lu_.salarie->SA_No_Salarie, LireSal::Cumuls);
        ContexteEvaluation contexte(lu_.owner);
        confieLeConge(contexte, evenement_);
        nature = lu_.donnees.nature(evenement_.NE_CodeNature);
    }
    if (pointage && isSeuil(evenement_.NE_CodeNature) &&
        !nature->NE_BaseDeCalcul.test(OptionNature::DansLaGrille))
        return HeuresCalculees;
    return affectationsCompletes(evenement_) ? 0 : int(AffectationIncomplete);
}

// What is imported of a day are its hours, as those of a time clock. Those of a week, say, are
// shared out among its days.
int EvenementsLus::lisLesHeures(bool& pointage)
{
    if (evenement_.NE_CodeNature != parametresTemps().NatureHTrav)
        return 0;
    evenement_.EV_PeriodeFin = dernierJourDuPoste(evenement_);
    if (evenement_.EV_PeriodeDebut == evenement_.EV_PeriodeFin)
        pointage = true;
    else if (heuresLues_ == 0)
        pointage = false;
    if (evenement_.CT_Nombre.isEntered())
        return 0;
    if (heuresLues_ == 1)
        return HeureManquante;
    horaires_ = evenement_.EV_HeureDebut != evenement_.EV_HeureFin;
    if (horaires_)
        evenement_.CT_Nombre = Operand::ofValue(
            DureeEnHeures(evenement_.EV_HeureDebut, evenement_.EV_HeureFin), Operand::Entered);
    return 0;
}

bool EvenementsLus::isSeuil(const ShortString<4>& nature)
{
    if (!seuils_) {
        seuils_.emplace();
        for (const F_PARFOR_GHR_PHS& fiche : records(openFile<F_PARFOR_GHR_PHS>(), 1)) {
            for (const auto& seuil : fiche.GH_.GHR_ParametresHS_.Seuils_)
                seuils_->insert(seuil.NatureEvenement.text());
        }
    }
    return !nature.isBlank() && seuils_->contains(nature.text());
}

// --- Writing

bool EvenementsLus::write(ContexteEvaluation& contexte)
{
    std::vector<F_GHRSAL> saisis;
    return empty() || (absences_.write(contexte, saisis) && finishSaisie(contexte, saisis) &&
                       absences_.retiens());
}

bool EvenementsLus::writePointages(ContexteEvaluation& contexte)
{
    std::vector<F_GHRSAL> saisis;
    if (!pointages_.write(contexte, saisis) || !finishSaisie(contexte, saisis) ||
        !pointages_.retiens(contexte))
        return false;
    nommeLesDoutes(contexte, absencesDesJoursTravailles(contexte, saisis));
    return true;
}

} // namespace ravo
