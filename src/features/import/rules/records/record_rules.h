// What the kinds of records ask beyond the form of their fields. `verifie...` answers an error that
// refuses the record, or 0; `complete...` writes what goes with it, and answers false when it
// can't.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_PSC.h"
#include "features/import/rules/records/record_kinds.h"

namespace ravo {

struct F_QUESTION;
struct F_RUB;

// --- company_rules.cpp
int verifieUnite(FicheLue& ligne);
void cleAutreTable(RecordBytes fiche);
void cleDeCaisse(RecordBytes fiche);
int verifieAutreTable(FicheLue& ligne);
int verifieCodeDeCaisse(FicheLue& ligne);
int verifieClassification(FicheLue& ligne);
int verifieEtablissement(FicheLue& ligne);
int verifieBanque(FicheLue& ligne);
int verifieCaisseEtablissement(FicheLue& ligne);
int verifieOrganisme(FicheLue& ligne);
int verifieBeneficiaire(FicheLue& ligne);
int verifieHonoraire(FicheLue& ligne);
int verifieContact(FicheLue& ligne);
bool completeContact(FicheLue& ligne);
int verifieEmetteur(FicheLue& ligne);
bool completeEtablissement(FicheLue& ligne);

// What a record keeps of the contact that it names from now on.
template <typename R>
void prendContact(const FicheLue& ligne, ShortString<10> R::*code)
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
        copieContact(sienne, *contacts, *contacts);
    else
        copieContact(sienne, *contacts);
    ligne.reprend(sienne);
}

// --- parameter_rules.cpp
bool completeParametres(FicheLue& ligne);
int verifieSociete(FicheLue& ligne);
int verifiePlan(FicheLue& ligne);
int verifieParametresDePaie(FicheLue& ligne);
int verifieSuiteDesParametres(FicheLue& ligne);
int verifieDefinitionDHeures(FicheLue& ligne);
int verifieParametresFormation(FicheLue& ligne);
int verifieParametresCarrieres(FicheLue& ligne);
bool completeParametresCarrieres(FicheLue& ligne);
int verifieParametresTemps(FicheLue& ligne);
bool completeParametresTemps(FicheLue& ligne);

// --- account_rules.cpp
int verifieVentilation(FicheLue& ligne);
void prepareJournal(RecordBytes fiche);
int verifieCompteGeneral(FicheLue& ligne);
int verifieCompteAuxiliaire(FicheLue& ligne);
void cleSection(RecordBytes fiche);
int verifieCompteAnalytique(FicheLue& ligne);

// --- constant_rules.cpp
void cleConstante(RecordBytes fiche);
// An operand that names no constant is stored, and told.
void avertitOperandes(const FicheLue& ligne, std::initializer_list<const Operand*> operandes);
int verifieConstante(FicheLue& ligne);
bool completeConstante(FicheLue& ligne);
int verifieLigneRubriques(FicheLue& ligne);
int verifieLigneCumuls(FicheLue& ligne);
bool completeMontant(FicheLue& ligne);
int verifieRubriqueDeMontant(FicheLue& ligne);
int verifieCumulDeMontant(FicheLue& ligne);

// --- item_rules.cpp
int verifieRubrique(FicheLue& ligne);
bool completeRubrique(FicheLue& ligne);
// "1 3 5": the cumuls that the item adds to, or subtracts from.
bool poseCumuls(F_RUB& rubrique, const QString& numeros, bool soustraits);
void prepareCaisse(RecordBytes fiche);
int verifieCaisse(FicheLue& ligne);
bool completeCaisse(FicheLue& ligne);
void prepareModele(RecordBytes fiche);
int verifieModele(FicheLue& ligne);
int verifieGroupe(FicheLue& ligne);
int verifieGroupeDeModele(FicheLue& ligne);
bool completeGroupeDeModele(FicheLue& ligne);
int verifieLigneModele(FicheLue& ligne);
bool completeLigneModele(FicheLue& ligne);

// --- question_rules.cpp
std::optional<F_QUESTION> litQuestion(const ShortString<10>& code);
void prepareQuestion(RecordBytes fiche);
int verifieQuestion(FicheLue& ligne);
bool completeQuestion(FicheLue& ligne);
int verifieChoix(FicheLue& ligne);
int verifieReponse(FicheLue& ligne);
int verifieAction(FicheLue& ligne);
int verifieDetailDAction(FicheLue& ligne);
bool completeDetailDAction(FicheLue& ligne);

// --- time_rules.cpp
void cleAffectation(RecordBytes fiche);
int verifieNature(FicheLue& ligne);
void prepareSemaine(RecordBytes fiche);
int totaliseSemaine(FicheLue& ligne);
void prepareHeuresSup(RecordBytes fiche);
int verifieHeuresSup(FicheLue& ligne);
bool completeHeuresSup(FicheLue& ligne);
int rattachePlanning(const CleLue& cle);
int verifieSemaineDePlanning(FicheLue& ligne);
bool completeSemaineDePlanning(FicheLue& ligne);

// --- employee_rules.cpp
// `genre` is an Annexe.
int verifieAnnexe(int genre, FicheLue& ligne);
bool completeAnnexe(int genre, FicheLue& ligne);
int verifieCompetence(FicheLue& ligne);
int verifiePrevoyance(FicheLue& ligne);
int verifieContratSalarie(FicheLue& ligne);
bool completeContratSalarie(FicheLue& ligne);

// --- document_rules.cpp
std::vector<NatureFiche> documentsDesSalaries();

// --- training_rules.cpp
int verifieCoutDeStage(FicheLue& ligne);
int verifieCoutDeSession(FicheLue& ligne);
int verifieCoutDeParticipant(FicheLue& ligne);
int verifieEffectifDeStage(FicheLue& ligne);
int verifieEffectifDeSession(FicheLue& ligne);
int verifieTauxDePeriode(FicheLue& ligne);
int verifiePeriode(FicheLue& ligne);
int verifieSession(FicheLue& ligne);
bool completeSession(FicheLue& ligne);
bool completeDateDeSession(FicheLue& ligne);
int verifieDateDeParticipant(FicheLue& ligne);
bool completeDateDeParticipant(FicheLue& ligne);
int rattacheParticipant(const CleLue& cle);
int rattacheAbsence(const CleLue& cle);
int verifieAbsence(FicheLue& ligne);
int verifieParticipant(FicheLue& ligne);
bool completeParticipant(FicheLue& ligne);
bool completeCoutDeParticipant(FicheLue& ligne);
bool completeSouhait(FicheLue& ligne);

} // namespace ravo
