// The print of the funds, and that of the establishments which a change of fund has reached.
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/printing/import/exported_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "features/company/establishments/banks.h"
#include "features/company/establishments/fund_attachments.h"
#include "features/funds/fund_record.h"
#include "features/funds/funds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupeMasques = 2;
constexpr int masqueExport = 2;
constexpr int masqueMiseAJour = 4;

QString paymentShares(const F_KES& caisse)
{
    QStringList shares;
    for (const TPaiementCaisse& paiement : caisse.KE_Banque_) {
        if (paiement.Numero != 0)
            shares << QString("%1 %2 (%3 %)")
                          .arg(paiement.Numero)
                          .arg(nomDeLaBanque(paiement.Numero), formatAmount(paiement.Taux, 2));
    }
    return shares.join(", ");
}

class EditionCaisses : public EditionIntervalle {
public:
    EditionCaisses()
    {
        std::vector<Borne> codes;
        for (const F_KES& caisse : records(caisse_, 1))
            codes.push_back({numberCode(caisse.KE_Code), caisse.KE_Intitule1});
        declareRange(codes, [](QString& code, const QString& depart) {
            int numero = code.toInt();
            const bool chosen = KES_L_ChoisitCaisse(numero, depart.toInt());
            code = numberCode(numero);
            return chosen;
        });
        bind(groupeOptions, 12, detail_);
        bind(200, 2, regroupement_);
        bind(200, 3, destinataire_);
        bind(200, 4, prevoyance_);
        bind(200, 5, iban_);
        bind(200, 6, effectifs_);
        bind(200, 7, paiements_);
        bind(200, 8, type_);
        bind(200, 9, codes_);
        // The detailed print gives each fund its own page.
        onLevel(0, [this, read = lectureDuFichier(caisse_, 1, [this] { return takeFund(); })](
                       DemandeFiche demande) {
            const int answer = read(demande);
            const bool another = demande == DemandeFiche::Suivante && answer != ReponseFiche::Fin;
            return detail_ && !export_ && another ? ReponseFiche::SurNouvellePage : answer;
        });
        onLevel(1, lectureDuFichier(numero_, 1,
                                    [this] { return numero_->KE_Caisse == caisse_->KE_Code; }));
    }

private:
    bool composeRangs() override
    {
        setMasque(groupeMasques, export_ ? masqueExport : detail_);
        return true;
    }

    bool takeFund()
    {
        if (!inRange(numberCode(caisse_->KE_Code)) ||
            caisse_->ZR_KE_FlagInfosGenerales & IndicateurPlan::CodeReserve)
            return false;
        auto& ducs = caisse_->KE_DUCS_.P_;
        exportee_ = exportees_.ligne("CS", *caisse_, [&](const QString& titre) {
            return titre == "IBAN"        ? ibanSaisi(caisse_->KE_.RIB_, caisse_->KE_CFONB_)
                   : titre == "Effectifs" ? membresDe(ducs.Effectifs)
                                          : membresDe(caisse_->KE_DucsV2.P_.TypeSpecifique);
        });
        for (TRegleJour* regle :
             {&ducs.Exigible, &ducs.LimitDepot, &ducs.Paiement, &ducs.Versement})
            regle->Decalage = regle->Decalage % 100;
        const auto organisme = [](const QString& code) {
            return libelleCode(NatureCode::CodeTable, code, TypeTable::OrganismeDestinataire);
        };
        effectifs_ = effectifsDeclares(ducs.Effectifs);
        const auto& codes = caisse_->KE_DUCS_.Code;
        codes_ = libelleDeForme(codes.Forme, codes.Justification, codes._Numerique,
                                codes._Alphabetique, codes._Alphanum);
        type_ = typeDeDeclaration(caisse_->KE_DucsV2.P_.TypeSpecifique);
        paiements_ = paymentShares(*caisse_);
        regroupement_ = nomDeLaCaisse(ducs.CaisseRegroupement);
        destinataire_ = organisme(caisse_->KE_OrgDestin);
        prevoyance_ = organisme(caisse_->KE_CodePrevoyance);
        iban_ = ibanDuCompte(*this, caisse_->KE_.RIB_, caisse_->KE_CFONB_);
        return true;
    }

    File<F_KES> caisse_ = files().add<F_KES>();
    File<F_RATTACHEMENTCAISSE> numero_ = files().add<F_RATTACHEMENTCAISSE>();
    const LignesExportees exportees_;
    Byte detail_ = 1;
    QString regroupement_;
    QString destinataire_;
    QString prevoyance_;
    QString iban_;
    QString effectifs_;
    QString paiements_;
    QString type_;
    QString codes_;
};

} // namespace

void KES_E_EditeCaisses()
{
    OuvreEcran(EcranCaisses::Edition, std::make_shared<EditionCaisses>());
}

void printUpdatedEtablissements(const F_KES& caisse, const QStringList& etablissements)
{
    std::array<QString, 3> values{
        QString("%1 %2").arg(caisse.KE_Code).arg(caisse.KE_Intitule1.text())};
    auto current = etablissements.begin();
    const auto read = [&](DemandeFiche demande) {
        const int answer = readFrom(etablissements, current, demande);
        if (answer != ReponseFiche::Fin) {
            values[1] = *current;
            values[2] = libelleCode(NatureCode::Etablissement, *current);
        }
        return answer;
    };
    IMPRESS_LanceEdition(
        LibelleCodeI(groupeMasques, masqueMiseAJour),
        [&](const DescripteurChamp& champ) { return ValueRef(values.at(champ.CodeChamp - 1)); },
        {.levels = {{0, {read}}}});
}

} // namespace ravo
