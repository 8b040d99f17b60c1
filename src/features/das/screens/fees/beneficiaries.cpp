#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/das/screens/fees/fee_screens.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int traitement = 207;
enum Ecran { Liste = 6600, FicheBeneficiaire = 6601 };

bool isPerson(const F_BEN& beneficiaire)
{
    return beneficiaire.BN_TypePersonne != 0;
}

QString nomDe(const F_BEN& beneficiaire)
{
    return isPerson(beneficiaire)
               ? QString("%1 %2").arg(beneficiaire.BN_Nom, beneficiaire.BN_Prenom).trimmed()
               : beneficiaire.BN_RaisonSocial.text();
}

class Beneficiaire : public FicheCodee<F_BEN> {
public:
    explicit Beneficiaire(const OptionsFiche& options)
        : FicheCodee(options, [](F_BEN& fiche) { return ValueRef(fiche.BN_Code); }, {})
    {
        constexpr int champPersonne = 11;
        markStubsIn(fiche.ZR_BN_FlagInfosGenerales);
        onValidate(fiche.BN_TypePersonne, [](FieldCall&) { return Answer::YesRedisplay; });
        visibleIf(champPersonne, [this] { return isPerson(fiche); });
        visibleIf(fiche.BN_RaisonSocial, [this] { return !isPerson(fiche); });

        // The record keeps the letters of the benefits, the screen has a box for each.
        for (int rang = 0; rang < std::ssize(avantages_); ++rang) {
            bind("avantage" + QString(lettres[rang]), avantages_[rang]);
            onValidate(avantages_[rang], [this, rang](FieldCall& call) {
                QString garde = fiche.BN_NatureAvantage.text().remove(lettres[rang]);
                if (call.value.integer() != 0)
                    garde += lettres[rang];
                fiche.BN_NatureAvantage = garde;
                return Answer::Yes;
            });
        }
    }

private:
    static constexpr QStringView lettres = u"NLVA";

    Answer saisieDuCode(FieldCall& call) override
    {
        if (call.validating() && call.changed())
            call.value.setText(codeDeBeneficiaire(call.value.text()));
        return FicheCodee::saisieDuCode(call);
    }

    void recordLoaded() override { setSubtitle(nomDe(fiche)); }

    void showRecord() override
    {
        for (int rang = 0; rang < std::ssize(avantages_); ++rang)
            avantages_[rang] = fiche.BN_NatureAvantage.text().contains(lettres[rang]);
    }

    bool complete() override
    {
        if ((isPerson(fiche) ? fiche.BN_Nom.isBlank() : fiche.BN_RaisonSocial.isBlank())) {
            MAIN_AfficheBoite(Boite::Information,
                              programText(isPerson(fiche) ? u"HONNOM" : u"HONRAI"));
            return false;
        }
        if (!fiche.BN_Siren.isEmpty())
            PRG_X_ControleSIRET(fiche.BN_Siren.text() + fiche.BN_Nic.text(), nomDe(fiche));
        return true;
    }

    // One who is declared as a person has no company name, and the reverse.
    void beforeWrite() override
    {
        FicheCodee::beforeWrite();
        if (isPerson(fiche)) {
            fiche.BN_RaisonSocial.clear();
        } else {
            fiche.BN_Nom.clear();
            fiche.BN_Prenom.clear();
        }
    }

    std::array<bool, lettres.size()> avantages_{};
};

struct ListeBeneficiaires : ContexteListe {
    File<F_BEN> beneficiaire = files().add<F_BEN>();
    QString nom;

    explicit ListeBeneficiaires(ModeListe mode, const QString& code = {})
    {
        PrepareCleBeneficiaire(beneficiaire, code);
        FSS_L_InitContexteListe({.fichier = beneficiaire, .mode = mode});
        FSS_L_DeclareRecherche(beneficiaire->BN_Code, nom);
        bind("nom", nom);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<Beneficiaire>(FicheBeneficiaire, options);
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, beneficiaire,
                             {.test = [this] { return !hasHonoraires(); },
                              .designation = nomDe(beneficiaire),
                              .testFirst = true});
        });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(beneficiaire->ZR_BN_FlagInfosGenerales));
    }

    void loadLigne() override { nom = nomDe(beneficiaire); }

    bool hasHonoraires() const
    {
        const auto isHis = [code = beneficiaire->BN_Code](const auto& each) {
            return each.BN_Beneficiaire == code;
        };
        return anyRecord<F_HONO>(isHis) || anyRecord<F_DASHONO>(isHis);
    }
};

} // namespace

QString nomDuBeneficiaire(const QString& code)
{
    const auto beneficiaires = openFile<F_BEN>();
    PrepareCleBeneficiaire(beneficiaires, code);
    return found(SCHERCHER(beneficiaires, 1)) ? nomDe(beneficiaires) : QString();
}

void BEN_L_GereBeneficiaires()
{
    EXECUTE2_OuvreListe<ListeBeneficiaires>(traitement, Liste, ModeListe::Gestion);
}

bool BEN_L_ChoisitBeneficiaire(QString& code)
{
    const auto liste = chooseInList<ListeBeneficiaires>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->beneficiaire->BN_Code;
    return bool(liste);
}

void registerBeneficiaries()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = BEN_L_GereBeneficiaires});
    declareScreenSample(Liste, BEN_L_GereBeneficiaires);
    declareScreenSample(FicheBeneficiaire, [] {
        openFiche<Beneficiaire>(FicheBeneficiaire, OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace ravo
