#include "core/payroll/documents/certified_stoppage.h"

#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/documents/employee_document.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/seniority.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

bool endsHisWork(ContexteEvaluation& contexte, DayNumber dernierJour, DayNumber debut)
{
    return dernierJour != 0 && dernierJour < debut &&
           (prochainJourTravaille(contexte, addDays(dernierJour, 1)) >= debut ||
            dernierJourAuTravail(contexte, debut) == dernierJour);
}

bool startsHisWork(ContexteEvaluation& contexte, DayNumber fin, DayNumber reprise)
{
    return fin == 0 || reprise == 0 ||
           (reprise > fin && (prochainJourTravaille(contexte, addDays(fin, 1)) >= reprise ||
                              premierJourAuTravail(contexte, fin) == reprise));
}

bool estUnAccident(const ContexteEvaluation& contexte, const ArretConnu& arret)
{
    return causeDeLArret(*contexte.donnees, arret.motif) == CauseDArret::AccidentDuTravail;
}

} // namespace

std::optional<ArretConnu> dernierArret(DossierSalarie& dossier, GenreDArret genre)
{
    const std::vector<ArretConnu> arrets = arretsConnus(dossier);
    if (arrets.empty())
        return {};
    ContexteEvaluation contexte(dossier);
    const auto deCeGenre =
        std::ranges::find_if(arrets.rbegin(), arrets.rend(), [&](const ArretConnu& arret) {
            return genre == GenreDArret::Tous ||
                   estUnAccident(contexte, arret) == (genre == GenreDArret::AccidentDuTravail);
        });
    ArretConnu dernier = deCeGenre != arrets.rend() ? *deCeGenre : arrets.back();
    auto& [debut, fin] = dernier.jours;
    if (fin == 0 || travailleEnPartie(contexte, debut))
        return dernier;
    while (fin > debut && travailleEnPartie(contexte, fin))
        fin = precedentJourTravaille(contexte, addDays(fin, -1));
    return dernier;
}

ArretAtteste joursAutour(DossierSalarie& dossier, const Periode& arret)
{
    ContexteEvaluation contexte(dossier);
    const DayNumber depart = sejourDu(dossier.fiche(), arret.debut).FP_Societe_.DateDepart;
    ArretAtteste atteste{.dernierJour = dernierJourAuTravail(contexte, arret.debut)};
    if (arret.fin != 0)
        atteste.reprise = premierJourAuTravail(contexte, arret.fin);
    if (arret.debut <= depart && atteste.reprise > depart)
        atteste.reprise = 0;
    return atteste;
}

ArretAtteste suitLeDernierJour(DossierSalarie& dossier, const ArretAtteste& ancien,
                               ArretAtteste corrige)
{
    if (corrige.dernierJour == ancien.dernierJour || corrige.reprise != ancien.reprise)
        return corrige;
    ContexteEvaluation contexte(dossier);
    bool wasProposed = false;
    std::optional<DayNumber> sienne;
    for (const ArretConnu& each : arretsConnus(dossier)) {
        const DayNumber reprise = joursAutour(dossier, each.jours).reprise;
        wasProposed |= reprise == ancien.reprise;
        if (endsHisWork(contexte, corrige.dernierJour, each.jours.debut))
            sienne = reprise;
    }
    if (wasProposed && sienne)
        corrige.reprise = *sienne;
    return corrige;
}

Periode joursDArret(DossierSalarie& dossier, const ArretAtteste& atteste)
{
    const auto& [dernierJour, reprise] = atteste;
    Periode jours{dernierJour != 0 ? addDays(dernierJour, 1) : DayNumber(0),
                  reprise != 0 ? addDays(reprise, -1) : DayNumber(0)};
    const std::vector<ArretConnu> arrets = arretsConnus(dossier);
    ContexteEvaluation contexte(dossier);
    for (const ArretConnu& each : arrets) {
        const auto& [debut, fin] = each.jours;
        if (!endsHisWork(contexte, dernierJour, debut))
            continue;
        jours.debut = debut;
        if (fin != 0 && startsHisWork(contexte, fin, reprise))
            jours.fin = fin;
    }
    return jours;
}

void suitLArret(Day& debut, Day& fin, const Periode& ancien, const Periode& corrige)
{
    if (debut == ancien.debut)
        debut = corrige.debut;
    if (fin == ancien.fin)
        fin = corrige.fin;
}

std::optional<Periode> arretCorrige(DossierSalarie& dossier, const ArretAtteste& atteste)
{
    const std::optional<ArretConnu> dernier = dernierArret(dossier);
    if (!dernier)
        return {};
    const auto& [dernierJour, reprise] = atteste;
    const Periode& arret = dernier->jours;
    ContexteEvaluation contexte(dossier);
    const bool same = endsHisWork(contexte, dernierJour, arret.debut) &&
                      startsHisWork(contexte, arret.fin, reprise);
    const DayNumber until = std::max(reprise == 0 ? reprise : addDays(reprise, -1),
                                     prochainJourTravaille(contexte, addDays(dernierJour, 1)));
    const bool another = arret.debut > until || (arret.fin != 0 && arret.fin <= dernierJour);
    return same || another ? std::nullopt : std::optional(arret);
}

namespace {

double amountOf(const BulletinDeDocument& bulletin, int rubrique)
{
    const LignePayee* ligne = bulletin.paye->ligne(rubrique);
    return ligne ? ligne->valeurs[std::size_t(Element::MontantSalarial)] : 0;
}

bool avanceEnPartie(const BulletinDeDocument& bulletin)
{
    return amountOf(bulletin, Rubrique::IndemnitesNettesEnPartie) > 0;
}

// Of the payslips since a stoppage, those whose allowances no later one has taken back: it may turn
// out too short for any.
std::span<const BulletinDeDocument> sansReprise(const PaieDesDocuments& paie)
{
    constexpr double cent = 0.01;
    const std::span<const BulletinDeDocument> tous = paie.bulletins();
    std::size_t premier = 0;
    double avance = 0;
    for (std::size_t rank = 0; rank < tous.size(); ++rank) {
        const double ici = amountOf(tous[rank], Rubrique::IndemnitesNettes) +
                           amountOf(tous[rank], Rubrique::IndemnitesNettesEnPartie);
        avance += ici;
        if (ici < 0 && avance < cent) {
            premier = rank + 1;
            avance = 0;
        }
    }
    return tous.subspan(premier);
}

std::optional<ArretConnu> arretCommenceLe(DossierSalarie& dossier, DayNumber debut)
{
    const std::vector<ArretConnu> arrets = arretsConnus(dossier);
    const auto sien = std::ranges::find_if(
        arrets, [=](const ArretConnu& each) { return each.jours.debut == debut; });
    return sien == arrets.end() ? std::nullopt : std::optional(*sien);
}

// What payslips to come keep of it, when they keep what the law asks for.
DayNumber finParLaLoi(ContexteEvaluation& contexte, DossierSalarie& dossier, const Periode& arret)
{
    const std::optional<ArretConnu> sien = arretCommenceLe(dossier, arret.debut);
    const DayNumber fin = sien ? finDuMaintienLegal(contexte, *sien) : DayNumber(0);
    return fin == 0 || (arret.fin != 0 && arret.fin < fin) ? arret.fin : fin;
}

// Nobody keeps a salary once he has left, or after the end that his contract has.
Periode pendantSonContrat(DossierSalarie& dossier, Periode arret)
{
    const F_RENSSAL sejour = sejourDu(dossier.fiche(), arret.debut);
    DayNumber depart = sejour.FP_Societe_.DateDepart;
    if (depart == 0 && isFixedTerm(sejour))
        depart = sejour.FP_Contrat_.DateFint;
    if (depart >= arret.debut && depart != 0 && (arret.fin == 0 || depart < arret.fin))
        arret.fin = depart;
    return arret;
}

// Some go on with that stoppage after this one.
bool hasLaterPayslips(std::span<const BulletinDeDocument> bulletins,
                      const BulletinDeDocument& dernier, const Periode& arret)
{
    return std::ranges::any_of(bulletins, [&](const BulletinDeDocument& bulletin) {
        return bulletin.HA_DebutPaiement > dernier.HA_FinPaiement &&
               (arret.fin == 0 || bulletin.HA_DebutPaiement <= arret.fin);
    });
}

// A salary that was kept whole is no longer kept once the law asks for none of it.
Periode tantQuIlEstEntier(std::span<const BulletinDeDocument> bulletins, Periode arret)
{
    const auto dernier =
        std::find_if(bulletins.rbegin(), bulletins.rend(), [](const BulletinDeDocument& bulletin) {
            return amountOf(bulletin, Rubrique::IndemnitesNettes) > 0;
        });
    if (dernier != bulletins.rend() && hasLaterPayslips(bulletins, *dernier, arret))
        arret.fin = dernier->HA_FinPaiement;
    return arret;
}

// Those of the months whose payslips no longer keep anything are paid to him.
DayNumber dernierJourAvance(ContexteEvaluation& contexte, DossierSalarie& dossier,
                            const PaieDesDocuments& paie, const Periode& arret)
{
    const F_RUB* maintien = rubriqueDuMaintien(*contexte.donnees);
    const auto& bulletins = paie.bulletins();
    const auto dernier =
        std::find_if(bulletins.rbegin(), bulletins.rend(), [&](const auto& bulletin) {
            return amountOf(bulletin, Rubrique::IndemnitesNettesEnPartie) > 0 ||
                   (maintien && amountOf(bulletin, maintien->RU_Rubrique) > 0);
        });
    if (dernier == bulletins.rend())
        return arret.fin;
    // The law may have asked for no more before its end.
    const DayNumber maintenu = dernierJourMaintenu(contexte.fichiers, *dernier->paye);
    if (maintenu != 0 && maintenu < dernier->HA_FinPaiement &&
        (arret.fin == 0 || maintenu < arret.fin))
        return maintenu;
    if (hasLaterPayslips(bulletins, *dernier, arret))
        return dernier->HA_FinPaiement;
    return maintenu != 0 ? finParLaLoi(contexte, dossier, arret) : arret.fin;
}

constexpr int cumulDArret = 132, cumulMaintenu = 133; // cumuls of the standard plan

enum class Avance { Aucune, Entiere, EnPartie };

// What the lines of his payslip advance, whatever they have had to advance so far.
Avance avanceDeSesLignes(ContexteEvaluation& contexte)
{
    const auto has = [&](const F_RUB* rubrique) {
        return rubrique && LigneBulletin(*contexte.bulletin, *rubrique).estActive();
    };
    const auto hasItem = [&](int item) { return has(contexte.donnees->rubrique(item)); };
    if (!has(rubriqueDuMaintien(*contexte.donnees)) ||
        hasItem(Rubrique::IndemnitesVerseesAuSalarie))
        return Avance::Aucune;
    return hasItem(Rubrique::IndemnitesNettesEnPartie) ? Avance::EnPartie
           : hasItem(Rubrique::IndemnitesNettes)       ? Avance::Entiere
                                                       : Avance::Aucune;
}

struct AvanceAVenir {
    Avance combien = Avance::Aucune;
    Periode jours = {};
};

// The certificate is due before any payslip goes as far as the first day that they advance. None
// when the stoppage ends, or he leaves, sooner.
AvanceAVenir avanceAVenir(DossierSalarie& dossier, const PaieDesDocuments& paie,
                          const Periode& arret)
{
    ContexteEvaluation contexte(dossier);
    const Avance combien = avanceDeSesLignes(contexte);
    const std::optional<ArretConnu> sien = arretCommenceLe(dossier, arret.debut);
    if (combien == Avance::Aucune || !sien)
        return {};
    const bool waits = causeDeLArret(*contexte.donnees, sien->motif) == CauseDArret::Maladie;
    const DayNumber premier = combien == Avance::EnPartie
                                  ? debutDuMaintienLegal(contexte, *sien)
                                  : addDays(arret.debut, waits ? Loi::joursDeCarence : 0);
    const DayNumber depart = sejourDu(dossier.fiche(), arret.debut).FP_Societe_.DateDepart;
    const bool endsBefore =
        (arret.fin != 0 && arret.fin < premier) || (depart != 0 && depart < premier);
    const bool isReached = std::ranges::any_of(paie.bulletins(), [&](const auto& bulletin) {
        return bulletin.HA_FinPaiement >= premier && paie.cumul(cumulDArret, bulletin) > 0;
    });
    if (premier == 0 || endsBefore || isReached)
        return {};
    return {combien, combien == Avance::EnPartie
                         ? Periode{premier, finParLaLoi(contexte, dossier, arret)}
                         : arret};
}

} // namespace

bool avanceLesIndemnites(DossierSalarie& dossier, const Periode& arret)
{
    const PaieDesDocuments paie(dossier, arret.debut);
    return std::ranges::any_of(
               sansReprise(paie),
               [](const BulletinDeDocument& bulletin) {
                   return std::max(amountOf(bulletin, Rubrique::IndemnitesNettes),
                                   amountOf(bulletin, Rubrique::IndemnitesNettesEnPartie)) > 0 &&
                          amountOf(bulletin, Rubrique::IndemnitesVerseesAuSalarie) == 0;
               }) ||
           avanceAVenir(dossier, paie, arret).combien != Avance::Aucune;
}

bool maintientEnPartie(DossierSalarie& dossier, const Periode& arret)
{
    const PaieDesDocuments paie(dossier, arret.debut);
    return std::ranges::any_of(sansReprise(paie), avanceEnPartie) ||
           avanceAVenir(dossier, paie, arret).combien == Avance::EnPartie;
}

Periode joursAvances(DossierSalarie& dossier, const Periode& connu)
{
    const Periode arret = pendantSonContrat(dossier, connu);
    const PaieDesDocuments paie(dossier, arret.debut);
    const std::span<const BulletinDeDocument> bulletins = sansReprise(paie);
    const auto avance = std::ranges::find_if(bulletins, avanceEnPartie);
    if (arret.debut == 0)
        return arret;
    if (avance == bulletins.end()) {
        const AvanceAVenir later = avanceAVenir(dossier, paie, arret);
        return later.combien != Avance::Aucune ? later.jours : tantQuIlEstEntier(bulletins, arret);
    }
    ContexteEvaluation contexte(dossier);
    const DayNumber fin = dernierJourAvance(contexte, dossier, paie, arret);
    const auto until = [fin](DayNumber debut) {
        return Periode{fin == 0 ? debut : std::min(debut, fin), fin};
    };
    // Their number was typed, or the payslip counts those of the law.
    const double sans = paie.cumul(cumulDArret, *avance) - paie.cumul(cumulMaintenu, *avance);
    if (sans > 0)
        return until(addDays(std::max(arret.debut, avance->HA_DebutPaiement.get()), int(sans)));
    const std::optional<ArretConnu> sien = arretCommenceLe(dossier, arret.debut);
    return sien ? until(std::max(arret.debut, debutDuMaintienLegal(contexte, *sien)))
                : Periode{arret.debut, fin};
}

std::optional<double> brutDeReference(const PaieDesDocuments& paie, const ZoneDeDocument& zone,
                                      const BulletinDeDocument& bulletin, DayNumber debut)
{
    constexpr int fromTheMonthBefore = 2; // whose last days a payslip may pay
    const auto brut = MoisEcart(bulletin.HA_DebutPaiement, debut) <= fromTheMonthBefore
                          ? paie.brut(zone, bulletin)
                          : std::nullopt;
    // No contribution was due on them then.
    const double rappels = zone.gains ? 0 : bulletin.rappels;
    return brut ? std::optional(*brut + rappels) : std::nullopt;
}

F_RENSSAL ficheDuContrat(DossierSalarie& dossier)
{
    const F_RENSSAL& fiche = dossier.fiche();
    const F_RENSSAL entiere = contratEntier(fiche, fiche);
    const Periode avant{entiere.FP_Societe_.DateDEmbauche,
                        addDays(fiche.FP_Societe_.DateDEmbauche, -1)};
    return avant.debut <= avant.fin && moisRepris(fiche, avant) > 0 ? entiere : fiche;
}

std::optional<Periode> premiersJours(DossierSalarie& dossier, const ArretAtteste& atteste,
                                     int reference)
{
    const DayNumber debut = joursDArret(dossier, atteste).debut;
    const F_RENSSAL fiche = ficheDuContrat(dossier);
    const DayNumber embauche =
        sejourDu(fiche, addDays(atteste.dernierJour, 1)).FP_Societe_.DateDEmbauche;
    const DayNumber mois = DonneDebutDeMois(debut);
    if (debut == 0 || embauche < mois ||
        !presencesDe(fiche, {AjouteMois(mois, -reference), addDays(mois, -1)}).empty())
        return std::nullopt;
    return Periode{embauche, std::max(embauche, addDays(debut, -1))};
}

double salaireDUnMois(DossierSalarie& dossier, DayNumber jour)
{
    ContexteEvaluation contexte(dossier);
    const ContratDuJour contrat = contratConvenu(contexte, jour);
    return contrat.salaire != 0 ? contrat.salaire
                                : ArrondiDecimales(2, contrat.heures * contrat.tauxHoraire);
}

SalaireDeJours salaireDeCesJours(DossierSalarie& dossier, Periode jours, DayNumber contrat)
{
    const Periode mois{DonneDebutDeMois(jours.debut), DonneFinDeMois(jours.debut)};
    ContexteEvaluation contexte(dossier);
    const HeuresPrevues prevues(contexte, mois);
    const double heures = prevues.somme(jours, HeuresPrevues::CommeLesAutresJours);
    if (dossier.fiche().FP_Salaire_.Type == TypeSalaire::Horaire)
        return {jours, heures,
                ArrondiDecimales(2, heures * contratConvenu(contexte, contrat).tauxHoraire)};
    const double duMois = prevues.somme(mois, HeuresPrevues::CommeLesAutresJours);
    return {jours, heures,
            duMois == 0 ? 0
                        : ArrondiDecimales(2, salaireDUnMois(dossier, contrat) * heures / duMois)};
}

SalaireDeJours salaireGagne(DossierSalarie& dossier, Periode jours)
{
    SalaireDeJours gagne = salaireDeCesJours(dossier, jours, jours.debut);
    ContexteEvaluation contexte(dossier);
    if (dossier.fiche().FP_Salaire_.Type != TypeSalaire::Horaire ||
        !sontPointes(contexte, jours, PostesConnus::Aujourdhui))
        return gagne;
    gagne.heures = somme(toutesSesHeures(contexte, jours, PostesConnus::Aujourdhui));
    gagne.salaire =
        ArrondiDecimales(2, gagne.heures * contratConvenu(contexte, jours.debut).tauxHoraire);
    return gagne;
}

std::optional<SalaireDeJours> avantSonEmbauche(DossierSalarie& dossier,
                                               const PaieDesDocuments& paie, DayNumber mois)
{
    const auto jours = joursAvantEmbauche(ficheDuContrat(dossier), mois);
    if (!jours)
        return std::nullopt;
    const DayNumber embauche = addDays(jours->fin, 1);
    SalaireDeJours avant = salaireDeCesJours(dossier, *jours, embauche);
    ContexteEvaluation contexte(dossier);
    avant.salaire +=
        gainsDeCesJours(contexte, bulletinDArrivee(dossier, paie, embauche), *jours, embauche)
            .total();
    return avant;
}

BulletinPaye bulletinDArrivee(DossierSalarie& dossier, const PaieDesDocuments& paie,
                              DayNumber embauche)
{
    const auto& bulletins = paie.bulletins();
    const auto sien = std::ranges::find_if(bulletins, [=](const BulletinDeDocument& each) {
        return each.HA_FinPaiement >= embauche && each.HA_DebutPaiement <= DonneFinDeMois(embauche);
    });
    if (sien != bulletins.end())
        return *sien->paye;
    DossierSalarie essai(dossier.salarie());
    return computeEssai(essai) ? bulletinOuvert(essai, dossier.salarie()) : BulletinPaye();
}

namespace {

// By seasons, or now and then.
bool vientParMoments(DossierSalarie& dossier, DayNumber jour)
{
    const F_RENSSAL sejour = ficheAuJour(dossier.fiche(), jour);
    ContexteEvaluation contexte(dossier);
    return estSaisonnier(sejour) || estUnExtra(*contexte.donnees, sejour);
}

// The first hiring on file, when his seniority tells that he was here before it: the company has
// paid those seasons elsewhere. Else 0.
DayNumber retourDAvantRavo(DossierSalarie& dossier, const Periode& reference)
{
    const std::vector<TPresenceSociete> stays = presencesDe(dossier.fiche());
    if (stays.empty())
        return 0;
    const DayNumber embauche = stays.front().DateDEmbauche;
    const DayNumber anciennete = dossier.fiche().FP_Societe_.DateAnciennete;
    const bool wasHere = anciennete != 0 && anciennete < DonneDebutDeMois(embauche) &&
                         anciennete <= reference.fin && embauche > DonneFinDeMois(reference.debut);
    return wasHere && vientParMoments(dossier, addDays(reference.fin, 1)) ? embauche : DayNumber(0);
}

} // namespace

bool estPayeSurUnAn(DossierSalarie& dossier, const ArretAtteste& atteste)
{
    const DayNumber mois = DonneDebutDeMois(joursDArret(dossier, atteste).debut);
    const Periode annee{AjouteMois(mois, -12), addDays(mois, -1)};
    return vientParMoments(dossier, addDays(atteste.dernierJour, 1)) &&
           (!presencesDe(dossier.fiche(), annee).empty() || retourDAvantRavo(dossier, annee) != 0);
}

DayNumber paieAttendueDes(DossierSalarie& dossier, const Periode& reference)
{
    if (const DayNumber retour = retourDAvantRavo(dossier, reference))
        return addDays(DonneDebutDeMois(retour), -1);
    const std::vector<TPresenceSociete> stays = presencesDe(ficheDuContrat(dossier), reference);
    return stays.empty()
               ? DayNumber(0)
               : DonneFinDeMois(std::max(reference.debut, stays.front().DateDEmbauche.get()));
}

DayNumber brutConnuDepuis(DossierSalarie& dossier, const PaieDesDocuments& paie,
                          const ZoneDeDocument& zone, const Periode& reference)
{
    const DayNumber attendue = paieAttendueDes(dossier, reference);
    if (attendue == 0)
        return 0;
    const std::vector<DayNumber> oublies = moisOublies(ficheDuContrat(dossier), reference);
    if (!oublies.empty())
        return AjouteMois(oublies.back(), 1);
    for (const BulletinDeDocument& bulletin : paie.entre(reference.debut, reference.fin)) {
        if (brutDeReference(paie, zone, bulletin, reference.debut))
            return bulletin.HA_DebutPaiement > attendue ? bulletin.HA_DebutPaiement.get()
                                                        : DayNumber(0);
    }
    return addDays(reference.fin, 1);
}

} // namespace ravo
