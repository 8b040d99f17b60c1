// The catalogue of courses: their list, their record and the sessions that they plan.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_STAGEEFFECTIFCATEGORIE.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/replaced_group.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/skills/skill_lines_editor.h"
#include "features/training/cost_grid.h"
#include "features/training/cost_refusal.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { SessionsPrevues = 783, Liste = 801, FicheDuStage = 815, FicheCompetence = 1157 };
enum Message { SansCadre = 438 };
constexpr int traitement = CommandeFormation::Catalogue;
constexpr int AjouterCompetence = 310;
// Of the record's lists: their numbers, the groups of their columns, and what checks these.
enum Lignes { Prevues = 2, Competences, DesEffectifs = 5, DesAnnees, Ouvertes = 8 };
enum Groupe { ColonnesPrevues = 202, ColonnesDesEffectifs = 208, ColonnesDesAnnees = 212 };
enum Champ { EffectifDeCategorie = 191, DureeAnnuelle, DebutPrevu = 312, FinPrevue };

std::vector<EffectifPrevu> effectifsDuStage(const ShortString<10>& stage)
{
    std::vector<EffectifPrevu> effectifs = categoriesDeSalaries();
    const auto fichier = openFile<F_STAGEEFFECTIFCATEGORIE>();
    PrepareCleEffectifStage(*fichier, stage, "");
    for (const F_STAGEEFFECTIFCATEGORIE& prevu :
         recordsOf(fichier, 2, &F_STAGEEFFECTIFCATEGORIE::ST_Code)) {
        const auto sien =
            std::ranges::find(effectifs, prevu.OR_Categorie, &EffectifPrevu::categorie);
        if (sien != effectifs.end())
            sien->effectif = prevu.SEC_EffectifCategoriePrevu;
    }
    return effectifs;
}

bool writeEffectifsDuStage(const ShortString<10>& stage,
                           const std::vector<EffectifPrevu>& effectifs)
{
    std::vector<F_STAGEEFFECTIFCATEGORIE> rows;
    for (const EffectifPrevu& effectif : effectifs) {
        if (effectif.effectif == 0)
            continue;
        F_STAGEEFFECTIFCATEGORIE& row = rows.emplace_back();
        row.ST_Code = stage;
        row.OR_Categorie = effectif.categorie;
        row.SEC_EffectifCategoriePrevu = Int16(effectif.effectif);
    }
    const auto fichier = openFile<F_STAGEEFFECTIFCATEGORIE>();
    PrepareCleEffectifStage(*fichier, stage, "");
    return replaceGroupe(
        fichier, 2, [&](const auto& row) { return row.ST_Code == stage; }, rows);
}

ProprietaireCompetences competencesDuStage(const QString& code)
{
    return {ProprietaireCompetences::Acquises, ProprietaireCompetences::Stage, code};
}

class FicheStage : public FicheCodee<F_STAGE> {
public:
    explicit FicheStage(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_STAGE& fiche) { return ValueRef(fiche.ST_Code); }, code)
    {
        markStubsIn(fiche.ZR_ST_FlagInfosGenerales);
        declareCodes();
        declareDurees();
        declareEffectifs();
        declareSessions();
        whileSaving([this] {
            return writeCoutsDuStage(fiche.ST_Code, couts_.lignes()) &&
                   writeEffectifsDuStage(fiche.ST_Code, effectifs_) && competences_.validate();
        });
        afterClosing([this](CommandCall& call) {
            if (call.outcome == Outcome::Done)
                competences_.oublieModifications();
            if (call.result == ScreenAnswer::Close)
                cancelCompetences();
        });
    }

private:
    void declareCodes()
    {
        codes_.declareDescription(
            {fiche.TG_Domaine, fiche.TG_Theme, fiche.TG_Objectif, fiche.ST_TypeDAction,
             fiche.ST_ClassificationAF, fiche.ST_CadreFonctionnement, fiche.ST_TypeConvention},
            [this] {
                std::fill(fiche.ST_.begin() + 1, fiche.ST_.end(), F_STAGE::T_ST_{});
                couts_.recompute();
            });
        codes_.declare("organisme", NatureCode::OrganismeFormation, fiche.OF_Organisme, 0,
                       [this] { takeLieu(); });
        codes_.declare("formateur", NatureCode::Salarie, fiche.SA_Matricule, 0,
                       [this] { couts_.recompute(); });
    }

    // A course takes place at its provider's, until another place is typed.
    void takeLieu()
    {
        const auto organismes = openFile<F_ORGFOR>();
        if (!ChercheOrganismeFormation(organismes, fiche.OF_Organisme))
            return;
        const TAdresse& adresse = organismes->OF_Adr;
        const bool located = !adresse.Rue1.isBlank() || !adresse.Rue2.isBlank() ||
                             !adresse.Commune.isBlank() || !adresse.CodePostal.isBlank();
        if (located || fiche.ST_NomLieu.isBlank())
            fiche.ST_NomLieu = organismes->OF_Nom.text();
        if (located)
            fiche.ST_Adr = adresse;
        fiche.ST_Adr.Telephone1 = adresse.Telephone1;
    }

    void declareDurees()
    {
        MemoryRows& annees = MemoryRows::declare(
            *this, DesAnnees, [] { return int(F_STAGE().ST_.size()); }, [](int) {});
        bindGroup(ColonnesDesAnnees, [this, &annees](int colonne) -> ValueRef {
            auto& annee = fiche.ST_.at(annees.current());
            return colonne == 1   ? ValueRef(annee_ = annees.current() + 1)
                   : colonne == 2 ? ValueRef(annee.Heures)
                                  : ValueRef(annee.Jours);
        });
        const auto recompte = [this](const FieldCall& call) {
            if (call.value.number() < 0)
                return Answer::No;
            couts_.recompute();
            return Answer::YesRedisplay;
        };
        onValidate(DureeAnnuelle, siChange(recompte));
        onValidate(fiche.ST_NbreParticipantsMoyen, siChange([=, this](FieldCall& call) {
                       if (call.value.number() >= 0)
                           fiche.ST_NbreParticipantsMoyen = Byte(call.value.integer());
                       return recompte(call);
                   }));
    }

    void declareEffectifs()
    {
        MemoryRows& rows = MemoryRows::declare(
            *this, DesEffectifs, [this] { return int(effectifs_.size()); }, [](int) {});
        bindGroup(ColonnesDesEffectifs, [this, &rows](int colonne) -> ValueRef {
            static EffectifPrevu aucun;
            EffectifPrevu& effectif = rows.hasCurrent() ? effectifs_[rows.current()] : aucun;
            return colonne == 1   ? ValueRef(effectif.categorie)
                   : colonne == 2 ? ValueRef(effectif.intitule)
                                  : ValueRef(effectif.effectif);
        });
        onValidate(EffectifDeCategorie, siChange([this](FieldCall& call) {
                       effectifsModifies_ = true;
                       return yesIf(call.value.integer() >= 0);
                   }));
    }

    void declareSessions()
    {
        MemoryRows& prevues = MemoryRows::declare(
            *this, Prevues, [] { return int(F_STAGE().ST_Session_.size()); }, [](int) {});
        bindGroup(ColonnesPrevues, [this, &prevues](int colonne) -> ValueRef {
            auto& prevue = fiche.ST_Session_.at(prevues.current());
            return colonne == 1   ? ValueRef(numero_ = prevues.current() + 1)
                   : colonne == 2 ? ValueRef(prevue.Intitule)
                   : colonne == 3 ? ValueRef(prevue.DateDebut)
                                  : ValueRef(prevue.DateFin);
        });
        onValidate(DebutPrevu, siChange([this, &prevues](FieldCall& call) {
                       auto& prevue = fiche.ST_Session_.at(prevues.current());
                       poussee_.follow(DayNumber(call.value.integer()), prevue.DateFin);
                       return Answer::YesRedisplay;
                   }));
        onValidate(FinPrevue, [this, &prevues](FieldCall& call) {
            const auto& prevue = fiche.ST_Session_.at(prevues.current());
            return yesIf(call.value.integer() == 0 ||
                         !isBefore(DayNumber(call.value.integer()), prevue.DateDebut));
        });

        bind("exercice", exercice_);
        bindRecord(session_);
        bind("participants", participants_);
        bind("cout", cout_);
        MemoryRows& ouvertes =
            MemoryRows::declare(*this, Ouvertes, sessions_, [this](const F_FORMATION& session) {
                session_ = session;
                participants_ = TActualisationCout::CompteParticipants(session.FO_Code);
                const LignesDeCout couts = coutsDeLaSession(session.FO_Code);
                cout_ = totalDe(paieLUnDe(caches_, session) ? sansPaye(couts) : couts)[Cout::Reel];
            });
        ouvertes.beforeFill = [this] {
            sessions_.clear();
            const auto fichier = openFile<F_FORMATION>();
            PrepareCleFormationStage(*fichier, fiche.ST_Code, 0, "");
            for (const F_FORMATION& session : recordsFromKey(fichier, 3)) {
                if (session.ST_Stage != fiche.ST_Code || fiche.ST_Code.isBlank())
                    break;
                if (session.FO_Exercice == exercice_ && !isStub(session.ZR_FO_FlagInfosGenerales))
                    sessions_.push_back(session);
            }
        };
        onValidate(FieldKey::value(exercice_), [](FieldCall&) { return Answer::YesRedisplay; });
    }

    ReglesDeCout regles() const
    {
        ReglesDeCout regles{.effectif = fiche.ST_NbreParticipantsMoyen};
        for (const auto& annee : fiche.ST_) {
            regles.heures += annee.Heures;
            regles.jours += annee.Jours;
        }
        return regles;
    }

    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.validating() && call.changed())
            call.value.setText(codeDeFormation(NatureCode::Stage, 0, call.value.text()));
        const bool reserved = codeReserved();
        const Answer answer = FicheCodee::saisieDuCode(call);
        if (!reserved && codeReserved()) {
            code_ = fiche.ST_Code;
            if (!startCompetences())
                MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        }
        return answer;
    }

    // A new code starts with none of the skills that a crash may have left under it, and a copy
    // with those of its source. They are dropped with it when it is abandoned.
    bool startCompetences()
    {
        const ProprietaireCompetences siennes = competencesDuStage(code_);
        Transaction transaction;
        return deleteCompetences(siennes) &&
               (source_.isEmpty() || copyCompetences(competencesDuStage(source_), siennes)) &&
               transaction.commit();
    }

    // Until a new course has a code of its own, its skills would be nobody's.
    bool takesCompetences() { return FIN_STD_FicheModifiable() && (!creating() || codeReserved()); }

    void newRecord() override
    {
        source_ = copying() ? fiche.ST_Code.text() : QString();
        FicheCodee::newRecord();
        if (!copying())
            fiche.ST_TypeConvention =
                codeDeFormation(NatureCode::CodeTableGRH, TypeConvention, "002");
    }

    void recordLoaded() override
    {
        cancelCompetences();
        code_ = fiche.ST_Code;
        setSubtitle(fiche.ST_Intitule);
        codes_.reread();
        const ShortString<10> lu = source_.isEmpty() ? fiche.ST_Code : ShortString<10>(source_);
        effectifs_ = effectifsDuStage(lu);
        effectifsModifies_ = false;
        LignesDeCout couts = lu.isBlank() ? LignesDeCout() : coutsDuStage(lu);
        if (creating() && !copying())
            addAutomatiques(couts, CoutsAutomatiques::Stages);
        totalLignes(couts, regles());
        couts_.set(couts);
        competences_.reread();
        competences_.oublieModifications();
    }

    // What was saved bears no mark any more.
    void cancelCompetences()
    {
        if ((competences_.isModified() || creating()) && !code_.isEmpty())
            static_cast<void>(validateCompetences(competencesDuStage(code_), false));
    }

    bool otherChanges() override
    {
        return couts_.modifiee() || effectifsModifies_ || competences_.isModified();
    }

    bool complete() override
    {
        if (!fiche.ST_CadreFonctionnement.isBlank())
            return acceptCouts(couts_.lignes());
        MAIN_AfficheMessage(Boite::Information, SansCadre);
        return false;
    }

    QString source_; // of a copy
    QString code_;   // under which the skills are being edited
    CodesDeFormation codes_{*this, [] { return true; }};
    GrilleDeCouts couts_{*this,
                         {.genre = GrilleDeCouts::Genre::Stage,
                          .regles = [this] { return regles(); },
                          .modifiable = [this] { return FIN_STD_FicheModifiable(); }}};
    std::vector<EffectifPrevu> effectifs_;
    bool effectifsModifies_ = false;
    int annee_ = 0;
    int numero_ = 0;
    PushedEnd poussee_; // of a planned session
    EditeurCompetences competences_{
        *this,
        {.liste = Competences,
         .ecran = FicheCompetence,
         .commande = AjouterCompetence,
         .proprietaire = [this] { return competencesDuStage(fiche.ST_Code); },
         .modifiable = [this] { return takesCompetences(); }}};
    int exercice_ = ExerciceFormationCourant();
    std::vector<F_FORMATION> sessions_;
    F_FORMATION session_;
    const SalariesCaches caches_{DroitFormation::Participants};
    int participants_ = 0;
    double cout_ = 0;
};

void openStage(const OptionsFiche& options)
{
    OuvreEcran(FicheDuStage, std::make_shared<FicheStage>(options),
               {.modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Stage), .workspace = true});
}

struct ListeStages : ContexteListe {
    File<F_STAGE> stage = files().add<F_STAGE>();

    explicit ListeStages(ModeListe mode, const QString& code = {})
    {
        PrepareCleStage(stage, code);
        FSS_L_InitContexteListe({.fichier = stage, .mode = mode});
        FSS_L_DeclareRecherche(stage->ST_Code, stage->ST_Intitule);
        bind("domaine", domaine_);
        bind("organisme", organisme_);
        onListCommand({Commande::Creer, Commande::Modifier}, openStage);
        onListCommand(Commande::Dupliquer, [](const OptionsFiche& options) {
            openStage({.mode = options.mode, .record = options.record});
        });
        onListCommand(Commande::Imprimer, STAGE_E_ImprimeCatalogue);
        onListCommand(Commande::Supprimer, [this] {
            const ShortString<10> code = stage->ST_Code;
            deleteFiche(*this, stage, {.test = [=] { return !isUsed(code); }});
        });
    }

    RowAnswer acceptLigne() override { return acceptIf(!isStub(stage->ZR_ST_FlagInfosGenerales)); }

    void loadLigne() override
    {
        domaine_ = intituleGRH(Domaine, stage->TG_Domaine);
        organisme_ = libelleDeFormation(NatureCode::OrganismeFormation, stage->OF_Organisme);
    }

    static bool isUsed(const ShortString<10>& code)
    {
        return anyRecord<F_SOUHAIT>(
                   [&](const F_SOUHAIT& souhait) { return souhait.ST_Stage == code; }) ||
               anyRecord<F_FORMATION>([&](const F_FORMATION& session) {
                   return session.ST_Stage == code && !estClose(session);
               });
    }

    QString domaine_;
    QString organisme_;
};

bool chooseStage(QString& code)
{
    const auto liste = chooseInList<ListeStages>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->stage->ST_Code;
    return bool(liste);
}

void createStage(QString& code)
{
    const auto fiche =
        std::make_shared<FicheStage>(OptionsFiche{.mode = ModeFiche::Creation}, code);
    OuvreEcran(FicheDuStage, fiche, {.modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Stage)});
    if (!fiche->codeEcrit.isEmpty())
        code = fiche->codeEcrit;
}

class ChoixSessionPrevue : public ContexteStandard {
public:
    ChoixSessionPrevue(const F_STAGE& stage, int numero) : stage_(stage)
    {
        rows_ = &MemoryRows::declare(
            *this, 1, [this] { return int(stage_.ST_Session_.size()); },
            [this](int rang) {
                numero_ = rang + 1;
                prevue_ = stage_.ST_Session_[rang];
            });
        bind("numero", numero_);
        bind("intitule", prevue_.Intitule);
        bind("debut", prevue_.DateDebut);
        bind("fin", prevue_.DateFin);
        setSubtitle(stage_.ST_Code.text().trimmed() + " - " + stage_.ST_Intitule.text());
        if (numero > 0)
            rows_->select(numero - 1);
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            choisie = rows_->current() + 1;
            return ScreenAnswer::Close;
        });
    }

    int choisie = 0;

private:
    F_STAGE stage_;
    MemoryRows* rows_;
    int numero_ = 0;
    F_STAGE::T_ST_Session_ prevue_;
};

} // namespace

void STAGE_L_GereStages()
{
    EXECUTE2_OuvreListe<ListeStages>(traitement, Liste, ModeListe::Gestion);
}

int SESS_L_ChoisitSession(const QString& stage, int numero)
{
    const auto choix = std::make_shared<ChoixSessionPrevue>(stageDe(stage), numero);
    OuvreEcran(SessionsPrevues, choix, {.alwaysModal = true});
    return choix->choisie;
}

void registerCourses()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = STAGE_L_GereStages});
    registerChooser(NatureCode::Stage,
                    {.cherche =
                         [](const DemandeCode& demande) {
                             const auto stages = demande.owner.files().add<F_STAGE>();
                             return ChercheStage(stages, demande.code.text()) &&
                                    takeSpelling(demande, stages->ST_Code);
                         },
                     .choisit = onTextCode([](QString& code, int) { return chooseStage(code); }),
                     .cree = onTextCode([](QString& code, int) { createStage(code); }),
                     .droitCreation = [](int) { return traitement * 100 + 1; }});
    declareScreenSample(Liste, STAGE_L_GereStages);
    declareScreenSample(FicheDuStage, [] {
        const auto stages = openFile<F_STAGE>();
        QString code = "NOUVEAU";
        if (hasRecord(SPREMIERE(stages, 1)))
            OuvreEcran(FicheDuStage,
                       std::make_shared<FicheStage>(OptionsFiche{.record = stages->NoEnreg}),
                       {.modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Stage)});
        else
            createStage(code);
    });
    declareScreenSample(SessionsPrevues, [] {
        const auto stages = openFile<F_STAGE>();
        SPREMIERE(stages, 1);
        SESS_L_ChoisitSession(stages->ST_Code, 1);
    });
}

} // namespace ravo
