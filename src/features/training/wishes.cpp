// A wish to be trained, with the history of its statuses.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/training/replaced_group.h"
#include "core/payroll/training/sessions.h"
#include "core/runtime/calendar.h"
#include "core/session/reservations.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

constexpr int ecranSouhait = 849;
constexpr int traitementSouhaits = 2203;

enum Champ { DateDemande = 30, Statut = 150, Motif, CadreDuStatut, FinancementDuStatut };

class FicheSouhait : public Fiche<F_SOUHAIT> {
public:
    FicheSouhait(const QString& matricule, const F_FORMATION& session)
        : Fiche({.mode = ModeFiche::Creation}), matricule_(matricule), session_(session)
    {
        bind("nom", nom_ = libelleDeFormation(NatureCode::Salarie, matricule));
        const auto declare = [this](int champ, const char* nom, ShortString<10>& code, int type) {
            codes_.declare(champ, nom, NatureCode::CodeTableGRH, code, type);
        };
        declare(29, "objectif", fiche.TG_Objectif, Objectif);
        declare(36, "domaine", fiche.TG_DomaineSouhait, Domaine);
        declare(37, "theme", fiche.TG_ThemeSouhait, Theme);
        declare(40, "typeAction", fiche.SO_TypeDAction, TypeAction);
        declare(41, "classification", fiche.SO_ClassificationAF, ActionFormation);
        codes_.lieThemeAuDomaine(36, 37);
        codes_.declare(38, "stage", NatureCode::Stage, fiche.ST_Stage, 0, [this] { prendStage(); });
        onValidate(DateDemande, [this](FieldCall& call) {
            F_SOUHAITHISTOSTATUTS& premier = statuts_.premiere();
            if (premier.SHS_DateAffectation == fiche.SO_DateDemande)
                premier.SHS_DateAffectation = DayNumber(call.value.integer());
            return Answer::YesRedisplay;
        });
        declareStatuts();
        beforeSaving([this](CommandCall&) {
            const auto vide = [](const auto&... textes) { return (textes.isBlank() && ...); };
            return vide(fiche.TG_Objectif, fiche.TG_DomaineSouhait, fiche.TG_ThemeSouhait,
                        fiche.ST_Stage, fiche.SO_Justificatif1, fiche.SO_Justificatif2)
                       ? Check::Confirm
                       : Check::GoOn;
        });
        whileSaving([this] {
            std::vector<F_SOUHAITHISTOSTATUTS> statuts = statuts_.lignes();
            for (F_SOUHAITHISTOSTATUTS& statut : statuts) {
                statut.IdSouhaitHistoStatuts = 0;
                statut.SO_IdSouhait = fiche.IdSouhait;
            }
            const auto fichier = openFile<F_SOUHAITHISTOSTATUTS>();
            PrepareCleStatutSouhait(*fichier, fiche.IdSouhait, 0, "", 0);
            return remplaceGroupe(
                fichier, 1,
                [this](const auto& statut) { return statut.SO_IdSouhait == fiche.IdSouhait; },
                statuts);
        });
    }

private:
    void prendStage()
    {
        const F_STAGE stage = stageDe(fiche.ST_Stage);
        if (stage.ST_Code.isBlank())
            return;
        fiche.TG_DomaineSouhait = stage.TG_Domaine;
        fiche.TG_ThemeSouhait = stage.TG_Theme;
        fiche.TG_Objectif = stage.TG_Objectif;
        fiche.SO_TypeDAction = stage.ST_TypeDAction;
        fiche.SO_ClassificationAF = stage.ST_ClassificationAF;
        codes_.relit();
    }

    void declareStatuts()
    {
        for (const auto& [champ, type] : {std::pair(Statut, StatutSouhait),
                                          {Motif, MotifRefusReport},
                                          {CadreDuStatut, CadreFonctionnement},
                                          {FinancementDuStatut, TypeFinancement}})
            onField(champ,
                    {.enter =
                         [champ = champ, this](FieldCall&) {
                             // Only a refusal or a postponement has a reason.
                             return champ != Motif || codeGRH(StatutSouhait,
                                                              statuts_.courante().SHS_CodeStatut)
                                                              .TG_.TypeStatutSouhait != 0
                                        ? Answer::Yes
                                        : Answer::LockCell;
                         },
                     .validate =
                         [type = type, this](FieldCall& call) {
                             modifies_ = true;
                             return controleCodeDeFormation(call, NatureCode::CodeTableGRH, type);
                         }});
    }

    void newRecord() override
    {
        fiche.SA_Matricule = matricule_;
        fiche.SO_DateDemande = DonneDateDuJour();
        fiche.ST_Stage = session_.ST_Stage;
        fiche.TG_DomaineSouhait = session_.GT_Domaine;
        fiche.TG_ThemeSouhait = session_.GT_Theme;
        fiche.TG_Objectif = session_.GT_Objectif;
        fiche.SO_TypeDAction = session_.FO_TypeDAction;
        fiche.SO_ClassificationAF = session_.FO_ClassificationAF;
    }

    void recordLoaded() override
    {
        setSubtitle(nom_);
        codes_.relit();
        const auto codes = openFile<F_TABGRH>();
        TABGRH_PrepareCle(*codes, StatutSouhait, "");
        for (const F_TABGRH& code : recordsFromKey(codes, 1)) {
            if (code.TG_TypeTable != StatutSouhait)
                break;
            if (code.TG_.TypeStatutSouhait != 0)
                continue;
            F_SOUHAITHISTOSTATUTS premier;
            premier.SHS_CodeStatut = code.TG_Table;
            premier.SHS_DateAffectation = fiche.SO_DateDemande;
            statuts_.fixe({premier});
            break;
        }
    }

    bool otherChanges() override { return modifies_; }

    const QString matricule_;
    const F_FORMATION session_;
    QString nom_;
    QString libelle_;
    bool modifies_ = true; // he has just chosen to keep it
    CodesDeFormation codes_{*this, [] { return true; }};
    LignesSaisies<F_SOUHAITHISTOSTATUTS> statuts_{
        *this, 1, 201,
        [this](F_SOUHAITHISTOSTATUTS& statut, int colonne) -> ValueRef {
            constexpr int intitule = 20;
            return colonne == intitule
                       ? ValueRef(libelle_ = intituleGRH(StatutSouhait, statut.SHS_CodeStatut))
                       : ResoutChampStatutSouhait(statut, colonne);
        },
        [](const F_SOUHAITHISTOSTATUTS& statut) { return statut.SHS_CodeStatut.isBlank(); }};
};

} // namespace

void SOUHAI_G_SaisitSouhait(const QString& matricule, const QString& session)
{
    if (const Reservation reservation = ReserveTraitement(traitementSouhaits))
        OuvreEcran(ecranSouhait, std::make_shared<FicheSouhait>(matricule, formationDe(session)),
                   {.alwaysModal = true});
}

void registerTrainingWishes()
{
    declareScreenSample(ecranSouhait, [] {
        const auto participants = openFile<F_PARTICIPANT>();
        SPREMIERE(participants, 2);
        SOUHAI_G_SaisitSouhait(participants->SA_Matricule, participants->FO_Formation);
    });
}

} // namespace ravo
