#include "core/payroll/parameters/item_usage.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/calculation/formulas.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/events/event_records.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int boiteConstantes = 1120;
enum Refus {
    Constante = 148,
    Modele = 149,
    Bulletin = 150,
    Comptabilite = 151,
    CalculEnvers = 394,
    Nature = 396
};

bool isContribution(const F_RUB& rubrique)
{
    return rubrique.RU_type == RubriqueCotisation;
}

// --- Models

bool readModel(Class_BulletinModele& lignes, int modele)
{
    const auto modeles = openFile<F_BMOD>();
    PrepareCleBulletinModele(*modeles, modele);
    return found(SCHERCHER(modeles, 1)) && lignes.LireFichier(BMOD_DonneCompteurNumero(*modeles));
}

bool addLine(Class_BulletinModele& lignes, const F_RUB& rubrique)
{
    if (isContribution(rubrique)) {
        if (auto* ligne = BMOD_X_Free_rub_Mod<F_COTMOD>(lignes, rubrique.RU_Rubrique))
            ligne->CM_Rubrique_.ModeActive = 1;
    } else if (auto* ligne = BMOD_X_Free_rub_Mod<F_BNSMOD>(lignes, rubrique.RU_Rubrique)) {
        ligne->RM_Rubrique_.ModeActive = 1;
    }
    return lignes.contains(rubrique.RU_Rubrique);
}

bool changeModel(int modele, const F_RUB& rubrique, bool holds)
{
    Class_BulletinModele lignes;
    if (!readModel(lignes, modele) || (holds && !addLine(lignes, rubrique)))
        return false;
    if (!holds) {
        lignes.remove<F_BNSMOD>(rubrique.RU_Rubrique);
        lignes.remove<F_COTMOD>(rubrique.RU_Rubrique);
    }
    return lignes.EcrireFichier(lignes.key());
}

// --- Payslips

// Answers whether an employee has a line of the item, without reading his whole payslip.
class LineProbe {
public:
    explicit LineProbe(const F_RUB& rubrique) : rubrique_(rubrique) {}

    bool operator()(const F_SAL& salarie) const
    {
        if (isContribution(rubrique_)) {
            cotisations_->SA_No_Salarie = salarie.SA_No_Salarie;
            cotisations_->CB_Numero = rubrique_.RU_Rubrique;
            return found(SCHERCHER(cotisations_, 1));
        }
        bruts_->Sa_No_Salarie = salarie.SA_No_Salarie;
        bruts_->RB_Numero = rubrique_.RU_Rubrique;
        return found(SCHERCHER(bruts_, 1));
    }

private:
    const F_RUB& rubrique_;
    File<F_BNSSAL> bruts_ = openFile<F_BNSSAL>();
    File<F_COTSAL> cotisations_ = openFile<F_COTSAL>();
};

bool takeOffPayslip(TBaseF& set, int rubrique)
{
    const QString failure =
        appliqueAuSalarie(set, Class_BulletinModele(), {.retirees = {rubrique}}, false);
    if (!failure.isEmpty())
        reportRefusal(failure);
    return failure.isEmpty();
}

// --- Settings

bool feedsReverseCalculation(int code)
{
    return std::ranges::any_of(parametresPaie().PP_CalculEnvers_.Modes,
                               [=](const auto& mode) { return mode.Rubrique == code; });
}

bool fedByEvents(int code)
{
    return anyRecord<F_GHR>([=](const F_GHR& nature) { return nature.RU_Rubrique == code; }) ||
           anyRecord<F_ACUMULERGHR>([=](const F_ACUMULERGHR& cumul) {
               return cumul.ACG_Type == VersRubrique && cumul.ACG_Rubrique == code;
           });
}

bool feedsAccounting(int code)
{
    return anyRecord<F_MOD>([=](const F_MOD& montant) {
        return montant.MO_TypeElement <= 1 && montant.MO_CodeElement.text().toInt() == code;
    });
}

QStringList constantsReading(int code)
{
    QStringList constantes;
    const auto lignes = openFile<F_CST_RUBRIQUE>();
    for (const F_CST_RUBRIQUE& ligne : records(lignes, 1)) {
        if (ligne.CRB_CodeRubrique == code)
            constantes << ligne.CRB_CodeConstante.text().trimmed();
    }
    return constantes;
}

struct Emploi {
    Refus refus;
    QString ou = {}; // the first model or employee
};

std::optional<Emploi> firstUse(const F_RUB& rubrique)
{
    const Sablier sablier;
    const int code = rubrique.RU_Rubrique;
    if (feedsReverseCalculation(code))
        return Emploi{CalculEnvers};
    if (fedByEvents(code))
        return Emploi{Nature};
    if (const std::set<int> modeles = modelesDeLaRubrique(rubrique); !modeles.empty())
        return Emploi{Modele, programText(u"CSTMOD").arg(*modeles.begin())};
    const LineProbe hasLine(rubrique);
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (hasLine(salarie))
            return Emploi{Bulletin,
                          programText(u"CSTSAL").arg(salarie.SA_Matricule.text().trimmed())};
    }
    return feedsAccounting(code) ? std::optional(Emploi{Comptabilite}) : std::nullopt;
}

bool isBreakdownOf(const F_VAN& ligne, int rubrique)
{
    return ligne.VA_Ventilation == GenreVentilation::Rubrique && ligne.RU_Rubrique == rubrique;
}

} // namespace

std::set<int> modelesDeLaRubrique(const F_RUB& rubrique)
{
    const auto bruts = openFile<F_BNSMOD>();
    const auto cotisations = openFile<F_COTMOD>();
    const auto modeles = openFile<F_BMOD>();
    std::set<int> codes;
    for (const F_BMOD& modele : records(modeles, 1)) {
        const int compteur = BMOD_DonneCompteurNumero(modele);
        PrepareCleLigneModeleBNS(*bruts, rubrique.RU_Rubrique, compteur);
        PrepareCleLigneModeleCOT(*cotisations, rubrique.RU_Rubrique, compteur);
        if (found(isContribution(rubrique) ? SCHERCHER(cotisations, 2) : SCHERCHER(bruts, 2)))
            codes.insert(modele.BM_Code);
    }
    return codes;
}

bool modeleAccepteRubrique(int modele, const F_RUB& rubrique)
{
    Class_BulletinModele lignes;
    return readModel(lignes, modele) && addLine(lignes, rubrique);
}

bool placeRubriqueDansModeles(const F_RUB& rubrique, const std::set<int>& modeles, bool aRecalculer)
{
    std::vector<int> changed;
    std::ranges::set_symmetric_difference(modelesDeLaRubrique(rubrique), modeles,
                                          std::back_inserter(changed));
    return std::ranges::all_of(changed, [&](int modele) {
        const bool holds = modeles.contains(modele);
        ChangementModele changement;
        (holds ? changement.ajoutees : changement.retirees).insert(rubrique.RU_Rubrique);
        return changeModel(modele, rubrique, holds) &&
               BMOD_PropageModeleAuxSalaries(modele, changement, aRecalculer);
    });
}

bool retireRubriquePartout(const F_RUB& rubrique)
{
    const Sablier sablier;
    const LineProbe hasLine(rubrique);
    TBaseF set;
    for (const F_SAL& salarie : records(set.add<F_SAL>(), 1)) {
        if (hasLine(salarie) && !takeOffPayslip(set, rubrique.RU_Rubrique))
            return false;
    }
    return std::ranges::all_of(modelesDeLaRubrique(rubrique),
                               [&](int modele) { return changeModel(modele, rubrique, false); });
}

std::set<int> rubriquesQuiCitent(const QString& constante)
{
    std::set<int> codes;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        for (const Element element : elementsDUneRubrique) {
            const Operand& operande = operandeDeRubrique(rubrique, element);
            if (operande.isCode() && operande.code().text() == constante)
                codes.insert(rubrique.RU_Rubrique);
        }
    }
    return codes;
}

bool RUB_VerifieSuppression(const F_RUB& rubrique)
{
    if (const std::optional<Emploi> emploi = firstUse(rubrique)) {
        const QString ou = emploi->ou.isEmpty() ? QString() : " (" + emploi->ou + ')';
        MAIN_AfficheMessage(Boite::Information, emploi->refus,
                            QString::number(rubrique.RU_Rubrique) + ou);
        return false;
    }
    const QStringList constantes = constantsReading(rubrique.RU_Rubrique);
    if (!constantes.isEmpty())
        MAIN_AfficheMessage(
            boiteConstantes, Constante,
            QString("%1 : %2").arg(rubrique.RU_Rubrique).arg(constantes.join(", ")));
    return constantes.isEmpty();
}

bool comptabiliseCotisation(const F_RUB& cotisation)
{
    if (!isContribution(cotisation) || cotisation.RU_Caisse == 0)
        return true;
    std::vector<int> autres;
    for (const F_RUB& autre : records(openFile<F_RUB>(), 1)) {
        if (isContribution(autre) && autre.RU_activite && autre.RU_Caisse == cotisation.RU_Caisse &&
            autre.RU_Rubrique != cotisation.RU_Rubrique)
            autres.push_back(autre.RU_Rubrique);
    }
    // What each line takes of the items, the employee's amounts apart from the employer's.
    std::map<std::tuple<int, int, int>, std::map<int, F_MOD>> lignes;
    const auto montants = openFile<F_MOD>();
    for (const F_MOD& montant : records(montants, 1)) {
        if (montant.MO_TypeModelisation == 0 && montant.MO_TypeElement <= 1)
            lignes[{montant.MO_NoLien, montant.MO_NoLigne, montant.MO_TypeElement}]
                  [montant.MO_CodeElement.text().toInt()] = montant;
    }
    return autres.empty() || std::ranges::all_of(lignes, [&](const auto& ligne) {
               const std::map<int, F_MOD>& prises = ligne.second;
               const auto taken = [&](int code) { return prises.contains(code); };
               if (taken(cotisation.RU_Rubrique) || !std::ranges::all_of(autres, taken))
                   return true;
               *montants = prises.at(autres.front());
               montants.setRecordNumber(0);
               montants->MO_CodeElement = QString::number(cotisation.RU_Rubrique);
               return written(SCREER(montants));
           });
}

bool VAN_CopieVentilationsRubrique(int rubrique, int source)
{
    const auto ventilations = openFile<F_VAN>();
    if (rubrique == 0 || source == 0 || !ventilations)
        return true;
    std::vector<F_VAN> lignes;
    for (const F_VAN& ligne : records(ventilations, 1)) {
        if (isBreakdownOf(ligne, source))
            lignes.push_back(ligne);
    }
    return std::ranges::all_of(lignes, [&](const F_VAN& ligne) {
        *ventilations = ligne;
        ventilations.setRecordNumber(0);
        ventilations->RU_Rubrique = rubrique;
        return written(SCREER(ventilations));
    });
}

bool supprimeVentilationsRubrique(int rubrique)
{
    const auto ventilations = openFile<F_VAN>();
    for (const F_VAN& ligne : records(ventilations, 1)) {
        if (isBreakdownOf(ligne, rubrique) && !written(SDETRUIRE(ventilations)))
            return false;
    }
    return true;
}

bool numeroOrdreLibre(const F_RUB& rubrique, const TDescripteurBase* bases)
{
    const auto autres = openFile<F_RUB>(bases);
    PrepareCleRubriqueOrdre(*autres, rubrique.RU_type, rubrique.RU_NoDOrdre);
    for (const F_RUB& autre : recordsFromKey(autres, DonneIndexParcours(true))) {
        if (autre.RU_type != rubrique.RU_type || autre.RU_NoDOrdre != rubrique.RU_NoDOrdre)
            break;
        if (autre.RU_Rubrique != rubrique.RU_Rubrique)
            return false;
    }
    return true;
}

int numeroOrdreApres(int type, int precedent, const TDescripteurBase* bases)
{
    const auto rubriques = openFile<F_RUB>(bases);
    int dernier = precedent;
    PrepareCleRubriqueOrdre(*rubriques, type, precedent + 1);
    for (const F_RUB& suivante : recordsFromKey(rubriques, DonneIndexParcours(true))) {
        if (suivante.RU_type != type)
            break;
        // After a run of consecutive numbers, room is left on both sides.
        if (suivante.RU_NoDOrdre > dernier + 1)
            return dernier == precedent ? dernier + 1 : (dernier + suivante.RU_NoDOrdre + 1) / 2;
        dernier = suivante.RU_NoDOrdre;
    }
    return dernier + 1;
}

} // namespace ravo
