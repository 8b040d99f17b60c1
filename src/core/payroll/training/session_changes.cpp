#include "core/payroll/training/session_changes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/training/session_costs.h"

namespace ravo {

namespace {

using namespace ChangementSession;
using namespace Cout;

bool memeJour(const F_FORMDATESSESSIONS& a, const F_FORMDATESSESSIONS& b)
{
    const auto valeurs = [](const F_FORMDATESSESSIONS& d) {
        return std::tuple(int(d.FDS_DateDebut.get()), int(d.FDS_DateFin.get()),
                          int(d.FDS_HeureDebut), int(d.FDS_HeureFin), double(d.FDS_NbHeures),
                          double(d.FDS_NbJours), double(d.FDS_NbHeuresAbsenceSociete));
    };
    return valeurs(a) == valeurs(b);
}

const LigneDeCout* ligneStockee(const SessionDeFormation& session, int identifiant)
{
    const auto ligne = std::ranges::find_if(
        session.couts, [=](const LigneDeCout& autre) { return autre.identifiant == identifiant; });
    return identifiant == 0 || ligne == session.couts.end() ? nullptr : &*ligne;
}

std::pair<double, double> montantsIndividuels(const LigneDeCout& ligne)
{
    return {ligne.montants[ReelIndividuel], ligne.montants[ReelIndividuelDeductible]};
}

// A line that the session now has for each participant, and had not.
bool estNouvelle(const SessionDeFormation& stockee, const LigneDeCout& ligne)
{
    const LigneDeCout* ancienne = ligneStockee(stockee, ligne.identifiant);
    return !ligne.estVide() && !ligne.collectif && (!ancienne || ancienne->collectif);
}

int changementsDesCouts(const SessionDeFormation& stockee, const SessionDeFormation& saisie)
{
    int changements = 0;
    int gardees = 0;
    for (const LigneDeCout& ligne : saisie.couts) {
        const LigneDeCout* ancienne = ligneStockee(stockee, ligne.identifiant);
        gardees += ancienne && ancienne->collectif == ligne.collectif;
        if (estNouvelle(stockee, ligne)) {
            changements |= Couts | (ligne.isOfSalaire() ? Recalcul : 0);
        } else if (ancienne && !ligne.collectif) {
            if (ancienne->typeFinancement != ligne.typeFinancement)
                changements |= TypeFinancement;
            if (ancienne->organisme != ligne.organisme)
                changements |= OrganismeFinancement;
            if (montantsIndividuels(*ancienne) != montantsIndividuels(ligne))
                changements |= Montants;
        }
    }
    return gardees == std::ssize(stockee.couts) ? changements : changements | LignesRetirees;
}

// The participant's lines after those of the session have changed. A line follows the one that it
// came from, and goes with it.
LignesDeCout coutsSuivis(const LignesDeCout& siens, const SessionDeFormation& stockee,
                         const SessionDeFormation& saisie, int changements)
{
    LignesDeCout suivis;
    for (LigneDeCout ligne : siens) {
        if (const LigneDeCout* origine = semblable(stockee.couts, ligne)) {
            const LigneDeCout* actuelle = ligneStockee(saisie, origine->identifiant);
            if (!actuelle || actuelle->collectif)
                continue;
            // Only what was typed on the session: his own costs stay his.
            if ((changements & Montants) && !ligne.isOfSalaire() &&
                montantsIndividuels(*origine) != montantsIndividuels(*actuelle)) {
                for (const int montant : {ReelIndividuel, ReelIndividuelDeductible})
                    ligne.montants[montant] = actuelle->montants[montant];
            }
            if (changements & TypeFinancement)
                ligne.typeFinancement = actuelle->typeFinancement;
            if (changements & OrganismeFinancement)
                ligne.organisme = actuelle->organisme;
        }
        suivis.push_back(ligne);
    }
    if (!(changements & Couts))
        return suivis;
    for (const LigneDeCout& ligne : saisie.couts) {
        if (!estNouvelle(stockee, ligne) || semblable(suivis, ligne))
            continue;
        LigneDeCout& sienne = suivis.emplace_back(ligne);
        sienne.montants = {};
        for (const int montant : {ReelIndividuel, ReelIndividuelDeductible})
            sienne.montants[montant] = ligne.montants[montant];
        if (ligne.isOfSalaire())
            sienne.montants[ReelIndividuel] = ligne.montants[BudgetIndividuel];
    }
    return suivis;
}

void followCadre(Participation& participation, const SessionDeFormation& stockee,
                 const SessionDeFormation& saisie)
{
    const auto& ancien = stockee.fiche.FO_CadreFonctionnement;
    const auto& nouveau = saisie.fiche.FO_CadreFonctionnement;
    for (auto& convention : participation.conventions) {
        if (convention.PTC_CadreFonctionnement == ancien)
            convention.PTC_CadreFonctionnement = nouveau;
    }
    for (auto& [date, absences] : participation.dates) {
        if (date.PDS_CadreFonctionnement != ancien ||
            (date.ZR_PDS_FlagInfosGenerales & dateVerrouillee))
            continue;
        date.PDS_CadreFonctionnement = nouveau;
        absences = absencesDeFormation(date, saisie.fiche.FO_StatutAbsence);
    }
    for (LigneDeCout& ligne : participation.couts) {
        if (ligne.cadre == ancien)
            ligne.cadre = nouveau;
    }
}

bool memeDuree(const F_FORMDATESSESSIONS& avant, const F_FORMDATESSESSIONS& apres)
{
    return avant.FDS_NbHeures == apres.FDS_NbHeures && avant.FDS_NbJours == apres.FDS_NbJours &&
           avant.FDS_NbHeuresAbsenceSociete == apres.FDS_NbHeuresAbsenceSociete;
}

// Days that only move keep how long each participant was there.
void keepDurees(Participation& neuve, const Participation& participation,
                const SessionDeFormation& stockee, const SessionDeFormation& saisie)
{
    if (participation.dates.size() != neuve.dates.size() ||
        !std::ranges::equal(stockee.dates, saisie.dates, memeDuree))
        return;
    for (std::size_t i = 0; i < neuve.dates.size(); ++i) {
        F_PARTICDATESSESSIONS& date = neuve.dates[i].date;
        const F_PARTICDATESSESSIONS& sienne = participation.dates[i].date;
        date.PDS_NbHeures = sienne.PDS_NbHeures;
        date.PDS_NbJours = sienne.PDS_NbJours;
        date.PDS_NbHeuresHorsTravail = sienne.PDS_NbHeuresHorsTravail;
        date.PDS_NbJoursHorsTravail = sienne.PDS_NbJoursHorsTravail;
        date.PDS_NbHeuresAbsenceSociete = sienne.PDS_NbHeuresAbsenceSociete;
        neuve.dates[i].absences = absencesDeFormation(date, saisie.fiche.FO_StatutAbsence);
    }
}

// Those that the participant keeps cover the days of the session that have the same dates.
void followDates(Participation& participation, const Participation& neuve)
{
    std::erase_if(participation.dates, [](const DateDeParticipation& d) {
        return !(d.date.ZR_PDS_FlagInfosGenerales & dateVerrouillee);
    });
    const std::vector<DateDeParticipation> gardees = participation.dates;
    for (const DateDeParticipation& d : neuve.dates) {
        const bool couverte = std::ranges::any_of(gardees, [&](const DateDeParticipation& autre) {
            return autre.date.PDS_DateDebut == d.date.PDS_DateDebut &&
                   autre.date.PDS_DateFin == d.date.PDS_DateFin;
        });
        if (!couverte)
            participation.dates.push_back(d);
    }
}

} // namespace

int changementsDe(const SessionDeFormation& stockee, const SessionDeFormation& saisie)
{
    if (saisie.participants() == 0 && participantsDe(stockee.fiche.FO_Code).empty())
        return 0;
    const F_FORMATION& avant = stockee.fiche;
    const F_FORMATION& apres = saisie.fiche;
    int changements = changementsDesCouts(stockee, saisie);
    if (avant.FO_TypeDAction != apres.FO_TypeDAction)
        changements |= TypeAction;
    if (avant.FO_ClassificationAF != apres.FO_ClassificationAF)
        changements |= Classification;
    if (avant.FO_CadreFonctionnement != apres.FO_CadreFonctionnement)
        changements |= Cadre;
    for (std::size_t i = 0; i < avant.FO_.size(); ++i) {
        if (avant.FO_[i].Heures != apres.FO_[i].Heures)
            changements |= Convention | Recalcul;
        if (avant.FO_[i].PeriodeDeCalcul != apres.FO_[i].PeriodeDeCalcul ||
            avant.FO_[i].Jours != apres.FO_[i].Jours ||
            avant.FO_[i].HeuresAbsenceSociete != apres.FO_[i].HeuresAbsenceSociete)
            changements |= Convention;
    }
    if (!std::ranges::equal(stockee.dates, saisie.dates, memeJour))
        changements |= Dates;
    if (avant.FO_DateDebut != apres.FO_DateDebut || avant.FO_DateFin != apres.FO_DateFin)
        changements |= Recalcul;
    return changements;
}

bool repercuteSurParticipants(const SessionDeFormation& stockee, const SessionDeFormation& saisie,
                              int changements, const std::set<int>& choisis)
{
    const auto participants = openFile<F_PARTICIPANT>();
    const auto salaries = openFile<F_SAL>();
    for (const F_PARTICIPANT& fiche : participantsDe(stockee.fiche.FO_Code)) {
        const bool choisi = choisis.contains(fiche.IdPartic);
        const int siens = choisi ? changements : changements & (LignesRetirees | Recalcul);
        if (siens == 0)
            continue;
        if (!found(ChercheSalarie(salaries, fiche.SA_Matricule)))
            SVIDER(salaries);
        Participation p = readParticipation(fiche);
        Participation neuve =
            siens & (Convention | Dates) ? inscrit(saisie, *salaries) : Participation();
        keepDurees(neuve, p, stockee, saisie);
        if ((siens & TypeAction) && p.fiche.PA_TypeDAction == stockee.fiche.FO_TypeDAction)
            p.fiche.PA_TypeDAction = saisie.fiche.FO_TypeDAction;
        if ((siens & Classification) &&
            p.fiche.PA_ClassificationAF == stockee.fiche.FO_ClassificationAF)
            p.fiche.PA_ClassificationAF = saisie.fiche.FO_ClassificationAF;
        if (siens & Cadre)
            followCadre(p, stockee, saisie);
        if (siens & Dates)
            followDates(p, neuve);
        if (siens & Convention)
            p.conventions = neuve.conventions;
        p.couts = coutsSuivis(p.couts, stockee, saisie, siens);
        for (LigneDeCout& ligne : p.couts) {
            if (ligne.cadre.isBlank())
                ligne.cadre = saisie.fiche.FO_CadreFonctionnement;
        }
        if (siens & Recalcul)
            computeCouts(p.couts, reglesDe(p, saisie.fiche));
        *participants = p.fiche;
        if (!written(SMODIFIER(participants)) || !writeDependants(p))
            return false;
    }
    return true;
}

} // namespace ravo
