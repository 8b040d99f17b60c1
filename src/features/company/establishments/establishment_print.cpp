#include "features/company/establishments/establishments.h"

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/printing/import/exported_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/banks.h"
#include "features/company/establishments/fund_attachments.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

// Also the ranks of their masks.
enum Genre { Sommaire, Detail, Banques, CaissesParCode, CaissesParNumero, Ventilations };
enum Imprime {
    Convention = 1,
    Iban,
    ClotureConges,
    NumeroTaux,
    NomCaisse,
    Paiements,
    Rattachement
};
constexpr int premierExport = 13; // the masks of the exports follow in the same order
constexpr int groupeImprime = 200;
constexpr int groupeTarif = 202;
constexpr int tableClotures = 860;

bool isBlank(const F_RIB& banque)
{
    TRib rib = banque.RI_;
    rib.CodePays.clear();
    return rib == TRib() && banque.RI_CFONB_ == TRibCFONB();
}

// "Banque de la Maine (60,00 %), Crédit des Deux Rives (40,00 %)"
QString paiementsDe(const F_ETC& organisme)
{
    QStringList parts;
    for (const TPaiementCaisse& paiement : organisme.EC_Banque_) {
        if (const std::optional<F_RIB> banque = readBanque(organisme.ET_Code, paiement.Numero))
            parts << QString("%1 (%2 %)").arg(nomDuCompte(*banque), formatAmount(paiement.Taux));
    }
    return parts.join(", ");
}

// Where the fund's declarations go, and what they hold.
QString detailsDe(const F_ETC& organisme)
{
    const auto destinataire = [](const QString& code) {
        return code.trimmed().isEmpty()
                   ? QString()
                   : libelleCode(NatureCode::CodeTable, code, TypeTable::OrganismeDestinataire);
    };
    const std::pair<const char16_t*, QString> values[] = {
        {u"ETCDEP", libelleCode(NatureCode::Etablissement, organisme.EC_CodeEtabDeposant)},
        {u"ETCREG", nomDeLaCaisse(organisme.EC_PDUCS_.CaisseRegroupement)},
        {u"ETCDES", destinataire(organisme.EC_OrgDestin)},
        {u"ETCPRE", destinataire(organisme.EC_CodePrevoyance)},
        {u"ETCEFF", effectifsDeclares(organisme.EC_PDUCS_.Effectifs)},
        {u"ETCTYP", typeDeDeclaration(organisme.EC_PDucsV2_.TypeSpecifique)}};
    QStringList details;
    for (const auto& [label, value] : values) {
        if (!value.trimmed().isEmpty())
            details << programText(label).arg(value.trimmed());
    }
    return details.join(" ; ");
}

class EditionEtablissements : public EditionIntervalle {
public:
    EditionEtablissements(const QString& code, bool aDeclarer, bool sansCaisses = false)
        : aDeclarer_(aDeclarer)
    {
        std::vector<Borne> codes;
        for (const F_ETA& etablissement : records(etablissements_, 1))
            codes.push_back({etablissement.ET_Code, etablissement.ET_Intitule});
        declareRange(codes, [](QString& choisi, const QString& depart) {
            return ETA_L_ChoisitEtablissement(choisi, depart);
        });
        if (!code.isEmpty())
            narrowTo(code);
        declareFundRange();

        bind("genre", genre_);
        onField(FieldKey::value(genre_), [sansCaisses](FieldCall& call) {
            if (call.displaying())
                RetireCodes(call.field, 1U << CaissesParCode | unsigned(sansCaisses)
                                                                   << CaissesParNumero);
            return call.validating() ? Answer::YesRedisplay : Answer::Yes;
        });
        bindPrintedValues();
        onLevel(0, lectureDuFichier(etablissements_, 1, [this] { return takeEstablishment(); }));
    }

private:
    struct BorneCaisse {
        int numero = 0;
        QString nom;
    };

    void bindPrintedValues()
    {
        bind(groupeImprime, Convention, convention_);
        bind(groupeImprime, Iban, iban_);
        bind(groupeImprime, ClotureConges, cloture_);
        bind(groupeImprime, NumeroTaux, numeroTaux_);
        bind(groupeImprime, NomCaisse, nomCaisse_);
        bind(groupeImprime, Paiements, paiements_);
        bind(groupeImprime, Rattachement, rattachement_);
        bind(groupeTarif, 1, tarif_.CodeRisque);
        bind(groupeTarif, 2, tarif_.Taux);
        bind(groupeTarif, 3, tarif_.Section);
        bind(groupeTarif, 4, tarif_.CodeBureau);
    }

    bool composeRangs() override
    {
        setMasque(3, (aDeclarer_ ? Sommaire : genre_) + (export_ ? premierExport : 0));
        onLevel(1, lectureDesLignes(), [this] {
            Blocs lines{1};
            if (genre_ == CaissesParNumero && !paiements_.isEmpty())
                lines.set(2);
            if (genre_ == CaissesParNumero && !rattachement_.isEmpty())
                lines.set(3);
            return lines;
        });
        return ChercheFicheFiltree(etablissements_, 1, true,
                                   [this] { return takeEstablishment(); }) ||
               nothingToPrint();
    }

    // Of the establishment being printed.
    LectureFiche lectureDesLignes()
    {
        switch (genre_) {
        case Banques:
            return lectureDuFichier(banques_, 1, [this] { return takeBank(); });
        case CaissesParNumero:
            return lectureDuFichier(organismes_, 2, [this] { return takeFund(); });
        case Ventilations:
            return lectureVentilations(files(), GenreVentilation::Etablissement,
                                       [this] { return etablissements_->ET_Code.text(); });
        default:
            return lectureDuTableau(tauxUtilises_, [this](int rang) {
                numeroTaux_ = rang + 1;
                tarif_ = etablissements_->ET_.AT_[rang];
            });
        }
    }

    // One that has none of the lines that are asked for is left out.
    bool takeEstablishment()
    {
        const F_ETA& fiche = *etablissements_;
        if (!inRange(fiche.ET_Code) || isStub(fiche.ZR_ET_FlagInfosGenerales) ||
            (aDeclarer_ && !fiche.ET_DADSUEtaADeclarer))
            return false;
        if (genre_ > Detail)
            return lectureDesLignes()(DemandeFiche::Premiere) == ReponseFiche::Prete;

        exportee_ = exportees_.ligne("ET", fiche);
        convention_ = libelleCode(NatureCode::ConventionCollective, fiche.CO_Convention);
        cloture_ =
            LibelleCodeTable(tableClotures, fiche.ET_ClotureConges[0] % moisClotureNonDefini + 1);
        tauxUtilises_.clear();
        for (int rang = 0; rang < std::ssize(fiche.ET_.AT_); ++rang) {
            if (fiche.ET_.AT_[rang].Taux != 0 || !fiche.ET_.AT_[rang].CodeRisque.isBlank())
                tauxUtilises_.push_back(rang);
        }
        return true;
    }

    bool takeBank()
    {
        if (banques_->RI_Type_Rib != ribEtablissement ||
            banques_->ET_Code != etablissements_->ET_Code.text() || isBlank(banques_))
            return false;
        iban_ = ibanDe(*this, banques_);
        exportee_ = exportees_.ligne("BQ", *banques_, [this](const QString&) {
            return ibanSaisi(banques_->RI_, banques_->RI_CFONB_);
        });
        return true;
    }

    bool takeFund()
    {
        const int numero = organismes_->EC_NoCaisse;
        if (organismes_->ET_Code != etablissements_->ET_Code || numero == 0 ||
            numero < premiere_.numero || numero > derniere_.numero)
            return false;
        nomCaisse_ = nomDeLaCaisse(numero);
        paiements_ = paiementsDe(organismes_);
        rattachement_ = detailsDe(organismes_);
        F_ETC& organisme = *organismes_;
        exportee_ = exportees_.ligne("CE", organisme, [&](const QString& titre) {
            return titre == "IBAN"        ? ibanSaisi(organisme.EC_.RIB_, organisme.EC_CFONB_)
                   : titre == "Effectifs" ? membresDe(organisme.EC_PDUCS_.Effectifs)
                                          : membresDe(organisme.EC_PDucsV2_.TypeSpecifique);
        });
        return true;
    }

    void declareFundRange()
    {
        const auto caisses = openFile<F_KES>();
        const bool attached = hasRecord(SPREMIERE(organismes_, 1));
        if (attached && hasRecord(SPREMIERE(caisses, 1)))
            premiere_ = {caisses->KE_Code, caisses->KE_Intitule1};
        if (attached && hasRecord(SDERNIERE(caisses, 1)))
            derniere_ = {caisses->KE_Code, caisses->KE_Intitule1};
        bind("premiereCaisse", premiere_.numero);
        bind("derniereCaisse", derniere_.numero);
        bind("nomPremiereCaisse", premiere_.nom);
        bind("nomDerniereCaisse", derniere_.nom);
        for (BorneCaisse* const borne : {&premiere_, &derniere_}) {
            onField(
                FieldKey::value(borne->numero),
                {.display =
                     [=, this](FieldCall&) {
                         return attached && genre_ == CaissesParNumero ? Answer::Yes
                                                                       : Answer::Disabled;
                     },
                 .validate = [=, this](FieldCall& call) { return takeFundBound(call, *borne); }});
        }
    }

    Answer takeFundBound(FieldCall& call, BorneCaisse& borne)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const std::optional<F_KES> caisse = saisieCaisse(call);
        if (!caisse || (&borne == &derniere_ && caisse->KE_Code < premiere_.numero))
            return Answer::No;
        borne = {caisse->KE_Code, caisse->KE_Intitule1};
        if (derniere_.numero < premiere_.numero)
            derniere_ = premiere_;
        return Answer::YesRedisplay;
    }

    File<F_ETA> etablissements_ = files().add<F_ETA>();
    File<F_RIB> banques_ = files().add<F_RIB>();
    File<F_ETC> organismes_ = files().add<F_ETC>();
    const LignesExportees exportees_;
    const bool aDeclarer_;
    int genre_ = Detail;
    BorneCaisse premiere_;
    BorneCaisse derniere_;

    QString convention_;
    QString cloture_;
    std::vector<int> tauxUtilises_;
    int numeroTaux_ = 0;
    TTarifAT tarif_;
    QString iban_;
    QString nomCaisse_;
    QString paiements_;
    QString rattachement_;
};

} // namespace

void ETA_E_EditeEtablissementsSansCaisses()
{
    OuvreEcran(EcranEditionEtablissementsReduite,
               std::make_shared<EditionEtablissements>(QString(), false, true));
}

void ETA_E_EditeEtablissements(const QString& code, bool aDeclarer)
{
    OuvreEcran(aDeclarer ? EcranEditionEtablissementsDadsu : EcranEditionEtablissements,
               std::make_shared<EditionEtablissements>(code, aDeclarer));
}

} // namespace ravo
