#include "features/company/establishments/banks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/common/account_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/record_use.h"
#include "toolkit/common/text_choice.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int traitement = 116;
constexpr int highestNumber = 255;
enum Ecran { Liste = 204, Comptes = 499, FicheBanque = 4104 };

bool isOf(const F_RIB& banque, const QString& etablissement)
{
    return banque.RI_Type_Rib == ribEtablissement && banque.ET_Code == etablissement;
}

class Banque : public Fiche<F_RIB> {
public:
    Banque(const OptionsFiche& options, QString etablissement)
        : Fiche(options), etablissement_(std::move(etablissement))
    {
        declareCompteBancaire(*this, compte_);
        onField(fiche.RI_Numero, [this](FieldCall& call) {
            return FSS_G_SaisieDuCodeEnReseau(call, fiche.ZR_RI_FlagInfosGenerales);
        });
        beforeSaving([this](CommandCall& call) {
            if (fiche.RI_Numero == 0)
                return Check::Confirm;
            const bool sound =
                compte_.ControleCleIBAN() != TIBANClass::Controle::Annule &&
                ControleCoherenceIBAN(compte_, compte_.DonneBIC()) &&
                (creating() ||
                 ControleBicConserve(fiche.RI_, fiche.RI_CFONB_, fichier->RI_, fichier->RI_CFONB_));
            return sound ? Check::GoOn : call.stay();
        });
        whileSaving([this] { return carryCompte(avant_, fiche); });
    }

private:
    void newRecord() override
    {
        int numero = 1;
        while (numero < highestNumber && readBanque(etablissement_, numero))
            ++numero;

        PrepareCleRib(fiche, ribEtablissement, etablissement_, Byte(numero));
        fiche.RI_TitulaireCompte = parametresSociete().PS_Raison.text();
        fiche.RI_CodeDevise = parametresPaie().PP_MonnaieTenuePaie.Code;
        fiche.RI_.CodePays = "FRA";
    }

    void recordLoaded() override { setSubtitle(nomDuCompte(fiche)); }

    void showRecord() override
    {
        compte_.ChargeCodePays(*this);
        compte_.DecomposeIBAN();
    }

    void beforeWrite() override
    {
        NormaliseInformationsBancaires(fiche.RI_);
        avant_ = creating() ? F_RIB() : F_RIB(*fichier);
    }

    Neighbour filter() override
    {
        return isOf(fichier, etablissement_) ? Neighbour::Take : Neighbour::Stop;
    }

    QString etablissement_;
    F_RIB avant_;
    TIBANClass compte_{fiche.RI_, fiche.RI_CFONB_};
};

class ListeBanques : public ContexteListe {
public:
    File<F_RIB> banque = files().add<F_RIB>();

    ListeBanques(ModeListe mode, QString etablissement, int numero)
        : etablissement_(std::move(etablissement))
    {
        PrepareCleRib(banque, ribEtablissement, etablissement_, Byte(numero));
        FSS_L_InitContexteListe({.fichier = banque, .mode = mode});
        setSubtitle(libelleCode(NatureCode::Etablissement, etablissement_));
        bind(200, 1, iban_);
        onListCommand({Commande::Creer, Commande::Modifier}, [this](OptionsFiche options) {
            options.serie = false;
            openFiche<Banque>(FicheBanque, options, etablissement_);
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, banque,
                             {.test = [this] { return !paysEmployees() && !paysFunds(); },
                              .designation = designation(),
                              .testFirst = true});
        });
    }

private:
    RowAnswer acceptLigne() override
    {
        if (!isOf(banque, etablissement_))
            return RowAnswer::Stop;
        return acceptIf(!isStub(banque->ZR_RI_FlagInfosGenerales));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleRib(banque, ribEtablissement, etablissement_,
                      bord == Bord::Debut ? 0 : highestNumber);
        return true;
    }

    void loadLigne() override { iban_ = ibanDe(*this, banque); }

    QString designation() const
    {
        const QStringList noms{banque->RI_NomBanque, banque->RI_LibelleCompte, iban_};
        return *std::ranges::find_if_not(noms.begin(), noms.end() - 1, isBlank);
    }

    bool paysEmployees() const
    {
        return anyRecord<F_RENSSAL>([this](const F_RENSSAL& fiche) {
            return fiche.FP_Etab_.Code == etablissement_ &&
                   (fiche.FP_Banque._Etablissement_1 == banque->RI_Numero ||
                    fiche.FP_Banque._Choix_Etab_2 == banque->RI_Numero);
        });
    }

    // A fund's own payments come from the accounts of the first establishment.
    bool paysFunds() const
    {
        const auto paysFromIt = [this](const auto& paiements) {
            return std::ranges::count(paiements, banque->RI_Numero, &TPaiementCaisse::Numero) > 0;
        };
        return anyRecord<F_ETC>([&](const F_ETC& each) {
                   return each.ET_Code == etablissement_ && paysFromIt(each.EC_Banque_);
               }) ||
               (etablissement_ == codeEtablissementPrincipal &&
                anyRecord<F_KES>([&](const F_KES& each) { return paysFromIt(each.KE_Banque_); }));
    }

    QString etablissement_;
    QString iban_;
};

// The accounts of every establishment, for whoever pays from one of them.
struct ListeDesComptes : ContexteListe {
    File<F_RIB> banque = files().add<F_RIB>();
    QString iban;
    QString etablissement;

    explicit ListeDesComptes(ModeListe mode)
    {
        SPREMIERE(banque, 1);
        FSS_L_InitContexteListe({.fichier = banque, .mode = mode, .sansCreation = true});
        FSS_L_DeclareRecherche(banque->ET_Code, banque->RI_NomBanque);
        bind(200, 1, iban);
        bind("etablissement", etablissement);
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(banque->RI_Type_Rib == ribEtablissement &&
                        !isStub(banque->ZR_RI_FlagInfosGenerales));
    }

    void loadLigne() override
    {
        iban = ibanDe(*this, banque);
        etablissement = titreEtablissement(banque->ET_Code);
    }
};

bool chooseCompteSociete(const DemandeCode& demande)
{
    const auto liste = chooseInList<ListeDesComptes>(traitement, Comptes, ModeListe::Choix);
    if (!liste)
        return false;
    *demande.owner.files().add<F_RIB>() = *liste->banque;
    return demande.code.setText(liste->banque->ET_Code.text());
}

} // namespace

std::optional<F_RIB> readBanque(const QString& etablissement, int numero)
{
    const auto banques = openFile<F_RIB>();
    PrepareCleRib(banques, ribEtablissement, etablissement, Byte(numero));
    return found(SCHERCHER(banques, 1)) ? std::optional(*banques) : std::nullopt;
}

QString ibanSaisi(TRib rib, TRibCFONB cfonb)
{
    TIBANClass compte(rib, cfonb);
    compte.DecomposeIBAN();
    return compte.DonneFormatIBAN() ? compte.DonneIBAN() : QString();
}

QString ibanDe(FileOwner& owner, const F_RIB& banque)
{
    return ibanDuCompte(owner, banque.RI_, banque.RI_CFONB_);
}

Answer controlTypePaiement(FieldCall& call)
{
    if (call.zoom()) {
        const QStringList types = TObjetDUCS::TypesPaiement();
        QStringList shown;
        for (const QString& type : types)
            shown << type + "  " + titreTypePaiement(type);
        const std::optional<int> chosen = chooseTexte(shown);
        if (!chosen)
            return Answer::No;
        call.value.setText(types[*chosen]);
        return Answer::YesRedisplay;
    }
    const QString type = call.value.text();
    if (!call.changed() || type.trimmed().isEmpty() || TObjetDUCS::EstTypePaiement(type))
        return Answer::Yes;
    MAIN_AfficheBoite(Boite::Information, programText(u"MODPAI"));
    return Answer::No;
}

QString titreTypePaiement(const QString& type)
{
    return TObjetDUCS::EstTypePaiement(type)
               ? programText(QString("DUC" + type.trimmed().toUpper()))
               : QString();
}

void BANQUE_L_GereBanques(const QString& etablissement)
{
    chooseInList<ListeBanques>(traitement, Liste, ModeListe::Gestion, etablissement, 0);
}

std::optional<F_RIB> BANQUE_L_ChoisitBanque(const QString& etablissement, int numero)
{
    const auto liste =
        chooseInList<ListeBanques>(traitement, Liste, ModeListe::Choix, etablissement, numero);
    return liste ? std::optional(*liste->banque) : std::nullopt;
}

void registerBanks()
{
    registerChooser(NatureCode::CompteSociete,
                    {.cherche =
                         [](const DemandeCode& demande) {
                             const QString code = demande.owner.files().add<F_RIB>()->ET_Code;
                             return !code.isEmpty() && code == demande.code.text();
                         },
                     .choisit = chooseCompteSociete});
    declareScreenSample(
        Comptes, [] { chooseInList<ListeDesComptes>(traitement, Comptes, ModeListe::Choix); });
    declareScreenSample(Liste, [] { BANQUE_L_GereBanques(codeEtablissementPrincipal); });
    declareScreenSample(FicheBanque, [] {
        const auto premiere = openFile<F_RIB>();
        SPREMIERE(premiere, 1);
        openFiche<Banque>(FicheBanque, OptionsFiche{.record = premiere.recordNumber()},
                          codeEtablissementPrincipal);
    });
}

} // namespace ravo
