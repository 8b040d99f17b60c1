// The bank page of the employee record: his two accounts, and how his pay is shared between them.
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/company/establishments/banks.h"
#include "features/employees/record/employee_record.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupePremierCompte = 228;
constexpr Byte deuxComptes = 2;

} // namespace

void FicheSalarie::declareBanques()
{
    using namespace ZoneBancaire;
    for (int rang = 0; rang < std::ssize(comptes_); ++rang) {
        bindGroup(groupePremierCompte + rang,
                  [this, rang](int zone) { return comptes_[rang].DonneZone(zone); });
        auto& pays = personnel_.FP_Banque_.Sal_[rang].CodePays;
        libelle(pays, [this, &pays] { return libelleDeTable(TypeTable::Pays, pays); });
    }
    const auto onAccount = [this](std::initializer_list<int> zones,
                                  std::function<Answer(FieldCall&, TIBANClass&)> handler) {
        for (TIBANClass& compte : comptes_) {
            for (const int zone : zones)
                onField(FieldKey::value(compte.DonneZone(zone)),
                        [&compte, handler](FieldCall& call) { return handler(call, compte); });
        }
    };

    onAccount({Format}, [](FieldCall& call, TIBANClass& compte) {
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        compte.RecomposeIBAN(call.value.integer() != 0);
        compte.FixeFormatIBAN(call.value.integer() != 0);
        compte.DecomposeIBAN();
        return Answer::YesRedisplay;
    });
    onAccount({CodeBanque, CodeGuichet, NumeroCompte}, [](FieldCall& call, TIBANClass& compte) {
        return compte.DonneFormatIBAN() && !call.validating() ? Answer::Disabled
                                                              : compte.ControleZoneIBAN(call);
    });
    onAccount({CleRib}, [](FieldCall& call, TIBANClass& compte) {
        return compte.DonneFormatIBAN() && !call.validating() ? Answer::Disabled
                                                              : compte.GereChampRIB(call);
    });
    const auto needsCheck = std::make_shared<const TIBANClass*>();
    onAccount({IbanFormate}, [this, needsCheck](FieldCall& call, TIBANClass& compte) {
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        // That of a RIB follows from it.
        if (!compte.DonneFormatIBAN() && call.value.text().trimmed().isEmpty()) {
            call.value.setText(compte.DonneIBANFormate());
            return Answer::YesRedisplay;
        }
        compte.PrendIBAN(call.value.text());
        compte.ChargeCodePays(*this);
        call.value.setText(compte.DonneIBANFormate());
        *needsCheck = compte.DonneIBAN().isEmpty() ? nullptr : &compte;
        return Answer::YesRedisplay;
    });
    // Passing through the field checks it once for each IBAN that was typed.
    onAccount({Bic}, [needsCheck](FieldCall& call, TIBANClass& compte) {
        if (!call.validating() || !(call.changed() || *needsCheck == &compte))
            return Answer::Yes;
        if (!ControleCoherenceIBAN(compte, call.value.text()))
            return Answer::No;
        *needsCheck = nullptr;
        return Answer::Yes;
    });
    onAccount({Pays}, [this](FieldCall& call, TIBANClass& compte) {
        if (!call.validating()) {
            TABLE_DefinitMasqueCode(TypeTable::Pays);
            ReformateChamp(call.field);
            return Answer::Yes;
        }
        const Answer answer = enterCode(call, NatureCode::CodeTable, TypeTable::Pays);
        if (answer == Answer::YesRedisplay) {
            call.field.donnee.setText(call.value.text());
            compte.ChargeCodePays(*this);
            compte.DecomposeIBAN();
        }
        return answer;
    });
    onField(personnel_.FP_Banque._LibelleCompte_1, {.display = [this](FieldCall&) {
                saisie_.proposeTitulaire();
                return Answer::Yes;
            }});
}

void FicheSalarie::declareVersement()
{
    // The share that goes to one of two accounts.
    const auto partage = [this] { return personnel_.FP_Banque._SalChoixPaiement == deuxComptes; };
    enabledIf(personnel_.FP_PaiementBanqueEnTaux, partage);
    enabledIf(personnel_.FP_ChoixPaiementBanque1Ou2, partage);
    dependant(personnel_.FP_PaiementBanque, partage, {}, [](FieldCall& call) {
        const Operand& part = *call.value.operand();
        if (call.changed() && !part.isCode() && part.value() < 0) {
            MAIN_AfficheBoite(Boite::Information, programText(u"SALPAR"));
            return Answer::No;
        }
        return yesIf(checkOperande(call));
    });
    onValidate(personnel_.FP_Banque._SalChoixPaiement, [this](FieldCall& call) {
        if (call.changed() && call.value.integer() != deuxComptes) {
            personnel_.FP_PaiementBanque = {};
            personnel_.FP_PaiementBanqueEnTaux = 0;
        }
        return Answer::YesRedisplay;
    });

    for (Byte* numero :
         {&personnel_.FP_Banque._Etablissement_1, &personnel_.FP_Banque._Choix_Etab_2}) {
        onValidate(*numero, [this](FieldCall& call) {
            if (!call.zoom())
                return redisplayIfChanged(call);
            const auto banque =
                BANQUE_L_ChoisitBanque(personnel_.FP_Etab_.Code, int(call.value.integer()));
            return banque && call.value.setNumber(banque->RI_Numero) ? Answer::YesRedisplay
                                                                     : Answer::No;
        });
        libelle(*numero, [this, numero] {
            const File<F_RIB> banques = files().add<F_RIB>();
            PrepareCleRib(banques, 0, personnel_.FP_Etab_.Code, *numero);
            if (!found(SCHERCHER(banques, 1)))
                return programText(u"SALBNQ");
            return (nomDuCompte(*banques) + ' ' + banques->RI_CFONB_.NumeroCompte.text()).trimmed();
        });
    }
}

} // namespace ravo
