#include "features/funds/fund_record.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "features/company/establishments/banks.h"
#include "features/funds/attachments.h"
#include "features/funds/funds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {
namespace {

constexpr int groupeBanques = 201;
constexpr int groupeCompte = 228;
constexpr int premierNumeroDeBanque = 107;
constexpr int messageSansCode = 730;
constexpr int zoneOptiqueVide = 2;
constexpr int zoneOptiqueNormalisee = 3;
constexpr auto virement = "031";

enum Champ {
    ZoneIban = 86,
    CleRib = 87,
    ZoneBanque = 96,
    SiSpecifique = 114,
    Banque = 117,
    PartDeBanque = 119,
    NomDeBanque = 120,
    SansContact = 131,
    FormatIban = 220,
    Pays = 221,
};
enum CommandeCaisse {
    OuvreEcheances = 203,
    OuvreEdi = 207,
    OuvreCompte = 208,
    Rattachements = 209
};

constexpr Answer enabledWhen(bool enabled)
{
    return enabled ? Answer::Yes : Answer::Disabled;
}

} // namespace

FicheCaisse::FicheCaisse(const OptionsFiche& options, bool parametrage, int codePropose)
    : Fiche(options), parametrage_(parametrage), codePropose_(codePropose),
      source_(copying() ? fiche.KE_Code.get() : 0)
{
    declareGeneralFields();
    declareDucsFields();
    declareBankFields();
    declareCodes();
    declareSaving();

    for (const auto& [commande, numero] :
         {std::pair{OuvreEcheances, Echeances}, {OuvreEdi, Edi}, {OuvreCompte, Compte}})
        FIN_STD_DeclareCommande(commande, [this, numero = numero] {
            sousEcran(numero);
            return ScreenAnswer::Redisplay;
        });
    FIN_STD_DeclareCommande(Rattachements, [this] {
        if (requireCode()) {
            provisoire_ = creating() ? fiche.KE_Code.get() : 0;
            RattachementCaisse_L_GereRattachements(fiche.KE_Code, modifiable());
        }
        return ScreenAnswer::Redisplay;
    });
}

void FicheCaisse::newRecord()
{
    if (!copying())
        initialiseCaisse(fiche);
    fiche.KE_Code = std::exchange(codePropose_, 0);
    fiche.KE_CodeKELM = 0;
    if (maintenanceDuPlan())
        fiche.ZR_KE_FlagInfosGenerales |= IndicateurPlan::Standard;
}

void FicheCaisse::recordLoaded()
{
    formatChange_ = false;
    setSubtitle(creating() ? QString()
                           : QString("%1 %2").arg(fiche.KE_Code).arg(fiche.KE_Intitule1.text()));
}

void FicheCaisse::showRecord()
{
    compte_.ChargeCodePays(*this);
    compte_.DecomposeIBAN();
}

// What is typed there is undone unless the user confirms it.
bool FicheCaisse::sousEcran(int numero)
{
    const F_KES before = fiche;
    if (WINSTD_OuvreEcranStandard(*this, numero) == Commande::Valider)
        return true;
    fiche = before;
    showRecord();
    return false;
}

// Its codes and its attachment numbers are written at once, not with the fund.
bool FicheCaisse::modifiable()
{
    return FIN_STD_FicheModifiable() && (parametrage_ || !planEnLectureSeule());
}

bool FicheCaisse::requireCode() const
{
    if (fiche.KE_Code == 0)
        MAIN_AfficheMessage(Boite::Information, messageSansCode);
    return fiche.KE_Code != 0;
}

// --- Name, address and contact

void FicheCaisse::declareGeneralFields()
{
    onField(fiche.KE_Code, [this](FieldCall& call) {
        if (provisoire_ != 0)
            return call.validating() ? Answer::Yes : Answer::Disabled;
        return FSS_G_SaisieDuCodeEnReseau(call, fiche.ZR_KE_FlagInfosGenerales);
    });
    onField(fiche.KE_Adr.BureauDistributeur, {.enter = [this](FieldCall& call) {
                if (creating() && call.value.text().isEmpty())
                    call.value.setText(fiche.KE_Adr.Commune.text());
                return Answer::Yes;
            }});
    visibleIf(fiche.KE_CodeKELM, maintenanceDuPlan);
    // Without a list of contacts there is no code to type.
    onField(fiche.KE_CodeContact, [this](FieldCall& call) {
        if (call.validating())
            return takeContact(call);
        const bool offered = findChooser(NatureCode::Contact) || !fiche.KE_CodeContact.isEmpty();
        return offered ? Answer::Yes : Answer::Hidden;
    });
    enabledIf(SansContact, [this] { return fiche.KE_CodeContact.isEmpty(); });
    declareTableCode(fiche.KE_OrgDestin, "libelleDestinataire");
    declareTableCode(fiche.KE_CodePrevoyance, "libellePrevoyance");
}

void FicheCaisse::declareTableCode(const FieldKey& champ, const QString& nom)
{
    constexpr int type = TypeTable::OrganismeDestinataire;
    QString& libelle = libelles_[nom];
    bind(nom, libelle);
    onField(champ, [&libelle](FieldCall& call) {
        if (call.displaying())
            libelle = libelleCode(NatureCode::CodeTable, call.value.text(), type);
        return controlCode(call, NatureCode::CodeTable, type);
    });
}

Answer FicheCaisse::takeContact(FieldCall& call)
{
    if (call.zoom() ? !accepts(controlCode(call, NatureCode::Contact)) : !call.changed())
        return yesIf(!call.zoom());
    const auto contact = openFile<F_CONTACT>();
    contact->CNT_CodeContact = call.value.text();
    if (contact->CNT_CodeContact.isEmpty()) {
        fiche.KE_Adr.Commentaire.clear();
        fiche.KE_Mel.clear();
        return Answer::YesRedisplay;
    }
    if (!found(SCHERCHER(contact, 1))) {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeInconnu);
        return Answer::No;
    }
    copyContact(fiche, *contact);
    return Answer::YesRedisplay;
}

// --- The periodic declaration

void FicheCaisse::declareDucsFields()
{
    // The declarations follow the payments, and keep the yearly one that goes with them.
    onValidate(fiche.KE_PeriodeVersement, [this](FieldCall& call) {
        constexpr int sortes = 3, annuelle = 6; // alone, with a summary, with a settlement
        auto& periodicite = fiche.KE_DUCS_.P_.Periodicite;
        if (call.changed())
            periodicite =
                Byte(std::min(annuelle, int(call.value.integer()) * sortes + periodicite % sortes));
        return Answer::Yes;
    });
    bind("nomRegroupement", regroupement_);
    onValidate(fiche.KE_DUCS_.P_.CaisseRegroupement,
               [](FieldCall& call) { return KES_ControleCaisse(call); });
    onField(regroupement_, [this](FieldCall&) {
        regroupement_ = nomDeLaCaisse(fiche.KE_DUCS_.P_.CaisseRegroupement);
        return Answer::Yes;
    });
    onField(fiche.KE_DUCS_.P_.ZoneLibreOptique, {.display = [this](FieldCall& call) {
                (versionDucs() ? AjouteCodes : RetireCodes)(call.field, 1u << zoneOptiqueVide);
                return Answer::Yes;
            }});
    onValidate(fiche.KE_DucsV2.Version, [this](FieldCall& call) { return takeVersion(call); });
    enabledIf(fiche.KE_DucsV2.P_.NonImprimables, [this] { return versionDucs(); });
    enabledIf(SiSpecifique,
              [this] { return versionDucs() && fiche.KE_DucsV2.P_.TypeSpecifique & Specifique; });
    // Checking one of the two boxes clears the other.
    onField(fiche.KE_DucsV2.P_.TypeSpecifique, [this](FieldCall& call) {
        if (!call.validating())
            return enabledWhen(versionDucs());
        if (call.changed() && call.value.testBit(call.field.Valeur))
            call.value.setNumber(1 << call.field.Valeur);
        return Answer::YesRedisplay;
    });
}

Answer FicheCaisse::takeVersion(FieldCall& call)
{
    if (call.changed() && call.value.integer() == 0) {
        fiche.KE_DucsV2.P_ = {};
        fiche.KE_EditionVCPA = 0;
        std::ranges::fill(fiche.KE_Banque_, TPaiementCaisse());
        if (Byte& zone = fiche.KE_DUCS_.P_.ZoneLibreOptique; zone == zoneOptiqueNormalisee)
            zone = 0;
    }
    return call.changed() ? Answer::YesRedisplay : Answer::Yes;
}

// --- Payment

bool FicheCaisse::paiementParBanque() const
{
    return versionDucs() && fiche.KE_EditionVCPA &&
           !(fiche.KE_DucsV2.P_.TypeSpecifique & SansMontants);
}

double FicheCaisse::totalDesParts() const
{
    double total = 0;
    for (const TPaiementCaisse& paiement : fiche.KE_Banque_)
        total += paiement.Numero != 0 ? paiement.Taux.get() : 0;
    return total;
}

void FicheCaisse::declareBankFields()
{
    onField(fiche.KE_EditionVCPA, [this](FieldCall& call) {
        if (!call.validating())
            return enabledWhen(versionDucs() &&
                               !(fiche.KE_DucsV2.P_.TypeSpecifique & SansMontants));
        const bool unused =
            std::ranges::all_of(fiche.KE_Banque_, [](auto& p) { return p.Numero == 0; });
        if (call.changed() && call.value.integer() != 0 && unused) {
            TPaiementCaisse& premier = fiche.KE_Banque_[0];
            premier.Numero = 1;
            premier.TypePaiement = virement;
            premier.Taux = 100;
        }
        return Answer::YesRedisplay;
    });
    onField(Banque, [this](FieldCall& call) {
        return call.validating() ? takeBank(call) : enabledWhen(paiementParBanque());
    });
    bindGroup(groupeBanques, [this](int rang) { return ValueRef(banques_.at(rang - 1)); });
    bindTexts(*this, groupeModes, [this](int rang) {
        return titreTypePaiement(fiche.KE_Banque_[rang - 1].TypePaiement);
    });
    onField(NomDeBanque, [this](FieldCall& call) {
        const int rang = call.field.CodeChamp - 1;
        banques_.at(rang) = nomDeLaBanque(fiche.KE_Banque_[rang].Numero);
        return Answer::Yes;
    });
    // The numbering takes the three entries in turn, for each of their fields.
    onField(PartDeBanque, [this](FieldCall& call) {
        const auto rang =
            std::size_t(call.field.CodeChamp - premierNumeroDeBanque) % std::size(fiche.KE_Banque_);
        if (call.validating() && call.field.donnee == ValueRef(fiche.KE_Banque_[rang].TypePaiement))
            return controlTypePaiement(call);
        return enabledWhen(call.validating() ||
                           (paiementParBanque() && fiche.KE_Banque_[rang].Numero != 0));
    });

    const auto ofAccount = [this](int champ, FieldHandler handler) {
        onField(champ, [=, this](FieldCall& call) {
            return fiche.KE_EditionVCPA ? handler(call) : enabledWhen(call.validating());
        });
    };
    bindGroup(groupeCompte, [this](int zone) { return compte_.DonneZone(zone); });
    ofAccount(ZoneBanque, [](FieldCall&) { return Answer::Yes; });
    ofAccount(ZoneIban, [this](FieldCall& call) { return compte_.ControleZoneIBAN(call); });
    ofAccount(CleRib, [this](FieldCall& call) { return compte_.GereChampRIB(call); });
    ofAccount(FormatIban, [this](FieldCall& call) {
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        compte_.RecomposeIBAN(call.value.integer() != 0);
        return Answer::YesRedisplay;
    });
    ofAccount(Pays, [this](FieldCall& call) {
        if (call.displaying())
            compte_.ChargeCodePays(*this);
        return controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
    });
}

Answer FicheCaisse::takeBank(FieldCall& call)
{
    if (call.zoom()) {
        const auto banque =
            BANQUE_L_ChoisitBanque(codeEtablissementPrincipal, int(call.value.integer()));
        if (!banque)
            return Answer::No;
        call.value.setNumber(banque->RI_Numero);
    }
    TPaiementCaisse& paiement = fiche.KE_Banque_[call.field.CodeChamp - premierNumeroDeBanque];
    if (call.changed() && call.value.integer() == 0) {
        paiement.TypePaiement = "   ";
        paiement.Taux = 0;
    } else if (call.changed() && paiement.Numero == 0) {
        paiement.TypePaiement = virement;
        paiement.Taux = std::max(0.0, 100 - totalDesParts());
    }
    return Answer::YesRedisplay;
}

QString nomDeLaBanque(int numero)
{
    const auto banques = openFile<F_RIB>();
    PrepareCleRib(*banques, 0, codeEtablissementPrincipal, numero);
    return numero != 0 && found(SCHERCHER(banques, 1)) ? nomDuCompte(*banques) : QString();
}

void KES_G_OuvreCaisse(const OptionsFiche& options, bool parametrage)
{
    OuvreEcran(EcranCaisses::Fiche, std::make_shared<FicheCaisse>(options, parametrage),
               {.workspace = true});
}

bool KES_G_GereCaisse(int& code)
{
    const auto fiche =
        std::make_shared<FicheCaisse>(OptionsFiche{.mode = ModeFiche::Creation}, false, code);
    OuvreEcran(EcranCaisses::Fiche, fiche, {.alwaysModal = true});
    if (fiche->codeEcrit != 0)
        code = fiche->codeEcrit;
    return fiche->codeEcrit != 0;
}

} // namespace ravo
