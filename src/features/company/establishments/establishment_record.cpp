#include "features/company/establishments/establishments.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/addresses.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/banks.h"
#include "features/company/establishments/fund_attachments.h"
#include "features/company/establishments/yearly_staff.h"
#include "toolkit/common/bounded_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"

#include <set>

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int groupeEffectifs = 201;
constexpr int premierCodeDadsu = 3; // in that group: the routing, then the two sort codes
enum Champ {
    CodeDadsu = 37,
    Effectif = 38,
    Taux = 116,
    Externe = 220,
};

enum CommandeOrganisme { Caisses = 111, Banques = 200 };

// What this year's closed payslips would owe besides at the accident rates that were just typed: a
// rate often comes in February, and counts from January.
double duAuNouveauTaux(const F_ETA& avant, const F_ETA& apres)
{
    std::set<int> changed;
    for (std::size_t rank = 0; rank < apres.ET_.AT_.size(); ++rank) {
        if (apres.ET_.AT_[rank].Taux != 0 && apres.ET_.AT_[rank].Taux != avant.ET_.AT_[rank].Taux)
            changed.insert(int(rank) + 1);
    }
    if (changed.empty())
        return 0;

    FileOwner apart;
    std::vector<int> items;
    for (const F_RUB& item : records(apart.files().add<F_RUB>(), 1)) {
        if (item.RU_DASRisque != 0)
            items.push_back(item.RU_Rubrique);
    }
    double due = 0;
    const auto lines = apart.files().add<F_HCOT>();
    for (const F_HAFF& slip : records(apart.files().add<F_HAFF>(), 1)) {
        if (DateDepuisJour(slip.HA_Date).annee != parametresPaie().PP_AnneeEnCours ||
            slip.ET_Etablissement.text() != apres.ET_Code.text() ||
            !changed.contains(slip.HA_TauxAT))
            continue;
        const double taux = apres.ET_.AT_[slip.HA_TauxAT - 1].Taux;
        for (const int item : items) {
            PrepareCleHistoCotisation(*lines, slip.SA_No_Salarie, item, slip.HA_Date,
                                      slip.HA_TypeDuBulletin);
            if (found(SCHERCHER(lines, 1)) && lines->HC_Taux_Patronal != 0)
                due += lines->HC_Montant_Patronal * (taux / lines->HC_Taux_Patronal - 1);
        }
    }
    return ArrondiDecimales(2, due);
}

class Etablissement : public FicheCodee<F_ETA> {
public:
    explicit Etablissement(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_ETA& fiche) { return ValueRef(fiche.ET_Code); }, code)
    {
        markStubsIn(fiche.ZR_ET_FlagInfosGenerales);
        bind(groupe, 1, convention_);
        bind("moisDeCloture", moisDeCloture_);
        onField(fiche.CO_Convention, [this](FieldCall& call) {
            if (call.displaying())
                convention_ = libelleCode(NatureCode::ConventionCollective, fiche.CO_Convention);
            return controlCode(call, NatureCode::ConventionCollective);
        });
        onValidate(FieldKey::value(moisDeCloture_), [this](FieldCall& call) {
            const auto mois = Byte(call.value.integer());
            fiche.ET_ClotureConges[0] = mois == 0 ? moisClotureNonDefini : mois;
            return Answer::Yes;
        });
        for (std::size_t rang = 0; rang < codesDadsu_.size(); ++rang)
            bind(groupe, premierCodeDadsu + int(rang), codesDadsu_[rang]);
        onValidate(CodeDadsu, [this](FieldCall& call) { return takeDadsuCode(call); });
        onValidate(fiche.ET_HeureCollectif, [](FieldCall& call) {
            constexpr double longestWeek = 60;
            const Operand& heures = *call.value.operand();
            if (call.changed() && !heures.isCode() && heures.value() > 0 &&
                heures.value() <= longestWeek)
                MAIN_AfficheBoite(Boite::Information, programText(u"ETAHOR"));
            return controlCode(call, NatureCode::Constante);
        });
        bindGroup(groupeEffectifs, [this](int champ) { return effectifs_.value(champ); });
        onField(Effectif, {.display = [this](FieldCall& call) {
                    effectifs_.load();
                    const int champ = call.field.CodeChamp;
                    return !effectifs_.isShown(champ)  ? Answer::Hidden
                           : effectifs_.isTyped(champ) ? Answer::Yes
                                                       : Answer::Disabled;
                }});
        onValidate(Taux, upTo(wholePercentage));
        onValidate(fiche.ET_VersementMobilite, upTo(wholePercentage));
        onValidate(fiche.ET_CodeContact,
                   [](FieldCall& call) { return controlCode(call, NatureCode::Contact); });
        bind("pays", pays_);
        onField(fiche.ET_Adr.Pays, [this](FieldCall& call) {
            if (call.displaying())
                pays_ = libelleCode(NatureCode::CodeTable, fiche.ET_Adr.Pays, TypeTable::Pays);
            return controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
        });
        whileSaving([this] {
            return giveContactAddress(fiche) &&
                   (!isNew_ || (attachToCaisses(fiche.ET_Code, principal()) && giveComptes(fiche)));
        });
        onValidate(fiche.KE_Caisse, [this](FieldCall& call) { return takeMainFund(call); });
        const auto organismes = [this](int commande, void (*ouvre)(const QString&)) {
            FIN_STD_DeclareCommande(commande, [this, ouvre] {
                // A new one has none before it is saved.
                creating() ? bip_erreur() : ouvre(fiche.ET_Code);
                return ScreenAnswer::Stay;
            });
        };
        organismes(Banques, [](const QString& code) { BANQUE_L_GereBanques(code); });
        organismes(Caisses, ETA_L_RattachementsCaisses);
        onValidate(fiche.ET_MedecineTrav_Externe, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(Externe, [this] { return fiche.ET_MedecineTrav_Externe != 0; });
    }

private:
    void newRecord() override
    {
        FicheCodee::newRecord();
        setDefautsEtablissement(fiche);
        completeEtablissement(fiche, parametresSociete());
    }

    static QString principal() { return parametresSociete().ET_Etablissement; }

    void beforeWrite() override { isNew_ = creating(); }

    void recordLoaded() override
    {
        if (!creating() && FIN_STD_FicheModifiable())
            completeEtablissement(fiche, parametresSociete());
        setSubtitle(fiche.ET_Intitule);
        siret_ = siret();
        effectifs_.forget();
    }

    void showRecord() override
    {
        const int mois = fiche.ET_ClotureConges[0];
        moisDeCloture_ = mois >= moisClotureNonDefini ? 0 : mois;
        std::ranges::transform(rangsDadsu(), codesDadsu_.begin(),
                               [](const auto* rang) { return rang->text().toInt() + 1; });
    }

    // The record keeps ranks from 0; the user types the codes that the declaration has.
    std::array<ShortString<2>*, 3> rangsDadsu()
    {
        return {&fiche.ET_DADSURoutage, &fiche.ET_DADSUTri1, &fiche.ET_DADSUTri2};
    }

    Answer takeDadsuCode(FieldCall& call)
    {
        constexpr int highest = 99;
        const Answer answer = upTo(highest)(call);
        if (answer == Answer::Yes && call.changed()) {
            call.value.setNumber(std::max(1, int(call.value.integer())));
            *rangsDadsu().at(call.field.CodeChamp - premierCodeDadsu) =
                QString("%1").arg(call.value.integer() - 1, 2, 10, QChar('0'));
        }
        return answer;
    }

    QString siret() const { return fiche.ET_SIREN.text() + fiche.ET_NIC.text(); }

    bool complete() override
    {
        if (fiche.ET_Adr != fichier->ET_Adr && codePostalIncomplet(fiche.ET_Adr)) {
            MAIN_AfficheMessage(Boite::Information, messageCodePostalIncomplet);
            return false;
        }
        if (siret() != siret_)
            PRG_X_ControleSIRET(siret_ = siret(), fiche.ET_Intitule);
        if (const double due = creating() ? 0 : duAuNouveauTaux(*fichier, fiche); due != 0)
            MAIN_AfficheBoite(Boite::Information, programText(u"ETATAT").arg(formatAmount(due)));
        if (fiche.ET_VersementMobilite != fichier->ET_VersementMobilite &&
            !DonneesDePaie().BSEL_D_LitConstante(QString("TX_MOBILIT")))
            MAIN_AfficheBoite(Boite::Information, programText(u"ETAMOB"));
        if (creating() && std::ranges::all_of(
                              fiche.ET_.AT_, [](const TTarifAT& tarif) { return tarif.Taux == 0; }))
            MAIN_AfficheBoite(Boite::Information, programText(u"ETASAT"));
        return true;
    }

    Answer takeMainFund(FieldCall& call)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const std::optional<F_KES> caisse = saisieCaisse(call);
        if (!caisse)
            return Answer::No;
        setCaissePrincipale(fiche, *caisse);
        return Answer::YesRedisplay;
    }

    EffectifsDeLAnnee effectifs_{fiche};
    QString convention_;
    QString pays_;
    QString siret_;
    bool isNew_ = false;
    int moisDeCloture_ = 0; // 0 for the company's
    std::array<int, 3> codesDadsu_{};
};

} // namespace

void ETA_G_OuvreEtablissement(const OptionsFiche& options)
{
    openFiche<Etablissement>(EcranEtablissement, options);
}

void ETA_G_GereEtablissement(QString& code)
{
    manageFiche<Etablissement>(EcranEtablissement, code, OptionsFiche{.mode = ModeFiche::Creation},
                               code);
}

} // namespace ravo
