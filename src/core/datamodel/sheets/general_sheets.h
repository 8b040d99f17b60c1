// The general parameters of training, working time and skills: one record each, cached by the open
// company.
#pragma once

#include "core/datamodel/company/parameter_record.h"
#include "core/datamodel/records/F_PARFOR_GCC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PARFOR_PG.h"

namespace ravo {

class Class_PARFOR_PG : public ParameterRecord<F_PARFOR_PG> {
public:
    explicit Class_PARFOR_PG(const TDescripteurBase* base = nullptr);

    // The four absence natures are not the object's: they keep their stored values.
    void CopieVersEnregistrement(F_PARFOR_PG& record) const override;

    // Gives the object the defaults of the payroll year `annee`, and stores them unless the company
    // already has its record.
    [[nodiscard]] bool CreeEnregistrementDefaut(int annee);

    ValueRef DonneAdresseChamp(int numero) { return PARFOR_PG_ResoutChamp(record_, numero); }

    // Which the training screens open on. It follows the user from one to the next, until the
    // company closes.
    int exerciceMontre = 0;

    // clang-format off
    RAVO_PARAMETER(DebutExercice, PF_.FORM_.DebutExercice)
    RAVO_PARAMETER(FinExercice, PF_.FORM_.FinExercice)
    RAVO_PARAMETER(EnCours, PF_.FORM_.EnCours)
    RAVO_PARAMETER(DerCloture, PF_.FORM_.DerCloture)
    RAVO_PARAMETER(FormatCodeStage, PF_.FORM_.FormatCodeStage)
    RAVO_PARAMETER(LongueurCodeStage, PF_.FORM_.LongueurCodeStage)
    RAVO_PARAMETER(CadrageCodeStage, PF_.FORM_.CadrageCodeStage)
    RAVO_PARAMETER(CodeStage_numerique, PF_.FORM_.CodeStage_numerique)
    RAVO_PARAMETER(CodeStage_alphabetique, PF_.FORM_.CodeStage_alphabetique)
    RAVO_PARAMETER(CodeStage_alphanumerique, PF_.FORM_.CodeStage_alphanumerique)
    RAVO_PARAMETER(FormatCodeFormation, PF_.FORM_.FormatCodeFormation)
    RAVO_PARAMETER(LongueurCodeFormation, PF_.FORM_.LongueurCodeFormation)
    RAVO_PARAMETER(CadrageCodeFormation, PF_.FORM_.CadrageCodeFormation)
    RAVO_PARAMETER(CodeForm_numerique, PF_.FORM_.CodeForm_numerique)
    RAVO_PARAMETER(CodeForm_alphabetique, PF_.FORM_.CodeForm_alphabetique)
    RAVO_PARAMETER(CodeForm_alphanumerique, PF_.FORM_.CodeForm_alphanumerique)
    RAVO_PARAMETER(StatutAbsence, PF_.FORM_.StatutAbsence)
    RAVO_PARAMETER(Dossiers, PF_.FORM_.Dossiers)
    RAVO_PARAMETER(PeriodeRef, PF_.FORM_.PeriodeRef)
    RAVO_PARAMETER(Evaluation, PF_.FORM_.Evaluation)
    // clang-format on
};

class Class_PARFOR_GHR_PGEN : public ParameterRecord<F_PARFOR_GHR_PGEN> {
public:
    explicit Class_PARFOR_GHR_PGEN(const TDescripteurBase* base = nullptr);

    // clang-format off
    RAVO_PARAMETER(DateBlocage, PG_.GHR_ParametresGeneraux.DateBlocage)
    RAVO_PARAMETER(Affectations, PG_.GHR_ParametresGeneraux.Affectations)
    RAVO_PARAMETER(TitresAffectations, PG_.GHR_ParametresGeneraux.TitresAffectations)
    RAVO_PARAMETER(VeilleFete, PG_.GHR_ParametresGeneraux.VeilleFete)
    RAVO_PARAMETER(LendemainFete, PG_.GHR_ParametresGeneraux.LendemainFete)
    RAVO_PARAMETER(DebutSemaine, PG_.GHR_ParametresGeneraux.DebutSemaine)
    RAVO_PARAMETER(Erreur, PG_.GHR_ParametresGeneraux.Erreur_)
    RAVO_PARAMETER(Ferie, PG_.GHR_ParametresGeneraux.Ferie_)
    RAVO_PARAMETER(Ferme, PG_.GHR_ParametresGeneraux.Ferme_)
    RAVO_PARAMETER(DateFinEnregistrement, PG_.GHR_ParametresGeneraux.DateFinEnregistrement)
    RAVO_PARAMETER(JSemaineEnregistrement, PG_.GHR_ParametresGeneraux.JSemaineEnregistrement)
    RAVO_PARAMETER(NatureHTrav, PG_.GHR_ParametresGeneraux.NatureHTrav)
    RAVO_PARAMETER(NaturePause, PG_.GHR_ParametresGeneraux.NaturePause)
    RAVO_PARAMETER(NbSemaineControle, PG_.GHR_ParametresGeneraux.NbSemaineControle)
    RAVO_PARAMETER(EnregistrementIndividuel, PG_.GHR_ParametresGeneraux.EnregistrementIndividuel)
    RAVO_PARAMETER(ImpactDirectSurBulletin, PG_.GHR_ParametresGeneraux.ImpactDirectSurBulletin)
    RAVO_PARAMETER(PeriodeEditionCalendrier, PG_.GHR_ParametresGeneraux.PeriodeEditionCalendrier)
    RAVO_PARAMETER(FinPeriodeEditionCalendrier, PG_.GHR_ParametresGeneraux.FinPeriodeEditionCalendrier)
    RAVO_PARAMETER(JrFinPerEditionCalendrier, PG_.GHR_ParametresGeneraux.JrFinPerEditionCalendrier)
    // clang-format on
};

// A plain skill mask of more than three "A" starts with "T" in the object, so that screens accept
// any text as the first character of a skill's code. The record always stores "A".
class Class_Parfor_GCC_PG : public ParameterRecord<F_PARFOR_GCC> {
public:
    explicit Class_Parfor_GCC_PG(const TDescripteurBase* base = nullptr);

    void CopieDepuisEnregistrement(const F_PARFOR_GCC& record) override;
    void CopieVersEnregistrement(F_PARFOR_GCC& record) const override;

    // clang-format off
    RAVO_PARAMETER(MasquePoste, PGCC_.GCC_.MasquePoste)
    RAVO_PARAMETER(MasqueCompetence, PGCC_.GCC_.MasqueComp)
    RAVO_PARAMETER(MasqueProfil, PGCC_.GCC_.MasqueProfil)
    RAVO_PARAMETER(CodeMemoCompetences, PGCC_.GCC_.CodeMemoCompetences)
    RAVO_PARAMETER(CodeMemoProfils, PGCC_.GCC_.CodeMemoProfils)
    RAVO_PARAMETER(Niveaux, PGCC_.GCC_.Niveaux)
    RAVO_PARAMETER(Appreciations, PGCC_.GCC_.Appreciations)
    // clang-format on
};

} // namespace ravo
