#include "core/payroll/remarks/payslip_remark.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/former_stay.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/calculation/settled_leave.h"
#include "core/payroll/calculation/yearly_arrears.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/weekly_extra_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_part.h"
#include "core/payroll/questions/answers.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

QString tableTitle(int table, const ShortString<10>& code)
{
    const auto codes = openFile<F_TAB>();
    return TABLE_ChercheCode(codes, table, code) ? codes->TA_Intitule.text() : QString("?");
}

} // namespace

void remarkLeaveAfterDeparture(const BulletinCalcule& bulletin)
{
    for (const auto& [jours, nombre, aRendre, conge] : congesApresLeDepart(bulletin.contexte))
        bulletin.say(u"CAL112", FormateDate(jours.debut), FormateDate(jours.fin),
                     formatAmount(nombre), FormateDate(aRendre.debut), FormateDate(aRendre.fin));
}

void remarkLeaveAfterHisReturn(const BulletinCalcule& bulletin)
{
    for (const auto& [jours, reprise, nombre] : congesComptesApresSaReprise(bulletin.contexte))
        bulletin.say(u"CALCRT", FormateDate(reprise), FormateDate(jours.debut),
                     FormateDate(jours.fin), formatAmount(nombre));
}

// He is paid on, and has neither the indemnity nor his leave.
void remarkLeaveGivenBackInPart(const BulletinCalcule& bulletin)
{
    for (const auto& [jours, nombre, compte] : congesMalRendus(bulletin.contexte))
        bulletin.say(u"CALCRP", FormateDate(jours.debut), FormateDate(jours.fin),
                     formatAmount(nombre), formatAmount(compte));
}

void remarkEndedContract(const BulletinCalcule& bulletin)
{
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber fin = fiche.FP_Contrat_.DateFint;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (estProlongeDepuisSonDepart(fiche) && contient(bulletin.periode, depart))
        return bulletin.say(u"CALFDP", FormateDate(depart), FormateDate(fin));
    if (fin != 0 && !isBefore(bulletin.periode.fin, fin) && depart == 0 && isFixedTerm(fiche))
        bulletin.say(aUnApprentissage(bulletin)                    ? u"CALAPF"
                     : fin == DonneFinDeMois(bulletin.periode.fin) ? u"CALFDM"
                                                                   : u"CAL41",
                     FormateDate(fin));
}

namespace {

// An amount that was agreed upon is often above what the law or his collective agreement gives, and
// that part owes the CSG and the CRDS (article L136-1-1 of the social security code), on a line of
// its own: what isn't taxed has no deductible CSG. The law counts his best months, which other
// payslips may have paid: a little more is then not above it.
void remarkIndemnityAboveTheLegalOne(const BulletinCalcule& bulletin, const F_RUB& rubrique,
                                     const IndemniteDeDepart& legale)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const double paid =
        LigneBulletin(*contexte.bulletin, rubrique).valeur(Element::MontantSalarial);
    const F_RUB* csg = contexte.donnees->rubrique(Rubrique::CsgIndemnite);
    const auto isSettled = [&] {
        const LigneBulletin ligne(*contexte.bulletin, *csg);
        return ligne.estActive() && (ligne.valeur(Element::MontantSalarial) != 0 ||
                                     ligne.operande(Element::Base).isEntered());
    };
    if (!legale.estDepassee(paid) || (csg && isSettled()))
        return;
    const int decimals = contexte.decimales.montant;
    bulletin.say(csg ? u"CALICS" : u"CALICR", rubrique.RU_Intitule.text(),
                 formatAmount(paid, decimals), formatAmount(legale.montant, decimals),
                 csg ? csg->RU_Intitule.text() : QString::number(Rubrique::CsgIndemnite));
}

// What other remarks ask to add to this payslip: it counts in his last month as any salary.
double rappelsDemandes(const BulletinCalcule& bulletin);

IndemniteDeDepart minimumDeLaLoi(const BulletinCalcule& bulletin)
{
    return indemniteDeLaLoi(bulletin.contexte, rappelsDemandes(bulletin));
}

// The months of the year that it counts, whose pay nobody brought from the former program: a bonus
// of theirs would raise it.
QString paieQuiManque(const F_RENSSAL& fiche, const Periode& annee)
{
    Periode sans = joursSansBulletin(fiche, annee);
    if (const auto oublies = moisOublies(fiche, annee); !oublies.empty())
        sans = {oublies.front(), DonneFinDeMois(oublies.back())};
    return sans.debut > sans.fin
               ? QString()
               : programText(u"CALINP").arg(FormateDate(sans.debut), FormateDate(sans.fin));
}

// Hours or a raise of his last months that are learnt after his last payslip make the salary higher
// that the law counts (article R1234-4). A month that pays nothing else has learnt nothing.
void remarkIndemnityLearntSince(const BulletinCalcule& bulletin, const F_RUB& rubrique,
                                double dejaPayee)
{
    constexpr double aEuro = 1;
    ContexteEvaluation& contexte = bulletin.contexte;
    if (CALCCST_LitValeurCumul(contexte, Cumul::Brut) <= 0)
        return;
    const LigneBulletin ligne(*contexte.bulletin, rubrique);
    const double payee =
        dejaPayee + (ligne.estActive() ? ligne.valeur(Element::MontantSalarial).get() : 0);
    const double minimum = minimumDeLaLoi(bulletin).montant;
    const int decimals = contexte.decimales.montant;
    if (minimum > payee + aEuro)
        bulletin.say(u"CALINS", rubrique.RU_Intitule.text(), formatAmount(payee, decimals),
                     formatAmount(minimum, decimals), formatAmount(minimum - dejaPayee, decimals));
}

} // namespace

// The indemnity that the law gives him is typed, and may be forgotten, or too low. A later payslip
// asks for it when none has paid any: his reason to leave may have been learnt, or settled, since.
void remarkMissingIndemnity(const BulletinCalcule& bulletin)
{
    constexpr double negligible = 0.99;
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (!estSonDernierBulletin(fiche, bulletin.periode.fin) || estMandataire(bulletin))
        return;
    const bool isLater = isBefore(depart, bulletin.periode.debut);
    if (isLater && (fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun ||
                    depart < premierMoisPaye()))
        return;
    const int due = indemniteLegale(fiche);
    const F_RUB* rubrique = due != 0 ? contexte.donnees->rubrique(due) : nullptr;
    if (!rubrique)
        return;
    const auto isWanted = [](const F_RUB& item) {
        return indemniseUnDepart(item) && !paieLePreavis(item);
    };
    double dejaPayee = 0;
    if (isLater) {
        for (const auto& [code, montant] : indemnitesDejaPayees(contexte))
            dejaPayee += isWanted(*contexte.donnees->rubrique(code)) ? montant : 0;
    }
    if (dejaPayee > 0)
        return remarkIndemnityLearntSince(bulletin, *rubrique, dejaPayee);
    double payee = 0;
    for (const F_RUB* each : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *each);
        if (isWanted(*each) && ligne.estActive())
            payee += ligne.valeur(Element::MontantSalarial) +
                     ligne.totaux(Element::MontantSalarial)->mois;
    }
    const int decimals = contexte.decimales.montant;
    const IndemniteDeDepart minimum = minimumDeLaLoi(bulletin);
    const QString manque = paieQuiManque(fiche, minimum.annee);
    const QString suite = manque.isEmpty() ? manque : ". " + manque;
    if (payee == 0) {
        QString remark = programText(u"CALIND").arg(
            tableTitle(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart),
            rubrique->RU_Intitule.text());
        const F_RUB* preavis =
            estInapteParAccident(fiche) ? contexte.donnees->rubrique(Rubrique::Preavis) : nullptr;
        const QString montant = formatAmount(minimum.montant, decimals);
        if (minimum.montant > 0 && preavis)
            remark += programText(u"CALINA").arg(
                montant, formatAmount(indemniteDePreavis(contexte), decimals),
                preavis->RU_Intitule.text());
        else if (minimum.montant > 0)
            remark += programText(u"CALINL").arg(montant);
        bulletin.remarques << remark + (minimum.montant > 0 ? suite : QString());
        return;
    }
    if (payee < minimum.montant * negligible)
        bulletin.remarques << programText(u"CALINM").arg(rubrique->RU_Intitule.text(),
                                                         formatAmount(payee, decimals),
                                                         formatAmount(minimum.montant, decimals)) +
                                  suite;
    else if (due == Rubrique::RuptureConventionnelle)
        remarkIndemnityAboveTheLegalOne(bulletin, *rubrique, minimum);
}

MinimumDuDepart minimumDuDepart(FileOwner& fichiers, Periode periode)
{
    ContexteEvaluation contexte(fichiers);
    situeLeBulletin(contexte, periode);
    QStringList remarques;
    const BulletinCalcule bulletin{contexte, periode, remarques};
    const F_RENSSAL& fiche = bulletin.fiche();
    const int due = indemniteLegale(fiche);
    if (due == 0 || !estSonDernierBulletin(fiche, periode.fin) || estMandataire(bulletin))
        return {};
    const IndemniteDeDepart minimum = minimumDeLaLoi(bulletin);
    return {due, minimum.montant, paieQuiManque(fiche, minimum.annee)};
}

namespace {

// His overtime earned it: it is paid when he can't take it any more (article D3121-23).
double rappelDuRepos(const BulletinCalcule& bulletin)
{
    constexpr int transferred = 2; // of FC_MOTIF: the new employer gives it
    ContexteEvaluation& contexte = bulletin.contexte;
    const double hours = reposDu(bulletin);
    if (hours <= 0 || !contexte.donnees->rubrique(Rubrique::RappelDeSalaire) ||
        valueOf(contexte, "FC_MOTIF") == transferred)
        return 0;
    return ArrondiDecimales(contexte.decimales.montant,
                            hours * CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire));
}

void remarkRest(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    if (const double due = rappelDuRepos(bulletin); due > 0)
        bulletin.say(u"CALREP", formatAmount(reposDu(bulletin)),
                     formatAmount(due, contexte.decimales.montant),
                     contexte.donnees->rubrique(Rubrique::RappelDeSalaire)->RU_Intitule.text());
}

// Of these arrears, what this payslip lacks.
RappelDeLAnnee rappelAnnuelManquant(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    if (isBefore(bulletin.fiche().FP_Societe_.DateDepart, bulletin.periode.debut))
        return {};
    const RappelDeLAnnee annee = rappelDeLAnnee(contexte);
    if (annee.montant == 0)
        return annee;
    const LigneBulletin ligne(*contexte.bulletin,
                              *contexte.donnees->rubrique(Rubrique::RappelDeSalaire));
    const F_CUMSAL* enPlus = cumulNomme(contexte, "H_COMPL");
    constexpr double nearly = 0.99;
    // Those that his clock has beyond his planning are others.
    if ((ligne &&
         estPayeEnRappel(bulletin, ligne.valeur(Element::MontantSalarial), annee.montant)) ||
        (enPlus &&
         enPlus->VB_.ValeurCum_.Intermediaire - std::max(0.0, heuresEnPlus(contexte).heures) >=
             (annee.prevues - annee.payees) * nearly))
        return {};
    return annee;
}

void remarkAnnualHours(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const auto [montant, jours, prevues, payees] = rappelAnnuelManquant(bulletin);
    if (jours.fin == 0)
        return;
    const F_RUB& rappel = *contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    const LigneBulletin ligne(*contexte.bulletin, rappel);
    if (montant > 0)
        bulletin.demandeUnRappel(
            montant, u"CALANN", FormateDate(jours.debut), FormateDate(jours.fin),
            formatAmount(prevues), formatAmount(payees),
            formatAmount(montant, contexte.decimales.montant), rappel.RU_Intitule.text());
    else if (!ligne || !ligne.operande(Element::MontantSalarial).isEntered())
        bulletin.say(u"CALANS", rappel.RU_Intitule.text());
}

double rappelsDemandes(const BulletinCalcule& bulletin)
{
    return rappelDesPeriodesCoupees(bulletin).montant + rappelDuRepos(bulletin) +
           rappelAnnuelManquant(bulletin).montant;
}

// Days that an earlier payslip paid at his departure, before his leave was known.
double paidAsUntaken(ContexteEvaluation& contexte)
{
    return std::max(0.0, valueOf(contexte, "CP_DEP_JRS").value_or(0));
}

// Days that he didn't take: another remark asks to give them back.
double aRendreApresLeDepart(ContexteEvaluation& contexte)
{
    double jours = 0;
    for (const CongeEnTrop& conge : congesApresLeDepart(contexte))
        jours += conge.nombre;
    return jours;
}

} // namespace

// What his last payslip leaves open.
void remarkDeparture(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const auto& presence = bulletin.fiche().FP_Societe_;
    if (!estSonDernierBulletin(bulletin.fiche(), bulletin.periode.fin))
        return;
    if (const std::optional<F_RUB> conges = rubriqueDesCongesManquante(contexte.fichiers))
        bulletin.say(u"CAL42", conges->RU_Intitule.text());

    const std::optional<double> balance = valueOf(contexte, "CP_SOLDE");
    const std::optional<double> paid = valueOf(contexte, "CP_TAPES");
    constexpr int decimals = 2;
    const double left = ArrondiDecimales(decimals, balance.value_or(0) - paid.value_or(0));
    if (balance && paid && left < 0)
        bulletin.say(u"CAL43", formatAmount(-left, decimals));
    else if (const double notEarned =
                 -paid.value_or(0) - paidAsUntaken(contexte) - aRendreApresLeDepart(contexte);
             notEarned > 0)
        bulletin.say(u"CAL26", formatAmount(notEarned, decimals));

    // A season or an extra's contract ends without one, whatever the reason (article L1243-10).
    if (presence.MotifDepart.isBlank() && isFixedTerm(bulletin.fiche()) &&
        valueOf(contexte, "FC_NATURE").value_or(1) == 1)
        bulletin.remarques << programText(u"CAL44");

    if (const double taxed = valueOrZero(contexte, "RUPT_EXCES"); taxed > 0)
        bulletin.say(u"CAL46", formatAmount(taxed, contexte.decimales.montant));

    remarkRest(bulletin);
    remarkAnnualHours(bulletin);
    remarkLoans(bulletin);
}

namespace {

// His reason to leave was another one than his last payslip was told.
void remarkUndueSums(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (fiche.FP_EtatPaieComplementaire == EtatComplementaire::Aucun || depart == 0 ||
        !isBefore(depart, bulletin.periode.debut) || depart < premierMoisPaye())
        return;
    for (const auto& [numero, montant] : indemnitesDejaPayees(contexte)) {
        const F_RUB* rubrique = contexte.donnees->rubrique(numero);
        if (paieLePreavis(*rubrique) || peutEtreDue(numero, fiche))
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const double rendu = ligne.estActive() ? -ligne.valeur(Element::MontantSalarial) : 0;
        if (montant > 0 && rendu <= 0)
            bulletin.say(u"CALIRP", rubrique->RU_Intitule.text(),
                         formatAmount(montant, contexte.decimales.montant),
                         tableTitle(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart));
    }
}

} // namespace

// A departure is paid by the last payslip of the contract, and not before. What a return brings
// later for his former stay is that of a departure.
void remarkDepartureSums(const BulletinCalcule& bulletin)
{
    const ContexteEvaluation& contexte = bulletin.contexte;
    const SejourDuBulletin sejour(*contexte.fiche, *contexte.cumuls, bulletin.periode);
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const bool isOver = estSonDernierBulletin(fiche, bulletin.periode.fin);
    remarkUndueSums(bulletin);
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        if (rubrique->RU_type == RubriqueCotisation)
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne.estActive() || ligne.valeur(Element::MontantSalarial) == 0 ||
            !estPayeeAuDepart(*rubrique))
            continue;
        const QString titre = rubrique->RU_Intitule.text();
        // What was paid for a departure that he went back on, or for another reason, is taken back.
        if (ligne.valeur(Element::MontantSalarial) < 0)
            continue;
        if (depart != 0 && !isOver)
            bulletin.say(u"CAL22", titre, FormateDate(depart));
        else if (depart == 0 && avantSonRetour(fiche).FP_Societe_.DateDepart == 0)
            bulletin.say(u"CAL23", titre);
        else if (isOver && !peutEtreDue(rubrique->RU_Rubrique, fiche))
            bulletin.say(u"CAL24", titre,
                         tableTitle(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart),
                         tableTitle(TypeTable::NatureContrat, natureDuContrat(fiche)));
    }
}

// His record says whether a notice that he doesn't work is paid, and until when.
void remarkNotice(const BulletinCalcule& bulletin)
{
    constexpr double nearly = 0.99;
    const auto notice = Preavis(bulletin.fiche().FP_TypeReaEtPaiementPreavis);
    const ContexteEvaluation& contexte = bulletin.contexte;
    const F_RENSSAL& fiche = bulletin.fiche();
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber fin = fiche.FP_DateFinTypeDePreavis;
    if (!estSonDernierBulletin(fiche, bulletin.periode.fin))
        return;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!paieLePreavis(*rubrique) || !ligne.estActive())
            continue;
        const QString titre = rubrique->RU_Intitule.text();
        const double paye = ligne.valeur(Element::MontantSalarial);
        if (paye != 0 && notice == Preavis::NonEffectueNonPaye)
            bulletin.say(u"CALPNP", titre);
        // Until he leaves, his salary pays it. A later payslip has what this one was told.
        const bool isDue =
            (fin == 0 || isBefore(depart, fin)) && !isBefore(depart, bulletin.periode.debut);
        if (!isDue || notice != Preavis::NonEffectuePaye)
            continue;
        const double du = fin == 0 ? 0 : indemniteDePreavis(bulletin.contexte);
        const double enTout = paye + ligne.totaux(Element::MontantSalarial)->mois;
        const QString montant = formatAmount(du, contexte.decimales.montant);
        const bool isTyped = ligne.operande(Element::MontantSalarial).isEntered();
        if (fin != 0 && (enTout < du * nearly || !isTyped)) {
            if (const DayNumber inconnue = debutDesSemainesInconnues(fiche, fin); inconnue != 0)
                bulletin.say(u"CALPSE", FormateDate(fin), FormateDate(inconnue));
        }
        if (enTout == 0 && du == 0)
            bulletin.say(u"CALPAS", titre);
        else if (enTout == 0)
            bulletin.say(u"CALPAP", FormateDate(fin), montant, titre);
        else if (enTout < du * nearly)
            bulletin.say(u"CALPAI", titre, formatAmount(enTout, contexte.decimales.montant),
                         montant, FormateDate(fin));
    }
}

// A closed payslip has paid it for a departure that is put off, or that he turns out not to have.
void remarkSettledLeaveTakenBack(const BulletinCalcule& bulletin)
{
    ContexteEvaluation& contexte = bulletin.contexte;
    DonneesDePaie& donnees = *contexte.donnees;
    const auto soldes = congesARendre(donnees, bulletin.fiche(), bulletin.periode.fin);
    const F_RUB* rubrique = donnees.rubrique(Rubrique::CongesAuDepart);
    if (!soldes || !rubrique)
        return;
    const auto part = partReprise(donnees, *contexte.bulletin, *soldes);
    if (part && *part == 0) // somebody has typed it: he keeps the pay
        return;
    const double reprise = part.value_or(1);
    const QString depart = FormateDate(soldes->SO_Depart);
    const QString jours = formatAmount(reprise * soldes->SO_Nombre);
    const QString montant = formatAmount(reprise * soldes->SO_Montant);
    if (part)
        bulletin.say(u"CALCDR", depart, jours, montant);
    else
        bulletin.say(u"CALCDL", depart, jours, montant, rubrique->RU_Intitule.text());
}

} // namespace ravo
