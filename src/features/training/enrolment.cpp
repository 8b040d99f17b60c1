#include "features/training/participants.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/employees/list/employee_list.h"
#include "features/training/cost_grid.h"
#include "features/training/session_record.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/clashes.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

enum Message {
    DejaInscrit = 338,
    TropDeParticipants = 344,
    EstFormateur = 345,
    Absent = 426,
    InscriptionRefusee = 7205,
    AbsentDurantLaSession = 7208
};

} // namespace

QString designationDe(const ShortString<10>& matricule)
{
    return matricule.text().trimmed() + "  " + libelleDeFormation(NatureCode::Salarie, matricule);
}

namespace {

// Of two sessions on the same days, each would cost his pay.
QString autreSessionDurant(const F_FORMATION& session, const F_SAL& salarie)
{
    const std::vector<F_FORMDATESSESSIONS> jours = readSession(session).dates;
    for (const auto& [fiche, autre] :
         inscriptionsDe(salarie.SA_Matricule, [&](const F_FORMATION& suivie) {
             return suivie.FO_Code != session.FO_Code;
         })) {
        for (const DateDeParticipation& prise : readParticipation(fiche).dates) {
            const DayNumber debut = prise.date.PDS_DateDebut, fin = prise.date.PDS_DateFin;
            if (std::ranges::any_of(jours, [&](const F_FORMDATESSESSIONS& jour) {
                    return !isBefore(jour.FDS_DateFin, debut) && !isBefore(fin, jour.FDS_DateDebut);
                }))
                return programText(u"FORABS").arg(autre.FO_Intitule.text().trimmed(),
                                                  FormateDate(debut), FormateDate(fin));
        }
    }
    return {};
}

// "Congés payés, du 01/06/2026 au 14/06/2026": what keeps him away on the days of the session.
QString absenceDurant(const F_FORMATION& session, const F_SAL& salarie)
{
    TBaseF files;
    const auto natures = files.add<F_GHR>();
    for (const F_GHRSAL& evenement :
         evenementsDeLaPeriode(files.add<F_GHRSAL>(), salarie.SA_No_Salarie,
                               {session.FO_DateDebut, session.FO_DateFin})) {
        PrepareCleNatureEvenement(*natures, evenement.NE_CodeNature);
        // His days of training are those of a session: of this one, or of another, named below.
        if (found(SCHERCHER(natures, 1)) && natures->NE_TypeNombre == TypeNature::Absences &&
            !natures->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation))
            return programText(u"FORABS").arg(natures->NE_Intitule.text().trimmed(),
                                              FormateDate(evenement.EV_PeriodeDebut),
                                              FormateDate(evenement.EV_PeriodeFin));
    }
    return autreSessionDurant(session, salarie);
}

} // namespace

bool canStillEnrol(const ShortString<10>& session, const ShortString<10>& matricule)
{
    if (formationDe(session).FO_Code.isBlank()) {
        tellLostCode(programText(u"FSSCDP").arg(programText(u"FSSUNE"), session.text().trimmed()));
        return false;
    }
    return std::ranges::none_of(
               participantsDe(session),
               [&](const F_PARTICIPANT& autre) { return autre.SA_Matricule == matricule; }) ||
           refuseFormation(DejaInscrit, designationDe(matricule));
}

// Several are enrolled at once: each is named.
bool canTakePart(const F_FORMATION& session, const F_SAL& salarie)
{
    const QString nom = designationDe(salarie.SA_Matricule);
    // What he costs tells his pay.
    if (!NiveauxVisibles(DroitFormation::Participants).contient(salarie.SA_Confidentialite)) {
        reportMissingRight();
        return false;
    }
    if (session.SA_Matricule == salarie.SA_Matricule)
        return refuseFormation(EstFormateur, nom);
    if (!canStillEnrol(session.FO_Code, salarie.SA_Matricule))
        return false;
    TBaseF files;
    if (LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche)) {
        const F_RENSSAL& fiche = *files.add<F_RENSSAL>();
        const bool absent =
            fiche.FP_Societe_.DateDEmbauche != 0 &&
            !estPresent(sejourDu(fiche, session.FO_DateFin).FP_Societe_, session.FO_DateFin);
        if (absent && MAIN_AfficheMessage(Boite::Confirmation, Absent, nom) != Reponse::Oui)
            return false;
    }
    if (const QString absence = absenceDurant(session, salarie);
        !absence.isEmpty() && MAIN_AfficheMessage(Boite::Question, AbsentDurantLaSession,
                                                  nom + ", " + absence) != Reponse::Oui)
        return false;
    const int maximum = stageDe(session.ST_Stage).ST_NbreParticipantsMax;
    if (maximum == 0 || std::ssize(participantsDe(session.FO_Code)) < maximum)
        return true;
    const BoxMessage question =
        numberedMessage(Boite::Question, TropDeParticipants, QString::number(maximum));
    return MAIN_AfficheBoite(Boite::Question, question.lines[0], question.lines[1], nom) ==
           Reponse::Oui;
}

void PARTIC_G_InscritSalaries(const F_FORMATION& session)
{
    EnsembleMarques choisis;
    QString matricule;
    if (estClose(session) || !SAL_L_ChoisitSalarie(matricule, {.ecran = EcranChoixSalaries,
                                                               .genre = GenreListe::ChoixMultiple,
                                                               .marques = &choisis}))
        return;
    const auto salaries = openFile<F_SAL>();
    const SessionDeFormation complete = readSession(session);
    for (PositionMarque at = 0; SELECT_LitSuivant(at, salaries, &choisis);) {
        const F_SAL salarie = *salaries;
        if (canTakePart(session, salarie) && !saveInscription(inscrit(complete, salarie), session))
            refuseFormation(InscriptionRefusee,
                            libelleDeFormation(NatureCode::Salarie, salarie.SA_Matricule));
    }
}

} // namespace ravo
