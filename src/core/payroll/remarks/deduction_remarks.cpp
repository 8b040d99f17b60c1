#include "core/payroll/remarks/payslip_remark.h"

#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/seizable_part.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/loans/advances.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <map>

namespace ravo {

bool reprendLeNetNegatif(const ContexteEvaluation& contexte)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RepriseDuNet);
    return rubrique && operandeDeRubrique(*rubrique, Element::MontantSalarial).isCode() &&
           LigneBulletin(*contexte.bulletin, *rubrique).estActive();
}

namespace {

// 0 without such a line.
double montantDe(const ContexteEvaluation& contexte, int item)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(item);
    if (!rubrique)
        return 0;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    return ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0;
}

// Of the closed payslips of the year and of this one, which pays it.
double montantDeLAnnee(const ContexteEvaluation& contexte, int item)
{
    const double paid = montantDe(contexte, item);
    if (paid == 0)
        return 0;
    const auto totaux = LigneBulletin(*contexte.bulletin, *contexte.donnees->rubrique(item))
                            .totaux(Element::MontantSalarial);
    return paid + (totaux ? totaux->mois + totaux->annee : 0);
}

// It may take many months, and is said once.
bool aDejaRepris(const ContexteEvaluation& contexte)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RepriseDuNet);
    const auto totaux =
        LigneBulletin(*contexte.bulletin, *rubrique).totaux(Element::MontantSalarial);
    return totaux && totaux->mois + totaux->annee > 0;
}

// What is shared or given beyond what the law exempts.
void remarkLimitedExemptions(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const auto intitule = [&](int item) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        return rubrique ? rubrique->RU_Intitule.text() : QString();
    };
    for (const int item : {Rubrique::PrimeDePartage, Rubrique::PartageImposable}) {
        if (const double paid = montantDeLAnnee(contexte, item); paid > Loi::partageParAn)
            bulletin.say(u"CALPPM", intitule(item), formatAmount(paid, decimals));
    }
    const bool partage = montantDe(contexte, Rubrique::PartDuProfit) > 0;
    const bool offreDesCheques = montantDe(contexte, Rubrique::ChequesVacances) > 0;
    if (!partage && !offreDesCheques)
        return;
    const bool isLarge = valueOrZero(contexte, "EFFECTIF") >= Loi::grandeEntreprise;
    const F_RUB* forfait = contexte.donnees->rubrique(Rubrique::ForfaitSocial);
    if (partage && isLarge && forfait && !LigneBulletin(*contexte.bulletin, *forfait).estActive())
        bulletin.say(u"CALFSP", intitule(Rubrique::PartDuProfit), forfait->RU_Intitule.text());
    const double permis = Loi::partDuSmicEnCheques * valueOrZero(contexte, "SMIC_MENS");
    if (offreDesCheques &&
        (isLarge || montantDeLAnnee(contexte, Rubrique::ChequesVacances) > permis))
        bulletin.say(u"CALCVA", intitule(Rubrique::ChequesVacances), formatAmount(permis, decimals),
                     intitule(Rubrique::Cadeau));
}

} // namespace

bool partEnDevant(const BulletinCalcule& bulletin)
{
    return cumulNomme(bulletin.contexte, "NET_DU") &&
           CALCCST_LitValeurCumul(bulletin.contexte, Cumul::NetAPayer) < 0 &&
           estSonDernierBulletin(bulletin.fiche(), bulletin.periode.fin);
}

// What earlier payslips that ended below 0 left, and this one doesn't take back or takes twice.
void remarkOwedNet(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_CUMSAL* owed = cumulNomme(contexte, "NET_DU");
    if (!owed)
        return;
    const TValeursPeriodes& du = owed->VB_.ValeurCum_;
    const int decimals = contexte.decimales.montant;
    if (partEnDevant(bulletin))
        return bulletin.say(u"CALNDP",
                            formatAmount(du.Mois + du.Annee + du.Intermediaire, decimals));
    const double ofThisOne = std::max(0.0, -CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer));
    const double left =
        ArrondiDecimales(decimals, du.Mois + du.Annee + du.Intermediaire - ofThisOne);
    if (left < 0 && du.Intermediaire < 0)
        bulletin.say(u"CAL82", formatAmount(std::min(-left, -du.Intermediaire), decimals));
    // It waits for a month that pays him, unless there is none.
    const bool isPaid = CALCCST_LitValeurCumul(contexte, Cumul::Brut) > 0;
    if (left <= 0 || (!isPaid && bulletin.fiche().FP_Societe_.DateDepart == 0))
        return;
    const QString reste = formatAmount(left, decimals);
    if (!reprendLeNetNegatif(contexte))
        bulletin.say(u"CAL40", reste);
    else if (estSonDernierBulletin(bulletin.fiche(), bulletin.periode.fin))
        bulletin.say(u"CALNDP", reste);
    else if (const double repris = montantDe(contexte, Rubrique::RepriseDuNet);
             repris == 0 || !aDejaRepris(contexte))
        bulletin.say(u"CALNDU", formatAmount(repris, decimals), reste);
}

// Typed, of a loan that has no schedule, for somebody who stays. The others take no more than that.
void remarkInstalment(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const double retenu = retenuPourSesPrets(contexte);
    if (retenu <= 0 || estSonDernierBulletin(bulletin.fiche(), bulletin.periode.fin))
        return;
    const double permis = retenuePermise(contexte);
    if (retenu > permis)
        bulletin.say(u"CAL27", formatAmount(retenu, decimals), formatAmount(permis, decimals));
}

// Its scale changes each January.
void remarkSeizureScale(const BulletinCalcule& bulletin)
{
    DonneesDePaie& donnees = *bulletin.contexte.donnees;
    const F_CST* bareme = donnees.BSEL_D_LitConstante("SAISIE_TX");
    const F_CST* parEnfant = donnees.BSEL_D_LitConstante("SAISIE_ENF");
    const DayNumber decembre =
        JourDepuisDate(1, 12, DateDepuisJour(bulletin.periode.debut).annee - 1);
    if (bareme && parEnfant && bareme->CT_DateDeDebutDApplication != 0 &&
        std::max<DayNumber>(bareme->CT_DateDeDebutDApplication, bareme->CT_DateModification) <
            decembre)
        bulletin.say(u"CALSAN", bareme->CT_Intitule.text(), parEnfant->CT_Intitule.text());
}

// Where the plan doesn't limit them by itself.
void remarkSeizure(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const double saisie = montantDe(contexte, Rubrique::SaisieSurSalaire);
    const double pension = montantDe(contexte, Rubrique::PensionAlimentaire);
    if (saisie <= 0 && pension <= 0)
        return;
    if (saisie > 0)
        remarkSeizureScale(bulletin);
    // Neither may take what he is left to live on (article R3252-5).
    const double laisse = valueOrZero(contexte, "SAISIE_MIN");
    const double reste = std::max(0.0, valueOrZero(contexte, "SAISIE_BAS") - laisse);
    if (pension > reste + negligible)
        bulletin.say(u"CALPEN", formatAmount(pension, decimals), formatAmount(laisse, decimals),
                     formatAmount(reste, decimals));
    const std::optional<double> part = partSaisissable(contexte);
    const double permis = std::min(part.value_or(saisie), std::max(0.0, reste - pension));
    if (saisie > permis + negligible)
        bulletin.say(u"CALSAI", formatAmount(saisie, decimals), formatAmount(permis, decimals));
}

namespace {

// The law speaks of the pay of the month, with its bonuses and its overtime. An older plan knows
// his hourly wage alone.
bool depasseLaLimiteDesPourboires(ContexteEvaluation& contexte, double smics)
{
    const std::optional<double> limite = valueOf(contexte, "AD_LIMITE");
    return limite ? valueOrZero(contexte, "AD_BRUT") > *limite : smics > Loi::smicsDesPourboires;
}

} // namespace

// Short-time work, shares of the profit and holiday cheques bear a CSG of their own, on lines that
// are added with them. The value-sharing bonus and tips are exempt for whoever earns less than so
// many minimum wages, the bonus in companies of fewer than 50.
void remarkExemptSums(const BulletinCalcule& bulletin)
{
    struct Somme {
        int item;
        std::array<int, 2> withIt;
    };
    constexpr std::array<Somme, 7> sommes{
        {{Rubrique::ActivitePartielle,
          {Rubrique::CsgDeductibleActivitePartielle, Rubrique::CsgActivitePartielle}},
         {Rubrique::ChomageIntemperies,
          {Rubrique::CsgDeductibleActivitePartielle, Rubrique::CsgActivitePartielle}},
         {Rubrique::PartageImposable, {Rubrique::CsgDeductiblePartage, Rubrique::CsgPartage}},
         {Rubrique::PartDuProfit, {Rubrique::CsgDeductiblePartage, Rubrique::CsgPartage}},
         {Rubrique::ChequesVacances, {Rubrique::CsgCheques}},
         {Rubrique::PartPlacee, {Rubrique::CsgPartPlacee, Rubrique::VersementAuPlanDEpargne}},
         {Rubrique::ChequesVacancesDuSalarie, {Rubrique::CsgCheques, Rubrique::ChequesVacances}}}};
    ContexteEvaluation& contexte = bulletin.contexte;
    if (!contexte.donnees->rubrique(Rubrique::CsgDeductiblePartage)) // an older plan
        return;
    const auto intitule = [&](int item) {
        return contexte.donnees->rubrique(item)->RU_Intitule.text();
    };
    const bool partage = montantDe(contexte, Rubrique::PrimeDePartage) > 0;
    bool isPaid = partage;
    for (const Somme& somme : sommes) {
        if (montantDe(contexte, somme.item) == 0)
            continue;
        isPaid = true;
        QStringList missing;
        for (const int item : somme.withIt) {
            const F_RUB* rubrique = contexte.donnees->rubrique(item);
            if (rubrique && !LigneBulletin(*contexte.bulletin, *rubrique).estActive())
                missing << "« " + rubrique->RU_Intitule.text() + " »";
        }
        if (!missing.isEmpty())
            bulletin.say(u"CALCSG", intitule(somme.item), missing.join(" et "));
    }
    // What is placed is a part of the share. An older plan adds the two.
    const F_RUB* place = contexte.donnees->rubrique(Rubrique::PartPlacee);
    if (place && sensDuCumul(*place, Cumul::NetAPayer) == 0 &&
        montantDe(contexte, Rubrique::PartPlacee) > montantDe(contexte, Rubrique::PartDuProfit))
        bulletin.say(u"CALPLA", intitule(Rubrique::PartPlacee), intitule(Rubrique::PartDuProfit));
    if (isPaid)
        remarkLimitedExemptions(bulletin);
    const bool pourboire = montantDe(contexte, Rubrique::Pourboires) > 0;
    if (!partage && !pourboire)
        return;
    const double smics = valueOrZero(contexte, "TAUX_HOR") / valueOf(contexte, "SMIC").value_or(1);
    if (partage && (smics >= Loi::smicsDuPartage ||
                    valueOrZero(contexte, "EFFECTIF") >= Loi::grandeEntreprise))
        bulletin.say(u"CALPPV", intitule(Rubrique::PrimeDePartage));
    else if (const double fin = valueOrZero(contexte, "PPV_FIN"); // for those paid until then
             partage && fin > 0 && dateNumber(contexte.dateDePaie, true) > fin)
        bulletin.say(u"CALPPF", intitule(Rubrique::PrimeDePartage),
                     FormateDate(contexte.dateDePaie));
    if (pourboire && depasseLaLimiteDesPourboires(contexte, smics))
        bulletin.say(u"CALPOU", intitule(Rubrique::Pourboires));
}

void remarkLoans(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.01;
    ContexteEvaluation& contexte = bulletin.contexte;
    const int decimals = contexte.decimales.montant;
    const RemboursementDePrets prets = remboursementDeSesPrets(contexte);
    const double permis = retenuePermise(contexte);
    if (prets.restent < 0)
        bulletin.say(u"CAL25", formatAmount(-prets.restent, decimals));
    else if (prets.tape && prets.retenu > permis + negligible)
        bulletin.say(u"CAL27", formatAmount(prets.retenu, decimals),
                     formatAmount(permis, decimals));
    else if (prets.restent > 0 && prets.retenu < permis - negligible)
        bulletin.say(u"CAL45", formatAmount(prets.restent, decimals),
                     formatAmount(std::min(permis, prets.retenu + prets.restent), decimals));
    else if (prets.restent > 0)
        bulletin.say(u"CAL28", formatAmount(prets.restent, decimals));
}

void remarkStoppedLoans(const BulletinCalcule& bulletin)
{
    if (bulletin.fiche().FP_Societe_.DateDepart != 0)
        return;
    for (const auto& [numero, due] : pretsRestesArretes(bulletin.contexte))
        bulletin.say(u"CALPRA", QString::number(numero),
                     formatAmount(due, bulletin.contexte.decimales.montant));
}

// An advance that his payslips of the month took back, until somebody emptied or lowered their
// line.
void remarkLostAdvance(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    std::map<int, double> items;
    for (const F_CUM2SAL* acompte : contexte.cumuls->lignes<F_CUM2SAL>()) {
        if (const int item = acompte->VC_Cumul_.RubriqueAcompte; item != 0)
            items[item] += acompteIntegre(contexte.fichiers, acompte->SA_NumeroSal,
                                          acompte->VC_Numero - NumeroCumul::PremierAcompte + 1);
    }
    const int decimals = contexte.decimales.montant;
    for (const auto& [item, integrated] : items) {
        const F_RUB* rubrique = contexte.donnees->rubrique(item);
        if (!rubrique)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double taken = ligne ? ligne.valeur(Element::MontantSalarial) +
                                         ligne.totaux(Element::MontantSalarial)->mois
                                   : 0;
        const double left = ArrondiDecimales(decimals, integrated - taken);
        if (taken == 0)
            bulletin.say(u"SAI101", QString::number(item));
        else if (left > 0)
            bulletin.say(u"CAL60", formatAmount(left, decimals), QString::number(item));
    }
}

// The net would be paid on top of it.
void remarkPendingAdvance(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (hasOpenAcompte(*contexte.cumuls))
        bulletin.remarques << programText(u"CAL47");
    std::map<int, DayNumber> sortis =
        acomptesSortis(contexte.fichiers, bulletin.fiche().SA_No_Salarie);
    bool impaye = false;
    for (const F_CUM2SAL* acompte : contexte.cumuls->lignes<F_CUM2SAL>()) {
        const int numero = acompte->VC_Numero - NumeroCumul::PremierAcompte + 1;
        if (isOpened(acompte->VC_Cumul_.EtatAcompte))
            sortis.erase(numero);
        else if (attendSonVersement(acompte->VC_Cumul_))
            impaye |= !sortis.contains(numero);
    }
    if (!sortis.empty())
        bulletin.say(u"CAL48", FormateDate(std::ranges::max(std::views::values(sortis))));
    if (impaye)
        bulletin.remarques << programText(u"CAL49");
}

} // namespace ravo
