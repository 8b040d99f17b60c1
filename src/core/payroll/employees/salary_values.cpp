#include "core/payroll/employees/salary_values.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/period_totals.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

constexpr int typeConstanteCumul = 6;

bool storeElement(Class_CumulSalarie& cumuls, int numero, const Operand& element)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, numero);
    if (cumul)
        cumul->VB_.ElementCum = element;
    return cumul && CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
}

// Hours that were typed in place of the proposed ones are those of this month, and stay until its
// closing.
bool followContract(Class_CumulSalarie& cumuls, const Operand& contrat)
{
    DonneesDePaie plan;
    const F_CST* heures = plan.constanteDuCumul(Cumul::HeuresPeriode);
    if (!heures || !proposeSelonLaPeriode(*heures))
        return storeElement(cumuls, Cumul::HeuresPeriode, contrat);
    const F_CUMSAL* siennes = CSAL_X_Lire_Cum_sal(cumuls, Cumul::HeuresPeriode);
    const bool typed = siennes && siennes->VB_.ElementCum.isTyped();
    return typed || storeElement(cumuls, Cumul::HeuresPeriode, heures->CT_Constante1);
}

// 0 in the first month of the leave year.
int monthOfLeaveYear(FileOwner& owner)
{
    const File<F_CST> constantes = ownerFile<F_CST>(owner);
    BSEL_D_PoseCleTypeNumero(constantes, typeConstanteCumul, Cumul::BrutConges);
    const int reference = found(SCHERCHER(constantes, 2))
                              ? SocieteCourante->DonnePAI().DonneMoisDeReference(owner, false)
                              : 0;
    const int premierMois = reference != 0 ? reference : int(parametresPaie().PP_DebutAnnee);
    return (parametresPaie().PP_MoisEnCours - premierMois + 12) % 12;
}

} // namespace

Operand* ValeursDuContrat::operande(int cumul)
{
    switch (cumul) {
    case Cumul::SalaireMensuel:
        return &salaire.SalaireBase;
    case Cumul::SalaireHoraire:
        return &salaire.SalaireHoraire;
    case Cumul::HoraireContrat:
        return &salaire.HoraireBase;
    case Cumul::HoraireHebdomadaire:
        return &salaire.HoraireHebdo;
    case Cumul::HoraireDeReference:
        return &horaireReference;
    case Cumul::PeriodesPayees:
        return &periodesPayees;
    case Cumul::TauxImpot:
        return &tauxImpot;
    default:
        return nullptr;
    }
}

bool ValeursDuContrat::saisies() const
{
    ValeursDuContrat copy = *this;
    return std::ranges::any_of(cumulsDuContrat,
                               [&](int cumul) { return copy.operande(cumul)->isEntered(); });
}

bool proposeSelonLaPeriode(const F_CST& heuresDeLaPeriode)
{
    const Operand& defaut = heuresDeLaPeriode.CT_Constante1;
    return defaut.isCode() && defaut.code() == Operand::ofCode(u"HORAIRE").code();
}

int cumulDuSalaire(int typeSalaire)
{
    if (typeSalaire == TypeSalaire::Aucun)
        return 0;
    return typeSalaire == TypeSalaire::Horaire ? Cumul::SalaireHoraire : Cumul::SalaireMensuel;
}

bool cumulDuType(int cumul, int typeSalaire)
{
    const bool isPay = cumul == Cumul::SalaireMensuel || cumul == Cumul::SalaireHoraire;
    return !isPay || cumul == cumulDuSalaire(typeSalaire);
}

ValeursDuContrat readValeursDuContrat(Class_CumulSalarie& cumuls, int typeSalaire)
{
    ValeursDuContrat valeurs;
    for (const int numero : cumulsDuContrat) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, numero);
        if (!cumul || !cumulDuType(numero, typeSalaire))
            continue;
        Operand& operande = *valeurs.operande(numero) = cumul->VB_.ElementCum;
        operande.flags &= ~Operand::Entered;
    }
    if (const F_CUMSAL* brut = CSAL_X_Lire_Cum_sal(cumuls, Cumul::BrutConges))
        valeurs.brutConges = brut->VB_.ValeurCum_.Annee;
    return valeurs;
}

bool writeValeursDuContrat(Class_CumulSalarie& cumuls, int typeSalaire,
                           const ValeursDuContrat& valeurs)
{
    ValeursDuContrat copy = valeurs;
    for (const int numero : cumulsDuContrat) {
        if (numero == Cumul::TauxImpot && !valeurs.tauxImpot.isEntered())
            continue;
        if (!storeElement(cumuls, numero,
                          cumulDuType(numero, typeSalaire) ? *copy.operande(numero) : Operand()))
            return false;
    }
    const Operand& horaire = valeurs.salaire.HoraireBase;
    return !horaire.isEntered() || followContract(cumuls, horaire);
}

double surLeDernierBulletin(const F_RENSSAL& fiche, int cumul)
{
    const auto historique = openFile<F_HCUM>();
    PrepareCleHistoConstante(*historique, fiche.SA_No_Salarie, cumul,
                             fiche.FP_Salaire_.DateDeCloture, 0);
    const F_HCUM cle = *historique;
    const bool known = cle.HU_Date != 0 && hasRecord(SCHERCHER(historique, 1)) &&
                       historique->SA_No_Salarie == cle.SA_No_Salarie &&
                       historique->HU_Constante == cle.HU_Constante &&
                       historique->HU_Date == cle.HU_Date;
    return known ? historique->HU_ValeurCumul.get() : 0;
}

double soldeDuRepos(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_Conges_.CumulsRC +
           CALCCST_LitValeurCumul(contexte, Cumul::ReposAcquis) -
           CALCCST_LitValeurCumul(contexte, Cumul::ReposPris);
}

bool premierTrimestreDesConges(FileOwner& owner)
{
    return monthOfLeaveYear(owner) < 3;
}

bool corrigeBrutConges(FileOwner& owner, double brut)
{
    const int month = monthOfLeaveYear(owner);
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(owner);
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, Cumul::BrutConges);
    if (!cumul)
        return false;
    auto& totaux = cumul->VB_.ValeurCum_;
    totaux.Annee = brut;
    if (month < 3 || totaux.Trimestre > brut)
        totaux.Trimestre = brut;
    if (month == 0)
        totaux.Mois = brut;
    return CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
}

} // namespace ravo
