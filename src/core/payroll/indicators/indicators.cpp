#include "core/payroll/indicators/indicators.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_BILSAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/dates.h"

#include <set>

namespace ravo {

namespace {

constexpr int largestGroup = 200;
constexpr int longueurDuCode = 4;

// The month is worth what all its payslips paid: those that are closed already count as if the open
// one had paid them, in memory only.
void countClosedPayslips(ContexteEvaluation& contexte, bool avecBulletinOuvert)
{
    const bool closed = contexte.fiche->FP_Salaire_.Clot & IndicateurCloture::MensuelleDue;
    if (!closed && avecBulletinOuvert)
        return;
    contexte.CALCCST_CalculEnCours = true;
    const auto move = [=](Real& from, Real& to) {
        if (!avecBulletinOuvert)
            to = 0;
        if (closed)
            to += std::exchange(from, 0.0);
    };
    for (F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        auto& values = cumul->VB_.ValeurCum_;
        move(values.Mois, values.Intermediaire);
    }
    for (F_BNSSAL* ligne : contexte.bulletin->lignes<F_BNSSAL>())
        move(ligne->RB_Rub_.Val_Monsal_Mois, ligne->RB_Rub_.Valeur_MontantSal);
    for (F_COTSAL* ligne : contexte.bulletin->lignes<F_COTSAL>()) {
        auto& rub = ligne->CB_Rub_;
        move(rub.Basecal_.Mois, rub.Valeurs_.BaseDeCalcul);
        move(rub.Montantsal_.Mois, rub.Valeurs_.MontantSal);
        move(rub.Montantpar_.Mois, rub.Valeurs_.MontantPat);
    }
}

} // namespace

QString codeIndicateur(const QString& saisi)
{
    return saisi.trimmed().isEmpty() ? QString()
                                     : saisi.trimmed().rightJustified(longueurDuCode, u'0');
}

CalculDesIndicateurs::CalculDesIndicateurs(FileOwner& fichiers)
    : fichiers_(fichiers), plan_(fichiers),
      mois_(SocieteCourante->DonnePAI().DonneMoisDePaie().debut)
{
    for (const F_BIL& indicateur : records(openFile<F_BIL>(), 1)) {
        if (indicateur.IB_Formule <= FormuleIndicateur::SommePayee)
            indicateurs_.push_back(indicateur);
    }
}

bool CalculDesIndicateurs::change(const std::function<bool()>& travail)
{
    if (!groupe_)
        groupe_.emplace();
    Transaction salarie;
    const bool done = travail() && salarie.commit();
    return ++faits_ % largestGroup != 0 ? done : commit() && done;
}

bool CalculDesIndicateurs::commit()
{
    const bool done = !groupe_ || groupe_->commit();
    groupe_.reset();
    return done;
}

bool CalculDesIndicateurs::removeMonth(bool saisies)
{
    const auto cumuls = propres_.files().add<F_BILCUM>();
    const int salarie = ownerFile<F_SAL>(fichiers_)->SA_No_Salarie;
    PrepareCleCumulBilan(*cumuls, salarie, {}, 0);
    return changeGroup(
        cumuls, 1, [=](const F_BILCUM& c) { return c.SA_No_Salarie == salarie; },
        [&](const F_BILCUM& c) {
            return c.BC_DateDebut != mois_ || (c.BC_Saisie && !saisies) ||
                   written(SDETRUIRE(cumuls));
        });
}

bool CalculDesIndicateurs::clear()
{
    return change([this] { return removeMonth(true); });
}

bool CalculDesIndicateurs::compute()
{
    return change([this] { return noteMois(true); });
}

bool CalculDesIndicateurs::noteMois(bool avecBulletinOuvert)
{
    const F_SAL& salarie = *ownerFile<F_SAL>(fichiers_);
    if (!removeMonth(false) ||
        !LIRE_SAL(employeeSet(fichiers_), salarie.SA_No_Salarie, LireSal::Tout))
        return false;
    ContexteEvaluation contexte(fichiers_);
    contexte.donnees->cache.clear();
    countClosedPayslips(contexte, avecBulletinOuvert);
    const auto& salaire = contexte.fiche->FP_Salaire_;
    contexte.dateDePaie = salaire.DateDePaie;
    contexte.debutPeriode = salaire.DebutPeriodePaie;
    contexte.finPeriode = salaire.FinPeriodePaie;

    const auto siens = propres_.files().add<F_BILSAL>();
    const auto cumuls = propres_.files().add<F_BILCUM>();
    return std::ranges::all_of(indicateurs_, [&](const F_BIL& indicateur) {
        PrepareCleCumulBilan(*cumuls, salarie.SA_No_Salarie, indicateur.IB_Code, mois_);
        if (found(SCHERCHER(cumuls, 1)))
            return true; // typed
        PrepareCleIndicateurSalarie(*siens, salarie.SA_No_Salarie, indicateur.IB_Code);
        const Operand valeur = found(SCHERCHER(siens, 1)) ? siens->BS_Valeur : indicateur.IB_Valeur;
        PrepareCleCumulBilan(*cumuls, salarie.SA_No_Salarie, indicateur.IB_Code, mois_);
        cumuls->ET_Etablissement = salarie.ET_Etablissement;
        cumuls->OR_Departement = salarie.OR_Departement;
        cumuls->OR_Service = salarie.OR_Service;
        cumuls->OR_Unite = salarie.OR_Unite;
        cumuls->OR_Categorie = salarie.OR_Categorie;
        cumuls->BC_CalculValeur = CALCCST_CalculUneConstante(contexte, valeur);
        cumuls->BC_CalculIndicateur = cumuls->BC_CalculValeur != 0;
        return written(SCREER(cumuls));
    });
}

std::vector<DayNumber> moisSansIndicateurs(const Periode& periode)
{
    const auto debutDeMois = [](DayNumber jour) {
        const CalendarDate date = DateDepuisJour(jour);
        return JourDepuisDate(1, date.mois, date.annee);
    };
    std::set<DayNumber> paid;
    for (const F_HAFF& bulletin : records(openFile<F_HAFF>(), 0)) {
        if (bulletin.HA_Date >= periode.debut && bulletin.HA_Date <= periode.fin)
            paid.insert(debutDeMois(bulletin.HA_Date));
    }
    const Periode ouvert = SocieteCourante->DonnePAI().DonneMoisDePaie();
    if (parametresPaie().PP_Mois_Ouvert && ouvert.debut >= periode.debut &&
        ouvert.fin <= periode.fin)
        paid.insert(ouvert.debut);
    for (const F_BILCUM& cumul : records(openFile<F_BILCUM>(), 0)) {
        if (cumul.SA_No_Salarie != 0)
            paid.erase(debutDeMois(cumul.BC_DateDebut));
    }
    return {paid.begin(), paid.end()};
}

} // namespace ravo
