#include "core/payroll/parameters/item_usage.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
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
    Nature = 396,
    DejaPayee = 739,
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

bool replaceInModel(int modele, int nouvelle, int ancienne)
{
    Class_BulletinModele lignes;
    if (!readModel(lignes, modele))
        return false;
    const auto held = lignes.LireLigne<F_COTMOD>(ancienne)->CM_Rubrique_;
    lignes.remove<F_COTMOD>(ancienne);
    auto* ligne = BMOD_X_Free_rub_Mod<F_COTMOD>(lignes, nouvelle);
    if (!ligne)
        return false;
    ligne->CM_Rubrique_ = held;
    return lignes.EcrireFichier(lignes.key());
}

// --- Payslips

// False when there is no room.
bool replaceOnPayslip(Class_BulletinSalarie& bulletin, int nouvelle, int ancienne)
{
    const F_COTSAL* held = BSal_x_Lire_rub_sal<F_COTSAL>(bulletin, ancienne);
    if (!held || !held->CB_Rub_.Sal_Active)
        return true;
    F_COTSAL former = *held;
    former.CB_Rub_.Sal_Active = 0;
    const auto typed = former.CB_Rub_;
    BSal_x_ecr_rub_sal(bulletin, former);

    F_COTSAL* ligne = BSal_x_Free_rub_sal<F_COTSAL>(bulletin, nouvelle);
    if (!ligne)
        return false;
    auto& rub = ligne->CB_Rub_;
    rub.Mod_Active = typed.Mod_Active;
    rub.Sal_Active = 1;
    rub.Elements_ = typed.Elements_;
    rub.Plafond = typed.Plafond;
    rub.Plancher = typed.Plancher;
    rub.RapportTB = typed.RapportTB;
    rub.RapportTC = typed.RapportTC;
    rub.Base = typed.Base;
    return BSal_x_ecr_rub_sal(bulletin, *ligne);
}

// Answers whether an employee has a line of the item, without reading his whole payslip.
class LineProbe {
public:
    LineProbe(const F_RUB& rubrique, const TDescripteurBase* bases)
        : rubrique_(rubrique), bruts_(openFile<F_BNSSAL>(bases)),
          cotisations_(openFile<F_COTSAL>(bases))
    {
    }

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
    File<F_BNSSAL> bruts_;
    File<F_COTSAL> cotisations_;
};

// The year's totals of a company that began in mid-year belong to no closed payslip.
bool carriesPastAmounts(const F_RUB& rubrique, const TDescripteurBase* bases = nullptr)
{
    const int code = rubrique.RU_Rubrique;
    return isContribution(rubrique)
               ? anyRecord<F_COTSAL>(
                     [=](const F_COTSAL& ligne) {
                         const auto& totaux = ligne.CB_Rub_;
                         return ligne.CB_Numero == code &&
                                (totaux.Montantsal_.Annee != 0 || totaux.Montantpar_.Annee != 0);
                     },
                     bases)
               : anyRecord<F_BNSSAL>(
                     [=](const F_BNSSAL& ligne) {
                         return ligne.RB_Numero == code && ligne.RB_Rub_.Val_Monsal_annee != 0;
                     },
                     bases);
}

// What each line of entries takes of the items, the employee's amounts apart from the employer's.
using Prises = std::map<int, F_MOD>;
std::map<std::tuple<int, int, int>, Prises>
prisesDesEcritures(const TDescripteurBase* bases = nullptr)
{
    std::map<std::tuple<int, int, int>, Prises> lignes;
    for (const F_MOD& montant : records(openFile<F_MOD>(bases), 1)) {
        if (montant.MO_TypeModelisation == 0 && montant.MO_TypeElement <= 1)
            lignes[{montant.MO_NoLien, montant.MO_NoLigne, montant.MO_TypeElement}]
                  [montant.MO_CodeElement.text().toInt()] = montant;
    }
    return lignes;
}

// The other active contributions of the fund.
std::vector<int> autresDeLaCaisse(const F_RUB& cotisation, const TDescripteurBase* bases = nullptr)
{
    std::vector<int> autres;
    for (const F_RUB& autre : records(openFile<F_RUB>(bases), 1)) {
        if (isContribution(autre) && autre.RU_activite && autre.RU_Caisse == cotisation.RU_Caisse &&
            autre.RU_Rubrique != cotisation.RU_Rubrique)
            autres.push_back(autre.RU_Rubrique);
    }
    return autres;
}

constexpr bool isBaseCotisee(Element element)
{
    return element == Element::Base || element == Element::BaseCotisation;
}

std::vector<F_CST_RUBRIQUE> sommesQuiPrennent(int source, int sans, bool remplace)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, source);
    const bool hasSharedBase = found(SCHERCHER(rubriques, 2)) && isContribution(*rubriques);
    std::vector<F_CST_RUBRIQUE> prises;
    std::set<QString> completes;
    for (const F_CST_RUBRIQUE& ligne : records(openFile<F_CST_RUBRIQUE>(), 1)) {
        if (ligne.CRB_CodeRubrique == source)
            prises.push_back(ligne);
        else if (ligne.CRB_CodeRubrique == sans)
            completes.insert(ligne.CRB_CodeConstante.text());
    }
    std::erase_if(prises, [&](const F_CST_RUBRIQUE& ligne) {
        return completes.contains(ligne.CRB_CodeConstante.text()) ||
               (!remplace && hasSharedBase && isBaseCotisee(Element(ligne.CRB_Element)));
    });
    return prises;
}

// --- Uses

// The message that says where to go, by the file that uses the item.
int refusalOf(const Emploi& emploi)
{
    static const std::map<const TableDescription*, Refus> refusals{
        {&F_BNSMOD::table(), Modele},
        {&F_COTMOD::table(), Modele},
        {&F_BNSSAL::table(), Bulletin},
        {&F_COTSAL::table(), Bulletin},
        {&F_HBNS::table(), DejaPayee},
        {&F_HCOT::table(), DejaPayee},
        {&F_MOD::table(), Comptabilite},
        {&F_PAI::table(), CalculEnvers},
        {&F_GHR::table(), Nature},
        {&F_ACUMULERGHR::table(), Nature},
        {&F_CST_RUBRIQUE::table(), Constante}};
    const auto refusal = refusals.find(emploi.table);
    return refusal == refusals.end() ? MessageStandard::FicheUtilisee : int(refusal->second);
}

// Changes the open payslip of each employee who has a line of the item. Answers what went wrong.
QString editBulletinsAvec(const F_RUB& rubrique, const ChangementDeBulletin& change,
                          bool aRecalculer = false, const TDescripteurBase* bases = nullptr)
{
    const Sablier sablier;
    const LineProbe hasLine(rubrique, bases);
    TBaseF set(nullptr, bases);
    for (const F_SAL& salarie : records(set.add<F_SAL>(), 1)) {
        if (!hasLine(salarie))
            continue;
        const QString failure = editBulletin(set, change, aRecalculer);
        if (!failure.isEmpty())
            return failure;
    }
    return {};
}

bool reportIfRefused(const QString& failure)
{
    if (!failure.isEmpty())
        reportRefusal(failure);
    return failure.isEmpty();
}

bool isBreakdownOf(const F_VAN& ligne, int rubrique)
{
    return ligne.VA_Ventilation == GenreVentilation::Rubrique && ligne.RU_Rubrique == rubrique;
}

} // namespace

std::set<int> modelesDeLaRubrique(const F_RUB& rubrique, const TDescripteurBase* bases)
{
    const auto bruts = openFile<F_BNSMOD>(bases);
    const auto cotisations = openFile<F_COTMOD>(bases);
    const auto modeles = openFile<F_BMOD>(bases);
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
    const ReadGuard reads;
    std::vector<int> changed;
    std::ranges::set_symmetric_difference(modelesDeLaRubrique(rubrique), modeles,
                                          std::back_inserter(changed));
    return !reads.failed() && std::ranges::all_of(changed, [&](int modele) {
        const bool holds = modeles.contains(modele);
        ChangementModele changement;
        (holds ? changement.ajoutees : changement.retirees).insert(rubrique.RU_Rubrique);
        return changeModel(modele, rubrique, holds) &&
               BMOD_PropageModeleAuxSalaries(modele, changement, aRecalculer);
    });
}

QStringList valeursSaisies(const std::set<int>& modeles, const std::set<int>& rubriques)
{
    QStringList found;
    FileOwner owner;
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        if (rubriques.empty() || !modeles.contains(salarie.SA_Bulletin) ||
            !LIRE_SAL(owner.files(), salarie.SA_No_Salarie, LireSal::Bulletin))
            continue;
        for (const F_RUB& rubrique : rubriquesSaisies(owner.files())) {
            if (rubriques.contains(rubrique.RU_Rubrique))
                found << matriculeEtNom(salarie) + " : " + rubrique.RU_Intitule;
        }
    }
    return found;
}

QString clearMonthAmounts(const F_RUB& rubrique, const TDescripteurBase* bases)
{
    const auto clear = [&](Class_BulletinSalarie& bulletin) {
        const LigneBulletin ligne(bulletin, rubrique);
        ligne.resetValues();
        if (F_COTSAL* cotisation = ligne.cotisation())
            cotisation->CB_Rub_.ValeurBase = 0;
        return ligne.store();
    };
    return editBulletinsAvec(rubrique, clear, false, bases);
}

bool clearMonthAmounts(const F_RUB& rubrique)
{
    return reportIfRefused(clearMonthAmounts(rubrique, nullptr));
}

bool prendLaPlace(const F_RUB& nouvelle, const F_RUB& ancienne)
{
    const int pris = nouvelle.RU_Rubrique, laisse = ancienne.RU_Rubrique;
    return std::ranges::all_of(modelesDeLaRubrique(ancienne),
                               [=](int modele) { return replaceInModel(modele, pris, laisse); }) &&
           reportIfRefused(editBulletinsAvec(
               ancienne,
               [=](Class_BulletinSalarie& bulletin) {
                   return replaceOnPayslip(bulletin, pris, laisse);
               },
               true));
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
    const Sablier sablier;
    std::optional<Emploi> emploi = premierEmploi(rubrique);
    if (!emploi && carriesPastAmounts(rubrique))
        emploi = Emploi{&F_HBNS::table(), {}};
    if (!emploi)
        return true;
    const int refusal = refusalOf(*emploi);
    const QString ou = emploi->fiche.isEmpty() ? QString() : " (" + emploi->fiche + ')';
    MAIN_AfficheMessage(refusal == Constante ? boiteConstantes : Boite::Information, refusal,
                        QString::number(rubrique.RU_Rubrique) + ou);
    return false;
}

bool estDansUnBulletinClos(const F_RUB& rubrique, const TDescripteurBase* bases)
{
    const Sablier sablier;
    const int code = rubrique.RU_Rubrique;
    return carriesPastAmounts(rubrique, bases) ||
           (isContribution(rubrique)
                ? anyRecord<F_HCOT>([=](const F_HCOT& ligne) { return ligne.HC_Rubrique == code; },
                                    bases)
                : anyRecord<F_HBNS>([=](const F_HBNS& ligne) { return ligne.HB_Rubrique == code; },
                                    bases));
}

QStringList sommesSans(int rubrique, int source, bool remplace)
{
    QStringList codes;
    for (const F_CST_RUBRIQUE& ligne : sommesQuiPrennent(source, rubrique, remplace))
        codes << ligne.CRB_CodeConstante.text().trimmed();
    return codes;
}

bool joinsSommes(int rubrique, int source, bool remplace)
{
    const auto sommes = openFile<F_CST_RUBRIQUE>();
    return std::ranges::all_of(sommesQuiPrennent(source, rubrique, remplace),
                               [&](F_CST_RUBRIQUE ligne) {
                                   ligne.CRB_CodeRubrique = rubrique;
                                   *sommes = ligne;
                                   sommes.setRecordNumber(0);
                                   return written(SCREER(sommes));
                               });
}

bool suitSaCaisse(const F_RUB& cotisation, int ancienneCaisse, const TDescripteurBase* bases)
{
    const std::vector<int> autres = autresDeLaCaisse(cotisation, bases);
    if (cotisation.RU_Caisse == ancienneCaisse || autres.empty())
        return true;
    const int code = cotisation.RU_Rubrique;
    const auto lignes = prisesDesEcritures(bases);
    std::set<int> reprises; // whose amounts a line of the new fund takes
    for (const auto& [cle, prises] : lignes) {
        if (std::ranges::all_of(autres, [&](int autre) { return prises.contains(autre); }))
            reprises.insert(std::get<2>(cle));
    }
    const auto montants = openFile<F_MOD>(bases);
    for (const auto& [cle, prises] : lignes) {
        const bool shared =
            std::ranges::any_of(autres, [&](int autre) { return prises.contains(autre); });
        if (shared || !prises.contains(code) || !reprises.contains(std::get<2>(cle)))
            continue;
        if (!readAt(montants, prises.at(code).NoEnreg) || !written(SDETRUIRE(montants)))
            return false;
    }
    return comptabiliseCotisation(cotisation, bases);
}

bool revoitSesDeclarations(const F_RUB& cotisation, const F_RUB& ancienne,
                           const TDescripteurBase* bases)
{
    return (cotisation.RU_Caisse == ancienne.RU_Caisse &&
            cotisation.RU_CodeDUCS == ancienne.RU_CodeDUCS &&
            cotisation.RU_GroupeInterneDUCS == ancienne.RU_GroupeInterneDUCS) ||
           marqueTousBulletinsARevoir(bases);
}

bool comptabiliseCotisation(const F_RUB& cotisation, const TDescripteurBase* bases)
{
    if (!isContribution(cotisation) || cotisation.RU_Caisse == 0)
        return true;
    const std::vector<int> autres = autresDeLaCaisse(cotisation, bases);
    const auto montants = openFile<F_MOD>(bases);
    const auto lignes = prisesDesEcritures(bases);
    return autres.empty() || std::ranges::all_of(lignes, [&](const auto& ligne) {
               const Prises& prises = ligne.second;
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

bool laisseSonCodeMemo(F_RUB& nouvelle, const TDescripteurBase* bases)
{
    const QString memo = nouvelle.RU_CodeMemo;
    const std::array uniques{memoAcompte, memoPret, memoNetSocial, memoHeuresExonerees};
    if (std::ranges::find(uniques, memo) == uniques.end())
        return false;
    for (const F_RUB& autre : records(openFile<F_RUB>(bases), 1)) {
        if (autre.RU_activite && autre.RU_Rubrique != nouvelle.RU_Rubrique &&
            autre.RU_CodeMemo.text() == memo) {
            nouvelle.RU_CodeMemo.clear();
            return true;
        }
    }
    return false;
}

bool numeroOrdreLibre(const F_RUB& rubrique, const TDescripteurBase* bases)
{
    const auto autres = openFile<F_RUB>(bases);
    PrepareCleRubriqueOrdre(*autres, rubrique.RU_type, rubrique.RU_NoDOrdre);
    for (const F_RUB& autre :
         recordsOf(autres, DonneIndexParcours(true), &F_RUB::RU_type, &F_RUB::RU_NoDOrdre)) {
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
    for (const F_RUB& suivante : recordsOf(rubriques, DonneIndexParcours(true), &F_RUB::RU_type)) {
        if (suivante.RU_NoDOrdre > dernier + 1)
            break;
        dernier = suivante.RU_NoDOrdre;
    }
    return dernier + 1;
}

} // namespace ravo
