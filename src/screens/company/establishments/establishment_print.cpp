#include "screens/company/establishments/establishments.h"

#include "datamodel/records/F_ETC.h"
#include "datamodel/records/F_RIB.h"
#include "datamodel/tables/bank_accounts.h"
#include "datamodel/tables/lookups.h"
#include "payroll/employees/bank_details.h"
#include "screens/company/breakdowns.h"
#include "screens/company/code_fields.h"
#include "screens/company/establishments/fund_attachments.h"
#include "screens/company/range_print.h"
#include "ui/fields/choices/choice_fields.h"
#include "ui/windows/open_screen.h"

namespace ravo {
namespace {

// Also the ranks of their masks.
enum Genre { Sommaire, Detail, Banques, CaissesParCode, CaissesParNumero, Ventilations };
enum Champ { PremiereCaisse = 3, DerniereCaisse = 4, ChoixGenre = 10 };

class EditionEtablissements : public EditionIntervalle {
public:
    EditionEtablissements(const QString& code, bool aDeclarer) : aDeclarer_(aDeclarer)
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

        bind(groupeOptions, ChoixGenre, genre_);
        onField(ChoixGenre, [](FieldCall& call) {
            if (call.displaying())
                RetireCodes(call.field, 1U << CaissesParCode);
            return call.validating() ? Answer::YesRedisplay : Answer::Yes;
        });
        bind(200, 1, convention_);
        bind(200, 2, iban_);
        InitEdition({.groupe = 3, .fichier = etablissements_});
        onLevel(0, lectureDuFichier(etablissements_, 1, [this] { return takeEstablishment(); }));
    }

private:
    struct BorneCaisse {
        int numero = 0;
        QString nom;
    };

    bool prepare() override
    {
        FixeNumeroMasqueEdition(aDeclarer_ ? Sommaire : genre_);
        const auto code = [this] { return etablissements_->ET_Code.text(); };
        if (genre_ == Banques)
            onLevel(1, lectureDuFichier(banques_, 1, [this] { return takeBank(); }));
        if (genre_ == CaissesParNumero)
            onLevel(1, lectureDuFichier(organismes_, 2, [this] { return takeFund(); }));
        if (genre_ == Ventilations)
            onLevel(1, lectureVentilations(files(), ventilationEtablissement, code));
        return genre_ != Ventilations ||
               requireVentilations(files(), ventilationEtablissement,
                                   [this](const QString& code) { return inRange(code); });
    }

    bool takeEstablishment()
    {
        convention_ = libelleCode(NatureCode::ConventionCollective, etablissements_->CO_Convention);
        return inRange(etablissements_->ET_Code) &&
               (!aDeclarer_ || etablissements_->ET_DADSUEtaADeclarer);
    }

    bool takeBank()
    {
        TRib rib = banques_->RI_;
        rib.CodePays.clear();
        if (banques_->RI_Type_Rib != ribEtablissement ||
            banques_->ET_Code != etablissements_->ET_Code.text() ||
            (rib == TRib() && banques_->RI_CFONB_ == TRibCFONB()))
            return false;
        TIBANClass compte(banques_->RI_, banques_->RI_CFONB_);
        compte.ChargeCodePays(*this);
        compte.DecomposeIBAN();
        iban_ = compte.DonneIBANFormate();
        return true;
    }

    bool takeFund()
    {
        const int numero = organismes_->EC_NoCaisse;
        if (organismes_->ET_Code != etablissements_->ET_Code || numero == 0 ||
            numero < premiere_.numero || numero > derniere_.numero)
            return false;
        caisses_->KE_Code = numero;
        if (!found(SCHERCHER(caisses_, 1)))
            SVIDER(caisses_);
        return true;
    }

    void declareFundRange()
    {
        if (hasRecord(SPREMIERE(caisses_, 1)))
            premiere_ = {caisses_->KE_Code, caisses_->KE_Intitule1};
        if (hasRecord(SDERNIERE(caisses_, 1)))
            derniere_ = {caisses_->KE_Code, caisses_->KE_Intitule1};
        bind(groupeOptions, 3, premiere_.numero);
        bind(groupeOptions, 4, derniere_.numero);
        bind(groupeOptions, 7, premiere_.nom);
        bind(groupeOptions, 8, derniere_.nom);
        for (const int champ : {PremiereCaisse, DerniereCaisse}) {
            onField(
                champ,
                {.display =
                     [this](FieldCall&) {
                         return genre_ == CaissesParNumero ? Answer::Yes : Answer::Disabled;
                     },
                 .validate = [=, this](FieldCall& call) { return takeFundBound(call, champ); }});
        }
    }

    Answer takeFundBound(FieldCall& call, int champ)
    {
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        const std::optional<F_KES> caisse = saisieCaisse(call);
        if (!caisse || (champ == DerniereCaisse && caisse->KE_Code < premiere_.numero))
            return Answer::No;
        (champ == PremiereCaisse ? premiere_ : derniere_) = {caisse->KE_Code, caisse->KE_Intitule1};
        if (derniere_.numero < premiere_.numero)
            derniere_ = premiere_;
        return Answer::YesRedisplay;
    }

    File<F_ETA> etablissements_ = files().add<F_ETA>();
    File<F_RIB> banques_ = files().add<F_RIB>();
    File<F_ETC> organismes_ = files().add<F_ETC>();
    File<F_KES> caisses_ = files().add<F_KES>();
    const bool aDeclarer_;
    int genre_ = Detail;
    BorneCaisse premiere_;
    BorneCaisse derniere_;
    QString convention_;
    QString iban_;
};

} // namespace

void ETA_E_EditeEtablissements(const QString& code, bool aDeclarer)
{
    OuvreEcran(aDeclarer ? EcranEditionEtablissementsDadsu : EcranEditionEtablissements,
               std::make_shared<EditionEtablissements>(code, aDeclarer));
}

} // namespace ravo
