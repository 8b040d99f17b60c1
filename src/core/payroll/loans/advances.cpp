#include "core/payroll/loans/advances.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/parameters/item_usage.h"

#include <cmath>

namespace ravo {

namespace {

bool isOpen(const F_CUM2SAL* acompte)
{
    return isOpened(acompte->VC_Cumul_.EtatAcompte);
}

int slotOf(const F_CUM2SAL* acompte)
{
    return acompte->VC_Numero - NumeroCumul::PremierAcompte;
}

bool isChosen(const F_CUM2SAL* acompte, ChoixAcomptes choix)
{
    return slotOf(acompte) >= 0 && slotOf(acompte) < nombreDAcomptes && choix[slotOf(acompte)];
}

// Null when the payslip has no room for the line.
Byte* activityOfLine(Class_BulletinSalarie& bulletin, const F_RUB& rubrique)
{
    if (rubrique.RU_type == RubriqueCotisation) {
        F_COTSAL* ligne = BSal_x_Free_rub_sal<F_COTSAL>(bulletin, rubrique.RU_Rubrique);
        return ligne ? &ligne->CB_Rub_.Sal_Active : nullptr;
    }
    F_BNSSAL* ligne = BSal_x_Free_rub_sal<F_BNSSAL>(bulletin, rubrique.RU_Rubrique);
    return ligne ? &ligne->RB_Rub_.Sal_Active : nullptr;
}

bool addToPayslip(SalarieEnPaie& salarie, const F_RUB& rubrique, AcomptesIntegres& result)
{
    Byte* active = activityOfLine(salarie.bulletin, rubrique);
    if (!active)
        return false;
    result.ligneActivee = !std::exchange(*active, 1);

    const LigneBulletin ligne(salarie.bulletin, rubrique);
    Operand& montant = ligne.operande(Element::MontantSalarial);
    result.constanteRemplacee = montant.isEntered() && montant.isCode();
    const double before = montant.isTyped() ? montant.value() : 0;
    montant = Operand::ofValue(before + result.total, montant.flags | Operand::Entered);
    return ligne.store();
}

DayNumber jourDuVersement(const F_CUM2SAL& acompte, DayNumber today)
{
    const DayNumber noted = acompte.VC_Cumul_.DateDePaiement;
    return noted != 0 ? noted : today;
}

// Two advances of the same slot and the same day share a record.
bool record(SalarieEnPaie& salarie, const F_CUM2SAL& acompte, DayNumber today)
{
    const auto& slot = acompte.VC_Cumul_;
    if (slot.ValeurAVerser == 0)
        return true;
    F_HCUM key;
    PrepareCleHistoConstante(key, salarie.salarie->SA_No_Salarie, acompte.VC_Numero,
                             jourDuVersement(acompte, today), 0);
    key.SA_Matricule = salarie.salarie->SA_Matricule;
    const auto historique = salarie.donnees.file<F_HCUM>();
    *historique = key;
    const bool exists = found(SCHERCHER(historique, 1));
    if (!exists)
        *historique = key;
    historique->HU_ValeurCumul += slot.ValeurAVerser;
    return written(exists ? SMODIFIER(historique) : SCREER(historique));
}

PieceVersee retenueDuMois(int salarie, int numero)
{
    return {.salarie = salarie,
            .acompte = numero,
            .bulletin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin};
}

void settle(F_CUM2SAL& acompte, Byte etat)
{
    auto& slot = acompte.VC_Cumul_;
    slot.EtatAcompte = etat;
    slot.ElementAVerser = {};
    slot.ValeurAVerser = 0;
    slot.DateDePaiement = 0;
}

// Keeps the employee and reads him first.
AcomptesIntegres allOrNone(SalarieEnPaie& salarie, const std::function<AcomptesIntegres()>& work)
{
    Transaction transaction;
    const RecordLock lock(salarie.salarie);
    if (lock.status() == Status::Locked)
        return {AcomptesIntegres::Verrouille};
    if (!lock || !salarie.read())
        return {AcomptesIntegres::Echec};
    const AcomptesIntegres result = work();
    return result.issue != AcomptesIntegres::Integres || transaction.commit()
               ? result
               : AcomptesIntegres{AcomptesIntegres::Echec};
}

AcomptesIntegres integre(SalarieEnPaie& salarie, const F_RUB& rubrique, ChoixAcomptes choix,
                         DayNumber aujourdhui)
{
    AcomptesIntegres result;
    std::vector<F_CUM2SAL*> open;
    for (F_CUM2SAL* acompte : salarie.cumuls.lignes<F_CUM2SAL>()) {
        if (!isChosen(acompte, choix))
            continue;
        if (isOpen(acompte)) {
            open.push_back(acompte);
            result.total += acompte->VC_Cumul_.ValeurAVerser;
        } else {
            result.ignores.push_back(slotOf(acompte) + 1);
        }
    }
    if (open.empty())
        return {AcomptesIntegres::Aucun};
    if (salarie.salarie->SA_Etat_Paie == EtatPaie::Cloture)
        return {AcomptesIntegres::DejaCloture};
    if (!addToPayslip(salarie, rubrique, result))
        return {AcomptesIntegres::BulletinPlein};

    FileOwner& owner = salarie.donnees.owner();
    const int numeroSalarie = salarie.salarie->SA_No_Salarie;
    for (F_CUM2SAL* acompte : open) {
        const int numero = slotOf(acompte) + 1;
        const PieceVersee retenue = retenueDuMois(numeroSalarie, numero);
        if (!record(salarie, *acompte, aujourdhui) ||
            !dateSorties(owner, numeroSalarie, {numero}, retenue.bulletin) ||
            !noteSortie(owner, retenue, Voie::Retenue,
                        {.montant = acompte->VC_Cumul_.ValeurAVerser,
                         .date = jourDuVersement(*acompte, aujourdhui)}))
            return {AcomptesIntegres::Echec};
        settle(*acompte, EtatAcompte::Integre);
        acompte->VC_Cumul_.RubriqueAcompte = Int16(rubrique.RU_Rubrique);
        CSAL_X_Ecr_Cum2_Sal(salarie.cumuls, *acompte);
    }
    salarie.fiche.FP_Salaire_.EtaPaie = EtatPaie::ACalculer;
    return salarie.write() ? result : AcomptesIntegres{AcomptesIntegres::Echec};
}

} // namespace

bool attendSonVersement(const Acompte& acompte)
{
    return !isOpened(acompte.EtatAcompte) &&
           (acompte.ElementAVerser.isCode() || acompte.ElementAVerser.value() != 0);
}

bool hasAcompteToPay(const Class_CumulSalarie& cumuls)
{
    return std::ranges::any_of(cumuls.lignes<F_CUM2SAL>(), [](const F_CUM2SAL* acompte) {
        return attendSonVersement(acompte->VC_Cumul_);
    });
}

bool hasOpenAcompte(const Class_CumulSalarie& cumuls)
{
    return std::ranges::any_of(cumuls.lignes<F_CUM2SAL>(), isOpen);
}

std::set<int> employeesWithPendingAcompte()
{
    std::set<int> numbers = salariesAvecAcompteSorti();
    for (const F_CUM2SAL& acompte : records(openFile<F_CUM2SAL>(), 1)) {
        if (isOpen(&acompte) || attendSonVersement(acompte.VC_Cumul_))
            numbers.insert(acompte.SA_NumeroSal);
    }
    return numbers;
}

bool hasAcompteToIntegrate(const Class_CumulSalarie& cumuls, ChoixAcomptes choix)
{
    return std::ranges::any_of(cumuls.lignes<F_CUM2SAL>(), [=](const F_CUM2SAL* acompte) {
        return isChosen(acompte, choix) && isOpen(acompte) && acompte->VC_Cumul_.ValeurAVerser != 0;
    });
}

void emptyAcomptes(Class_CumulSalarie& cumuls, bool saufEnAttente)
{
    for (F_CUM2SAL* acompte : cumuls.lignes<F_CUM2SAL>()) {
        if (saufEnAttente && (isOpen(acompte) || attendSonVersement(acompte->VC_Cumul_)))
            continue;
        settle(*acompte, EtatAcompte::Aucun);
        acompte->VC_Cumul_.ElementAcompte = {};
        acompte->VC_Cumul_.RubriqueAcompte = 0;
        CSAL_X_Ecr_Cum2_Sal(cumuls, *acompte);
    }
}

bool retientUnAcompte(const F_RUB& rubrique)
{
    return rubrique.RU_type == RubriqueNet && sensDuCumul(rubrique, Cumul::NetAPayer) < 0;
}

void findRubriqueDesAcomptes(const File<F_RUB>& rubriques)
{
    const auto seek = [&](const auto& accepts) {
        PrepareCleRubriqueType(*rubriques, RubriqueNet, 0);
        for (const F_RUB& candidate : recordsFromKey(rubriques, 1)) {
            if (candidate.RU_activite && retientUnAcompte(candidate) && accepts(candidate))
                return true;
        }
        return false;
    };
    // A plan may have no such code: then it is the first one that is deducted.
    if (!seek([](const F_RUB& candidate) { return candidate.RU_CodeMemo.text() == memoAcompte; }))
        seek([](const F_RUB&) { return true; });
}

double acompteIntegre(FileOwner& owner, int salarie, int numero)
{
    return dejaSorti(owner, retenueDuMois(salarie, numero), Voie::Retenue).total();
}

IssueAcompte donneAcompte(TBaseF& set, int numero, const Acompte& saisi, double montant)
{
    if (replaceAcompteVerse(set, numero, saisi))
        return IssueAcompte::DejaVerse;
    const DejaSorti retenu = dejaSorti(
        *set.owner(),
        retenueDuMois(Get_PCumulSalarie(set).key(), numero - NumeroCumul::PremierAcompte + 1),
        Voie::Retenue);
    constexpr double cent = 0.01;
    if (montant != 0 && std::ranges::any_of(retenu.sorties, [=](const Sortie& sortie) {
            return std::abs(sortie.montant - montant) < cent;
        }))
        return IssueAcompte::DejaRetenu;
    if (!SAL_L_EcritAcompte(set, numero, saisi))
        return IssueAcompte::BulletinPlein;
    return montant != 0 && retenu.total() != 0 ? IssueAcompte::EnPlus : IssueAcompte::Enregistre;
}

AcomptesIntegres integreAcomptes(SalarieEnPaie& salarie, const F_RUB& rubrique, ChoixAcomptes choix,
                                 DayNumber aujourdhui)
{
    return allOrNone(salarie, [&] { return integre(salarie, rubrique, choix, aujourdhui); });
}

AcomptesIntegres verseEtIntegre(SalarieEnPaie& salarie, const F_RUB& rubrique, int numero,
                                const Acompte& saisi, DayNumber jour)
{
    const int cumul = NumeroCumul::PremierAcompte + numero - 1;
    return allOrNone(salarie, [&] {
        const Acompte actuel = SAL_L_LitAcompte(salarie.set, cumul).value_or(Acompte{});
        const bool dejaRetenu =
            actuel.EtatAcompte == EtatAcompte::Integre && !attendSonVersement(actuel);
        if (!dejaRetenu && !sameAmount(actuel, saisi))
            return AcomptesIntegres{AcomptesIntegres::AutreMontant};
        return payAcompte(salarie.set, cumul, 0, jour) && salarie.write()
                   ? integreAcomptes(salarie, rubrique, ChoixAcomptes().set(numero - 1), jour)
                   : AcomptesIntegres{AcomptesIntegres::Echec};
    });
}

} // namespace ravo
