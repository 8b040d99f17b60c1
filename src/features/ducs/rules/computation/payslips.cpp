#include "features/ducs/rules/computation/payslips.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/payroll/selection/sort_environment.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

// What an amount has beside its base times its rate, which the payslip rounds to the cent. One that
// was typed on the payslip has no rate.
double horsTaux(double base, double taux, double montant)
{
    constexpr double cent = 0.010001;
    const double ecart = montant - base * taux / 100;
    return std::abs(ecart) <= cent ? 0 : ecart;
}

CotisationDue cotisationDe(const LignePayee& ligne)
{
    const auto valeur = [&](Element element) { return ligne.valeurs[std::size_t(element)]; };
    CotisationDue due{.base = valeur(Element::Base)};
    for (const auto& [taux, montant] :
         {std::pair(valeur(Element::TauxSalarial), valeur(Element::MontantSalarial)),
          std::pair(valeur(Element::TauxPatronal), valeur(Element::MontantPatronal))}) {
        due.taux += taux;
        due.montant += montant;
        due.horsTaux += horsTaux(due.base, taux, montant);
    }
    if (due.taux == 0) // it declares its amount, whatever it is
        due.horsTaux = 0;
    return due;
}

} // namespace

CotisationsDues PaieDUCS::cotisations(const F_RUB& rubrique, const Periode& periode) const
{
    CotisationsDues found;
    DayNumber debut = periode.debut;
    int rank = 0;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        ++rank;
        const LignePayee* ligne = bulletin.ligne(rubrique.RU_Rubrique);
        const DayNumber date = bulletin.affectation.HA_Date;
        if (!ligne || isBefore(date, periode.debut) || isBefore(periode.fin, date) ||
            bulletin.affectation.ET_Etablissement != site.ET_Code)
            continue;
        CotisationDue due = cotisationDe(*ligne);
        due.debut = std::exchange(debut, addDays(date, 1));
        due.date = date;
        due.payeLe = bulletin.affectation.HA_DatePaiement;
        due.bulletin = rank;
        if (rubrique.RU_gain) {
            due.montant = -due.montant;
            due.horsTaux = -due.horsTaux;
        }
        // Nothing is due on the base of somebody who is exempt, which the fund would apply its rate
        // to.
        const bool isExempt = due.taux == 0 && due.montant == 0;
        if (!due.estNulle() && !isExempt)
            found.push_back(due);
    }
    return found;
}

bool PaieDUCS::manqueDepuis(DayNumber jour) const
{
    return !isBefore(sansBulletin.fin, std::max(sansBulletin.debut, jour));
}

std::optional<BilanDUCS::Issue> readPaies(const PlageDUCS& plage, const Periode& periode,
                                          const TablesDUCS& tables,
                                          const std::function<void(const PaieDUCS&)>& visit,
                                          const SuiviDUCS& suivi)
{
    const SELGA_Suspend everybody; // a list printed earlier leaves its selection in force
    FileOwner owner;
    const File<F_SEL> selection = ownerFile<F_SEL>(owner);
    TRIS_RazCriteres(*selection);
    Critere* sites = TRIS_InsereCritere(*selection, GenreCritere::Etablissement, 1);
    if (!sites)
        return BilanDUCS::Echec;
    sites->BorneInf = plage.premierEtablissement;
    sites->BorneSup = plage.dernierEtablissement;
    TClasseEnvironnementTri tri(owner);
    tri.FixePeriodeDebut(periode.debut);
    tri.FixePeriodeFin(periode.fin);
    if (!tri.Prepare())
        return BilanDUCS::Echec;

    const auto salaries = openFile<F_SAL>();
    const auto fiche = owner.files().add<F_RENSSAL>();
    const int total = tri.nombre();
    HistoriqueDePaie paie;
    for (const F_SAL& copie : records(tri.fichier(), IndexSelection::Tri)) {
        if (!found(ChercheSalarie(salaries, copie.SA_Matricule)) ||
            !LIRE_SAL(owner.files(), salaries->SA_No_Salarie, LireSal::Fiche))
            continue;
        const F_ETA* site = tables.etablissement(copie.ET_Etablissement);
        if (site && plage.contient(*site)) {
            constexpr bool cotisationsSeules = true;
            paie.read(*salaries, periode, cotisationsSeules);
            gardeLaPaieDIci(paie, *fiche);
            visit({*salaries, ficheAuJour(*fiche, periode.fin), *site, paie,
                   joursSansBulletin(*fiche, periode)});
        }
        if (suivi && !suivi(*salaries, total))
            return BilanDUCS::Interrompue;
    }
    return std::nullopt;
}

bool attendSonCalcul(const F_SAL& salarie)
{
    return DonneEtatPaieAffiche(salarie) == EtatPaie::ACalculer;
}

std::set<QString> sitesACalculer()
{
    std::set<QString> sites;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (attendSonCalcul(salarie))
            sites.insert(salarie.ET_Etablissement);
    }
    return sites;
}

} // namespace ravo
