// The screens of training. Each opens under its own right; the record screens also open from the
// code fields of other screens.
#pragma once

#include "core/runtime/stored_types.h"

#include <QString>

namespace ravo {

struct F_FORMATION;
struct F_PARTICIPANT;
struct F_SAL;
struct F_SOUHAIT;
class TForm2483;

// The main commands, whose rights are a hundred times their numbers.
namespace CommandeFormation {
enum : int {
    Sessions = 261,
    Organismes = 263,
    Periodes,
    Parametres,
    Tables,
    Declaration,
    ImprimerCatalogue = 280,
    Catalogue,
    ImprimerSessions,
    Souhaits = 286
};
} // namespace CommandeFormation

namespace DroitFormation {
constexpr int Inscrire = 26151;
constexpr int Participants = 26152;
constexpr int PremierePage = 26160; // of a session; each page has its own
constexpr int NombreDePages = 5;
} // namespace DroitFormation

// Tells why something isn't done; false.
bool refuseFormation(int message, const QString& detail = {});

// ORGFOR_, PARCAL_, STAGE_: the providers, the training periods and the catalogue.
void ORGFOR_L_GereOrganismes();
void PARCAL_L_GerePeriodes();
bool PARCAL_L_ChoisitPeriode(int& periode);
void STAGE_L_GereStages();
void STAGE_E_ImprimeCatalogue();
// Modal: one of the ten sessions that a course plans, from 1; 0 for none.
int SESS_L_ChoisitSession(const QString& stage, int numero);

void ListeSessionsFormation();
// Modal. The list opens on that step, if one is given.
bool FORM_L_ChoisitSession(QString& code, const QString& etape = {});
constexpr int tableDesMasquesDeFormation = 58;
// `manque`: whose pay it lacks, if it has just been computed.
void openDeclaration2483(const TForm2483& forme, bool enregistree, const QString& manque = {});
void ImprimeSessionsFormation(const QString& statut = {});
// FORM_, PARTIC_, SOUHAI_: a session, its participants, and a wish. Modal.
void PARTIC_L_ListeParticipants(const F_FORMATION& session);
// The wish that remains of an enrolment, which is gone.
void SOUHAI_G_SaisitSouhait(const F_PARTICIPANT& origine);
// One of an employee's wishes that no enrolment answers yet; blank for none.
F_SOUHAIT SOUHAI_L_ChoisitSouhait(const ShortString<10>& matricule);
// Tells why an employee can't take part in a session, or asks whether he may.
bool canTakePart(const F_FORMATION& session, const F_SAL& salarie);
// Before an enrolment is written: another window may have enrolled him, or deleted the session,
// since it was chosen. Tells it.
bool canStillEnrol(const ShortString<10>& session, const ShortString<10>& matricule);
void PARFOR_G_GereParametresFormation();

// The dates of a training period, or nothing.
QString libellePeriode(int periode);

// Each file registers its own commands, choosers and samples.
void registerTrainingProviders();
void registerTrainingPeriods();
void registerTrainingParameters();
void registerCourses();
void registerCourseCatalogue();
void registerTrainingSessions();
void registerParticipants();
void registerTrainingWishes();
void registerTrainingPrints();

} // namespace ravo
