#include "core/payroll/employees/employee_dates.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_CONTRAT.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/seniority.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <ranges>

namespace ravo {
namespace {

std::vector<RegleDate> toutesLesRegles(F_RENSSAL& p)
{
    auto& societe = p.FP_Societe_;
    auto& conges = p.FP_Conges_;
    auto& das = p.FP_DAS_;
    auto& libres = p.FP_Libres;
    const Day* embauche = &societe.DateDEmbauche;
    std::vector<RegleDate> regles = {
        {.date = &societe.DateDepart, .apres = embauche, .suit = true},
        {.date = &societe.DateAnciennete, .anciennete = &conges.AncienneteSociete},
        {.date = &p.FP_InfosDADSU_.DateEntreeProf, .anciennete = &p.FP_InfosDADSU_.AncienneteProf},
        {.date = &p.FP_Contrat_.FinPeriodeEssai, .apres = embauche},
        {.date = &p.FP_Armee_.DateFin,
         .apres = &p.FP_Armee_.DateDebut,
         .applicable = serviceNationalEffectue(p)},
        {.date = &libres.FDate1Debut, .avant = &libres.Fdate1Fin},
        {.date = &libres.Fdate1Fin, .apres = &libres.FDate1Debut},
        {.date = &libres.FDate2Debut, .avant = &libres.Fdate2Fin},
        {.date = &libres.Fdate2Fin, .apres = &libres.FDate2Debut},
    };

    // Each needs the one before it, and takes the next ones with it. Answers the rule of the first.
    const auto suite = [&](const Day* origine, const std::vector<Day*>& dates) -> RegleDate& {
        const std::size_t premiere = regles.size();
        for (auto date = dates.begin(); date != dates.end(); ++date) {
            const bool first = date == dates.begin();
            regles.push_back({.date = *date,
                              .apres = first ? origine : date[-1],
                              .suit = !first,
                              .emporte = {date + 1, dates.end()}});
        }
        return regles[premiere];
    };
    suite(embauche, {&p.FP_Etab_.DateDEntree, &p.FP_Etab_.DateDeSortie}).anciennete =
        &conges.AncienneteEtab;
    suite(embauche, {&p.FP_Affectation_.DateEntree, &p.FP_Affectation_.DateSortie}).anciennete =
        &conges.AnciennetePoste;
    suite(embauche, {&p.FP_Contrat_.DateDebutt, &p.FP_Contrat_.DateFint}).avant =
        &societe.DateDepart;
    suite(nullptr, {&das.DateEntree_1, &das.DateSortie_1, &das.DateEntree_2, &das.DateSortie_2});
    suite(embauche, {&conges.DateDebutConges1, &conges.DateFinConges1, &conges.DateDebutConges2,
                     &conges.DateFinConges2, &conges.DateDebutConges3, &conges.DateFinConges3});
    for (TPeriodeArret& arret : p.FP_Arret)
        suite(embauche, {&arret.Debut, &arret.Fin}).motif = &arret.Type;
    return regles;
}

// What his departure may end.
struct Sejour {
    const Day* entree;
    Day* sortie;
};

// Of the two periods of the annual declaration, the one that `actuelle` is in. One that ended
// before he came back stays as it is.
std::vector<Sejour> sejours(F_RENSSAL& fiche, const F_RENSSAL& actuelle)
{
    auto& das = fiche.FP_DAS_;
    std::vector<Sejour> siens{
        {&fiche.FP_Etab_.DateDEntree, &fiche.FP_Etab_.DateDeSortie},
        {&fiche.FP_Contrat_.DateDebutt, &fiche.FP_Contrat_.DateFint},
        {&fiche.FP_Affectation_.DateEntree, &fiche.FP_Affectation_.DateSortie}};
    const auto& declares = actuelle.FP_DAS_;
    if (declares.DateEntree_2 != 0)
        siens.push_back({&das.DateEntree_2, &das.DateSortie_2});
    else if (declares.DateSortie_1 == 0 ||
             !isBefore(declares.DateSortie_1, actuelle.FP_Societe_.DateDEmbauche))
        siens.push_back({&das.DateEntree_1, &das.DateSortie_1});
    return siens;
}

// Those that a return empties when they are the former departure.
std::vector<Day*> finsDuSejour(F_RENSSAL& fiche)
{
    return {&fiche.FP_Etab_.DateDeSortie, &fiche.FP_Contrat_.DateFint,
            &fiche.FP_Affectation_.DateSortie, &fiche.FP_Societe_.DernierJTravEtPaye};
}

// What is said of how a stay began and ended. None of it is about a later one.
std::vector<Day*> datesDuContrat(F_RENSSAL& fiche)
{
    return {&fiche.FP_Contrat_.FinPeriodeEssai, &fiche.FP_Societe_.DernierJTravEtPaye,
            &fiche.FP_DateNotificationRupture, &fiche.FP_DateDebutTypeDePreavis,
            &fiche.FP_DateFinTypeDePreavis};
}

// A fixed-term contract that becomes permanent is the same one.
bool poursuitSonContrat(const F_RENSSAL& fiche, DayNumber embauche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 && embauche == addDays(depart, 1) && sonContratContinue(fiche);
}

// A resignation, a dismissal and a retirement have a notice; a serious fault has none (article
// L1234-1), nor has who is unfit after an accident, what is agreed upon or what comes by itself.
Preavis preavisPour(const QString& motif)
{
    constexpr const char *fauteGrave = "FAU", *inapte = "INA"; // declared as any dismissal
    constexpr int sansPreavis[] = {MotifDeclare::FinDeContrat, MotifDeclare::RuptureConventionnelle,
                                   MotifDeclare::Deces, MotifDeclare::Transfert};
    const auto motifs = openFile<F_TAB>();
    const bool hasNone =
        TABLE_ChercheCode(motifs, TypeTable::MotifDepart, motif) &&
        (std::ranges::count(sansPreavis, motifs->TA_CodeDADSU.text().toInt()) != 0 ||
         motif.trimmed() == fauteGrave || motif.trimmed() == inapte);
    return hasNone ? Preavis::SansObjet : Preavis::Effectue;
}

// Another stay: his departure goes, with the ends that are the same day, and only his entries in
// the establishment and in his post and the start of his contract move. The annual declaration
// keeps both stays.
void comeBack(F_RENSSAL& fiche, DayNumber embauche)
{
    auto& presence = fiche.FP_Societe_;
    auto& contrat = fiche.FP_Contrat_;
    auto& poste = fiche.FP_Affectation_;
    const DayNumber dernierJour =
        presence.DateDepart != 0 ? presence.DateDepart : fiche.FP_Salaire_.DateDeCloture;
    // A start after his former stay was typed for this one.
    if (contrat.DateDebutt != 0 && !isBefore(dernierJour, contrat.DateDebutt)) {
        if (!poursuitSonContrat(fiche, embauche))
            contrat.DateDebutt = embauche;
        if (isBefore(contrat.DateFint, embauche))
            contrat.DateFint = 0;
    }
    // What he earns in it now is told with its first day.
    if (poste.DateEntree != 0 && !isBefore(dernierJour, poste.DateEntree) &&
        !poursuitSonContrat(fiche, embauche)) {
        poste.DateEntree = embauche;
        regleDeDate(fiche, poste.DateEntree).recomputeAnciennete();
    }
    for (Day* fin : finsDuSejour(fiche)) {
        if (*fin == presence.DateDepart)
            *fin = 0;
    }
    for (Day* date : datesDuContrat(fiche)) {
        if (isBefore(*date, embauche))
            *date = 0;
    }
    presence.DateDepart = 0;
    presence.MotifDepart.clear();
    fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::Effectue);
    fiche.FP_PortabiliteCouverture = 0;
    fiche.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
    presence.DateDEmbauche = fiche.FP_InfosBTP_.DateEmbauche = fiche.FP_Etab_.DateDEntree =
        embauche;
    regleDeDate(fiche, fiche.FP_Etab_.DateDEntree).recomputeAnciennete();
}

// His record before it took that date, which is stored.
F_RENSSAL avantLe(FileOwner& owner, F_RENSSAL fiche, DayNumber date)
{
    HST_RestaureALaDate(owner, fiche, DayNumber(date - 2));
    return fiche;
}

// Seniority starts again with another contract, unless it goes on (article L1243-11): a weekend is
// no break. Seasons add up (article L1244-2), and the time between them is no seniority: it starts
// as long before his return as he was there. A date that was typed for this stay is left alone, and
// so is that of his only one.
void cumuleLesSejours(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue, DayNumber embauche)
{
    const auto& avant = lue.FP_Societe_;
    auto& presence = fiche.FP_Societe_;
    const DayNumber ancienne = presence.DateDEmbauche;
    if (embauche == 0 || ancienne == 0 || avant.DateDEmbauche == 0 || avant.DateAnciennete == 0)
        return;
    const bool revient = HST_EstRetour(lue, embauche) || HST_EstRetour(lue, ancienne);
    const F_RENSSAL derniere = revient ? lue : avantLe(owner, lue, avant.DateDEmbauche);
    const auto& dernier = derniere.FP_Societe_;
    if (!revient &&
        (dernier.DateDEmbauche == 0 || !isBefore(dernier.DateDEmbauche, avant.DateDEmbauche)))
        return;
    const auto selon = [&](DayNumber date) {
        if (!HST_EstRetour(derniere, date))
            return addDays(avant.DateAnciennete, daysBetween(avant.DateDEmbauche, date));
        const DayNumber fin =
            dernier.DateDepart != 0 ? dernier.DateDepart : derniere.FP_Salaire_.DateDeCloture;
        const int dehors = daysBetween(fin, date) - 1;
        constexpr int weekend = 2;
        return dehors <= weekend || estSaisonnier(fiche) ? addDays(dernier.DateAnciennete, dehors)
                                                         : date;
    };
    if (presence.DateAnciennete != avant.DateAnciennete &&
        presence.DateAnciennete != selon(ancienne))
        return;
    presence.DateAnciennete = selon(embauche);
    regleDeDate(fiche, presence.DateAnciennete).recomputeAnciennete();
}

// Until he left: the months since then are not counted.
float moisDuSejour(DayNumber debut, DayNumber depart)
{
    const DayNumber ensuite = depart == 0 ? depart : addDays(DonneFinDeMois(depart), 1);
    return float(ancienneteEnMois(debut) - ancienneteEnMois(ensuite));
}

} // namespace

F_RENSSAL avantSonRetour(F_RENSSAL fiche)
{
    auto& presence = fiche.FP_Societe_;
    const DayNumber hired = std::exchange(presence, {}).DateDEmbauche;
    const auto history = openFile<F_HST_INFOSSOCIETE>();
    HST_PrepareCleInfosSociete(history, fiche.SA_Matricule, 0);
    for (const F_HST_INFOSSOCIETE& each :
         recordsOf(history, 1, &F_HST_INFOSSOCIETE::SA_Matricule)) {
        const auto& past = each.AI_Societe_;
        if (past.DateDepart != 0 && past.DateDepart < hired && past.DateDEmbauche < hired)
            presence = past;
    }
    return fiche;
}

bool isFixedTerm(const F_RENSSAL& fiche)
{
    constexpr int dureeDeterminee = 1;
    if (fiche.FP_Contrat_.Nature.isBlank())
        return false;
    const auto natures = openFile<F_TAB>();
    return TABLE_ChercheCode(natures, TypeTable::NatureContrat, fiche.FP_Contrat_.Nature) &&
           natures->TA_NatureDeContrat == dureeDeterminee;
}

DayNumber premierTerme(const F_RENSSAL& fiche)
{
    const auto& contrat = fiche.FP_Contrat_;
    if (!isFixedTerm(fiche))
        return 0;
    const auto changes = openFile<F_HST_CONTRAT>();
    changes->SA_Matricule = fiche.SA_Matricule;
    changes->ZR_AC_Entite = TypeHistorique::Contrat;
    changes->AC_Date = PremierJour;
    for (const F_HST_CONTRAT& change :
         recordsOf(changes, 1, &F_HST_CONTRAT::SA_Matricule, &F_HST_CONTRAT::ZR_AC_Entite)) {
        const auto& former = change.AC_Contrat_;
        if (former.DateDebutt == contrat.DateDebutt && former.DateFint != 0)
            return former.DateFint;
    }
    return contrat.DateFint;
}

std::optional<DateHorsOrdre> checkOrdreDate(DayNumber date, DayNumber earliest, DayNumber latest)
{
    if (date != 0 && earliest != 0 && isBefore(date, earliest))
        return DateHorsOrdre{DateHorsOrdre::TropTot, earliest};
    if (date != 0 && latest != 0 && isBefore(latest, date))
        return DateHorsOrdre{DateHorsOrdre::TropTard, latest};
    return std::nullopt;
}

std::optional<DateHorsOrdre> RegleDate::check(DayNumber jour) const
{
    return checkOrdreDate(jour, apres ? apres->get() : 0, avant ? avant->get() : 0);
}

Day* RegleDate::finSeule() const
{
    return emporte.size() == 1 ? emporte.front() : nullptr;
}

void RegleDate::put(DayNumber jour) const
{
    *date = jour;
    if (jour != 0)
        return;
    for (Day* suivante : emporte)
        *suivante = 0;
    if (motif)
        motif->clear();
}

void RegleDate::putDebut(DayNumber jour) const
{
    put(jour);
    if (Day* const fin = finSeule(); fin && isBefore(*fin, jour))
        *fin = 0;
}

void RegleDate::recomputeAnciennete() const
{
    if (anciennete)
        *anciennete = float(ancienneteEnMois(*date));
}

RegleDate regleDeDate(F_RENSSAL& fiche, Day& date)
{
    const std::vector<RegleDate> regles = toutesLesRegles(fiche);
    const auto regle = std::ranges::find(regles, &date, &RegleDate::date);
    return regle == regles.end() ? RegleDate{.date = &date} : *regle;
}

void putDateDEmbauche(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue, DayNumber embauche)
{
    auto& presence = fiche.FP_Societe_;
    const DayNumber ancienne = presence.DateDEmbauche;
    if (embauche == ancienne)
        return;
    cumuleLesSejours(owner, fiche, lue, embauche);
    // A departure after that day is the new stay's: typed before the hiring date, it is typed again
    // after it.
    const auto [depart, motif] = std::pair(presence.DateDepart, presence.MotifDepart);
    const DayNumber enregistre = lue.FP_Societe_.DateDepart;
    const bool itsOwn = depart != 0 && !isBefore(depart, embauche);
    const bool left = enregistre != 0 && isBefore(enregistre, embauche);
    if (left || HST_EstRetour(fiche, embauche)) {
        const bool reporte = departReporte(fiche);
        if (itsOwn)
            putDateDeDepart(owner, fiche, lue, enregistre);
        comeBack(fiche, embauche);
        if (!itsOwn)
            return;
        putDateDeDepart(owner, fiche, lue, depart);
        putMotifDeDepart(fiche, motif);
        if (reporte)
            carryDateDeDepart(fiche);
        return;
    }

    auto& das = fiche.FP_DAS_;
    const bool contratSuit = fiche.FP_Contrat_.DateDebutt == ancienne;
    const bool posteSuit = fiche.FP_Affectation_.DateEntree == ancienne;
    for (Day* date : {&fiche.FP_InfosBTP_.DateEmbauche, &fiche.FP_Etab_.DateDEntree,
                      &presence.DateAnciennete, &fiche.FP_Contrat_.DateDebutt,
                      &fiche.FP_Affectation_.DateEntree, &fiche.FP_InfosDADSU_.DateEntreeProf,
                      das.DateEntree_2 != 0 ? &das.DateEntree_2 : &das.DateEntree_1}) {
        if (*date != ancienne)
            continue;
        const RegleDate regle = regleDeDate(fiche, *date);
        const bool counted =
            regle.anciennete && (ancienne == 0 || *regle.anciennete == ancienneteEnMois(ancienne));
        regle.put(embauche);
        if (counted)
            regle.recomputeAnciennete();
    }
    presence.DateDEmbauche = embauche;

    // A return that is taken back gives him his former stay again, but for the ends typed since.
    const DayNumber enregistree = lue.FP_Societe_.DateDEmbauche;
    F_RENSSAL avant = enregistree == embauche ? lue : avantLe(owner, lue, enregistree);
    if (presence.DateDepart == 0 && avant.FP_Societe_.DateDEmbauche == embauche) {
        presence.DateDepart = avant.FP_Societe_.DateDepart;
        putMotifDeDepart(fiche, avant.FP_Societe_.MotifDepart);
        presence.DateAnciennete = avant.FP_Societe_.DateAnciennete;
        fiche.FP_Conges_.AncienneteSociete =
            moisDuSejour(presence.DateAnciennete, presence.DateDepart);
        fiche.FP_PortabiliteCouverture = avant.FP_PortabiliteCouverture;
        fiche.FP_EtatPaieComplementaire = avant.FP_EtatPaieComplementaire;
        if (contratSuit)
            fiche.FP_Contrat_.DateDebutt = avant.FP_Contrat_.DateDebutt;
        if (posteSuit)
            fiche.FP_Affectation_.DateEntree = avant.FP_Affectation_.DateEntree;
        for (const auto dates : {finsDuSejour, datesDuContrat}) {
            const std::vector<Day*> siennes = dates(fiche);
            for (std::size_t rang = 0; rang < siennes.size(); ++rang) {
                if (*siennes[rang] == 0)
                    *siennes[rang] = *dates(avant)[rang];
            }
        }
    }
}

void putMutation(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue,
                 const QString& etablissement)
{
    auto& sejour = fiche.FP_Etab_;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber arrivee = addDays(cloture, 1);
    if (cloture == 0 || isBefore(arrivee, lue.FP_Etab_.DateDEntree))
        return;
    // He may have been given another one by mistake, and saved.
    const bool moved = lue.FP_Etab_.DateDEntree == arrivee;
    const F_RENSSAL avant = moved ? avantLe(owner, lue, arrivee) : lue;
    const bool back = avant.FP_Etab_.Code.text() == etablissement;
    if (sejour.DateDEntree != arrivee && sejour.DateDEntree != avant.FP_Etab_.DateDEntree)
        return;

    const RegleDate regle = regleDeDate(fiche, sejour.DateDEntree);
    const bool counted = *regle.anciennete == ancienneteEnMois(sejour.DateDEntree);
    regle.putDebut(back ? avant.FP_Etab_.DateDEntree.get() : arrivee);
    if (counted)
        regle.recomputeAnciennete();
    const auto entrees = openFile<F_TAB>();
    if (back)
        sejour.TypeDEntree = avant.FP_Etab_.TypeDEntree;
    else if (TABLE_ChercheCode(entrees, TypeTable::TypeEntree, entreeParMutation))
        sejour.TypeDEntree = entreeParMutation;
}

void putDateDeDepart(FileOwner& owner, F_RENSSAL& fiche, const F_RENSSAL& lue, DayNumber depart)
{
    auto& presence = fiche.FP_Societe_;
    const DayNumber ancien = presence.DateDepart;
    if (depart == ancien)
        return;
    presence.DateDepart = depart;
    presence.SalarieASupprimer = depart != 0 ? parametresPaie().PP_SupressionSal : Byte();
    if (depart == 0)
        putMotifDeDepart(fiche, {});
    if (ancien == 0)
        return;

    const DayNumber enregistre = lue.FP_Societe_.DateDepart;
    F_RENSSAL avant = enregistre == 0 ? lue : avantLe(owner, lue, enregistre);
    const std::vector<Sejour> avants = sejours(avant, fiche);
    const std::vector<Sejour> siens = sejours(fiche, fiche);
    for (std::size_t rang = 0; rang < siens.size(); ++rang) {
        const auto& [entree, sortie] = siens[rang];
        const DayNumber precedente = *avants[rang].sortie;
        const bool itsOwn =
            precedente == ancien && sortie == &fiche.FP_Contrat_.DateFint && isFixedTerm(fiche);
        if (*sortie != ancien || itsOwn || (depart != 0 && isBefore(depart, *entree)))
            continue;
        *sortie = depart != 0 ? depart : precedente != ancien ? precedente : DayNumber();
    }
    if (presence.DernierJTravEtPaye == ancien || depart == 0)
        presence.DernierJTravEtPaye = depart;
}

void putMotifDeDepart(F_RENSSAL& fiche, const QString& motif)
{
    auto& ancien = fiche.FP_Societe_.MotifDepart;
    Byte& preavis = fiche.FP_TypeReaEtPaiementPreavis;
    const bool isTyped = preavis != Byte(preavisPour(ancien)) ||
                         fiche.FP_DateDebutTypeDePreavis != 0 || fiche.FP_DateFinTypeDePreavis != 0;
    ancien = motif;
    if (!isTyped)
        preavis = Byte(preavisPour(motif));
}

int motifDeclare(const F_RENSSAL& fiche)
{
    const auto motifs = openFile<F_TAB>();
    return TABLE_ChercheCode(motifs, TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart)
               ? motifs->TA_CodeDADSU.text().toInt()
               : 0;
}

bool sonContratContinue(const F_RENSSAL& fiche)
{
    constexpr QStringView keepsTheLeave = u"2";
    const auto motifs = openFile<F_TAB>();
    return TABLE_ChercheCode(motifs, TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart) &&
           motifs->TA_CodeBilanSocial.text().trimmed() == keepsTheLeave;
}

bool carryDateDeDepart(F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    bool allSet = true;
    for (const auto& [entree, sortie] : sejours(fiche, fiche)) {
        const bool starts = *entree != 0 && !isBefore(depart, *entree);
        if (starts)
            *sortie = depart;
        // Nobody needs a period of the annual declaration.
        allSet &= starts || (entree == &fiche.FP_DAS_.DateEntree_1 && *entree == 0);
    }
    return allSet;
}

bool estSonDernierBulletin(const F_RENSSAL& fiche, DayNumber fin)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    return depart != 0 && !isBefore(fin, depart);
}

DayNumber finDeSonContrat(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const bool isPaidOn = Preavis(fiche.FP_TypeReaEtPaiementPreavis) == Preavis::NonEffectuePaye;
    return depart != 0 && isPaidOn ? std::max(depart, fiche.FP_DateFinTypeDePreavis.get()) : depart;
}

bool followsContract(const F_RENSSAL& fiche, DayNumber debut)
{
    const DayNumber fin = finDeSonContrat(fiche);
    return fin != 0 && isBefore(fin, debut);
}

bool suitUnBulletinDuMois(const F_RENSSAL& fiche, DayNumber debut)
{
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    return cloture != 0 && debut != 0 && cloture >= DonneDebutDeMois(debut);
}

namespace {

// He came back after an individual closing of the open month, which paid none of his new stay.
bool revientDepuisSaCloture(const F_RENSSAL& fiche, DayNumber mois)
{
    const auto& presence = fiche.FP_Societe_;
    return presence.DateDEmbauche >= mois && fiche.FP_Salaire_.DateDeCloture >= mois &&
           JoursPayes(openFile<F_HAFF>(), fiche.SA_No_Salarie, mois).dernier(presence.DateDepart) <
               presence.DateDEmbauche;
}

} // namespace

bool departDejaPaye(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (depart == 0 || fiche.FP_EtatPaieComplementaire != EtatComplementaire::Aucun)
        return false;
    if (cloture != 0)
        return isBefore(depart, mois) ||
               (!isBefore(cloture, depart) && !revientDepuisSaCloture(fiche, mois));
    // A contract that is learnt once it is over has no payslip. Another program paid older ones.
    const DayNumber debut = debutDesBulletins();
    return debut != 0 && !isBefore(depart, debut) && isBefore(depart, mois);
}

bool attendSonComplementaire(const F_RENSSAL& fiche)
{
    if (fiche.FP_EtatPaieComplementaire != EtatComplementaire::EnCours)
        return fiche.FP_EtatPaieComplementaire != EtatComplementaire::Aucun;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    // After a month without any, it was asked for again.
    if (depart == 0 || addDays(fiche.FP_Salaire_.DateDeCloture, 1) < mois)
        return true;
    // Those of a later stay, which was told first, paid nothing of this one.
    const JoursPayes payes(openFile<F_HAFF>(), fiche.SA_No_Salarie, depart);
    const auto derniers = payes.bulletins() | std::views::reverse;
    const auto sien = std::ranges::find_if(
        derniers, [=](const F_HAFF& bulletin) { return bulletin.HA_Embauche <= depart; });
    return sien == derniers.end() || sien->HA_DebutPaiement <= depart;
}

double congesNonSoldes(const F_RENSSAL& fiche, Class_CumulSalarie& cumuls)
{
    constexpr double negligible = 0.005;
    if (!departDejaPaye(fiche))
        return 0;
    const auto duMois = [&](int numero) -> double {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, numero);
        return cumul ? cumul->VB_.ValeurCum_.Mois.get() : 0;
    };
    const auto& conges = fiche.FP_Conges_;
    const double restent = conges.ResteAPrendre + conges.AcquisEnCours +
                           duMois(Cumul::CongesAcquis) + duMois(Cumul::CongesSupplementaires) -
                           duMois(Cumul::CongesPris);
    return restent > negligible ? restent : 0;
}

double congesDUnDepartTardif(const F_RENSSAL& avant, Class_CumulSalarie& cumuls, DayNumber embauche)
{
    return isBefore(avant.FP_Societe_.DateDepart, embauche) && !poursuitSonContrat(avant, embauche)
               ? congesNonSoldes(avant, cumuls)
               : 0;
}

bool embaucheSortDeLaPaie(const F_RENSSAL& avant, const F_RENSSAL& fiche)
{
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    return fiche.FP_Salaire_.DateDeCloture != 0 &&
           etatDePaieAttendu(avant, mois) == EtatPaie::ACalculer &&
           etatDePaieAttendu(fiche, mois) == EtatPaie::HorsPaie;
}

DayNumber debutDuContrat(const F_RENSSAL& fiche)
{
    const DayNumber debut = fiche.FP_Contrat_.DateDebutt;
    return debut != 0 ? debut : fiche.FP_Societe_.DateDEmbauche.get();
}

bool departReporte(const F_RENSSAL& fiche)
{
    F_RENSSAL reportee = fiche;
    carryDateDeDepart(reportee);
    return reportee == fiche;
}

bool serviceNationalEffectue(const F_RENSSAL& fiche)
{
    return fiche.FP_Armee_.Situation == 0 && fiche.FP_Identite_.Civilite == 0;
}

} // namespace ravo
