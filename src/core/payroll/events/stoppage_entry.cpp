#include "core/payroll/events/stoppage_entry.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/leave_during_stoppage.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

// Events that count on that day or before are paid or recorded.
DayNumber dernierJourFige(const F_GHR* nature, const F_RENSSAL& fiche)
{
    return addDays(premierJourOuvert(nature, fiche), -1);
}

QString texteDuRefus(RefusArret refus)
{
    switch (refus) {
    case RefusArret::DatesInversees:
        return programText(u"TPSFIN");
    case RefusArret::Chevauchement:
        return programText(u"ARRCHE");
    case RefusArret::DejaPaye:
        return programText(u"ARRPAY");
    case RefusArret::NatureInconnue:
        return programText(u"ARRNAT");
    case RefusArret::EncoreRetenu:
        return programText(u"ARRRET");
    default:
        return {};
    }
}

QString texteDe(double nombre)
{
    return CALCCST_FormateReel(0, 2, nombre).trimmed();
}

bool refuse(ContexteEvaluation& contexte, RefusArret refus)
{
    contexte.report(texteDuRefus(refus));
    return false;
}

std::optional<F_ArretDeTravail> readArret(ContexteEvaluation& contexte, int identifiant)
{
    const auto arrets = contexte.donnees->file<F_ArretDeTravail>();
    PrepareCleArretDeTravailId(*arrets, identifiant);
    if (identifiant == 0 || !found(SCHERCHER(arrets, 2)))
        return std::nullopt;
    return *arrets;
}

bool chevauche(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const auto arrets = contexte.donnees->file<F_ArretDeTravail>();
    SVIDER(arrets);
    arrets->SA_NumeroSal = arret.SA_NumeroSal;
    for (const F_ArretDeTravail& autre : recordsOf(arrets, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        if (autre.IdArretDeTravail != arret.IdArretDeTravail &&
            !(autre.ARR_Statut & StatutArret::Annule) &&
            autre.ARR_DateDeDebut <= arret.ARR_DateDeFin &&
            autre.ARR_DateDeFin >= arret.ARR_DateDeDebut)
            return true;
    }
    return false;
}

struct Regularisations {
    double rendu = 0;
    DayNumber derniere = 0;
};

// Nothing when they have a nature of their own: they count something else.
Regularisations regularisationsDe(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                                  PostesConnus connus = PostesConnus::Aujourdhui)
{
    Regularisations total;
    if (!parametresPaie().PP_NatureDeRegularisationIJSS.isBlank())
        return total;
    const auto regularisations = contexte.donnees->file<F_ArretRegul>();
    PrepareCleRegularisationArret(*regularisations, arret.IdArretDeTravail, 0);
    const DayNumber ouvert = premierJourOuvert(natureDe(contexte, arret), *contexte.fiche);
    for (const F_ArretRegul& regularisation :
         recordsOf(regularisations, 1, &F_ArretRegul::ARG_IdArretDeTravail)) {
        if (connus == PostesConnus::QuandPayes && regularisation.ARG_DateDeValidite >= ouvert)
            continue;
        total.rendu -= regularisation.ARG_MontantDeLaRegul;
        total.derniere = std::max(total.derniere, regularisation.ARG_DateDeValidite.get());
    }
    return total;
}

struct Retenu {
    Periode jours;
    double nombre = 0;
    DayNumber validite = 0; // of the last of them
};

// By its events that count before this day, of those that this company has paid for itself.
Retenu retenuAvant(ContexteEvaluation& contexte, const F_ArretDeTravail& arret, DayNumber jour)
{
    Retenu retenu{.jours = {arret.ARR_DateDeDebut, 0}};
    const DayNumber ici = premierJourRegleIci(*contexte.fiche);
    for (const F_GHRSAL& evenement :
         evenementsDeLArret(arret, contexte.donnees->file<F_GHRSAL>())) {
        if (evenement.EV_DateValidite < ici) {
            retenu.jours.debut = addDays(evenement.EV_PeriodeFin, 1);
        } else if (evenement.EV_DateValidite < jour) {
            retenu.nombre += evenement.EV_Valeur;
            retenu.jours.fin = evenement.EV_PeriodeFin;
            retenu.validite = evenement.EV_DateValidite;
        }
    }
    return retenu;
}

struct CompteArret {
    double retenu = 0;
    double rendu = 0;
    double reste() const { return ArrondiDecimales(2, retenu - rendu); }
};

// What closed payslips withheld for it, and what was given back: by its regularisations, or by
// negative absences on these days.
CompteArret compteDeLArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    if (!parametresPaie().PP_NatureDeRegularisationIJSS.isBlank())
        return {};
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    const Retenu retenu =
        retenuAvant(contexte, arret, premierJourOuvert(natureDe(contexte, arret), *contexte.fiche));
    CompteArret compte{retenu.nombre, regularisationsDe(contexte, arret).rendu};
    for (const F_GHRSAL& autre :
         evenementsDeLaPeriode(evenements, arret.SA_NumeroSal, retenu.jours)) {
        if (autre.NE_CodeNature == arret.NE_CodeNature && estUneAbsence(*contexte.donnees, autre))
            compte.rendu += std::max(-valeurEvenement(autre), 0.0);
    }
    return compte;
}

// Closed payslips withheld days up to `paye`. Since then it has turned out to be of another nature,
// that it began on another day, or that he came back earlier.
bool isAnother(const F_ArretDeTravail& lu, const F_ArretDeTravail& arret, DayNumber paye)
{
    return paye != 0 &&
           (arret.NE_CodeNature != lu.NE_CodeNature ||
            arret.ARR_DateDeDebut != lu.ARR_DateDeDebut || arret.ARR_DateDeFin < paye) &&
           !(arret.ARR_Statut & StatutArret::Annule) && peutEtreCorrige(lu);
}

} // namespace

bool estDUnArretAnnule(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const auto arret = arretDe(donnees, evenement);
    return arret && (arret->ARR_Statut & StatutArret::Annule) != 0;
}

std::optional<F_GHRSAL> joursRegularises(ContexteEvaluation& contexte, int identifiant,
                                         PostesConnus connus)
{
    const auto arret = readArret(contexte, identifiant);
    const F_GHR* nature = arret ? natureDe(contexte, *arret) : nullptr;
    const Regularisations total =
        nature ? regularisationsDe(contexte, *arret, connus) : Regularisations();
    if (total.rendu <= 0)
        return std::nullopt;
    auto [jours, retenu, validite] =
        retenuAvant(contexte, *arret, DonneDebutDeMois(total.derniere));
    if (retenu <= 0)
        return std::nullopt;
    double heures = 0;
    for (const DayNumber jour : joursDe(jours))
        heures += heuresDAbsence(contexte, jour);
    constexpr double negligible = 0.005;
    double restantes = heures * (1 - total.rendu / retenu);
    while (restantes > negligible && jours.debut < jours.fin) {
        restantes -= heuresDAbsence(contexte, jours.debut);
        jours.debut = addDays(jours.debut, 1);
    }
    F_GHRSAL rendus = evenementDe(*arret, *nature, jours);
    rendus.EV_DateValidite = validite; // it left the hours of its days that were known by then
    rendus.EV_FlagsControl.set(EtatEvenement::Valorise);
    rendus.EV_Valeur = -total.rendu;
    return rendus;
}

DayNumber dernierJourPayeDeLArret(const F_ArretDeTravail& arret, const F_GHR* nature,
                                  const F_RENSSAL& fiche, const File<F_GHRSAL>& evenements)
{
    if (arret.IdArretDeTravail == 0)
        return 0;
    return TotaliseEvenementsArret(arret, evenements, dernierJourFige(nature, fiche)).dernierJour;
}

int statutArret(const F_ArretDeTravail& arret, const F_GHR* nature, const F_RENSSAL& fiche,
                const File<F_GHRSAL>& evenements)
{
    using namespace StatutArret;
    const DayNumber paye = dernierJourPayeDeLArret(arret, nature, fiche, evenements);
    const int avancement = paye == 0                    ? Saisi
                           : paye < arret.ARR_DateDeFin ? EnPaie
                                                        : EnPaie | Termine;
    return (arret.ARR_Statut & ~(Saisi | EnPaie | Termine)) | avancement;
}

// Regularisations of another nature than the stoppage's give nothing of it back.
bool peutEtreCorrige(const F_ArretDeTravail& arret)
{
    return !(arret.ARR_Statut & StatutArret::Annule) &&
           parametresPaie().PP_NatureDeRegularisationIJSS.isBlank();
}

RefusArret checkArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const F_GHR* nature = natureDe(contexte, arret);
    if (!nature || !nature->NE_ArretsDeTravail)
        return RefusArret::NatureInconnue;
    if (arret.ARR_DateDeDebut == 0 || arret.ARR_DateDeFin < arret.ARR_DateDeDebut)
        return RefusArret::DatesInversees;
    if (!(arret.ARR_Statut & StatutArret::Annule) && chevauche(contexte, arret))
        return RefusArret::Chevauchement;

    const std::optional<F_ArretDeTravail> lu = readArret(contexte, arret.IdArretDeTravail);
    if (!lu)
        return RefusArret::Aucun;
    const DayNumber paye = dernierJourPayeDeLArret(*lu, natureDe(contexte, *lu), *contexte.fiche,
                                                   contexte.donnees->file<F_GHRSAL>());
    if (isAnother(*lu, arret, paye))
        return RefusArret::Aucun;
    const bool kept =
        arret.NE_CodeNature == lu->NE_CodeNature && arret.ARR_DateDeDebut == lu->ARR_DateDeDebut &&
        (paye == lu->ARR_DateDeFin ? arret.ARR_DateDeFin == paye : arret.ARR_DateDeFin >= paye);
    if (paye != 0 && !kept)
        return RefusArret::DejaPaye;
    const bool cancels = (arret.ARR_Statut & ~lu->ARR_Statut) & StatutArret::Annule;
    return cancels && compteDeLArret(contexte, *lu).reste() != 0 ? RefusArret::EncoreRetenu
                                                                 : RefusArret::Aucun;
}

bool confirmeArret(FileOwner& salarie, const F_ArretDeTravail& arret, const NombresArret& nombres)
{
    const auto salaries = ownerFile<F_SAL>(salarie);
    if ((arret.ARR_Statut & StatutArret::Annule) ||
        !LIRE_SAL(employeeSet(salarie), salaries->SA_No_Salarie, LireSal::Tout))
        return true;
    ContexteEvaluation contexte(salarie);
    const Periode mois = EVT_PeriodeEnregistrement();
    EVT_InitContexteEvaluation(contexte, mois.fin, mois);
    const F_GHR* nature = natureDe(contexte, arret);
    if (!nature)
        return true;
    std::vector<F_GHRSAL> absences;
    QStringList
        entiers; // months of which he is to work a part, and whose hours would all be withheld
    for (const Periode& jours : moisDeLArret(arret.ARR_DateDeDebut, arret.ARR_DateDeFin)) {
        F_GHRSAL& absence = absences.emplace_back(evenementDe(arret, *nature, jours));
        if (const auto saisi = nombres.find(jours.debut); saisi != nombres.end())
            absence.CT_Nombre = Operand::ofValue(saisi->second, Operand::Entered);
        else if (arret.ARR_AvecRepriseATempsPartiel &&
                 jours.fin > dernierJourFige(nature, *contexte.fiche))
            entiers << programText(u"ARRTPL").arg(FormateDate(jours.debut), FormateDate(jours.fin));
    }
    if (!entiers.isEmpty() && MAIN_AfficheBoite(Boite::Question, entiers.join(u'\n'),
                                                programText(u"TPSAQU")) != Reponse::Oui)
        return false;
    std::vector<F_GHRSAL> siens;
    if (const auto lu = readArret(contexte, arret.IdArretDeTravail)) {
        siens = evenementsDeLArret(*lu, contexte.donnees->file<F_GHRSAL>());
        const CompteArret compte = compteDeLArret(contexte, *lu);
        if ((lu->ARR_Statut & StatutArret::Annule) && compte.retenu > 0 && compte.rendu > 0 &&
            MAIN_AfficheBoite(Boite::Question, programText(u"ARRREN").arg(texteDe(compte.rendu)),
                              programText(u"TPSAQU")) != Reponse::Oui)
            return false;
    }
    if (!arret.ARR_AvecRepriseATempsPartiel) {
        const std::vector<F_GHRSAL> conges =
            congesEntre(contexte, {arret.ARR_DateDeDebut, arret.ARR_DateDeFin});
        siens.insert(siens.end(), conges.begin(), conges.end()); // they make way for it
    }
    return confirmeLesAbsences(contexte, absences, siens);
}

namespace {

// He came back on the day after a closed payslip: its event did not know that it was the last, and
// never changes. The compensated days go to the open payslip, with no hours.
bool finishAfterwards(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const std::vector<F_GHRSAL> siens =
        evenementsDeLArret(arret, contexte.donnees->file<F_GHRSAL>());
    if (std::ranges::any_of(siens, [](const F_GHRSAL& e) { return e.EV_FinArretDeTravail != 0; }))
        return true;
    const DayNumber fin = arret.ARR_DateDeFin;
    DayNumber validite = 0;
    return CreeEvenementArretTravail(contexte, arret,
                                     {.jours = {fin, fin}, .fin = true, .nombre = 0}, validite);
}

bool moveRemboursements(ContexteEvaluation& contexte, int from, int to)
{
    const auto remboursements = contexte.donnees->file<F_ArretRembo>();
    PrepareCleRemboursementArret(*remboursements, from, 0);
    std::vector<RecordNumber> siens;
    for (const F_ArretRembo& each :
         recordsOf(remboursements, 1, &F_ArretRembo::ARE_IdArretDeTravail))
        siens.push_back(each.NoEnreg);
    return std::ranges::all_of(siens, [&](RecordNumber number) {
        if (!found(readRecord(remboursements, number)))
            return false;
        remboursements->ARE_IdArretDeTravail = to;
        return written(SMODIFIER(remboursements));
    });
}

// Another one takes its place, whose days all count on the open payslip.
bool replaceArret(ContexteEvaluation& contexte, const F_ArretDeTravail& lu, F_ArretDeTravail& arret,
                  const NombresArret& nombres)
{
    const int former = lu.IdArretDeTravail;
    arret.NoEnreg = 0;
    arret.IdArretDeTravail = 0;
    arret.ARR_Statut &= ~StatutArret::Transmis;
    return annuleArret(contexte, lu) && saveArret(contexte, arret, nombres) &&
           moveRemboursements(contexte, former, arret.IdArretDeTravail);
}

} // namespace

bool annuleArret(ContexteEvaluation& contexte, F_ArretDeTravail arret)
{
    const double reste = compteDeLArret(contexte, arret).reste();
    F_ArretRegul regularisation;
    regularisation.ARG_DateDeValidite = contexte.fiche->FP_Salaire_.FinPeriodePaie;
    regularisation.ARG_MontantDeLaRegul = -reste;
    if (reste != 0 && !regulariseArret(contexte, arret, regularisation))
        return false;
    arret.ARR_Statut |= StatutArret::Annule;
    return saveArret(contexte, arret, {});
}

std::optional<F_ArretDeTravail> suiteDejaPayee(ContexteEvaluation& contexte,
                                               const F_ArretDeTravail& arret)
{
    const auto evenements = contexte.donnees->file<F_GHRSAL>();
    const F_GHR* nature = natureDe(contexte, arret);
    if (dernierJourPayeDeLArret(arret, nature, *contexte.fiche, evenements) != 0)
        return std::nullopt;
    const DayNumber reprise = prochainJourTravaille(contexte, addDays(arret.ARR_DateDeFin, 1));
    const auto arrets = contexte.donnees->file<F_ArretDeTravail>();
    SVIDER(arrets);
    arrets->SA_NumeroSal = arret.SA_NumeroSal;
    for (const F_ArretDeTravail& autre : recordsOf(arrets, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        // Of days of rest alone, closed payslips withheld nothing that could be counted again.
        if (autre.ARR_DateDeDebut > arret.ARR_DateDeFin && autre.ARR_DateDeDebut <= reprise &&
            peutEtreCorrige(autre) && !autre.ARR_AvecRepriseATempsPartiel &&
            compteDeLArret(contexte, autre).reste() != 0)
            return autre;
    }
    return std::nullopt;
}

bool recompteArret(ContexteEvaluation& contexte, const F_ArretDeTravail& paye)
{
    F_ArretDeTravail encore = paye;
    return replaceArret(contexte, paye, encore, {});
}

bool recompteArret(ContexteEvaluation& contexte, const F_ArretDeTravail& paye, DayNumber initial)
{
    const F_GHR* nature = natureDe(contexte, paye);
    F_ArretDeTravail prolongation = paye;
    prolongation.ARR_TypeDeFiche = Prolongation;
    prolongation.ARR_DateDeDebutArretInitial = initial;
    if (paye.ARR_JoursIndemnises == joursIndemnises(paye, nature))
        proposeJours(prolongation, nature);
    return replaceArret(contexte, paye, prolongation, {});
}

bool saveArret(ContexteEvaluation& contexte, F_ArretDeTravail& arret, const NombresArret& nombres)
{
    if (const RefusArret refus = checkArret(contexte, arret); refus != RefusArret::Aucun)
        return refuse(contexte, refus);

    DonneesDePaie& donnees = *contexte.donnees;
    const auto evenements = donnees.file<F_GHRSAL>();
    DayNumber paye = 0;
    if (const auto lu = readArret(contexte, arret.IdArretDeTravail)) {
        const F_GHR* nature = natureDe(contexte, *lu);
        paye = dernierJourPayeDeLArret(*lu, nature, *contexte.fiche, evenements);
        if (isAnother(*lu, arret, paye))
            return replaceArret(contexte, *lu, arret, nombres);
        if (!SupprimeEvenementsArretApres(*lu, evenements, donnees.file<F_VALEURSGHRSAL>(),
                                          dernierJourFige(nature, *contexte.fiche)))
            return false;
        // Whoever was told of other days is told again.
        if (arret.NE_CodeNature != lu->NE_CodeNature ||
            arret.ARR_DateDeDebut != lu->ARR_DateDeDebut ||
            arret.ARR_DateDeFin != lu->ARR_DateDeFin)
            arret.ARR_Statut &= ~StatutArret::Transmis;
    }
    arret.ARR_Statut =
        Byte(statutArret(arret, natureDe(contexte, arret), *contexte.fiche, evenements));
    const auto arrets = donnees.file<F_ArretDeTravail>();
    *arrets = arret;
    if (!saveEvent(contexte, arrets))
        return false;
    arret = *arrets;
    if (arret.ARR_Statut & StatutArret::Annule)
        return true;
    if (!createEvenementsArret(contexte, arret, nombres, paye == 0 ? 0 : addDays(paye, 1)) ||
        (paye == arret.ARR_DateDeFin && !finishAfterwards(contexte, arret)))
        return false;
    if (!arret.ARR_AvecRepriseATempsPartiel &&
        !coupeLesConges(contexte, {arret.ARR_DateDeDebut, arret.ARR_DateDeFin}))
        return false;
    nommeLesDoutes(contexte, evenementsDeLArret(arret, evenements));
    return true;
}

bool deleteArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto evenements = donnees.file<F_GHRSAL>();
    const auto valeurs = donnees.file<F_VALEURSGHRSAL>();
    const auto regularisations = donnees.file<F_ArretRegul>();
    const DayNumber fige = dernierJourFige(natureDe(contexte, arret), *contexte.fiche);
    if (ArretAEvenementValideAvant(arret, evenements, fige))
        return refuse(contexte, RefusArret::DejaPaye);
    if (!SupprimeEvenementsArret(arret, evenements, valeurs) ||
        !SupprimeRegularisationsArret(arret, regularisations, evenements, valeurs) ||
        !SupprimeRemboursementsArret(donnees.file<F_ArretRembo>(), arret.IdArretDeTravail))
        return false;
    const auto arrets = donnees.file<F_ArretDeTravail>();
    PrepareCleArretDeTravailId(*arrets, arret.IdArretDeTravail);
    return found(SCHERCHER(arrets, 2)) && written(SDETRUIRE(arrets));
}

namespace {

// That of the company's parameters, which feeds an item of its own; else the stoppage's.
const F_GHR* natureDesRegularisations(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    const F_GHR* nature = contexte.donnees->nature(parametresPaie().PP_NatureDeRegularisationIJSS);
    return nature ? nature : natureDe(contexte, arret);
}

// Whatever the nature that regularisations had on its day.
std::vector<F_GHRSAL> evenementsDe(const F_ArretRegul& regularisation, int salarie,
                                   const File<F_GHRSAL>& evenements)
{
    std::vector<F_GHRSAL> siens;
    PrepareCleEvenementSalarie(*evenements, salarie, {}, 0, 0);
    for (const F_GHRSAL& evenement :
         recordsOf(evenements, IndexEvenement::Nature, &F_GHRSAL::SA_No_Salarie)) {
        if (evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Regularisation &&
            evenement.EV_NumeroDeLaFicheDOrigine == regularisation.IdArretRegul)
            siens.push_back(evenement);
    }
    return siens;
}

} // namespace

bool confirmeRegularisation(FileOwner& salarie, const F_ArretDeTravail& arret,
                            const F_ArretRegul& regularisation)
{
    const double rendu = -regularisation.ARG_MontantDeLaRegul;
    if (rendu <= 0 || !parametresPaie().PP_NatureDeRegularisationIJSS.isBlank() ||
        !LIRE_SAL(employeeSet(salarie), arret.SA_NumeroSal, LireSal::Tout))
        return true;
    ContexteEvaluation contexte(salarie);
    const double reste = std::max(compteDeLArret(contexte, arret).reste(), 0.0);
    return rendu <= reste ||
           MAIN_AfficheBoite(Boite::Question,
                             programText(u"ARRRGL").arg(texteDe(reste), texteDe(rendu)),
                             programText(u"TPSAQU")) == Reponse::Oui;
}

bool regulariseArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                     F_ArretRegul regularisation)
{
    const F_GHR* nature = natureDesRegularisations(contexte, arret);
    if (!nature)
        return refuse(contexte, RefusArret::NatureInconnue);
    regularisation.ARG_IdArretDeTravail = arret.IdArretDeTravail;
    regularisation.ARG_DateDeValidite = std::max(regularisation.ARG_DateDeValidite.get(),
                                                 premierJourOuvert(nature, *contexte.fiche));
    const auto regularisations = contexte.donnees->file<F_ArretRegul>();
    *regularisations = regularisation;
    if (!saveEvent(contexte, regularisations))
        return false;

    const DayNumber jour = regularisation.ARG_DateDeValidite;
    F_GHRSAL evenement = evenementDe(arret, *nature, {jour, jour});
    evenement.EV_DateValidite = jour;
    evenement.CT_Nombre = Operand::ofValue(regularisation.ARG_MontantDeLaRegul, Operand::Entered);
    evenement.EV_TypeDeLaFicheDOrigine = OrigineEvenement::Regularisation;
    evenement.EV_NumeroDeLaFicheDOrigine = regularisations->IdArretRegul;
    if (!createEvenement(contexte, evenement))
        return false;
    valueEvenementsSaisis(contexte);
    return true;
}

bool removeRegularisation(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                          const F_ArretRegul& regularisation)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const std::vector<F_GHRSAL> siens =
        evenementsDe(regularisation, arret.SA_NumeroSal, donnees.file<F_GHRSAL>());
    const F_GHR* nature =
        siens.empty() ? natureDe(contexte, arret) : donnees.nature(siens.front().NE_CodeNature);
    if (regularisation.ARG_DateDeValidite <= dernierJourFige(nature, *contexte.fiche))
        return refuse(contexte, RefusArret::DejaPaye);
    const auto regularisations = donnees.file<F_ArretRegul>();
    for (const F_GHRSAL& evenement : siens) {
        if (!EVT_SupprimeEvenement(donnees, evenement))
            return false;
    }
    PrepareCleRegularisationArretId(*regularisations, regularisation.IdArretRegul);
    return found(SCHERCHER(regularisations, 2)) && written(SDETRUIRE(regularisations));
}

} // namespace ravo
