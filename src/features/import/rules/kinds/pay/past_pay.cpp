#include "features/import/rules/kinds/pay/past_pay.h"

#include "core/database/generated.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/pay/past_months.h"
#include "features/import/rules/kinds/pay/past_reduction.h"
#include "features/import/rules/kinds/pay/past_totals.h"
#include "features/import/rules/kinds/pay/past_values.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

#include <cmath>

namespace ravo {
namespace {

using namespace ErreurImportation;

constexpr std::array genresDeMois{ReprisePaie::MoisRubrique, ReprisePaie::MoisCumul};

int cleDuBulletin(DayNumber date, int rang)
{
    return date * 10 + rang;
}

int cleDuBulletin(const F_HAFF& bulletin)
{
    return cleDuBulletin(bulletin.HA_Date, rangDuBulletin(bulletin));
}

DayNumber dateDuBulletin(int cle)
{
    return DayNumber(cle / 10);
}

std::vector<LigneCloturee> contenu(DonneesDePaie& donnees, const F_HAFF& bulletin, int genre,
                                   bool toutes = true)
{
    return genre == ReprisePaie::MoisCumul ? cumulsDuBulletin(donnees, bulletin)
                                           : lignesDuBulletin(donnees, bulletin, toutes);
}

// As the lists name it.
QString nomDe(DonneesDePaie& donnees, const LigneCloturee& ligne)
{
    const F_CST* cumul =
        ligne.genre == LigneCloturee::Cumul ? donnees.constanteDuCumul(ligne.code) : nullptr;
    return cumul ? cumul->CT_Code.text().trimmed() : QString::number(ligne.code);
}

// Whether each payslip has the total so far in place of its own amount: four in a row rise by a
// pay.
bool sontDesTotaux(const std::vector<double>& montants)
{
    constexpr int enough = 4;
    int rising = 0;
    double first = 0, before = 0;
    for (const double montant : montants) {
        if (rising == 0 || montant < before + first / 2) {
            rising = 0;
            first = montant;
        }
        before = montant;
        if (montant > 0 && ++rising == enough)
            return true;
    }
    return false;
}

// How many months its days, or its hours, make.
int moisPayes(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    constexpr double joursParMois = 21.7;
    const auto cumul = [&](int numero) {
        return cumulDuBulletin(*contexte.donnees, bulletin, numero);
    };
    if (const double jours = cumul(Cumul::JoursOuvres); jours != 0)
        return int(std::lround(jours / joursParMois));
    const Byte type = contexte.fiche->FP_Salaire_.Type;
    const double periode = cumul(Cumul::HeuresPeriode);
    const double heures = periode != 0 ? periode : cumul(Cumul::HeuresTravaillees);
    if (heures == 0 || type == TypeSalaire::Horaire) // whose months differ
        return 1;
    const double contrat = CALCCST_CalculUneConstante(
        contexte, readValeursDuContrat(*contexte.cumuls, type).salaire.HoraireBase);
    return contrat > 0 ? int(std::lround(heures / contrat)) : 1;
}

// What a payslip says of its gross pay twice, when it is not the same: its total, and its lines.
// These may have what is withheld as it is printed, with its -.
std::optional<std::pair<double, double>> brutsDifferents(DonneesDePaie& donnees,
                                                         const F_HAFF& bulletin)
{
    constexpr double rounding = 1;
    const double total = cumulDuBulletin(donnees, bulletin, Cumul::Brut);
    std::vector<LigneCloturee> lignes = lignesDuBulletin(donnees, bulletin);
    const std::optional<double> somme = cumulDesLignes(donnees, lignes, Cumul::Brut);
    if (total == 0 || !somme || std::abs(*somme - total) < rounding)
        return std::nullopt;
    for (LigneCloturee& ligne : lignes) {
        double& montant = ligne.valeurs[std::size_t(Element::MontantSalarial)];
        montant = ligne.retenue ? std::abs(montant) : montant;
    }
    const double imprimee = cumulDesLignes(donnees, lignes, Cumul::Brut).value_or(0);
    return std::abs(imprimee - total) < rounding ? std::nullopt
                                                 : std::optional(std::pair(*somme, total));
}

// What his own work earned him beside his salary, as his commissions, which his leave has too. No
// payslip prints that cumul.
int cumulDesPrimes(DonneesDePaie& donnees)
{
    return cumulNomme(donnees, "HS_PRIMES");
}

// The employer's share of it, which the tax on wages counts as pay.
int cumulDeLaPrevoyance(DonneesDePaie& donnees)
{
    return cumulNomme(donnees, "PREV_PAT");
}

// Of the items that feed it. Without a salary, leave divides it by the length of these months,
// which an older plan doesn't know.
double primesDe(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const ValeursSalaire contrat =
        readValeursDuContrat(*contexte.cumuls, contexte.fiche->FP_Salaire_.Type).salaire;
    if (CALCCST_CalculUneConstante(contexte, contrat.SalaireBase) <= 0 &&
        !donnees.BSEL_D_LitConstante("CP_COM_REP"))
        return 0;
    return cumulDesLignes(donnees, lignesDuBulletin(donnees, bulletin), cumulDesPrimes(donnees))
        .value_or(0);
}

// It gives nothing of where he worked.
LigneDeFiche affectationDe(const F_HAFF& bulletin)
{
    const auto* octets = reinterpret_cast<const Byte*>(&bulletin);
    return {{octets, octets + sizeof bulletin}, std::vector<Byte>(sizeof bulletin)};
}

// The payslip goes with the last thing that it had. One that paid several months, and is now among
// their own, pays its month.
bool ajusteBulletin(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    if (!found(readRecord(bulletins, bulletin.NoEnreg)))
        return false;
    if (std::ranges::all_of(genresDeMois, [&](int genre) {
            return contenu(*contexte.donnees, bulletin, genre).empty();
        }))
        return written(SDETRUIRE(bulletins));
    const DayNumber debutDuMois = DonneDebutDeMois(bulletin.HA_Date);
    bulletins->HA_DebutPaiement = std::max(bulletin.HA_DebutPaiement.get(), debutDuMois);
    return written(SMODIFIER(bulletins));
}

// Gives each month taken over its value of a cumul. Where `valeurDe` answers nothing, what the
// month has stands. False when a write was refused.
template <typename Valeur>
bool compteParMois(ContexteEvaluation& contexte, int cumul, const Valeur& valeurDe)
{
    if (cumul == 0)
        return true;
    for (const F_HAFF& bulletin :
         bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie)) {
        const std::optional<double> valeur = isRepris(bulletin) ? valeurDe(bulletin) : std::nullopt;
        if (!valeur)
            continue;
        F_HCUM mois;
        mois.HU_Constante = cumul;
        mois.HU_Date = bulletin.HA_Date;
        mois.HU_ValeurCumul = *valeur;
        if (takeOverMoisCumul(contexte, mois, affectationDe(bulletin)) == EcritureRefusee)
            return false;
    }
    return true;
}

template <typename R, typename... Affectation>
TravailDePaie travail(RecordBytes lue,
                      int (*reprend)(ContexteEvaluation&, const R&, const Affectation&...),
                      const Affectation&... affectation)
{
    const R copie = *reinterpret_cast<const R*>(lue.data());
    return [=](ContexteEvaluation& contexte) { return reprend(contexte, copie, affectation...); };
}

} // namespace

const TableDescription& ficheDeReprise(int genre)
{
    switch (genre) {
    case ReprisePaie::Ligne:
        return F_COTSAL::table();
    case ReprisePaie::Cumul:
        return F_CUMSAL::table();
    case ReprisePaie::MoisRubrique:
        return F_HCOT::table();
    case ReprisePaie::Arret:
        return F_ArretDeTravail::table();
    default:
        return F_HCUM::table();
    }
}

std::optional<ValeurDonnee> valeurDonnee(int genre, RecordBytes lue,
                                         const LigneDeFiche& affectation)
{
    const auto bulletin = [&](DayNumber date) {
        return cleDuBulletin(date, rangDuBulletin(affectation));
    };
    const auto* ligne = reinterpret_cast<const F_COTSAL*>(lue.data());
    const auto* cumul = reinterpret_cast<const F_CUMSAL*>(lue.data());
    const auto* moisRubrique = reinterpret_cast<const F_HCOT*>(lue.data());
    const auto* moisCumul = reinterpret_cast<const F_HCUM*>(lue.data());
    switch (genre) {
    case ReprisePaie::Ligne:
        return ValeurDonnee{genre, ligne->CB_Numero, 0};
    case ReprisePaie::Cumul:
        return ValeurDonnee{genre, cumul->VB_Numero, 0};
    case ReprisePaie::MoisRubrique:
        return ValeurDonnee{genre, moisRubrique->HC_Rubrique, bulletin(moisRubrique->HC_Date)};
    case ReprisePaie::MoisCumul:
        return ValeurDonnee{genre, moisCumul->HU_Constante, bulletin(moisCumul->HU_Date)};
    default:
        return std::nullopt;
    }
}

std::optional<MoisRepris::Ligne> MoisRepris::ligne(int genre, RecordBytes lue,
                                                   const LigneDeFiche& affectation)
{
    if (std::ranges::count(genresDeMois, genre) == 0)
        return std::nullopt;
    const ValeurDonnee valeur = *valeurDonnee(genre, lue, affectation);
    return Ligne{valeur, joursDonnes(dateDuBulletin(valeur.back()), affectation)};
}

bool MoisRepris::remplace(ContexteEvaluation& contexte, const std::vector<Ligne>& lignes)
{
    const std::set<Bulletin> avant = bulletins_;
    for (const Ligne& ligne : lignes) {
        donnees_.insert(ligne.valeur);
        bulletins_.emplace(ligne.valeur.front(), ligne.valeur.back());
    }
    for (const F_HAFF& bulletin :
         bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie)) {
        const int cle = cleDuBulletin(bulletin);
        const auto remplacePar = [&](const Ligne& ligne) {
            const int autre = ligne.valeur.back();
            return autre != cle && autre % 10 == cle % 10 &&
                   seRecoupent(ligne.jours, joursDe(bulletin)) &&
                   refusDuMois(contexte, dateDuBulletin(autre), ligne.jours) == 0;
        };
        // What is not given again stays: the new lines may only complete these months.
        std::set<std::pair<int, int>> redonnes;
        for (const Ligne& ligne : lignes) {
            const auto& [genre, code, autre] = ligne.valeur;
            if (isRepris(bulletin) && !avant.contains({genre, cle}) && remplacePar(ligne))
                redonnes.emplace(genre, code);
        }
        bool remplace = false;
        for (const int genre : genresDeMois) {
            for (const LigneCloturee& ligne : contenu(*contexte.donnees, bulletin, genre)) {
                if (!redonnes.contains({genre, ligne.code}) ||
                    donnees_.contains({genre, ligne.code, cle}))
                    continue;
                if (!retireLigneReprise(*contexte.donnees, *contexte.fiche, *contexte.bulletin,
                                        *contexte.cumuls, ligne))
                    return false;
                remplaces_.emplace(genre, cle);
                remplace = true;
            }
        }
        if (remplace && !ajusteBulletin(contexte, bulletin))
            return false;
    }
    return true;
}

QStringList MoisRepris::remarques(DonneesDePaie& donnees, int salarie) const
{
    QStringList remplaces, restes, differents;
    std::map<int, std::vector<double>> bruts;
    const std::array deduits{cumulHorsReduction(donnees), cumulDesPrimes(donnees),
                             cumulDeLaPrevoyance(donnees)};
    for (const Bulletin& bulletin : remplaces_) {
        if (!bulletins_.contains(bulletin))
            remplaces << FormateDate(dateDuBulletin(bulletin.second));
    }
    for (const F_HAFF& bulletin : bulletinsClotures(donnees, salarie)) {
        const int cle = cleDuBulletin(bulletin);
        for (const int cumul : {Cumul::Brut, Cumul::BrutConges}) {
            if (donnees_.contains({ReprisePaie::MoisCumul, cumul, cle}))
                bruts[cumul].push_back(cumulDuBulletin(donnees, bulletin, cumul));
        }
        const bool donne = std::ranges::any_of(genresDeMois, [&](int genre) {
            return bulletins_.contains({genre, cle});
        });
        if (const auto deux = donne ? brutsDifferents(donnees, bulletin) : std::nullopt)
            differents << FormateDate(bulletin.HA_Date) + " : " + formatAmount(deux->first) +
                              " et " + formatAmount(deux->second);
        for (const int genre : genresDeMois) {
            if (!isRepris(bulletin) ||
                !(bulletins_.contains({genre, cle}) || remplaces_.contains({genre, cle})))
                continue;
            for (const LigneCloturee& ligne : contenu(donnees, bulletin, genre, false)) {
                const bool deduit =
                    genre == ReprisePaie::MoisCumul && std::ranges::count(deduits, ligne.code) != 0;
                if (!deduit && !donnees_.contains({genre, ligne.code, cle}))
                    restes << nomDe(donnees, ligne) + " (" + FormateDate(bulletin.HA_Date) + ')';
            }
        }
    }
    QStringList textes;
    if (!remplaces.isEmpty())
        textes << programText(u"IMDRPL").arg(remplaces.join(", "));
    const auto someOf = [](const QStringList& all, const QString& separator) {
        constexpr int shown = 4;
        const auto others = all.size() - shown;
        return all.mid(0, shown).join(separator) +
               (others > 0 ? accordeEnNombre(programText(u"IMDPAU").arg(others)) : QString());
    };
    if (!restes.isEmpty())
        textes << programText(u"IMDRST").arg(someOf(restes, ", "));
    if (!differents.isEmpty())
        textes << programText(u"IMDBRL").arg(someOf(differents, " ; "));
    for (const auto& [cumul, montants] : bruts) {
        if (const F_CST* constante = donnees.constanteDuCumul(cumul);
            constante && sontDesTotaux(montants))
            textes << programText(u"IMDTOC").arg(constante->CT_Code.text().trimmed());
    }
    return textes;
}

bool soldeLeBrutDesConges(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_CST* brut = donnees.constanteDuCumul(Cumul::BrutConges);
    if (!brut)
        return true;
    double gagne = 0; // since the last of these payslips
    return compteParMois(contexte, Cumul::BrutConges, [&](const F_HAFF& bulletin) {
        std::optional<double> reste;
        if (!totalsOf(contexte, bulletin.HA_Date, lowByte(brut->CT_Operande3)).annee)
            return reste;
        const double sien = cumulDuBulletin(donnees, bulletin, Cumul::BrutConges);
        gagne += sien;
        const bool solde = std::ranges::any_of(
            lignesDuBulletin(donnees, bulletin), [&](const LigneCloturee& ligne) {
                const F_RUB* rubrique = donnees.rubrique(ligne.code);
                return rubrique && paieLesCongesNonPris(*rubrique);
            });
        if (solde && gagne != 0)
            reste = sien - std::exchange(gagne, 0);
        return reste;
    });
}

bool compteLesHeuresReduites(ContexteEvaluation& contexte, bool connues)
{
    const int cumul = cumulHorsReduction(*contexte.donnees);
    return compteParMois(contexte, cumul, [&](const F_HAFF& bulletin) {
        return std::optional(connues ? heuresHorsReduction(contexte, bulletin) : 0);
    });
}

bool compteSelonLesLignes(ContexteEvaluation& contexte, bool connus)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto compte = [&](int cumul, const auto& valeurDe) {
        return compteParMois(contexte, cumul, [&](const F_HAFF& bulletin) {
            const double valeur = valeurDe(bulletin);
            const double stored = cumulDuBulletin(donnees, bulletin, cumul);
            constexpr double cent = 0.01;
            const bool estDonnee = stored != 0 && std::abs(stored - valeur) >= cent;
            return valeur == 0 || estDonnee ? std::nullopt : std::optional(connus ? valeur : 0);
        });
    };
    const int prevoyance = cumulDeLaPrevoyance(donnees);
    return compte(cumulDesPrimes(donnees),
                  [&](const F_HAFF& bulletin) { return primesDe(contexte, bulletin); }) &&
           compte(prevoyance, [&](const F_HAFF& bulletin) {
               return cumulDesLignes(donnees, lignesDuBulletin(donnees, bulletin), prevoyance)
                   .value_or(0);
           });
}

bool dateLesTotaux(ContexteEvaluation& contexte, QStringList& remarques)
{
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    DayNumber paye = contexte.fiche->FP_Societe_.DateDEmbauche;
    for (const F_HAFF& bulletin :
         bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie)) {
        const DayNumber mois = DonneDebutDeMois(bulletin.HA_Date);
        const DayNumber lendemain = addDays(joursDe(bulletin).fin, 1);
        const DayNumber avant = std::exchange(paye, std::max(paye, lendemain));
        if (!isRepris(bulletin) || avant > mois)
            continue;
        const int months = bulletin.HA_DebutPaiement == mois ? moisPayes(contexte, bulletin) : 1;
        const DayNumber debut = std::max(avant, months > 1 ? AjouteMois(mois, 1 - months)
                                                           : bulletin.HA_DebutPaiement.get());
        if (debut == bulletin.HA_DebutPaiement)
            continue;
        if (!found(readRecord(bulletins, bulletin.NoEnreg)))
            return false;
        bulletins->HA_DebutPaiement = debut;
        if (!written(SMODIFIER(bulletins)))
            return false;
        if (months > 1)
            remarques << programText(u"IMDDEB").arg(FormateDate(bulletin.HA_Date),
                                                    QString::number(months), FormateDate(debut));
    }
    return true;
}

void emptyValeurs(RecordBytes fiche, const TableDescription& table)
{
    constexpr double blank = std::numeric_limits<double>::quiet_NaN();
    for (const FieldDescription& field : table.fields) {
        if (field.type == FieldType::Real)
            std::memcpy(&fiche[field.offset], &blank, sizeof blank);
    }
}

TravailDePaie reprisePaie(int genre, RecordBytes lue, const LigneDeFiche& affectation)
{
    switch (genre) {
    case ReprisePaie::Ligne:
        return travail<F_COTSAL>(lue, takeOverLigne);
    case ReprisePaie::Cumul:
        return travail<F_CUMSAL>(lue, takeOverCumul);
    case ReprisePaie::MoisRubrique:
        return travail<F_HCOT>(lue, takeOverMoisRubrique, affectation);
    default:
        return travail<F_HCUM>(lue, takeOverMoisCumul, affectation);
    }
}

} // namespace ravo
