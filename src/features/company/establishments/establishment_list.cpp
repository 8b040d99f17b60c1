#include "features/company/establishments/establishments.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/marks/marked_set.h"
#include "core/runtime/interaction.h"
#include "core/runtime/official_numbers.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/company/establishments/banks.h"
#include "features/company/establishments/fund_attachments.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {
namespace {

constexpr int traitement = 116;
constexpr int commandeDeclarants = 203;
enum Droit { DroitDeCreer = 11601, DroitDImprimer = 11604 };
enum Ecran { Gestion = 168, Declarants = 487, Marques = 737, MarquesDadsu = 965 };
enum CommandeEtablissement { Rattachements = 111, Ventilation = 180, Banques = 200, Editer };
constexpr int reservationVentilation = 2017;

struct FiltreEtablissements {
    QString depart = {};
    bool aDeclarer = false;
    EnsembleMarques* exclus = nullptr;
};

class ListeEtablissements : public ContexteListe {
public:
    File<F_ETA> etablissement = files().add<F_ETA>();

    explicit ListeEtablissements(ModeListe mode, const QString& code = {},
                                 FiltreEtablissements filtre = {})
        : filtre_(std::move(filtre))
    {
        PrepareCleEtablissement(etablissement, code);
        FSS_L_InitContexteListe({.fichier = etablissement,
                                 .mode = mode,
                                 .marques = filtre_.exclus,
                                 .inverse = true,
                                 .requete = 4});
        FSS_L_DeclareRecherche(etablissement->ET_Code, etablissement->ET_Intitule);
        bind(200, 1, siret_);
        if (filtre_.exclus)
            return;
        onListCommand({Commande::Creer, Commande::Modifier}, ETA_G_OuvreEtablissement);
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, etablissement); });
        onListCommand(Rattachements, Needs::Row,
                      [this] { ETA_L_RattachementsCaisses(etablissement->ET_Code); });
        onListCommand(Ventilation, [this] {
            if (const Reservation held = ReserveFiche(*this, reservationVentilation))
                ANA_VentilationEntite(GenreVentilation::Etablissement, etablissement->ET_Code);
        });
        onListCommand(Banques, [this] { BANQUE_L_GereBanques(etablissement->ET_Code); });
        onListCommand(Editer, [] {
            if (requireRight(DroitDImprimer))
                ETA_E_EditeEtablissements();
        });
    }

private:
    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(etablissement->ZR_ET_FlagInfosGenerales) &&
                        (!filtre_.aDeclarer || etablissement->ET_DADSUEtaADeclarer) &&
                        !codeBefore(etablissement->ET_Code, filtre_.depart));
    }

    void loadLigne() override
    {
        siret_ = officialNumberInGroups(etablissement->ET_SIREN.text() + etablissement->ET_NIC);
    }

    FiltreEtablissements filtre_;
    QString siret_;
};

void manageDeclarants()
{
    EXECUTE2_OuvreListe<ListeEtablissements>(traitement, Declarants, ModeListe::Gestion);
}

void declareSamples()
{
    declareScreenSample(Declarants, manageDeclarants);
    declareScreenSample(Gestion, ETA_L_GereEtablissements);
    declareScreenSample(EcranEditionEtablissementsReduite, ETA_E_EditeEtablissementsSansCaisses);
    for (const bool aDeclarer : {false, true}) {
        declareScreenSample(aDeclarer ? MarquesDadsu : Marques, [=] {
            EnsembleMarques exclus;
            ETA_L_ChoisitEtablissement(exclus, aDeclarer);
        });
        declareScreenSample(aDeclarer ? EcranEditionEtablissementsDadsu
                                      : EcranEditionEtablissements,
                            [=] { ETA_E_EditeEtablissements({}, aDeclarer); });
    }
    declareScreenSample(EcranEtablissement, [] {
        const auto premier = openFile<F_ETA>();
        SPREMIERE(premier, 1);
        ETA_G_OuvreEtablissement({.record = premier.recordNumber()});
    });
}

} // namespace

void ETA_L_GereEtablissements()
{
    EXECUTE2_OuvreListe<ListeEtablissements>(traitement, Gestion, ModeListe::Gestion);
}

bool ETA_L_ChoisitEtablissement(QString& code, const QString& depart)
{
    const auto liste = chooseInList<ListeEtablissements>(traitement, Gestion, ModeListe::Choix,
                                                         code, FiltreEtablissements{depart});
    if (liste)
        code = liste->etablissement->ET_Code;
    return bool(liste);
}

void ETA_L_ChoisitEtablissement(EnsembleMarques& exclus, bool aDeclarer)
{
    chooseInList<ListeEtablissements>(traitement, aDeclarer ? MarquesDadsu : Marques,
                                      ModeListe::Gestion, QString(),
                                      FiltreEtablissements{{}, aDeclarer, &exclus});
}

void registerEstablishments()
{
    registerCommand({.numero = traitement, .run = ETA_L_GereEtablissements});
    registerCommand({.numero = commandeDeclarants,
                     .prealables = {Prealable::FermerTout},
                     .run = manageDeclarants});
    registerChooser(
        NatureCode::Etablissement,
        {.complet = [](const QString& code,
                       int) { return codeSousMasqueDeSociete(NumeroMasque::Etablissement, code); },
         .cherche =
             [](const DemandeCode& demande) {
                 const auto sites = demande.owner.files().add<F_ETA>();
                 return ChercheEtablissement(sites, demande.code.text(), true) &&
                        takeSpelling(demande, sites->ET_Code);
             },
         .choisit = onTextCode([](QString& code, int) { return ETA_L_ChoisitEtablissement(code); }),
         .cree = onTextCode([](QString& code, int) { ETA_G_GereEtablissement(code); }),
         .droitCreation = [](int) { return DroitDeCreer; }});
    declareSamples();
    registerBanks();
    declareAttachmentSamples();
}

} // namespace ravo
