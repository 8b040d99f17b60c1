#include "features/company/establishments/fund_attachments.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/bank_details.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/banks.h"
#include "toolkit/common/bounded_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {
namespace {

constexpr int traitement = 116;
constexpr int highestFund = 32767;
enum Ecran { Liste = 4105, FicheRattachement = 4106, CompteDeLaCaisse = 8203 };
enum Champ {
    ZoneIban = 86,
    CleRib = 87,
    ZoneBanque = 96,
    Banque = 97,
    Part = 103,
    TypeDePaiement,
    FormatIban = 220,
    Pays = 221,
};
constexpr int groupeBanques = 201; // their names
constexpr int groupeCompte = 228;
constexpr int commandeReprendre = 200;
constexpr int commandeCompte = 208;

class Rattachement : public Fiche<F_ETC> {
public:
    Rattachement(const OptionsFiche& options, QString etablissement)
        : Fiche(options), etablissement_(std::move(etablissement))
    {
        bind(200, 1, nom_);
        onField(
            fiche.KE_CodeCaisse,
            {.display = [this](FieldCall&) { return creating() ? Answer::Yes : Answer::Disabled; },
             .validate = [this](FieldCall& call) { return takeFund(call); }});
        bindGroup(groupeBanques, [this](int rang) { return ValueRef(banques_.at(rang - 1)); });
        bindTexts(*this, groupeModes, [this](int rang) {
            return titreTypePaiement(fiche.EC_Banque_[rang - 1].TypePaiement);
        });
        onField(Banque, {.display = [this](FieldCall& call) { return showBank(call); },
                         .validate = [this](FieldCall& call) { return takeBank(call); }});
        onValidate(Part, upTo(wholePercentage));
        onValidate(TypeDePaiement, controlTypePaiement);
        bind(200, 2, deposant_);
        onField(fiche.EC_CodeEtabDeposant, [this](FieldCall& call) {
            deposant_ = libelleCode(NatureCode::Etablissement, fiche.EC_CodeEtabDeposant);
            return controlCode(call, NatureCode::Etablissement);
        });
        declareOrganisme(fiche.EC_OrgDestin, "libelleDestinataire", destinataire_);
        declareOrganisme(fiche.EC_CodePrevoyance, "libellePrevoyance", prevoyance_);
        bind("nomRegroupement", regroupement_);
        onField(fiche.EC_PDUCS_.CaisseRegroupement, [this](FieldCall& call) {
            if (call.displaying())
                regroupement_ = nomDeLaCaisse(int(call.value.integer()));
            const bool named = call.zoom() || (call.changed() && call.value.integer() != 0);
            if (!call.validating())
                return Answer::Yes;
            return !named || saisieCaisse(call) ? Answer::YesRedisplay : Answer::No;
        });
        declareCompte();
        FIN_STD_DeclareCommande(commandeReprendre, [this] {
            if (const std::optional<F_KES> caisse = readCaisse(fiche.KE_CodeCaisse))
                CopieCaisseVersAdresseOrganisme(*caisse, fiche);
            compte_.DecomposeIBAN();
            return ScreenAnswer::Redisplay;
        });
        beforeSaving([this](CommandCall& call) {
            if (compte_.ControleCleIBAN() == TIBANClass::Controle::Annule)
                return call.stay();
            return fiche.KE_CodeCaisse == 0 ? Check::Confirm : Check::GoOn;
        });
    }

private:
    void newRecord() override { fiche.ET_Code = fiche.EC_CodeEtabDeposant = etablissement_; }
    void recordLoaded() override { nom_ = nomDeLaCaisse(fiche.KE_CodeCaisse); }
    void showRecord() override
    {
        compte_.ChargeCodePays(*this);
        compte_.DecomposeIBAN();
    }

    void declareOrganisme(const FieldKey& champ, const QString& nom, QString& libelle)
    {
        constexpr int type = TypeTable::OrganismeDestinataire;
        bind(nom, libelle);
        onField(champ, [&libelle](FieldCall& call) {
            if (call.displaying())
                libelle = libelleCode(NatureCode::CodeTable, call.value.text(), type);
            return controlCode(call, NatureCode::CodeTable, type);
        });
    }

    void declareCompte()
    {
        FIN_STD_DeclareCommande(commandeCompte, [this] {
            const F_ETC avant = fiche;
            if (WINSTD_OuvreEcranStandard(*this, CompteDeLaCaisse) != Commande::Valider) {
                fiche = avant;
                showRecord();
            }
            return ScreenAnswer::Redisplay;
        });
        bindGroup(groupeCompte, [this](int zone) { return compte_.DonneZone(zone); });
        onField(ZoneBanque, [](FieldCall&) { return Answer::Yes; });
        onField(ZoneIban, [this](FieldCall& call) { return compte_.ControleZoneIBAN(call); });
        onField(CleRib, [this](FieldCall& call) { return compte_.GereChampRIB(call); });
        onValidate(FormatIban, [this](FieldCall& call) {
            if (call.changed())
                compte_.RecomposeIBAN(call.value.integer() != 0);
            return Answer::YesRedisplay;
        });
        onField(Pays, [this](FieldCall& call) {
            if (call.displaying())
                compte_.ChargeCodePays(*this);
            return controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
        });
    }

    // A copy that was changed by hand no longer follows its fund.
    void beforeWrite() override
    {
        const std::optional<F_KES> caisse = readCaisse(fiche.KE_CodeCaisse);
        fiche.EC_Modifiee = caisse && !AdresseOrganismeIdentiqueCaisse(fiche, *caisse);
    }

    Neighbour filter() override
    {
        return fichier->ET_Code == etablissement_ ? Neighbour::Take : Neighbour::Stop;
    }

    Answer takeFund(FieldCall& call)
    {
        if (!creating() || (!call.zoom() && !call.changed()))
            return Answer::Yes;
        const std::optional<F_KES> caisse = saisieCaisse(call);
        if (!caisse)
            return Answer::No;
        const auto autres = openFile<F_ETC>();
        PrepareCleAdresseOrganisme(autres, fiche.ET_Code, caisse->KE_Code);
        if (found(SCHERCHER(autres, 1))) {
            MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeUtilise);
            return Answer::No;
        }
        CopieCaisseVersAdresseOrganisme(*caisse, fiche);
        fiche.EC_NoCaisse = caisse->KE_Code;
        nom_ = caisse->KE_Intitule1;
        return Answer::YesRedisplay;
    }

    Answer takeBank(FieldCall& call)
    {
        const Answer answer = chooseBank(call);
        TPaiementCaisse& paiement = fiche.EC_Banque_.at(call.field.CodeChamp - Banque);
        if (accepts(answer) && call.value.integer() != 0 && paiement.TypePaiement.isBlank())
            paiement.TypePaiement = "031";
        return answer;
    }

    Answer chooseBank(FieldCall& call) const
    {
        const auto numero = Byte(call.value.integer());
        if (call.zoom()) {
            const std::optional<F_RIB> banque = BANQUE_L_ChoisitBanque(etablissement_, numero);
            return banque && call.value.setNumber(banque->RI_Numero) ? Answer::YesRedisplay
                                                                     : Answer::No;
        }
        if (!call.changed())
            return Answer::Yes;
        if (numero == 0 || readBanque(etablissement_, numero))
            return Answer::YesRedisplay;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
        return Answer::No;
    }

    Answer showBank(const FieldCall& call)
    {
        banques_.at(call.field.CodeChamp - Banque) =
            nomDuCompte(readBanque(etablissement_, int(call.value.integer())).value_or(F_RIB()));
        return Answer::Yes;
    }

    QString etablissement_;
    QString nom_;
    QString deposant_;
    QString destinataire_;
    QString prevoyance_;
    QString regroupement_;
    TIBANClass compte_{fiche.EC_.RIB_, fiche.EC_CFONB_};
    std::array<QString, 3> banques_;
};

class ListeRattachements : public ContexteListe {
public:
    explicit ListeRattachements(QString etablissement) : etablissement_(std::move(etablissement))
    {
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = organisme_});
        setSubtitle(libelleCode(NatureCode::Etablissement, etablissement_));
        bind(200, 1, nom_);
        onListCommand({Commande::Creer, Commande::Modifier}, [this](OptionsFiche options) {
            options.serie = false;
            openFiche<Rattachement>(FicheRattachement, options, etablissement_);
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, organisme_,
                             {.designation = nomDeLaCaisse(organisme_->KE_CodeCaisse)});
        });
    }

private:
    RowAnswer acceptLigne() override
    {
        return organisme_->ET_Code == etablissement_ ? RowAnswer::Accept : RowAnswer::Stop;
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleAdresseOrganisme(organisme_, etablissement_,
                                   bord == Bord::Debut ? 0 : highestFund);
        return true;
    }

    void loadLigne() override { nom_ = nomDeLaCaisse(organisme_->KE_CodeCaisse); }

    File<F_ETC> organisme_ = files().add<F_ETC>();
    QString etablissement_;
    QString nom_;
};

} // namespace

void ETA_L_RattachementsCaisses(const QString& etablissement)
{
    chooseInList<ListeRattachements>(traitement, Liste, etablissement);
}

void declareAttachmentSamples()
{
    declareScreenSample(Liste, [] { ETA_L_RattachementsCaisses(codeEtablissementPrincipal); });
    declareScreenSample(FicheRattachement, [] {
        openFiche<Rattachement>(FicheRattachement, OptionsFiche{.mode = ModeFiche::Creation},
                                codeEtablissementPrincipal);
    });
    declareScreenSample(CompteDeLaCaisse, FicheRattachement, {.number = commandeCompte});
}

QString effectifsDeclares(int effectifs)
{
    constexpr int tableEffectifs = 708;
    QStringList names;
    for (int bit = 0; effectifs >> bit != 0; ++bit) {
        if (effectifs >> bit & 1)
            names << LibelleCodeTable(tableEffectifs, bit + 1).trimmed();
    }
    return names.join(", ");
}

QString typeDeDeclaration(int typeSpecifique)
{
    QStringList names;
    for (const auto& [bit, name] : {std::pair(1, u"DUCTY0"), {2, u"DUCTY1"}}) {
        if (typeSpecifique & bit)
            names << programText(name);
    }
    return names.join(", ");
}

} // namespace ravo
