// What the kinds of records ask beyond the form of their fields. `verifie...` answers an error that
// refuses the record, or 0; `complete...` writes what goes with it, and answers false when it
// can't.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/TPaiementCaisse.h"
#include "core/datamodel/records/TRib.h"
#include "core/datamodel/records/TRibCFONB.h"
#include "features/import/rules/kinds/records/record_kinds.h"

namespace ravo {

struct F_QUESTION;
struct F_RUB;

// --- company_rules.cpp
// A fund or bank has the account that its IBAN spells.
int putIBAN(const FicheLue& ligne, TRib& rib, TRibCFONB& cfonb);
// How each of a fund's banks pays.
int verifyPaiements(const FicheLue& ligne, std::span<const TPaiementCaisse> paiements);
int verifyUnite(FicheLue& ligne);
void cleAutreTable(RecordBytes fiche);
void cleDeCaisse(RecordBytes fiche);
int verifyOtherTable(FicheLue& ligne);
int verifyCodeDeCaisse(FicheLue& ligne);
// Among the letters of a code's options: the line says nothing of this one.
constexpr QChar lettreConservee = '=';
int verifyClassification(FicheLue& ligne);
int verifyEtablissement(FicheLue& ligne);
int verifyBanque(FicheLue& ligne);
int verifyCaisseEtablissement(FicheLue& ligne);
int verifyOrganisme(FicheLue& ligne);
int verifyBeneficiaire(FicheLue& ligne);
int verifyHonoraire(FicheLue& ligne);
int verifyContact(FicheLue& ligne);
bool completeContact(FicheLue& ligne);
int verifyEmetteur(FicheLue& ligne);
bool completeEtablissement(FicheLue& ligne);

// What a record keeps of the contact that it names from now on.
template <typename R>
void takeOneContact(const FicheLue& ligne, ShortString<10> R::*code)
{
    const R& lue = ligne.lue<R>();
    if (!ligne.nouvelle() && ligne.avant<R>().*code == lue.*code)
        return;
    const auto contacts = openFile<F_CONTACT>();
    PrepareCleContact(contacts, lue.*code);
    if ((lue.*code).isBlank() || !found(SCHERCHER(contacts, 1)))
        return;
    R sienne = lue;
    if constexpr (std::is_same_v<R, F_PSC>)
        copyContact(sienne, *contacts, *contacts);
    else
        copyContact(sienne, *contacts);
    ligne.resume(sienne);
}

// --- parameter_rules.cpp
bool completeParametres(FicheLue& ligne);
int verifySociete(FicheLue& ligne);
int verifyPlan(FicheLue& ligne);
int verifyParametresDePaie(FicheLue& ligne);
int verifySuiteDesParametres(FicheLue& ligne);
int verifyDefinitionDHeures(FicheLue& ligne);
int verifyParametresFormation(FicheLue& ligne);
int verifyParametresCarrieres(FicheLue& ligne);
bool completeParametresCarrieres(FicheLue& ligne);
int verifyParametresTemps(FicheLue& ligne);
bool completeParametresTemps(FicheLue& ligne);

// --- account_rules.cpp
int verifyVentilation(FicheLue& ligne);
void prepareJournal(RecordBytes fiche);
int verifyCompteGeneral(FicheLue& ligne);
int verifyCompteAuxiliaire(FicheLue& ligne);
void cleSection(RecordBytes fiche);
int verifyCompteAnalytique(FicheLue& ligne);

// --- constant_rules.cpp
void cleConstante(RecordBytes fiche);
// An operand that names no constant is stored, and told.
void avertitOperandes(const FicheLue& ligne, std::initializer_list<const Operand*> operandes);
int verifyConstante(FicheLue& ligne);
bool completeConstante(FicheLue& ligne);
int verifyLigneRubriques(FicheLue& ligne);
int verifyLigneCumuls(FicheLue& ligne);
bool completeMontant(FicheLue& ligne);
int verifyRubriqueDeMontant(FicheLue& ligne);
int verifyCumulDeMontant(FicheLue& ligne);

// --- item_rules.cpp
int verifyRubrique(FicheLue& ligne);
bool completeRubrique(FicheLue& ligne);
// "1 3 5": the cumuls that the item adds to, or subtracts from.
bool putCumuls(F_RUB& rubrique, const QString& numeros, bool soustraits);
void prepareCaisse(RecordBytes fiche);
int verifyCaisse(FicheLue& ligne);
bool completeCaisse(FicheLue& ligne);
void prepareModele(RecordBytes fiche);
int verifyModele(FicheLue& ligne);
bool completeModele(FicheLue& ligne);
int verifyGroupe(FicheLue& ligne);
int verifyGroupeDeModele(FicheLue& ligne);
bool completeGroupeDeModele(FicheLue& ligne);
int verifyLigneModele(FicheLue& ligne);
bool completeLigneModele(FicheLue& ligne);

// --- question_rules.cpp
std::optional<F_QUESTION> readQuestion(const ShortString<10>& code);
void prepareQuestion(RecordBytes fiche);
int verifyQuestion(FicheLue& ligne);
bool completeQuestion(FicheLue& ligne);
int verifyChoix(FicheLue& ligne);
int verifyReponse(FicheLue& ligne);
int verifyAction(FicheLue& ligne);
int verifyDetailDAction(FicheLue& ligne);
bool completeDetailDAction(FicheLue& ligne);

// --- time_rules.cpp
void cleAffectation(RecordBytes fiche);
int verifyNature(FicheLue& ligne);
void prepareSemaine(RecordBytes fiche);
int totalSemaine(FicheLue& ligne);
bool completeSemaine(FicheLue& ligne);
void prepareHeuresSup(RecordBytes fiche);
int verifyHeuresSup(FicheLue& ligne);
bool completeHeuresSup(FicheLue& ligne);
bool completePlanning(FicheLue& ligne);
int attachPlanning(const CleLue& cle);
int verifySemaineDePlanning(FicheLue& ligne);
bool completeSemaineDePlanning(FicheLue& ligne);

// --- employee_rules.cpp
// `genre` is an Annexe.
int verifyAnnexe(int genre, FicheLue& ligne);
bool completeAnnexe(int genre, FicheLue& ligne);
int verifyCompetence(FicheLue& ligne);
int verifyEntretien(FicheLue& ligne);
bool completeEntretien(FicheLue& ligne);
int verifyPrevoyance(FicheLue& ligne);
int verifyContratSalarie(FicheLue& ligne);
bool completeContratSalarie(FicheLue& ligne);

// --- document_rules.cpp
std::vector<NatureFiche> documentsDesSalaries();

// --- training_rules.cpp
int verifyCoutDeStage(FicheLue& ligne);
int verifyCoutDeSession(FicheLue& ligne);
int verifyCoutDeParticipant(FicheLue& ligne);
int verifyEffectifDeStage(FicheLue& ligne);
int verifyEffectifDeSession(FicheLue& ligne);
int verifyTauxDePeriode(FicheLue& ligne);
int verifyPeriode(FicheLue& ligne);
int verifySession(FicheLue& ligne);
bool completeSession(FicheLue& ligne);
bool completeDateDeSession(FicheLue& ligne);
int verifyDateDeParticipant(FicheLue& ligne);
int verifyAnneeDeParticipant(FicheLue& ligne);
bool completeAnneeDeParticipant(FicheLue& ligne);
int verifyDateDeSession(FicheLue& ligne);
bool completeDateDeParticipant(FicheLue& ligne);
int attachParticipant(const CleLue& cle);
int attachAbsence(const CleLue& cle);
int verifyAbsence(FicheLue& ligne);
int verifyParticipant(FicheLue& ligne);
bool completeParticipant(FicheLue& ligne);
bool completeCoutDeParticipant(FicheLue& ligne);
bool completeSouhait(FicheLue& ligne);

} // namespace ravo
