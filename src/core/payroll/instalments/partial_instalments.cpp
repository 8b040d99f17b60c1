#include "core/payroll/instalments/partial_instalments.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/instalments/schedule.h"
#include "core/runtime/calendar.h"

#include <map>

namespace ravo {

namespace {

double arrondi(double montant)
{
    return ArrondiSelonDecimales(GenreDecimales::Montants, montant);
}

void ajoute(Real& montant, double difference)
{
    montant = arrondi(montant + difference);
}

void ajoute(F_AMORTIS& echeance, const F_AMORTIS& reste, int sens)
{
    for (const auto montant :
         {&F_AMORTIS::AP_Annuite, &F_AMORTIS::AP_CapitalAmorti, &F_AMORTIS::AP_MontantDesInterets,
          &F_AMORTIS::AP_InteretsIntercalaires})
        ajoute(echeance.*montant, sens * reste.*montant);
}

// What is paid repays the interest first (article 1343-1 of the civil code). The delay costs none.
F_AMORTIS resteDe(const F_PRET& pret, const F_AMORTIS& echeance, double retenu)
{
    F_AMORTIS reste = echeance;
    reste.AP_FlagagePret = EcheanceDue;
    reste.AP_NombreReports = 0;
    reste.AP_EcartArrondiSurEcheance = 0;
    reste.AP_Annuite = arrondi(echeance.AP_Annuite - retenu);
    reste.AP_CapitalAmorti = std::min<double>(echeance.AP_CapitalAmorti, reste.AP_Annuite);
    const double frais = arrondi(reste.AP_Annuite - reste.AP_CapitalAmorti);
    reste.AP_InteretsIntercalaires = std::min<double>(echeance.AP_InteretsIntercalaires, frais);
    const double interets = frais - reste.AP_InteretsIntercalaires;
    reste.AP_MontantDesInterets = std::min<double>(echeance.AP_MontantDesInterets,
                                                   arrondi(interets / (1 + pret.PR_TauxTva / 100)));
    return reste;
}

DayNumber moisSansEcheance(const std::vector<F_AMORTIS>& echeances, DayNumber apres)
{
    for (int mois = 1;; ++mois) {
        const DayNumber date = PRET_L_DecaleDateEcheance(apres, mois);
        const DayNumber debut = DonneDebutDeMois(date);
        if (std::ranges::none_of(echeances, [=](const F_AMORTIS& e) {
                return DonneDebutDeMois(e.AP_DateEcheance) == debut;
            }))
            return date;
    }
}

// The rest is due in the first month that has no instalment: the last one when they are monthly. It
// joins the one before when both make no more than an ordinary instalment, so that many rests don't
// make many months.
void partage(F_PRET& pret, std::vector<F_AMORTIS>& echeances, std::ptrdiff_t rang, double retenu)
{
    F_AMORTIS reste = resteDe(pret, echeances[rang], retenu);
    ajoute(echeances[rang], reste, -1);
    reste.AP_DateEcheance = reste.AP_DateEcheancePrevue =
        moisSansEcheance(echeances, reste.AP_DateEcheance);

    std::ptrdiff_t place = std::ssize(echeances);
    while (place - 1 > rang && echeances[place - 1].AP_DateEcheance > reste.AP_DateEcheance)
        --place;
    for (std::ptrdiff_t i = rang + 1; i < place; ++i)
        ajoute(echeances[i].AP_MontantCapitalDu, reste.AP_CapitalAmorti);
    F_AMORTIS& avant = echeances[place - 1];
    if (place - 1 > rang && avant.AP_FlagagePret == EcheanceDue &&
        arrondi(avant.AP_Annuite + reste.AP_Annuite) <= pret.PR_MontantEcheance) {
        ajoute(avant, reste, 1);
        return;
    }
    reste.AP_MontantCapitalDu = arrondi(avant.AP_MontantCapitalDu - avant.AP_CapitalAmorti);
    pret.PR_NbreEcheance += 1;
    if (place == std::ssize(echeances))
        pret.PR_DureePret += 1;
    echeances.insert(echeances.begin() + place, reste);
    for (std::ptrdiff_t i = place; i < std::ssize(echeances); ++i)
        echeances[i].AP_NoEcheance = Int16(echeances[i - 1].AP_NoEcheance + 1);
}

} // namespace

std::vector<PretPartage> pretsPartages(Class_BulletinSalarie& bulletin, DonneesDePaie& donnees,
                                       const ShortString<10>& matricule)
{
    std::vector<PretPartage> partages;
    std::map<int, double> retenus; // what each item has withheld, less the loans before
    const auto fichier = donnees.file<F_AMORTIS>();
    const auto prets = donnees.file<F_PRET>();
    PrepareClePret(*prets, 0, matricule, {});
    for (const F_PRET& stored : recordsOf(prets, 2, &F_PRET::SA_Matricule)) {
        const F_RUB* rubrique = donnees.rubrique(stored.RU_RubriqueRembourse);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(bulletin, *rubrique);
        double& retenu =
            retenus
                .try_emplace(rubrique->RU_Rubrique,
                             ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0)
                .first->second;
        PretPartage pret{stored, echeancesDe(fichier, stored.PR_NoPret)};
        bool enPartie = false;
        for (std::ptrdiff_t i = 0; i < std::ssize(pret.echeances); ++i) {
            if (pret.echeances[i].AP_FlagagePret != EcheancePrelevee)
                continue;
            const double due = pret.echeances[i].AP_Annuite;
            const double pris = std::clamp(retenu, 0.0, due);
            retenu = arrondi(retenu - pris);
            if (arrondi(due - pris) > 0) {
                partage(pret.pret, pret.echeances, i, pris);
                enPartie = true;
            }
        }
        if (enPartie)
            partages.push_back(std::move(pret));
    }
    return partages;
}

std::vector<PretPartage> pretsPartages(int salarie, const ShortString<10>& matricule)
{
    FileOwner owner;
    if (!LIRE_SAL(owner.files(), salarie, LireSal::Bulletin))
        return {};
    const DonneesPartagees donnees = donneesDePaie(owner);
    return pretsPartages(Get_PBulletinSalarie(owner.files()), *donnees, matricule);
}

bool partagePrets(Class_BulletinSalarie& bulletin, DonneesDePaie& donnees,
                  const ShortString<10>& matricule)
{
    return std::ranges::all_of(
        pretsPartages(bulletin, donnees, matricule), [](const PretPartage& partage) {
            const auto prets = openFile<F_PRET>();
            PrepareClePretNumero(*prets, partage.pret.PR_NoPret);
            if (!found(SCHERCHER(prets, 1)))
                return false;
            prets->PR_NbreEcheance = partage.pret.PR_NbreEcheance;
            prets->PR_DureePret = partage.pret.PR_DureePret;
            return written(SMODIFIER(prets)) &&
                   replaceEcheancier(openFile<F_AMORTIS>(), partage.pret, partage.echeances);
        });
}

} // namespace ravo
