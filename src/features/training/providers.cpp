// The training providers: their list, their record and their print.
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/training/sessions.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/training/training.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

enum Ecran { Liste = 793, FicheDeLOrganisme, Edition };
constexpr int traitement = CommandeFormation::Organismes;
constexpr int tableDesMasques = 53;
enum Masque { ParLigne, ParFiche, Exporte };

class FicheOrganisme : public FicheCodee<F_ORGFOR> {
public:
    explicit FicheOrganisme(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_ORGFOR& fiche) { return ValueRef(fiche.OF_Organisme); }, code)
    {
        markStubsIn(fiche.ZR_OF_FlagInfosGenerales);
    }

private:
    void recordLoaded() override { setSubtitle(fiche.OF_Nom); }
};

bool chooseOrganisme(QString& code);

struct EditionOrganismes : EditionIntervalle {
    File<F_ORGFOR> organismes = files().add<F_ORGFOR>();

    EditionOrganismes()
    {
        bind("ordre", parNom_);
        bind("fiches", fiches_);
        declareRange(codes(), [this](QString& code, const QString&) {
            if (!chooseOrganisme(code))
                return false;
            if (parNom_ && ChercheOrganismeFormation(organismes, code))
                code = organismes->OF_Nom;
            return true;
        });
        onValidate(parNom_, [this](FieldCall& call) {
            parNom_ = Byte(call.value.integer());
            setCodes(codes());
            return Answer::YesRedisplay;
        });
    }

    std::vector<Borne> codes()
    {
        std::vector<Borne> codes;
        for (const F_ORGFOR& organisme : records(organismes, parNom_ ? 2 : 1)) {
            Borne& borne = codes.emplace_back(Borne{organisme.OF_Organisme, organisme.OF_Nom});
            if (parNom_)
                std::swap(borne.code, borne.libelle);
        }
        return codes;
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, export_ ? Exporte : fiches_ ? ParFiche : ParLigne);
        const auto dedans = [this] {
            return inRange(parNom_ ? organismes->OF_Nom.text() : organismes->OF_Organisme.text());
        };
        const int index = parNom_ ? 2 : 1;
        onLevel(0, [=, lit = lectureDuFichier(organismes, index, dedans),
                    nouvelle = fiches_ && !export_](DemandeFiche demande) {
            const int reponse = lit(demande);
            return nouvelle && demande == DemandeFiche::Suivante && reponse == ReponseFiche::Prete
                       ? ReponseFiche::SurNouvellePage
                       : reponse;
        });
        return ChercheFicheFiltree(organismes, index, true, dedans) || nothingToPrint();
    }

    Byte parNom_ = 0;
    Byte fiches_ = 0;
};

struct ListeOrganismes : ContexteListe {
    File<F_ORGFOR> organisme = files().add<F_ORGFOR>();

    explicit ListeOrganismes(ModeListe mode, const QString& code = {})
    {
        PrepareCleOrganismeFormation(organisme, code);
        FSS_L_InitContexteListe({.fichier = organisme, .mode = mode});
        FSS_L_DeclareRecherche(organisme->OF_Organisme, organisme->OF_Nom);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<FicheOrganisme>(FicheDeLOrganisme, options);
        });
        onListCommand(Commande::Imprimer,
                      [] { OuvreEcran(Edition, std::make_shared<EditionOrganismes>()); });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, organisme,
                             {.test = [this] { return !isUsed(); },
                              .reserve = reserveDeletion,
                              .testFirst = true});
        });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(organisme->ZR_OF_FlagInfosGenerales));
    }

    // A closed exercise may name a provider that is gone.
    bool isUsed() const
    {
        const ShortString<10> code = organisme->OF_Organisme;
        return anyRecord<F_STAGE>(
                   [&](const F_STAGE& stage) { return stage.OF_Organisme == code; }) ||
               anyRecord<F_FORMATION>([&](const F_FORMATION& session) {
                   return session.OF_Organisme == code && !estClose(session);
               });
    }
};

bool chooseOrganisme(QString& code)
{
    const auto liste = chooseInList<ListeOrganismes>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->organisme->OF_Organisme;
    return bool(liste);
}

} // namespace

void ORGFOR_L_GereOrganismes()
{
    EXECUTE2_OuvreListe<ListeOrganismes>(traitement, Liste, ModeListe::Gestion);
}

void registerTrainingProviders()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = ORGFOR_L_GereOrganismes});
    const auto cree = [](QString& code, int) {
        manageFiche<FicheOrganisme>(FicheDeLOrganisme, code,
                                    OptionsFiche{.mode = ModeFiche::Creation}, code);
    };
    registerChooser(
        NatureCode::OrganismeFormation,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto organismes = demande.owner.files().add<F_ORGFOR>();
                 return ChercheOrganismeFormation(organismes, demande.code.text()) &&
                        takeSpelling(demande, organismes->OF_Organisme);
             },
         .choisit = onTextCode([](QString& code, int) { return chooseOrganisme(code); }),
         .cree = onTextCode(cree),
         .droitCreation = [](int) { return traitement * 100 + 1; }});

    declareScreenSample(Liste, ORGFOR_L_GereOrganismes);
    declareScreenSample(FicheDeLOrganisme, [cree] {
        QString code = "CFAI";
        cree(code, 0);
    });
    declareScreenSample(Edition,
                        [] { OuvreEcran(Edition, std::make_shared<EditionOrganismes>()); });
}

} // namespace ravo
