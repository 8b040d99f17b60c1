#include "core/payroll/calculation/payslip_calculation.h"

#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/calculation/days_given_back.h"
#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/former_stay.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_labels.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/late_month.h"
#include "core/payroll/calculation/late_situation.h"
#include "core/payroll/calculation/reverse_calculation.h"
#include "core/payroll/calculation/salary_arrears.h"
#include "core/payroll/calculation/settled_leave.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

void CALCUL_RazCumuls(ContexteCalcul& contexte)
{
    for (F_CUMSAL* cumul : contexte.cumuls->lignes<F_CUMSAL>()) {
        const int numero = cumul->VB_Numero;
        if (numero > Cumul::DernierStandard &&
            (numero < Cumul::PremierBis || !contexte.donnees->constanteDuCumul(numero)))
            continue;
        cumul->VB_.ValeurCum_.Intermediaire = 0;
        cumul->VB_.ValeurEvt = 0;
        CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
    }
}

void CALCUL_ReinitialiseBulletin(ContexteCalcul& contexte)
{
    CALCUL_RazCumuls(contexte);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne)
            continue;
        ligne.resetValues();
        if (!ligne.store())
            contexte.report(LibelleCodeC(LibelleCalcul::LigneNonEcrite) +
                            CALCCST_FormateReel(5, 0, rubrique->RU_Rubrique));
    }
    contexte.rubriquesDePrets = CALCUL_RazEtatEcheancesPrets(contexte);
}

void CALCUL_EstampilleCalcul(ContexteCalcul& contexte)
{
    contexte.salarie->SA_Etat_Paie = contexte.fiche->FP_Salaire_.EtaPaie = EtatPaie::Calcule;
    contexte.fiche->FP_TypeDuBulletin = Byte(contexte.demande.typeBulletin);
}

std::optional<double> netOf(const ContexteCalcul& contexte)
{
    const F_CUMSAL* net = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::NetAPayer);
    if (!net)
        return std::nullopt;
    return ArrondiDecimales(contexte.decimales.montant, net->VB_.ValeurCum_.Intermediaire);
}

} // namespace

int rubriqueDeLaGarantie()
{
    return parametresPaie().PP_CalculEnvers_.Modes.back().Rubrique;
}

double netAvantImpot(const ContexteCalcul& contexte)
{
    constexpr int bitImpotRetenu = 1;
    double net = CALCCST_LitValeurCumul(contexte, Cumul::NetAPayer);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const int sens = sensDuCumul(*rubrique, Cumul::NetAPayer);
        const bool followsNet = sensDeclare(*rubrique, Declaration::Das, bitImpotRetenu) != 0 ||
                                (estLimitee(*rubrique) && !rubrique->RU_gain);
        if (sens == 0 || !followsNet)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (ligne.estActive())
            net -= sens * ligne.valeur(Element::MontantSalarial);
    }
    return ArrondiDecimales(contexte.decimales.montant, net);
}

namespace {

// Allowances above the net that is kept are the employee's own (article R323-11 of the social
// security code): the guarantee takes back all of the gross pay, and no more. That of closed days
// whose stoppage was learnt since is among it. One that is below 0 without it stays.
void stopAtNoGross(ContexteCalcul& contexte, int adjustment)
{
    F_BNSSAL* ligne = BSal_x_Lire_rub_sal<F_BNSSAL>(*contexte.bulletin, adjustment);
    const F_RUB* rubrique = contexte.donnees->rubrique(adjustment);
    const int decimals = contexte.decimales.montant;
    const double ofClosedDays =
        std::max(0.0, valueOrZero(contexte, "H_PAS_PRIX") * valueOrZero(contexte, "ABS_TAUX"));
    const double gross =
        ArrondiDecimales(decimals, CALCCST_LitValeurCumul(contexte, Cumul::Brut) + ofClosedDays);
    if (gross >= 0 || !ligne || !rubrique)
        return;
    const double amount =
        LigneBulletin(*contexte.bulletin, *rubrique).valeur(Element::MontantSalarial);
    if (amount <= gross)
        ligne->RB_Rub_.Element_MontantSal =
            Operand::ofValue(ArrondiDecimales(decimals, amount - gross), Operand::Entered);
}

// The first pass has found the net without the excluded items: reach it again with them.
ResultatCalcul guaranteeNet(ContexteCalcul& first, int adjustment)
{
    const double target = netAvantImpot(first);
    const bool reached =
        SUPERCAL_RechercheMontant(first.fichiers, first.demande, first.donnees, adjustment, target);
    if (reached)
        stopAtNoGross(first, adjustment);

    if (first.lot)
        first.lot->anomalies.clear();
    ContexteCalcul last(first.fichiers, first.demande, first.donnees);
    CALCUL_CalculeBulletin(last);
    if (!reached)
        last.report(programText(u"CAL04").arg(formatAmount(target)).arg(adjustment));
    return {last.anomalies, first.ecritureRefusee || last.ecritureRefusee};
}

} // namespace

void showAnomalies(const QStringList& anomalies, DayNumber dateDePaie)
{
    for (const QString& anomalie : anomalies) {
        const QString sentence = enPhrase(anomalie);
        if (const auto& show = ecransDuCalcul().montreAnomalie)
            show(sentence, dateDePaie);
        else
            MAIN_AfficheBoite(Boite::Information, sentence);
    }
}

DatesDePaie datesDePaie(const F_RENSSAL& fiche)
{
    const auto& salaire = fiche.FP_Salaire_;
    return {salaire.DateDePaie, salaire.DebutPeriodePaie, salaire.FinPeriodePaie};
}

ContexteCalcul::ContexteCalcul(FileOwner& fichiers, const DemandeCalcul& demande,
                               std::shared_ptr<DonneesDePaie> donneesDuLot)
    : ContexteEvaluation(fichiers, demande.lot, std::move(donneesDuLot)), demande(demande),
      modele(demande.modele)
{
    const auto prefer = [](auto*& own, auto* given) { own = given ? given : own; };
    if (lot && lot->simulation) {
        prefer(salarie, demande.copieSalarie);
        prefer(fiche, demande.copieFiche);
    }
    prefer(bulletin, demande.bulletin);
    prefer(cumuls, demande.cumuls);
    if (const auto* stored = modele ? nullptr : donnees->modele(salarie->SA_Bulletin))
        modele = &stored->lignes;

    dateDePaie = demande.dates.dateDePaie;
    debutPeriode = demande.dates.debut;
    finPeriode = demande.dates.fin;
    finDuMois = DonneFinDeMois(finPeriode);
    calculDeBulletin = true;
    if (followsContract(*fiche, debutPeriode))
        apresContrat = saisiesGardees(donnees->file<F_SAISIEGARDEE>(), salarie->SA_No_Salarie);
}

void CALCUL_CalculeBulletin(ContexteCalcul& contexte)
{
    const Journal::Saved saved(contexte.journal);
    if (contexte.lot && contexte.essai)
        contexte.lot->journal = false;

    CALCUL_ReinitialiseBulletin(contexte);
    if (!contexte.essai) {
        contexte.journal.CALCCST_FixeTypeJournal(TypeJournal::Temps);
        contexte.journal.writeHeading(LibelleCalcul::Temps);
        valueEvenementsDuBulletin(contexte);
        contexte.libelles = libellesSaisis(contexte);
    }
    CALCUL_IntegreTempsValorises(contexte, contexte.libelles);
    if (contexte.essai)
        contexte.libelles.clear();
    else
        dropLibellesCalcules(contexte, contexte.libelles);

    contexte.CALCCST_CalculEnCours = true;
    CALCUL_CalculeCumulsPredefinis(contexte);
    CALCUL_CalculeRubriques(contexte);
    CALCUL_TermineCalcul(contexte);
    contexte.CALCCST_CalculEnCours = false;

    if (!contexte.essai)
        CALCUL_EstampilleCalcul(contexte);
}

ResultatCalcul SUPERCAL_CalculeBulletinSalarie(FileOwner& fichiers, const DemandeCalcul& demande)
{
    const ReadGuard reads;
    const std::shared_ptr<DonneesDePaie> donnees = donneesDePaie(fichiers);
    SalarieEnPaie salarie(fichiers, *donnees);
    const MoisDuBulletin mois(salarie, demande.dates.fin);
    const bool isCopy = demande.lot && demande.lot->simulation && demande.copieFiche;
    const SejourDuBulletin sejour(isCopy ? *demande.copieFiche : salarie.fiche,
                                  demande.cumuls ? *demande.cumuls : salarie.cumuls,
                                  {demande.dates.debut, demande.dates.fin});
    ContexteCalcul contexte(fichiers, demande, donnees);
    contexte.donnees->cache.clear();
    if (demande.lot)
        demande.lot->anomalies.clear();
    const std::optional<double> netBefore = netOf(contexte);

    std::optional<Transaction> transaction;
    if (!contexte.donnees->putQuestions())
        transaction.emplace();
    std::vector<std::function<void(ContexteEvaluation&)>> settles;
    const bool reprend = aDesJoursAReprendre(contexte);
    reprendLesCongesSoldes(contexte);
    if (reprend)
        settles.emplace_back(reprendLesJoursEnTrop);
    if (settles.empty() && !joursARendre(contexte).empty())
        settles = {rendLesJoursRepris};
    // Of somebody whose departure nobody knew, no closed payslip has paid the leave.
    std::optional<RappelEcarte> rappel;
    if (!reprend && paieLeRappelDUnParti(contexte)) {
        settles.emplace_back([&](auto& before) { rappel = ecarteLeRappelDUnParti(before); });
        settles.emplace_back([&](auto& before) {
            if (rappel)
                remetLeRappelDUnParti(before, *rappel);
        });
    }
    // No later pay makes up for the tax of what his further payslip takes back.
    if (reprend || suitSonDepart(contexte))
        settles.emplace_back(rendSonImpot);
    const CotisationsEnRetard retard = cotisationsARegler(contexte);
    if (!retard.dues.empty())
        settles.insert(settles.begin(),
                       [&](ContexteEvaluation& before) { regleLesCotisations(before, retard); });
    for (const auto& settle : settles) {
        ContexteCalcul before(fichiers, demande, donnees);
        CALCUL_CalculeBulletin(before);
        settle(before);
        donnees->cache.clear();
    }
    if (!settles.empty() && demande.lot)
        demande.lot->anomalies.clear();
    for (const Periode& inconnu : retard.inconnus)
        contexte.report(
            programText(u"CALSIT").arg(FormateDate(inconnu.debut), FormateDate(inconnu.fin)));
    if (const double impose = ArrondiDecimales(contexte.decimales.montant, retard.imposeLAnPasse);
        impose > 0)
        contexte.report(programText(u"CALAPI").arg(formatAmount(impose)));
    contexte.arretArme = demande.garantieDuNet;
    CALCUL_CalculeBulletin(contexte);
    ResultatCalcul resultat{contexte.anomalies, contexte.ecritureRefusee};
    if (contexte.aRefaire)
        resultat = guaranteeNet(contexte, rubriqueDeLaGarantie());
    resultat.ecritureRefusee |= reads.failed();
    if (transaction && (resultat.ecritureRefusee || !transaction->commit()))
        resultat.ecritureRefusee = true;
    transaction.reset();

    // The coins left over from a cash payment were those of the former net.
    if (netBefore && netOf(contexte) != netBefore)
        contexte.fiche->FP_RompuBilletage_.Courant = 0;
    if (!demande.lot || (demande.lot->simulation && !demande.lot->imprime))
        showAnomalies(resultat.anomalies, demande.dates.dateDePaie);
    return resultat;
}

} // namespace ravo
