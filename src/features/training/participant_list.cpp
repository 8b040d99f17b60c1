#include "features/training/participants.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/forms/marks/marked_set.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/gained_skills.h"
#include "core/payroll/training/session_costs.h"
#include "core/payroll/training/wishes.h"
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
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int messageGarderLeSouhait = 427;

struct ListeParticipants : ContexteListe {
    File<F_PARTICIPANT> participant = files().add<F_PARTICIPANT>();

    explicit ListeParticipants(const F_FORMATION& session) : session_(session)
    {
        PrepareCleParticipantFormation(participant, session.FO_Code, "");
        FSS_L_InitContexteListe({.fichier = participant, .index = 2});
        FSS_L_DeclareRecherche(participant->SA_Matricule, {});
        bind("nom", nom_);
        bind("heures", heures_);
        bind("reel", reel_);
        bind("total", total_);
        bind("session",
             titre_ = session.FO_Code.text().trimmed() + "  " + session.FO_Intitule.text());
        onListCommand({Commande::Creer, Commande::Modifier}, [this](OptionsFiche options) {
            if (options.mode == ModeFiche::Modification)
                options.navigationIndex = 2;
            openParticipant(options, session_);
        });
        onListCommand(233, Needs::Nothing, [this] {
            if (requireRight(DroitFormation::Inscrire))
                PARTIC_G_InscritSalaries(session_);
        });
        onListCommand(Commande::Supprimer, [this] { remove(); });
    }

    void ligneChoisie() override
    {
        const bool ouvert = !estClose(session_);
        MENU_ActiveCommande(ouvert, Commande::Creer);
        MENU_ActiveCommande(ouvert, 233);
        MENU_ActiveCommande(ouvert && nbLignes() > 0, Commande::Supprimer);
    }

    void remove()
    {
        const F_PARTICIPANT efface = *participant;
        deleteFiche(*this, participant,
                    {.test = [this] { return !estClose(session_); },
                     .after = [this] { return PARTIC_G_ActualiseCoutsSession(session_); },
                     .end =
                         [=, this] {
                             proposeDeRetirer(efface);
                             // The wish that he came from is there still.
                             if (souhaitNumero(efface.PA_IdSouhait).IdSouhait == 0 &&
                                 MAIN_AfficheMessage(Boite::Question, messageGarderLeSouhait) ==
                                     Reponse::Oui)
                                 SOUHAI_G_SaisitSouhait(efface);
                         },
                     .designation = libelleDeFormation(NatureCode::Salarie, efface.SA_Matricule)});
    }

    void proposeDeRetirer(const F_PARTICIPANT& efface)
    {
        const std::vector<F_DESCOMP> apportees = competencesApportees(efface, session_);
        if (apportees.empty())
            return;
        QStringList titres;
        for (const F_DESCOMP& competence : apportees)
            titres << libelleCode(NatureCode::Competence, competence.CCC_Code);
        if (MAIN_AfficheBoite(Boite::Question,
                              programText(u"FORCOM").arg(designationDe(efface.SA_Matricule)),
                              listeAbregee(titres), programText(u"FORRET")) == Reponse::Oui &&
            !retireCompetences(apportees))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    RowAnswer acceptLigne() override
    {
        if (participant->FO_Formation != session_.FO_Code)
            return RowAnswer::Stop;
        return acceptIf(!isStub(participant->ZR_PA_FlagInfosGenerales) &&
                        !caches_.contains(participant->SA_Matricule));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleParticipantFormation(participant, session_.FO_Code,
                                       bord == Bord::Debut ? "" : "__________");
        return true;
    }

    void loadLigne() override
    {
        const Participation participation = readParticipation(*participant);
        nom_ = libelleDeFormation(NatureCode::Salarie, participant->SA_Matricule);
        if (const DayNumber depart = departAvantLaSession(*participant, session_))
            nom_ += programText(u"FORPAR").arg(FormateDate(depart));
        heures_ = participation.heures();
        reel_ = totalDe(participation.couts)[Cout::ReelIndividuel];
        total_ = TActualisationCout::CoutParticipant(*participant, false);
    }

    const F_FORMATION session_;
    const SalariesCaches caches_{DroitFormation::Participants};
    QString titre_;
    QString nom_;
    double heures_ = 0;
    double reel_ = 0;
    double total_ = 0;
};

} // namespace

void PARTIC_L_ListeParticipants(const F_FORMATION& session)
{
    OuvreEcran(EcranDesParticipants::Liste, std::make_shared<ListeParticipants>(session),
               {.alwaysModal = true});
}

} // namespace ravo
