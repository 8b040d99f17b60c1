#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/runtime/system_record.h"
#include "core/session/commands.h"
#include "features/das/screens/fees/fee_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int traitement = 208;
enum Ecran { Liste = 6602, FicheHonoraire = 6603 };

class Honoraire : public Fiche<F_HONO> {
public:
    explicit Honoraire(const OptionsFiche& options) : Fiche(options)
    {
        bind("beneficiaire", nom_);
        bind("etablissement", etablissement_);
        onField(fiche.BN_Beneficiaire, [this](FieldCall& call) { return enterBeneficiaire(call); });
        onField(fiche.ET_Etablissement, [this](FieldCall& call) {
            if (call.displaying())
                etablissement_ = libelleCode(NatureCode::Etablissement, call.value.text());
            return controlCode(call, NatureCode::Etablissement);
        });
        beforeSaving([this](CommandCall&) {
            const bool complete = !fiche.BN_Beneficiaire.isEmpty() &&
                                  !fiche.ET_Etablissement.isEmpty() && fiche.HO_DateHonoraire != 0;
            return complete ? Check::GoOn : Check::Confirm;
        });
    }

private:
    Answer enterBeneficiaire(FieldCall& call)
    {
        QString code = call.value.text();
        if (call.displaying())
            nom_ = nomDuBeneficiaire(code);
        if (!call.validating() || (!call.zoom() && !call.changed()))
            return Answer::Yes;
        if (!call.zoom() && (code.isEmpty() || !nomDuBeneficiaire(code).isEmpty()))
            return Answer::YesRedisplay;
        if (const QString forme = codeDeBeneficiaire(code);
            !call.zoom() && !nomDuBeneficiaire(forme).isEmpty() && call.value.setText(forme))
            return Answer::YesRedisplay;
        return BEN_L_ChoisitBeneficiaire(code) && call.value.setText(code) ? Answer::YesRedisplay
                                                                           : Answer::No;
    }

    void newRecord() override
    {
        fiche.ET_Etablissement = codeEtablissementPrincipal;
        fiche.HO_DateHonoraire = DonneDateDeTravail();
    }

    void recordLoaded() override { setSubtitle(nomDuBeneficiaire(fiche.BN_Beneficiaire)); }

    QString nom_;
    QString etablissement_;
};

struct ListeHonoraires : ContexteListe {
    File<F_HONO> honoraire = files().add<F_HONO>();
    QString nom;
    QString etablissement;
    double total = 0;

    explicit ListeHonoraires(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = honoraire, .mode = mode});
        FSS_L_DeclareRecherche(honoraire->BN_Beneficiaire, nom);
        bind("nom", nom);
        bind("etablissement", etablissement);
        bind("total", total);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<Honoraire>(FicheHonoraire, options);
        });
        onListCommand(Commande::Imprimer, Needs::Nothing, [] { HONO_E_LanceEcran(false); });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, honoraire,
                             {.designation = nomDuBeneficiaire(honoraire->BN_Beneficiaire)});
        });
    }

    void loadLigne() override
    {
        nom = nomDuBeneficiaire(honoraire->BN_Beneficiaire);
        etablissement = titreEtablissement(honoraire->ET_Etablissement);
        total = totalVerse(*honoraire);
    }
};

} // namespace

void HONO_L_GereHonoraires()
{
    EXECUTE2_OuvreListe<ListeHonoraires>(traitement, Liste, ModeListe::Gestion);
}

void registerFees()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = HONO_L_GereHonoraires});
    declareFeePrintSamples();
    declareScreenSample(Liste, HONO_L_GereHonoraires);
    declareScreenSample(FicheHonoraire, [] {
        openFiche<Honoraire>(FicheHonoraire, OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace ravo
