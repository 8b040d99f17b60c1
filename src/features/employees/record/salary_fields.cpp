// The salary page of the employee record: his model, his pay and his hours.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/parameters/constant_usage.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/choosers.h"
#include "features/employees/record/employee_record.h"
#include "features/employees/record/field_numbers.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/constant_values.h"
#include "toolkit/windows/field_control.h"

namespace ravo {
namespace {

constexpr int messageReporterHoraire = 395;
constexpr int messagePeriodesPayees = 912;

bool sameValue(const Operand& one, const Operand& other)
{
    return one.isCode() == other.isCode() &&
           (one.isCode() ? one.code() == other.code() : one.value() == other.value());
}

// Plans rarely do, the standard one among them.
bool litHoraireDeReference()
{
    const auto constante = openFile<F_CST>();
    BSEL_D_PoseCleTypeNumero(constante, ConstanteCumul, Cumul::HoraireDeReference);
    return found(SCHERCHER(constante, 2)) && comptePourLesBulletins(constante->CT_Code.text());
}

bool isZero(const Operand& operand)
{
    return !operand.isCode() && operand.value() == 0;
}

} // namespace

void FicheSalarie::declareSalaire()
{
    enum Groupe { Codes = 201, Valeurs = 202 };
    constexpr int champBrutConges = 99;
    constexpr int champFinAvenant = 98;

    // The number of a field is that of its cumul.
    bind(Valeurs, champBrutConges, valeurs_.brutConges);
    bind(Valeurs, champFinAvenant, saisie_.finAvenant);
    bindGroup(Valeurs, [this](int cumul) {
        Operand* operande = valeurs_.operande(cumul);
        return operande ? ValueRef(*operande) : ValueRef();
    });
    onField(ChampFiche::ValeurDuContrat, [this](FieldCall& call) { return enterValeur(call); });

    onValidate(personnel_.FP_Salaire_.Type, [this](FieldCall& call) {
        const Answer answer = redisplayIfChanged(call);
        if (call.changed())
            saisie_.changeTypeDeSalaire(Byte(call.value.integer()));
        return answer;
    });

    // Two declarations follow them.
    const auto followed = [this](Byte& modalite, void (*change)(F_RENSSAL&, Byte)) {
        onValidate(modalite, [=, this](FieldCall& call) {
            const Answer answer = redisplayIfChanged(call);
            if (call.changed())
                change(personnel_, Byte(call.value.integer()));
            return answer;
        });
    };
    followed(personnel_.FP_ModaliteDExerciceDuTravail, &changeExerciceDuTravail);
    followed(personnel_.FP_ModaliteDeLActivite, &changeModaliteDeLActivite);
    visibleIf(ChampFiche::JoursDuForfait, [this] { return estAuForfait(personnel_); });

    bindTexts(*this, Codes, [this](int cumul) {
        const Operand& operande = *valeurs_.operande(cumul);
        // The label before it has said "Horaire mensuel".
        return operande.isCode() ? intituleConstante(operande).remove("Horaire mensuel ")
                                 : QString();
    });

    auto& numeroDuModele = personnel_.FP_Salaire_.BulletinModele;
    libelle(numeroDuModele,
            [&numeroDuModele] { return titreDuModele(numeroDuModele).value_or(""); });
    onValidate(numeroDuModele, [this, modele = files().add<F_BMOD>()](FieldCall& call) {
        return enterCode(call, NatureCode::BulletinModele, 0,
                         [&] { saisie_.changeModele(*modele); });
    });

    const File<F_CPX> comptes = files().add<F_CPX>();
    const auto titreDuCompte = [comptes](const QString& compte) {
        PrepareCleCompte(comptes, compte);
        return found(SCHERCHER(comptes, 1)) ? std::optional(comptes->CX_Intitule.text())
                                            : std::nullopt;
    };
    codeSansListe(personnel_.FP_Salaire_.CompteAuxiliaire, NatureCode::CompteAuxiliaire, 0, comptes,
                  titreDuCompte);
}

// What the formulas call it is in its tool tip.
void FicheSalarie::showValeur(const DescripteurChamp& champ)
{
    const Operand& operande = *valeurs_.operande(champ.CodeChamp);
    if (operande.isCode()) {
        const double valeur = valeurDuCode(operande);
        if (champ.CodeChamp == Cumul::TauxImpot && valeur < 0)
            montreTitreDuCode(champ, "-"); // the default scale, which is named beside it
        else
            montreValeurDuCode(champ, valeur);
    }
    const auto constante = openFile<F_CST>();
    BSEL_D_PoseCleTypeNumero(constante, ConstanteCumul, champ.CodeChamp);
    if (champ.controle && champ.CodeChamp != Cumul::TauxImpot && found(SCHERCHER(constante, 2)))
        champ.controle->setToolTip("Dans les formules de paie : " +
                                   constante->CT_Code.text().trimmed());
}

double FicheSalarie::valeurDuCode(const Operand& operande)
{
    FileOwner apart;
    *apart.files().add<F_SAL>() = fiche;
    const File<F_RENSSAL> personnel = apart.files().add<F_RENSSAL>();
    LIRE_SAL(apart.files(), fiche.SA_No_Salarie, LireSal::Tout);
    *personnel = personnel_;
    ContexteEvaluation contexte(apart);
    return CALCCST_CalculConstanteParCode(contexte, nullptr, operande.code().text(), 0);
}

Answer FicheSalarie::enterValeur(FieldCall& call)
{
    const int cumul = call.field.CodeChamp;
    if (call.displaying())
        showValeur(call.field);
    if (!call.validating())
        return cumulDuType(cumul, personnel_.FP_Salaire_.Type) ? Answer::Yes : Answer::Disabled;
    if (!checkOperande(call))
        return Answer::No;

    Operand& valeur = *call.value.operand();
    const Operand precedente = *valeurs_.operande(cumul);
    const Operand& lue = *saisie_.valeursLues.operande(cumul);
    // Typing the same value again is no raise.
    if (sameValue(valeur, precedente) || sameValue(valeur, lue))
        valeur = sameValue(valeur, precedente) ? precedente : lue;
    if (sameValue(valeur, precedente))
        return Answer::Yes;

    if (cumul == Cumul::PeriodesPayees && !valeur.isCode() && valeur.value() > 1) {
        MAIN_AfficheMessage(Boite::Information, messagePeriodesPayees);
        return Answer::No;
    }
    if (cumul == Cumul::SalaireMensuel) {
        // It follows at once what the save would give it.
        Operand& moyen = personnel_.FP_InfosDADSU_.SalaireMoyen;
        if (sameValue(moyen, precedente)) {
            moyen = valeur;
            moyen.flags &= ~Operand::Entered;
        }
        const double minimum = personnel_.FP_Affectation_.SalaireMinima;
        if (!valeur.isCode() && minimum > 0 && valeur.value() < minimum)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::SalaireSousLeMinimum);
    }
    if (cumul == Cumul::HoraireHebdomadaire) {
        valeurs_.salaire.HoraireHebdo = valeur;
        saisie_.suisSonHoraireHebdomadaire();
    }
    if (cumul == Cumul::HoraireContrat)
        saisie_.proposeExercice(valeur);
    if (cumul == Cumul::HoraireContrat &&
        (isZero(valeurs_.horaireReference) || !litHoraireDeReference() ||
         MAIN_AfficheMessage(Boite::Question, messageReporterHoraire) == Reponse::Oui))
        valeurs_.horaireReference = valeur;
    return Answer::YesRedisplay;
}

} // namespace ravo
