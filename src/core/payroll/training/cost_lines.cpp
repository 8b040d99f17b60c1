#include "core/payroll/training/cost_lines.h"

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/forms/decimals.h"
#include "core/payroll/training/replaced_group.h"

#include "core/datamodel/records/F_PARFOR_PG.h"

namespace ravo {

namespace {

using namespace Cout;

enum Message { SansFinancement = 433, EnDouble = 436 };

double arrondi(double montant)
{
    return ArrondiSelonDecimales(GenreDecimales::Montants, montant);
}

// The legal allowance for so many days, under the reference period.
double minimumGaranti(double jours)
{
    F_PARFOR_PG general;
    F_PARFOR_PER periode;
    if (!Get_PARFOR(general) || !Get_PARFOR(general.PF_.FORM_.PeriodeRef, periode))
        return 0;
    return periode.FT_.FORM_.NbFoisMiniGaranti * periode.FT_.FORM_.MinimumGaranti * jours;
}

// A scale nature is deductible up to the allowance of those whom the amount is for.
double plafond(Montant montant, const ReglesDeCout& regles)
{
    const int personnes = !estTotal(montant)  ? 1
                          : montant == Budget ? regles.effectif
                                              : regles.participants;
    return arrondi(personnes * minimumGaranti(regles.jours));
}

void total(LigneDeCout& ligne, const ReglesDeCout& regles)
{
    if (regles.individuel)
        return;
    MontantsDeCout& m = ligne.montants;
    if (ligne.collectif) {
        for (const Montant individuel : {BudgetIndividuel, BudgetIndividuelDeductible,
                                         ReelIndividuel, ReelIndividuelDeductible})
            m[individuel] = 0;
    } else {
        m[Budget] = regles.effectif * m[BudgetIndividuel];
        m[BudgetDeductible] = regles.effectif * m[BudgetIndividuelDeductible];
    }
}

bool isComputed(const LigneDeCout& ligne)
{
    return ligne.typeCalcul >= TypeCalculCout::Salaire &&
           ligne.typeCalcul <= TypeCalculCout::SalaireEtCharges;
}

void spread(const std::vector<LigneDeCout*>& lignes, Montant montant, double reel,
            double deductible)
{
    std::vector<double> poids;
    for (const LigneDeCout* ligne : lignes)
        poids.push_back(ligne->montants[montant]);
    const std::vector<double> reels = partage(arrondi(reel), poids);
    const std::vector<double> deductibles = partage(arrondi(deductible), poids);
    for (std::size_t i = 0; i < lignes.size(); ++i) {
        lignes[i]->montants[montant] = reels[i];
        lignes[i]->montants[montant + 2] = deductibles[i];
    }
}

void computeNature(const std::vector<LigneDeCout*>& lignes, const ReglesDeCout& regles)
{
    const int type = lignes.front()->typeCalcul;
    const bool formateur = type == TypeCalculCout::SalaireEtCharges;
    const auto& taux = formateur ? regles.formateur : regles.taux;
    if (!taux) {
        if (formateur && regles.sansFormateur)
            spread(lignes, Reel, 0, 0);
        return;
    }
    const double salaire = type == TypeCalculCout::Charges ? 0 : regles.heures;
    const double charges = type == TypeCalculCout::Salaire ? 0 : regles.heures;
    const double reel = salaire * taux->salaire + charges * taux->charges;
    const double deductible =
        salaire * taux->salaireDeductible + charges * taux->chargesDeductibles;
    if (formateur) {
        spread(lignes, Budget, reel, deductible);
        spread(lignes, Reel, reel, deductible);
    } else {
        spread(lignes, regles.individuel ? ReelIndividuel : BudgetIndividuel, reel, deductible);
    }
}

// --- The three files

LigneDeCout lue(int identifiant, const ShortString<10>& nature, Byte collectif)
{
    LigneDeCout ligne;
    const F_TABGRH code = codeGRH(TypeTableGRH::NatureCout, nature);
    ligne.identifiant = identifiant;
    ligne.nature = nature;
    ligne.collectif = collectif;
    ligne.typeCalcul = code.TG_.TypeCalcul;
    ligne.deductible = code.TG_.Deductible;
    return ligne;
}

// The stored budget is that of one participant, or the total of a collective line.
double budgetStocke(const LigneDeCout& ligne, bool deductible)
{
    return arrondi(
        ligne.montants[(ligne.collectif ? Budget : BudgetIndividuel) + (deductible ? 2 : 0)]);
}

void takeBudget(LigneDeCout& ligne, double montant, double deductible)
{
    const int individuel = ligne.collectif ? Budget : BudgetIndividuel;
    ligne.montants[individuel] = arrondi(montant);
    ligne.montants[individuel + 2] = arrondi(deductible);
}

template <typename R, typename Make>
std::vector<R> stockees(const LignesDeCout& lignes, Make make)
{
    std::vector<R> rows;
    for (const LigneDeCout& ligne : lignes) {
        if (!ligne.estVide())
            rows.push_back(make(ligne));
    }
    return rows;
}

} // namespace

bool LigneDeCout::memeQue(const LigneDeCout& autre) const
{
    return nature == autre.nature && typeFinancement == autre.typeFinancement &&
           organisme == autre.organisme && collectif == autre.collectif;
}

const LigneDeCout* semblable(const LignesDeCout& lignes, const LigneDeCout& ligne)
{
    const auto trouvee = std::ranges::find_if(
        lignes, [&](const LigneDeCout& autre) { return autre.memeQue(ligne); });
    return trouvee == lignes.end() ? nullptr : &*trouvee;
}

LigneDeCout* semblable(LignesDeCout& lignes, const LigneDeCout& ligne)
{
    return const_cast<LigneDeCout*>(semblable(std::as_const(lignes), ligne));
}

F_TABGRH codeGRH(int type, const ShortString<10>& code)
{
    const auto tables = openFile<F_TABGRH>();
    return TABGRH_ChercheCode(tables, type, code) ? *tables : F_TABGRH();
}

QString intituleGRH(int type, const ShortString<10>& code)
{
    return codeGRH(type, code).TG_Intitule;
}

void takeOneNature(LigneDeCout& ligne, const F_TABGRH& nature)
{
    ligne.identifiant = 0;
    ligne.nature = nature.TG_Table;
    ligne.regroupement = nature.TG_.CodeRegroupement;
    ligne.typeCalcul = nature.TG_.TypeCalcul;
    ligne.deductible = nature.TG_.Deductible;
    ligne.collectif = nature.TG_.TypeCout;
}

void addAutomatiques(LignesDeCout& lignes, CoutsAutomatiques genre)
{
    const auto natures = openFile<F_TABGRH>();
    TABGRH_PrepareCle(*natures, TypeTableGRH::NatureCout, "");
    for (const F_TABGRH& nature : recordsFromKey(natures, 1)) {
        if (!TABGRH_EstDeType(nature, TypeTableGRH::NatureCout))
            break;
        const bool voulue = genre == CoutsAutomatiques::Stages ? nature.TG_.CreationAutoStages
                            : genre == CoutsAutomatiques::Sessions
                                ? nature.TG_.CreationAutoSessions
                                : nature.TG_.CreationAutoParticipants && !nature.TG_.TypeCout;
        if (!voulue || std::ranges::any_of(lignes, [&](const LigneDeCout& ligne) {
                return ligne.nature == nature.TG_Table;
            }))
            continue;
        takeOneNature(lignes.emplace_back(), nature);
    }
}

void propageFinancement(LignesDeCout& lignes)
{
    const auto propage = [&](ShortString<10> LigneDeCout::*champ) {
        ShortString<10> courant;
        for (LigneDeCout& ligne : lignes) {
            if (ligne.estVide())
                continue;
            if ((ligne.*champ).isBlank())
                ligne.*champ = courant;
            else
                courant = ligne.*champ;
        }
    };
    propage(&LigneDeCout::typeFinancement);
    propage(&LigneDeCout::organisme);
    propage(&LigneDeCout::cadre);
}

bool canEnter(const LigneDeCout& ligne, Montant montant)
{
    return !ligne.estVide() && estTotal(montant) == bool(ligne.collectif) &&
           !(montant >= ReelIndividuel && isComputed(ligne));
}

bool enterMontant(LigneDeCout& ligne, Montant montant, double valeur, const ReglesDeCout& regles)
{
    MontantsDeCout& m = ligne.montants;
    if (isDeductible(montant)) {
        if (valeur > m[montant - 2])
            return false;
        m[montant] = valeur;
    } else {
        double& deductible = m[montant + 2];
        const bool entiere = deductible != 0 && deductible == m[montant];
        m[montant] = valeur;
        if (ligne.typeCalcul == TypeCalculCout::MinimumGaranti)
            deductible = std::min(valeur, plafond(montant, regles));
        else if (entiere || deductible > valeur || (deductible == 0 && ligne.deductible))
            deductible = valeur;
    }
    total(ligne, regles);
    return true;
}

void computeSalaires(LignesDeCout& lignes, const ReglesDeCout& regles)
{
    std::map<QString, std::vector<LigneDeCout*>> natures;
    for (LigneDeCout& ligne : lignes) {
        if (!ligne.estVide() && isComputed(ligne))
            natures[ligne.nature.text()].push_back(&ligne);
    }
    for (const auto& [code, siennes] : natures)
        computeNature(siennes, regles);
}

void computeCouts(LignesDeCout& lignes, const ReglesDeCout& regles)
{
    computeSalaires(lignes, regles);
    totalLignes(lignes, regles);
}

void totalLignes(LignesDeCout& lignes, const ReglesDeCout& regles)
{
    for (LigneDeCout& ligne : lignes) {
        if (ligne.typeCalcul == TypeCalculCout::MinimumGaranti) {
            for (const Montant montant : {BudgetIndividuel, Budget, ReelIndividuel, Reel}) {
                if (estTotal(montant) == bool(ligne.collectif))
                    ligne.montants[montant + 2] =
                        std::min(ligne.montants[montant], plafond(montant, regles));
            }
        }
        total(ligne, regles);
    }
}

std::vector<double> partage(double total, std::span<const double> poids)
{
    std::vector<double> parts(poids.size());
    if (parts.empty())
        return parts;
    const double somme = std::accumulate(poids.begin(), poids.end(), 0.0);
    if (somme == 0) {
        parts.front() = total;
        return parts;
    }
    double reste = total;
    std::size_t derniere = 0;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        if (poids[i] == 0)
            continue;
        reste -= parts[i] = arrondi(total * poids[i] / somme);
        derniere = i;
    }
    parts[derniere] = arrondi(parts[derniere] + reste);
    return parts;
}

LignesDeCout sansPaye(LignesDeCout lignes)
{
    for (LigneDeCout& ligne : lignes) {
        for (int montant = 0; montant < NombreDeMontants; ++montant) {
            if (ligne.isPaye(montant))
                ligne.montants[montant] = 0;
        }
    }
    return lignes;
}

MontantsDeCout totalDe(const LignesDeCout& lignes)
{
    MontantsDeCout total{};
    for (const LigneDeCout& ligne : lignes) {
        for (std::size_t i = 0; i < total.size() && !ligne.estVide(); ++i)
            total[i] += ligne.montants[i];
    }
    return total;
}

std::vector<RegroupementDeCouts> regroupe(const LignesDeCout& lignes)
{
    std::vector<RegroupementDeCouts> groupes;
    for (const LigneDeCout& ligne : lignes) {
        if (ligne.estVide() || ligne.regroupement.isBlank() || ligne.estNulle())
            continue;
        auto groupe = std::ranges::find(groupes, ligne.regroupement, &RegroupementDeCouts::code);
        if (groupe == groupes.end())
            groupe = groupes.insert(
                groupe, {ligne.regroupement,
                         intituleGRH(TypeTableGRH::RegroupementNatures, ligne.regroupement)});
        for (std::size_t i = 0; i < groupe->montants.size(); ++i)
            groupe->montants[i] += ligne.montants[i];
    }
    return groupes;
}

int refusDesCouts(const LignesDeCout& lignes, bool avecCadre)
{
    for (std::size_t i = 0; i < lignes.size(); ++i) {
        const LigneDeCout& ligne = lignes[i];
        if (ligne.estVide())
            continue;
        if (ligne.typeFinancement.isBlank() || ligne.organisme.isBlank() ||
            (avecCadre && ligne.cadre.isBlank()))
            return SansFinancement;
        if (std::any_of(lignes.begin() + i + 1, lignes.end(), [&](const LigneDeCout& autre) {
                return ligne.memeQue(autre) && ligne.cadre == autre.cadre;
            }))
            return EnDouble;
    }
    return 0;
}

LignesDeCout coutsDuStage(const ShortString<10>& stage)
{
    LignesDeCout lignes;
    const auto fichier = openFile<F_STAGENATURESCOUTS>();
    PrepareCleNatureCoutStage(*fichier, stage, "", 0);
    for (const auto& r : recordsOf(fichier, 1, &F_STAGENATURESCOUTS::ST_Code)) {
        LigneDeCout& ligne = lignes.emplace_back(
            lue(r.IdStageNaturesCouts, r.SNC_CodeNatureCout, r.SNC_TypeIndColl));
        ligne.regroupement = r.SNC_CodeRegroupementCout;
        ligne.typeFinancement = r.SNC_TypeFinancement;
        ligne.organisme = r.SNC_OrganismeFinancement;
        takeBudget(ligne, r.SNC_MontantBudgete, r.SNC_MontantDeductible);
    }
    return lignes;
}

LignesDeCout coutsDeLaSession(const ShortString<10>& session)
{
    LignesDeCout lignes;
    const auto fichier = openFile<F_FORMNATURESCOUTS>();
    PrepareCleNatureCout(*fichier, session, "", 0);
    for (const auto& r : recordsOf(fichier, 1, &F_FORMNATURESCOUTS::FO_Code)) {
        LigneDeCout& ligne =
            lignes.emplace_back(lue(r.IdFormNaturesCouts, r.FNC_CodeNatureCout, r.FNC_TypeIndColl));
        ligne.regroupement = r.FNC_CodeRegroupementCout;
        ligne.typeFinancement = r.FNC_TypeFinancement;
        ligne.organisme = r.FNC_OrganismeFinancement;
        takeBudget(ligne, r.FNC_MontantBudgete, r.FNC_MontantBudgeteDeductible);
        ligne.montants[Reel] = arrondi(r.FNC_MontantReel);
        ligne.montants[ReelDeductible] = arrondi(r.FNC_MontantReelDeductible);
        ligne.montants[ReelIndividuel] = arrondi(r.FNC_MontantIndReel);
        ligne.montants[ReelIndividuelDeductible] = arrondi(r.FNC_MontantIndReelDeductible);
    }
    return lignes;
}

LignesDeCout coutsDuParticipant(int participant)
{
    LignesDeCout lignes;
    const auto fichier = openFile<F_PARTICNATURESCOUTS>();
    PrepareCleNatureCoutParticipant(*fichier, participant, "", 0);
    for (const auto& r : recordsOf(fichier, 1, &F_PARTICNATURESCOUTS::PA_IdPartic)) {
        LigneDeCout& ligne =
            lignes.emplace_back(lue(r.IdParticNaturesCouts, r.PNC_CodeNatureCout, 0));
        ligne.regroupement = r.PNC_CodeRegroupementCout;
        ligne.typeFinancement = r.PNC_TypeFinancement;
        ligne.organisme = r.PNC_OrganismeFinancement;
        ligne.cadre = r.PNC_CadreFonctionnement;
        ligne.montants[ReelIndividuel] = arrondi(r.PNC_MontantReel);
        ligne.montants[ReelIndividuelDeductible] = arrondi(r.PNC_MontantReelDeductible);
    }
    return lignes;
}

bool writeCoutsDuStage(const ShortString<10>& stage, const LignesDeCout& lignes)
{
    auto rows = stockees<F_STAGENATURESCOUTS>(lignes, [&](const LigneDeCout& ligne) {
        F_STAGENATURESCOUTS r;
        r.ST_Code = stage;
        r.SNC_CodeNatureCout = ligne.nature;
        r.SNC_CodeRegroupementCout = ligne.regroupement;
        r.SNC_TypeIndColl = ligne.collectif;
        r.SNC_Deductible = ligne.deductible;
        r.SNC_MontantBudgete = budgetStocke(ligne, false);
        r.SNC_MontantDeductible = budgetStocke(ligne, true);
        r.SNC_TypeFinancement = ligne.typeFinancement;
        r.SNC_OrganismeFinancement = ligne.organisme;
        return r;
    });
    const auto fichier = openFile<F_STAGENATURESCOUTS>();
    PrepareCleNatureCoutStage(*fichier, stage, "", 0);
    return replaceGroupe(
        fichier, 1, [&](const auto& r) { return r.ST_Code == stage; }, rows);
}

bool writeCoutsDeLaSession(const ShortString<10>& session, const LignesDeCout& lignes)
{
    auto rows = stockees<F_FORMNATURESCOUTS>(lignes, [&](const LigneDeCout& ligne) {
        F_FORMNATURESCOUTS r;
        r.FO_Code = session;
        r.FNC_CodeNatureCout = ligne.nature;
        r.FNC_CodeRegroupementCout = ligne.regroupement;
        r.FNC_TypeIndColl = ligne.collectif;
        r.FNC_Deductible = ligne.deductible;
        r.FNC_MontantBudgete = budgetStocke(ligne, false);
        r.FNC_MontantBudgeteDeductible = budgetStocke(ligne, true);
        r.FNC_MontantReel = arrondi(ligne.montants[Reel]);
        r.FNC_MontantReelDeductible = arrondi(ligne.montants[ReelDeductible]);
        r.FNC_MontantIndReel = arrondi(ligne.montants[ReelIndividuel]);
        r.FNC_MontantIndReelDeductible = arrondi(ligne.montants[ReelIndividuelDeductible]);
        r.FNC_TypeFinancement = ligne.typeFinancement;
        r.FNC_OrganismeFinancement = ligne.organisme;
        return r;
    });
    const auto fichier = openFile<F_FORMNATURESCOUTS>();
    PrepareCleNatureCout(*fichier, session, "", 0);
    return replaceGroupe(
        fichier, 1, [&](const auto& r) { return r.FO_Code == session; }, rows);
}

bool writeCoutsDuParticipant(int participant, const LignesDeCout& lignes)
{
    auto rows = stockees<F_PARTICNATURESCOUTS>(lignes, [&](const LigneDeCout& ligne) {
        F_PARTICNATURESCOUTS r;
        r.PA_IdPartic = participant;
        r.PNC_CodeNatureCout = ligne.nature;
        r.PNC_CodeRegroupementCout = ligne.regroupement;
        r.PNC_Deductible = ligne.deductible;
        r.PNC_MontantReel = arrondi(ligne.montants[ReelIndividuel]);
        r.PNC_MontantReelDeductible = arrondi(ligne.montants[ReelIndividuelDeductible]);
        r.PNC_CadreFonctionnement = ligne.cadre;
        r.PNC_TypeFinancement = ligne.typeFinancement;
        r.PNC_OrganismeFinancement = ligne.organisme;
        return r;
    });
    const auto fichier = openFile<F_PARTICNATURESCOUTS>();
    PrepareCleNatureCoutParticipant(*fichier, participant, "", 0);
    return replaceGroupe(
        fichier, 1, [&](const auto& r) { return r.PA_IdPartic == participant; }, rows);
}

} // namespace ravo
