#include "core/payroll/calculation/model_application.h"

#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/payroll/calculation/calculation_context.h"
#include "core/payroll/calculation/trial_calculation.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

void setActive(F_BNSSAL& ligne, bool active)
{
    ligne.RB_Rub_.Mode_Active = ligne.RB_Rub_.Sal_Active = active;
    if (!active)
        ligne.RB_Rub_.Valeur_MontantSal = 0;
}

void setActive(F_COTSAL& ligne, bool active)
{
    ligne.CB_Rub_.Mod_Active = ligne.CB_Rub_.Sal_Active = active;
    if (!active)
        ligne.CB_Rub_.Valeurs_ = {};
}

// False when there is no line to change.
template <typename Line>
bool store(Class_BulletinSalarie& bulletin, Line* ligne, bool active)
{
    if (!ligne)
        return false;
    setActive(*ligne, active);
    return BSal_x_ecr_rub_sal(bulletin, *ligne);
}

bool addLine(Class_BulletinSalarie& bulletin, const Class_BulletinModele& modele, int rubrique)
{
    if (modele.LireLigne<F_COTMOD>(rubrique))
        return store(bulletin, BSal_x_Free_rub_sal<F_COTSAL>(bulletin, rubrique), true);
    if (modele.LireLigne<F_BNSMOD>(rubrique))
        return store(bulletin, BSal_x_Free_rub_sal<F_BNSSAL>(bulletin, rubrique), true);
    return true;
}

bool isTyped(const LigneBulletin& ligne)
{
    for (int element = 0; ligne.estActive() && ligne.has(Element(element)); ++element) {
        if (Element(element) == Element::Assiette)
            continue;
        const Operand& operande = ligne.operande(Element(element));
        if (operande.isEntered() && (operande.isCode() || operande.value() != 0))
            return true;
    }
    return false;
}

// A cumul that starts with a default of its own under the former model, or under the new one, takes
// the new one, unless something was typed there.
void changeDefautsDesCumuls(TBaseF& set, DonneesDePaie& donnees, int ancien, int modele)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set);
    std::set<QString> propres;
    for (const F_CSTBMOD& defaut : records(donnees.file<F_CSTBMOD>(), 1)) {
        if (defaut.CBM_CodeBMod == ancien || defaut.CBM_CodeBMod == modele)
            propres.insert(defaut.CBM_CodeConstante.text());
    }
    for (const auto& [numero, constante] : donnees.constantesDesCumuls()) {
        const F_CUMSAL* const cumul = propres.contains(constante.CT_Code.text())
                                          ? CSAL_X_Lire_Cum_sal(cumuls, numero)
                                          : nullptr;
        if (!cumul || cumul->VB_.ElementCum != defautDuCumul(donnees, constante, ancien))
            continue;
        F_CUMSAL change = *cumul;
        change.VB_.ElementCum = defautDuCumul(donnees, constante, modele);
        CSAL_X_Ecr_Cum_Sal(cumuls, change);
    }
}

constexpr QStringView PayslipFull = u"CAL05";
constexpr QStringView EmployeeHeld = u"CAL06";
constexpr QStringView EmployeeNotWritten = u"CAL07";

QString about(QStringView text, const F_RENSSAL& fiche)
{
    return programText(text).arg(matriculeEtNom(fiche));
}

} // namespace

QString editBulletin(TBaseF& set, const ChangementDeBulletin& change, bool aRecalculer)
{
    const auto salarie = set.add<F_SAL>();
    const auto fiche = set.add<F_RENSSAL>();
    const RecordLock lock(salarie);
    const bool read = LIRE_SAL(set, salarie->SA_No_Salarie, LireSal::Fiche | LireSal::Bulletin);
    if (!lock || !read)
        return about(lock ? EmployeeNotWritten : EmployeeHeld, *fiche);
    const auto before = montantsDuBulletin(set);
    if (!change(Get_PBulletinSalarie(set)))
        return about(PayslipFull, *fiche);

    // The totals would hold an amount that none of the lines shows.
    aRecalculer = (aRecalculer || montantsDuBulletin(set) != before) && isCalculated(*salarie);
    if (aRecalculer)
        setBackToCalculate(*fiche);
    const ResultatEcriture stored =
        aRecalculer ? saveSalarie(set, LireSal::Bulletin)
                    : ecrire_Sal_0(set, salarie->SA_No_Salarie, LireSal::Bulletin);
    return stored ? QString() : about(EmployeeNotWritten, *fiche);
}

std::set<int> rubriquesDuModele(const Class_BulletinModele& modele)
{
    std::set<int> rubriques;
    for (const F_BNSMOD* ligne : modele.lignes<F_BNSMOD>()) {
        if (ligne->RM_Rubrique_.ModeActive)
            rubriques.insert(ligne->RM_Numero);
    }
    for (const F_COTMOD* ligne : modele.lignes<F_COTMOD>()) {
        if (ligne->CM_Rubrique_.ModeActive)
            rubriques.insert(ligne->CM_Numero);
    }
    return rubriques;
}

std::set<int> rubriquesIssuesDuModele(const Class_BulletinSalarie& bulletin)
{
    std::set<int> rubriques;
    for (const F_BNSSAL* ligne : bulletin.lignes<F_BNSSAL>()) {
        if (ligne->RB_Rub_.Mode_Active)
            rubriques.insert(ligne->RB_Numero);
    }
    for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>()) {
        if (ligne->CB_Rub_.Mod_Active)
            rubriques.insert(ligne->CB_Numero);
    }
    return rubriques;
}

bool BMOD_AppliqueModeleAuBulletin(Class_BulletinSalarie& bulletin,
                                   const Class_BulletinModele& modele,
                                   const ChangementModele& changement)
{
    // Removing comes first, since it may make room.
    for (const int rubrique : changement.retirees) {
        if (changement.ajoutees.contains(rubrique))
            continue;
        store(bulletin, BSal_x_Lire_rub_sal<F_BNSSAL>(bulletin, rubrique), false);
        store(bulletin, BSal_x_Lire_rub_sal<F_COTSAL>(bulletin, rubrique), false);
    }
    bool complete = true;
    for (const int rubrique : changement.ajoutees)
        complete = addLine(bulletin, modele, rubrique) && complete;
    return complete;
}

bool changeDeModele(TBaseF& set, int modele)
{
    const auto donnees =
        set.owner() ? donneesDePaie(*set.owner()) : std::make_shared<DonneesDePaie>();
    const DonneesDePaie::Modele* stored = donnees->modele(modele);
    const Class_BulletinModele none;
    const Class_BulletinModele& lignes = stored ? stored->lignes : none;

    if (const int ancien = set.add<F_SAL>()->SA_Bulletin; ancien != modele)
        changeDefautsDesCumuls(set, *donnees, ancien, modele);
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(set);
    return BMOD_AppliqueModeleAuBulletin(
        bulletin, lignes, {rubriquesDuModele(lignes), rubriquesIssuesDuModele(bulletin)});
}

std::vector<F_RUB> rubriquesRetirees(TBaseF& set, int modele)
{
    const auto donnees =
        set.owner() ? donneesDePaie(*set.owner()) : std::make_shared<DonneesDePaie>();
    const DonneesDePaie::Modele* stored = donnees->modele(modele);
    if (!stored)
        return {};
    const std::set<int> siennes = rubriquesDuModele(stored->lignes);
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(set);
    std::vector<F_RUB> retirees;
    for (const F_RUB* rubrique : donnees->rubriquesActives()) {
        if (siennes.contains(rubrique->RU_Rubrique) &&
            !LigneBulletin(bulletin, *rubrique).estActive())
            retirees.push_back(*rubrique);
    }
    return retirees;
}

std::vector<F_RUB> rubriquesSaisies(TBaseF& set)
{
    const auto donnees =
        set.owner() ? donneesDePaie(*set.owner()) : std::make_shared<DonneesDePaie>();
    std::vector<F_RUB> saisies;
    for (const F_RUB* rubrique : donnees->rubriquesActives()) {
        if (isTyped(LigneBulletin(Get_PBulletinSalarie(set), *rubrique)))
            saisies.push_back(*rubrique);
    }
    return saisies;
}

QStringList salariesAvecSaisie(const TDescripteurBase* bases, std::optional<int> modele,
                               const F_RUB& rubrique)
{
    QStringList salaries;
    TBaseF set(nullptr, bases);
    for (const F_SAL& salarie : records(set.add<F_SAL>(), 1)) {
        if (salarie.SA_Bulletin == modele.value_or(salarie.SA_Bulletin) &&
            LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Bulletin) &&
            isTyped(LigneBulletin(Get_PBulletinSalarie(set), rubrique)))
            salaries << matriculeEtNom(salarie);
    }
    return salaries;
}

bool initialiseCumulsDuSalarie(TBaseF& set, int modele)
{
    const auto donnees =
        set.owner() ? donneesDePaie(*set.owner()) : std::make_shared<DonneesDePaie>();
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set);
    for (const auto& [numero, constante] : donnees->constantesDesCumuls()) {
        const bool isBankShare = numero == Cumul::NetBanque1 || numero == Cumul::NetBanque2;
        if ((!constante.CT_Constante1.isEntered() && !isBankShare) || isWorkedOutLast(constante))
            continue;
        F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, numero);
        if (!cumul)
            return false;
        if (cumul->VB_.ElementCum.isEntered())
            continue;
        cumul->VB_.ElementCum = defautDuCumul(*donnees, constante, isBankShare ? 0 : modele);
        CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
    }
    return true;
}

QString propageModele(const TDescripteurBase* bases, int code, const Class_BulletinModele& modele,
                      const ChangementModele& changement, bool aRecalculer)
{
    TBaseF set(nullptr, bases);
    for (const F_SAL& salarie : records(set.add<F_SAL>(), 1)) {
        if (salarie.SA_Bulletin != code)
            continue;
        const auto applique = [&](Class_BulletinSalarie& bulletin) {
            return BMOD_AppliqueModeleAuBulletin(bulletin, modele, changement);
        };
        const QString failure = editBulletin(set, applique, aRecalculer);
        if (!failure.isEmpty())
            return failure;
    }
    return {};
}

bool BMOD_PropageModeleAuxSalaries(int modele, const ChangementModele& changement, bool aRecalculer)
{
    DonneesDePaie donnees;
    const DonneesDePaie::Modele* stored = donnees.modele(modele);
    if (!stored)
        return false;

    Transaction transaction;
    const QString failure = propageModele(nullptr, modele, stored->lignes, changement, aRecalculer);
    if (failure.isEmpty())
        return transaction.commit();
    transaction.rollback();
    reportRefusal(failure);
    return false;
}

} // namespace ravo
