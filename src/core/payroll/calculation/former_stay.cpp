#include "core/payroll/calculation/former_stay.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/database/record_edit.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"

namespace ravo {
namespace {

constexpr std::array soldes{
    &F_RENSSAL::T_FP_Conges_::ResteAPrendre, &F_RENSSAL::T_FP_Conges_::AcquisPrecedent,
    &F_RENSSAL::T_FP_Conges_::AcquisEnCours, &F_RENSSAL::T_FP_Conges_::CumulsBrutPrecedent};

constexpr std::array totaux{&TValeursPeriodes::Mois, &TValeursPeriodes::Trimestre,
                            &TValeursPeriodes::Annee};

constexpr std::array salaires{std::pair(Cumul::SalaireMensuel, &ValeursSalaire::SalaireBase),
                              std::pair(Cumul::SalaireHoraire, &ValeursSalaire::SalaireHoraire),
                              std::pair(Cumul::HoraireContrat, &ValeursSalaire::HoraireBase),
                              std::pair(Cumul::HoraireHebdomadaire, &ValeursSalaire::HoraireHebdo)};

void putElement(Class_CumulSalarie& cumuls, int numero, const Operand& valeur)
{
    if (F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls, numero)) {
        cumul->VB_.ElementCum = valeur;
        CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
    }
}

} // namespace

SejourDuBulletin::SejourDuBulletin(F_RENSSAL& fiche, Class_CumulSalarie& cumuls, Periode jours)
    : cumuls_(cumuls)
{
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    if (jours.fin == 0 || embauche == 0 || jours.fin >= embauche)
        return;
    F_RENSSAL alors = sejourDu(fiche, jours.fin);
    if (alors.FP_Societe_.DateDEmbauche == 0 || alors.FP_Societe_.DateDEmbauche == embauche)
        return;

    fiche_ = &fiche;
    presente_ = fiche;
    // The payslip stays his open one, with its lines.
    const Byte type = alors.FP_Salaire_.Type;
    alors.FP_Salaire_ = fiche.FP_Salaire_;
    alors.FP_Salaire_.Type = type;
    alors.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    // Until his present stay has a payslip, the leave that is left is that of this one.
    const JoursPayes payes(openFile<F_HAFF>(), fiche.SA_No_Salarie, embauche);
    separe_ = std::ranges::any_of(payes.bulletins(), [=](const F_HAFF& bulletin) {
        return bulletin.HA_Embauche >= embauche;
    });
    for (const auto solde : soldes)
        alors.FP_Conges_.*solde = separe_ ? Real() : fiche.FP_Conges_.*solde;
    fiche = alors_ = alors;
    putSalaire();
    if (separe_)
        separeLesConges();
}

void SejourDuBulletin::putSalaire()
{
    ValeursSalaire salaire;
    for (const auto& [numero, valeur] : salaires) {
        if (const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls_, numero))
            salaire_[numero] = salaire.*valeur = cumul->VB_.ElementCum;
    }
    F_RENSSAL then = presente_;
    FileOwner histories;
    HST_RestaureALaDate(histories, then, addDays(alors_.FP_Societe_.DateDepart, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &salaire);
    for (const auto& [numero, valeur] : salaires)
        putElement(cumuls_, numero, salaire.*valeur);
}

void SejourDuBulletin::separeLesConges()
{
    for (const int numero : {Cumul::BrutConges, Cumul::CongesAcquis, Cumul::CongesPris,
                             Cumul::CongesSupplementaires}) {
        F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls_, numero);
        if (!cumul)
            continue;
        conges_[numero] = cumul->VB_.ValeurCum_;
        for (const auto total : totaux)
            cumul->VB_.ValeurCum_.*total = 0;
        CSAL_X_Ecr_Cum_Sal(cumuls_, *cumul);
    }
}

SejourDuBulletin::~SejourDuBulletin()
{
    if (!fiche_)
        return;
    const F_RENSSAL apres = *fiche_;
    *fiche_ = withChanges(presente_, alors_, apres);
    for (const auto solde : soldes)
        fiche_->FP_Conges_.*solde =
            (separe_ ? presente_.FP_Conges_.*solde : Real()) + apres.FP_Conges_.*solde;
    for (const auto& [numero, avant] : conges_) {
        F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(cumuls_, numero);
        for (const auto total : totaux)
            cumul->VB_.ValeurCum_.*total = cumul->VB_.ValeurCum_.*total + avant.*total;
        CSAL_X_Ecr_Cum_Sal(cumuls_, *cumul);
    }
    for (const auto& [numero, valeur] : salaire_)
        putElement(cumuls_, numero, valeur);
}

} // namespace ravo
