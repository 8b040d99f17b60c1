// The print of the catalogue: a list of courses, or a sheet for each with what it plans, its costs
// and its skills. Everything is read first, and printed line by line.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGEEFFECTIFCATEGORIE.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/cost_lines.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/skills/skill_lines_editor.h"
#include "features/training/session_texts.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

constexpr int ecranEdition = 823;
constexpr int tableDesMasques = 55;

enum Genre : Byte { Liste, Fiches };
enum Ordre : Byte { ParCode, ParDomaine, ParOrganisme };

constexpr int tableNiveaux = 339;

// The blocks of the masks.
enum Bloc {
    Groupe = 1,
    Stage = 3,
    FicheStage = 16,
    SessionPrevue = 18,
    Competence = 21,
    CompetenceCommentee,
    CoutFinance = 26,
    NatureDeCout,
    TotalDesCouts,
    Effectif = 30
};

class EditionCatalogue : public EditionIntervalle {
public:
    EditionCatalogue()
    {
        std::vector<Borne> codes;
        for (const F_STAGE& stage : records(openFile<F_STAGE>(), 1))
            codes.push_back({stage.ST_Code, stage.ST_Intitule});
        declareRange(codes, [](QString& code, const QString&) {
            FileOwner apart;
            return hasCode(ChoisitCodeParNature({.owner = apart,
                                                 .nature = NatureCode::Stage,
                                                 .code = code,
                                                 .liste = true,
                                                 .accepte = {}}));
        });
        bind("genre", genre_);
        bind("ordre", ordre_);
        bind("details", details_);
        bind("parPage", parPage_);
        onValidate(genre_, [](FieldCall&) { return Answer::YesRedisplay; });
        visibleIf(details_, [this] { return genre_ == Liste; });
        onValidate(ordre_, [](FieldCall&) { return Answer::YesRedisplay; });
        visibleIf(parPage_, [this] { return genre_ == Fiches || ordre_ != ParCode; });
        declareIntervalle("domaines", domaines_, NatureCode::CodeTableGRH, Domaine);
        declareIntervalle("themes", themes_, NatureCode::CodeTableGRH, Theme);
        declareIntervalle("organismes", organismes_, NatureCode::OrganismeFormation);

        bindRecord(ligne_.stage);
        bind("groupe", ligne_.groupe);
        bind("domaine", ligne_.domaine);
        bind("theme", ligne_.theme);
        bind("objectif", ligne_.objectif);
        bind("organisme", ligne_.organisme);
        bind("cadre", ligne_.cadre);
        bind("formateur", ligne_.formateur);
        bind("action", ligne_.action);
        bind("classification", ligne_.classification);
        bind("convention", ligne_.convention);
        bind("lieu", ligne_.lieu);
        bind("avis", ligne_.avis);
        bind("heures", ligne_.heures);
        bind("jours", ligne_.jours);
        bind("code", ligne_.code);
        bind("intitule", ligne_.intitule);
        bind("du", ligne_.du);
        bind("au", ligne_.au);
        bind("nombre", ligne_.nombre);
        bind("repartition", ligne_.repartition);
        bind("financement", ligne_.financement);
        bind("niveau", ligne_.niveau);
        bind("commentaire", ligne_.commentaire);
        bind("budget", ligne_.budget);
        bind("deductible", ligne_.deductible);
    }

private:
    struct Ligne {
        int bloc = Stage;
        bool page = false; // starts one
        F_STAGE stage;
        QString groupe, domaine, theme, objectif, organisme, cadre;
        QString formateur, action, classification, convention, lieu, avis;
        double heures = 0;
        double jours = 0;
        // Of what the course has.
        QString code, intitule, repartition, financement, niveau, commentaire;
        Day du, au;
        int nombre = 0;
        double budget = 0;
        double deductible = 0;
    };

    void declareIntervalle(const QString& nom, IntervalleCodes& intervalle, NatureCode nature,
                           int type = 0)
    {
        declareBornes(
            *this, nom, intervalle,
            [=](FieldCall& call) { return checkCodeDeFormation(call, nature, type); },
            [=](const QString& code) { return libelleDeFormation(nature, code, type); });
    }

    bool composeRangs() override
    {
        enum Masque { DesListes, DesFiches, Exporte };
        setMasque(tableDesMasques, export_ ? Exporte : genre_ == Fiches ? DesFiches : DesListes);
        std::vector<Ligne> stages;
        for (const F_STAGE& stage : records(openFile<F_STAGE>(), 1)) {
            if (inRange(stage.ST_Code) && domaines_.contient(stage.TG_Domaine) &&
                themes_.contient(stage.TG_Theme) && organismes_.contient(stage.OF_Organisme))
                stages.push_back(read(stage));
        }
        if (ordre_ != ParCode)
            std::ranges::stable_sort(stages, {}, [this](const Ligne& l) {
                return std::pair(foldText(l.groupe),
                                 ordre_ == ParDomaine ? foldText(l.theme) : QString());
            });

        lignes_.clear();
        QString groupe;
        for (Ligne& stage : stages) {
            const bool nouveau = ordre_ != ParCode && (lignes_.empty() || groupe != stage.groupe);
            groupe = stage.groupe;
            if (nouveau && genre_ == Liste && !export_) {
                Ligne titre = stage;
                titre.bloc = Groupe;
                titre.page = parPage_;
                lignes_.push_back(titre);
            }
            stage.page = genre_ == Fiches && !export_ && (parPage_ || nouveau);
            lignes_.push_back(stage);
            if (genre_ == Fiches || details_ || export_)
                ajouteDetails(stage);
        }
        for (const Ligne& ligne : lignes_)
            addRang(
                ligne.bloc, [this, &ligne] { ligne_ = ligne; }, ligne.page);
        return true;
    }

    Ligne read(const F_STAGE& stage) const
    {
        Ligne ligne{.bloc = genre_ == Fiches && !export_ ? int(FicheStage) : int(Stage),
                    .stage = stage,
                    .domaine = intituleGRH(Domaine, stage.TG_Domaine),
                    .theme = intituleGRH(Theme, stage.TG_Theme),
                    .objectif = intituleGRH(Objectif, stage.TG_Objectif),
                    .organisme =
                        libelleDeFormation(NatureCode::OrganismeFormation, stage.OF_Organisme),
                    .cadre = intituleGRH(CadreFonctionnement, stage.ST_CadreFonctionnement),
                    .formateur = stage.ST_StageInterne
                                     ? libelleDeFormation(NatureCode::Salarie, stage.SA_Matricule)
                                     : stage.ST_NomIntervenant.text(),
                    .action = intituleGRH(TypeAction, stage.ST_TypeDAction),
                    .classification = intituleGRH(ActionFormation, stage.ST_ClassificationAF),
                    .convention = intituleGRH(TypeConvention, stage.ST_TypeConvention),
                    .lieu = lieuDeFormation(stage.ST_NomLieu, stage.ST_Adr, stage.ST_Batiment,
                                            stage.ST_EtageSalle),
                    .avis = avisDeFormation(stage.ST_ImpressionGenerale, stage.ST_Commentaire[0],
                                            stage.ST_Commentaire[1])};
        ligne.groupe = ordre_ == ParDomaine     ? ligne.domaine
                       : ordre_ == ParOrganisme ? ligne.organisme
                                                : QString();
        for (const auto& annee : stage.ST_) {
            ligne.heures += annee.Heures;
            ligne.jours += annee.Jours;
        }
        return ligne;
    }

    void ajouteDetails(const Ligne& stage)
    {
        const auto ajoute = [&](int bloc) -> Ligne& {
            Ligne& ligne = lignes_.emplace_back(stage);
            ligne.bloc = bloc;
            ligne.page = false;
            return ligne;
        };
        const F_STAGE& s = stage.stage;
        const bool fiches = genre_ == Fiches && !export_;
        const bool complet = fiches || export_;
        if (complet) {
            for (const auto& prevue : s.ST_Session_) {
                if (prevue.Intitule.isBlank() && prevue.DateDebut == 0 && prevue.DateFin == 0)
                    continue;
                Ligne& ligne = ajoute(SessionPrevue);
                ligne.intitule = prevue.Intitule;
                ligne.du = prevue.DateDebut;
                ligne.au = prevue.DateFin;
            }
            addEffectifs(s, ajoute);
        }
        Ligne total;
        for (const LigneDeCout& cout : coutsDuStage(s.ST_Code)) {
            const int rang = cout.collectif ? Cout::Budget : Cout::BudgetIndividuel;
            Ligne& ligne = ajoute(NatureDeCout);
            ligne.code = cout.nature;
            ligne.intitule = intituleGRH(NatureCout, cout.nature);
            ligne.repartition = LibelleCodeTable(7201, cout.collectif + 1);
            ligne.financement = financementDeFormation(cout.typeFinancement, cout.organisme);
            if (fiches && !ligne.financement.isEmpty())
                ligne.bloc = CoutFinance;
            total.budget += ligne.budget = cout.montants[rang];
            total.deductible += ligne.deductible = cout.montants[rang + 2];
            ++total.nombre;
        }
        if (total.nombre != 0) {
            Ligne& ligne = ajoute(TotalDesCouts);
            ligne.budget = total.budget;
            ligne.deductible = total.deductible;
        }
        if (!complet)
            return;
        for (const F_DESCOMP& competence :
             competencesEnregistrees({ProprietaireCompetences::Acquises,
                                      ProprietaireCompetences::Stage, s.ST_Code.text()})) {
            Ligne& ligne = ajoute(Competence);
            ligne.code = competence.CCC_Code;
            ligne.intitule = codeDeLaLigne(competence).TCC_Intitule;
            ligne.niveau = LibelleCodeTable(tableNiveaux, competence.CCC_Niveau + 1).trimmed();
            ligne.nombre = competence.CCC_Ponderation;
            if (fiches && ligne.nombre != 0)
                ligne.niveau += programText(u"FOR015").arg(ligne.nombre);
            ligne.commentaire = competence.CCC_Commentaire;
            if (fiches && !competence.CCC_Commentaire.isBlank())
                ligne.bloc = CompetenceCommentee;
        }
    }

    template <typename Ajoute>
    static void addEffectifs(const F_STAGE& stage, Ajoute ajoute)
    {
        const auto effectifs = openFile<F_STAGEEFFECTIFCATEGORIE>();
        PrepareCleEffectifStage(*effectifs, stage.ST_Code, "");
        for (const F_STAGEEFFECTIFCATEGORIE& prevu :
             recordsOf(effectifs, 2, &F_STAGEEFFECTIFCATEGORIE::ST_Code)) {
            Ligne& ligne = ajoute(Effectif);
            ligne.code = prevu.OR_Categorie;
            ligne.intitule =
                libelleDeFormation(NatureCode::UniteOrganisation, prevu.OR_Categorie, 3);
            ligne.nombre = prevu.SEC_EffectifCategoriePrevu;
        }
    }

    Byte genre_ = Liste;
    Byte ordre_ = ParCode;
    bool details_ = false;
    bool parPage_ = false;
    IntervalleCodes domaines_, themes_, organismes_;
    std::vector<Ligne> lignes_;
    Ligne ligne_;
};

} // namespace

void STAGE_E_ImprimeCatalogue()
{
    OuvreEcran(ecranEdition, std::make_shared<EditionCatalogue>());
}

void registerCourseCatalogue()
{
    registerCommand({.numero = CommandeFormation::ImprimerCatalogue,
                     .prealables = {Prealable::Societe},
                     .run = STAGE_E_ImprimeCatalogue,
                     .droit = CommandeFormation::ImprimerCatalogue * 100});
    declareScreenSample(ecranEdition, STAGE_E_ImprimeCatalogue);
}

} // namespace ravo
