#include "core/payroll/calculation/apprentice_month.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/apprenticeship_tax.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <QStringList>

namespace ravo {
namespace {

constexpr int colonneBase = int(Element::Base), colonneDue = int(Element::MontantPatronal);

struct SalaireDuMois {
    bool apprenti = false; // in a small company, his own salary owes nothing
    double base = 0;
};

double salaireDuContrat(FileOwner& owner, Byte type)
{
    const ValeursSalaire contrat = readValeursDuContrat(Get_PCumulSalarie(owner), type).salaire;
    const auto value = [](const Operand& agreed) { return agreed.isCode() ? 0 : agreed.value(); };
    return type == TypeSalaire::Horaire ? value(contrat.SalaireHoraire) * value(contrat.HoraireBase)
                                        : value(contrat.SalaireBase);
}

SalaireDuMois salaireAVenir(const F_SAL& salarie)
{
    FileOwner owner;
    if (!LIRE_SAL(owner.files(), salarie.SA_No_Salarie, LireSal::Tout))
        return {};
    const F_COTSAL* exoneration =
        BSal_x_Lire_rub_sal<F_COTSAL>(Get_PBulletinSalarie(owner), Rubrique::ExonerationApprenti);
    const Byte type = owner.files().add<F_RENSSAL>()->FP_Salaire_.Type;
    return {exoneration && exoneration->CB_Rub_.Sal_Active, salaireDuContrat(owner, type)};
}

SalaireDuMois salaireDuMois(HistoriqueDePaie& paie, const F_SAL& salarie, const Periode& mois)
{
    paie.read(salarie, mois, true);
    if (paie.bulletins().empty() && salarie.SA_Etat_Paie == EtatPaie::ACalculer &&
        !salarie.SA_MiseEnSommeil)
        return salaireAVenir(salarie);
    return {paie.contient(Rubrique::ExonerationApprenti, mois),
            paie.rubrique(Rubrique::TaxeApprentissage, colonneBase, mois)};
}

bool isOwed(DonneesDePaie& donnees, const Periode& mois)
{
    const auto effectif = valeurDeLaSociete(donnees, "EFFECTIF");
    // The minimum wage of 1 January counts all year (article L6241-1).
    const DayNumber janvier = JourDepuisDate(31, 1, DateDepuisJour(mois.fin).annee);
    const auto smic = valeurDeLaSociete(donnees, "SMIC", {janvier, janvier});
    if (!smic || !effectif || *effectif >= Loi::effectifSansTaxe)
        return true;
    // Whoever has so many people pays more than that, and reading all their pay takes time.
    constexpr int grandeSociete = 40;
    std::vector<F_SAL> salaries;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
        salaries.push_back(salarie);
    if (std::ranges::count_if(salaries, [](const F_SAL& each) { return isActif(each); }) >
        grandeSociete)
        return true;
    bool apprenti = false;
    double base = 0;
    HistoriqueDePaie paie;
    for (const F_SAL& salarie : salaries) {
        const SalaireDuMois sien = salaireDuMois(paie, salarie, mois);
        apprenti |= sien.apprenti;
        base += sien.apprenti ? 0 : sien.base;
        if (base > Loi::smicsSansTaxe * Loi::heuresParMois * *smic)
            return true;
    }
    return !apprenti;
}

// Whether an establishment was in the first state, and now is in the second.
bool changeLaTaxe(Byte avant, Byte apres)
{
    // A transaction for nothing would have what was read of the company read again.
    const auto sites = openFile<F_ETA>();
    bool concerne = false;
    for (const F_ETA& site : records(sites, 1))
        concerne |= site.ET_AssujTaxeProf == avant;
    if (!concerne)
        return false;
    Transaction transaction;
    for (F_ETA& site : records(sites, 1)) {
        if (site.ET_AssujTaxeProf != avant)
            continue;
        site.ET_AssujTaxeProf = apres;
        if (!written(SMODIFIER(sites)))
            return false;
    }
    return transaction.commit();
}

} // namespace

std::vector<F_SAL> accordeTaxeDApprentissage(const FileOwner& owner)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    const auto donnees = donneesDePaie(owner);
    const bool due = isOwed(*donnees, mois);
    if (!(due ? changeLaTaxe(TaxeApprentissage::PasCeMois, TaxeApprentissage::Due)
              : changeLaTaxe(TaxeApprentissage::Due, TaxeApprentissage::PasCeMois)))
        return {};
    std::vector<F_SAL> autrement;
    HistoriqueDePaie paie;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!isCalculated(salarie))
            continue;
        paie.read(salarie, mois, true);
        if (paie.bulletins().empty() || !paie.bulletins().back().ouvert)
            continue;
        const BulletinPaye& bulletin = paie.bulletins().back();
        const LignePayee* ligne = bulletin.ligne(Rubrique::TaxeApprentissage);
        const bool comptee = ligne && ligne->colonne(colonneDue) != 0;
        if (comptee != due && !bulletin.ligne(Rubrique::ExonerationApprenti))
            autrement.push_back(salarie);
    }
    return autrement;
}

QString remarqueSurLaTaxe(const std::vector<F_SAL>& restants)
{
    QStringList noms;
    for (const F_SAL& salarie : restants)
        noms << nomComplet(salarie).trimmed();
    return noms.isEmpty() ? QString() : programText(u"CALTAP").arg(noms.join(", "));
}

} // namespace ravo
