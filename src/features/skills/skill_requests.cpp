// The skills asked for at an interview, and the training that they need.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/links/marked_records.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/forms/input_masks.h"
#include "core/payroll/skills/interviews.h"
#include "core/payroll/training/sessions.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/reservations.h"
#include "features/skills/interviews.h"
#include "features/skills/skill_codes.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

enum Ecran { Liste = 7002, Demande = 1240 };
enum Champ { SiBesoin = 13 };
enum Libelle {
    TitreCompetence = 1,
    DebutSession,
    FinSession,
    StatutSession,
    TitreStage = 11,
    TitreTheme,
    TitreDomaine,
    TitreObjectif
};
constexpr int groupeLibelles = 202;

class FicheDemande : public Fiche<F_COMPETENCESDEMANDEES> {
public:
    FicheDemande(const OptionsFiche& options, const F_ENTREVAL& entretien)
        : Fiche(options), entretien_(entretien)
    {
        bindTexts(*this, groupeLibelles, [this](int numero) { return libelle(numero); });
        onField(fiche.TCC_CodeCompetence,
                [this](FieldCall& call) { return enterCompetence(call); });
        onValidate(fiche.CD_BesoinFormation, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(SiBesoin, [this] { return fiche.CD_BesoinFormation != 0; });
        onField(fiche.ST_Stage, [this](FieldCall& call) { return enterStage(call); });
        declareCode(fiche.TG_Theme, TypeTableGRH::Theme);
        declareCode(fiche.TG_Domaine, TypeTableGRH::Domaine);
        declareCode(fiche.TG_Objectif, TypeTableGRH::Objectif);
        beforeSaving([this](CommandCall& call) {
            if (!fiche.TCC_CodeCompetence.isBlank() || !fiche.CD_IntituleObjet.isBlank())
                return Check::GoOn;
            MAIN_AfficheMessage(Boite::Information, messageSansObjet);
            return call.stay();
        });
        whileSaving([this] { return accordeSouhait(fiche, entretien_.SA_Matricule, lue_); });
    }

private:
    static constexpr int messageSansObjet = 7003;

    void newRecord() override
    {
        fiche.ECC_CompteurEntretien = entretien_.ECC_CompteurNumero;
        fiche.CD_DateDemande = entretien_.ECC_DateEntretien;
        fiche.CD_AInitiativeDe = 1;
        fiche.ZR_CD_FlagInfosGenerales = 0x01; // until the interview is saved
    }

    void recordLoaded() override { lue_ = fiche; }

    Neighbour filter() override
    {
        if (fichier->ECC_CompteurEntretien != entretien_.ECC_CompteurNumero)
            return Neighbour::Stop;
        return fichier->ZR_CD_FlagInfosGenerales & 0x02 ? Neighbour::Skip : Neighbour::Take;
    }

    Answer enterCompetence(FieldCall& call)
    {
        if (!call.validating()) {
            definitMasqueCompetences(TableCompetences::Competences);
            ReformateChamp(call.field);
            return Answer::Yes;
        }
        const Answer answer = controlCode(call, NatureCode::Competence);
        if (answer == Answer::YesRedisplay && fiche.CD_IntituleObjet.isBlank())
            fiche.CD_IntituleObjet = libelleCode(NatureCode::Competence, call.value.text());
        return answer;
    }

    // Greyed until somebody keeps the catalogue.
    Answer enterStage(FieldCall& call)
    {
        if (!call.validating())
            return fiche.CD_BesoinFormation && findChooser(NatureCode::Stage) ? Answer::Yes
                                                                              : Answer::Disabled;
        const auto& forme = SocieteCourante->DonneParforPG()->PF_.FORM_;
        if (call.changed() && !forme.FormatCodeStage.isBlank()) {
            DefinitMasqueCodeFormation(forme.FormatCodeStage, forme.CadrageCodeStage,
                                       forme.CodeStage_numerique, forme.CodeStage_alphabetique,
                                       forme.CodeStage_alphanumerique);
            const QString code = call.value.text();
            call.value.setText(MASQUE_Applique(masqueDesCodes, false, code).trimmed());
        }
        const Answer answer = controlCode(call, NatureCode::Stage);
        const auto stages = openFile<F_STAGE>();
        PrepareCleStage(*stages, call.value.text());
        if (answer == Answer::YesRedisplay && !call.value.text().trimmed().isEmpty() &&
            found(SCHERCHER(stages, 1))) {
            fiche.TG_Domaine = stages->TG_Domaine;
            fiche.TG_Theme = stages->TG_Theme;
            fiche.TG_Objectif = stages->TG_Objectif;
        }
        return answer;
    }

    void declareCode(const FieldKey& champ, int type)
    {
        onField(champ, [=, this](FieldCall& call) {
            if (!call.validating()) {
                TABGRH_DefinitMasqueCode(type);
                ReformateChamp(call.field);
                return fiche.CD_BesoinFormation ? Answer::Yes : Answer::Disabled;
            }
            const Answer answer = controlCode(call, NatureCode::CodeTableGRH, type);
            const auto themes = openFile<F_TABGRH>();
            if (type == TypeTableGRH::Theme && answer == Answer::YesRedisplay &&
                TABGRH_ChercheCode(themes, type, call.value.text()) &&
                !themes->TG_.Domaine.isBlank())
                fiche.TG_Domaine = themes->TG_.Domaine;
            return answer;
        });
    }

    // The session of the participation that came out of the request.
    F_FORMATION session() const
    {
        const auto participants = openFile<F_PARTICIPANT>();
        if (fiche.CD_CompteurCompDemandee == 0 || !ChercheParticipantLie(participants, fiche))
            return {};
        return formationDe(participants->FO_Formation);
    }

    QString libelle(int numero) const
    {
        const auto grh = [](const QString& code, int type) {
            return libelleCode(NatureCode::CodeTableGRH, code, type);
        };
        switch (numero) {
        case TitreCompetence:
            return libelleCode(NatureCode::Competence, fiche.TCC_CodeCompetence);
        case DebutSession:
            return FormateDate(session().FO_DateDebut);
        case FinSession:
            return FormateDate(session().FO_DateFin);
        case StatutSession:
            return session().FO_Statut;
        case TitreTheme:
            return grh(fiche.TG_Theme, TypeTableGRH::Theme);
        case TitreDomaine:
            return grh(fiche.TG_Domaine, TypeTableGRH::Domaine);
        case TitreObjectif:
            return grh(fiche.TG_Objectif, TypeTableGRH::Objectif);
        default: {
            const auto stages = openFile<F_STAGE>();
            PrepareCleStage(*stages, fiche.ST_Stage);
            return !fiche.ST_Stage.isBlank() && found(SCHERCHER(stages, 1))
                       ? stages->ST_Intitule.text()
                       : QString();
        }
        }
    }

    const F_ENTREVAL entretien_;
    F_COMPETENCESDEMANDEES lue_;
};

class ListeDemandes : public ContexteListe {
public:
    ListeDemandes(const F_ENTREVAL& entretien, const QString& salarie, bool consultation)
        : entretien_(entretien)
    {
        PrepareCleCompetenceDemandee(*demande_, entretien.ECC_CompteurNumero, {});
        FSS_L_InitContexteListe({.fichier = demande_});
        setSubtitle(salarie);
        bind("competence", competence_);
        const auto ouvre = [=, this](OptionsFiche options) {
            change_ |= options.mode == ModeFiche::Creation;
            options.serie = false;
            options.consultation |= consultation;
            OuvreEcran(Demande, std::make_shared<FicheDemande>(options, entretien_));
        };
        onListCommand(Commande::Modifier, ouvre);
        if (consultation)
            return;
        onListCommand(Commande::Creer, ouvre);
        onListCommand(Commande::Supprimer, [this] { remove(); });
    }

    bool change() const { return change_; }

private:
    RowAnswer acceptLigne() override
    {
        if (demande_->ECC_CompteurEntretien != entretien_.ECC_CompteurNumero)
            return RowAnswer::Stop;
        return acceptIf(!(demande_->ZR_CD_FlagInfosGenerales & 0x02));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleCompetenceDemandee(*demande_, entretien_.ECC_CompteurNumero,
                                     bord == Bord::Debut ? QString() : QString(10, u'_'));
        return true;
    }

    void loadLigne() override
    {
        competence_ = libelleCode(NatureCode::Competence, demande_->TCC_CodeCompetence);
    }

    void remove()
    {
        if (MAIN_AfficheMessage(Boite::Question, MessageStandard::RetirerLaLigne,
                                demande_->CD_IntituleObjet) != Reponse::Oui)
            return;
        constexpr int traitementRetrait = 2214;
        const Reservation reservation = ReserveTraitement(traitementRetrait);
        if (!reservation)
            return;
        if (removeCompetenceDemandee(demande_))
            change_ = true;
        else
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    const F_ENTREVAL entretien_;
    const File<F_COMPETENCESDEMANDEES> demande_ = files().add<F_COMPETENCESDEMANDEES>();
    QString competence_;
    bool change_ = false;
};

F_ENTREVAL premierEntretien()
{
    const auto entretiens = openFile<F_ENTREVAL>();
    return hasRecord(SPREMIERE(entretiens, 1)) ? *entretiens : F_ENTREVAL();
}

} // namespace

bool CompDe_L_ListeCompetences(const F_ENTREVAL& entretien, const QString& salarie,
                               bool consultation)
{
    const auto liste = std::make_shared<ListeDemandes>(entretien, salarie, consultation);
    OuvreEcran(Liste, liste, {.alwaysModal = true});
    return liste->change();
}

void declareSkillRequests()
{
    declareScreenSample(Liste,
                        [] { CompDe_L_ListeCompetences(premierEntretien(), "Salarié", false); });
    declareScreenSample(Demande, [] {
        OuvreEcran(Demande, std::make_shared<FicheDemande>(
                                OptionsFiche{.mode = ModeFiche::Creation}, premierEntretien()));
    });
}

} // namespace ravo
