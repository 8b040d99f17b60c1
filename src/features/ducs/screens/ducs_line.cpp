// One line of a declaration, typed by hand.
#include "features/ducs/screens/ducs_screens.h"

#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/funds.h"
#include "core/forms/pushed_end.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/company/tables/code_table_screens.h"
#include "features/ducs/rules/ducs_lines.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/screens/ducs_fields.h"
#include "features/funds/funds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

enum Champ {
    Periode = 18,
    SaufAT = 20,
    Contenu = 21,
    ContenuCalcule = 22,
};

class FicheLigne : public ContexteStandard {
public:
    FicheLigne(const F_DUCS1& entete, const F_DUCS2& initiale) : ligne(initiale), entete_(entete)
    {
        indice_ = ligne.D2_IndiceTaux == sansIndice ? Byte(0) : ligne.D2_IndiceTaux;
        bindRecord(ligne, "ligne");
        bind("indice", indice_);
        bindTexts(*this, 200, [this](int numero) {
            return numero == 1   ? nomDeLaCaisse(ligne.D2_CaissePourCodeDUCS)
                   : numero == 2 ? nomEtablissement(entete_.ET_Etablissement)
                                 : nomDeLaCaisse(entete_.EC_Caisse);
        });
        onValidate(ligne.D2_CaissePourCodeDUCS, [this](FieldCall& call) { return takeFund(call); });
        onValidate(ligne.D2_CodeDUCS, [this](FieldCall& call) { return takeCode(call); });
        declareStates();
        onValidate(Periode, [this](FieldCall& call) { return takePeriod(call); });
        onValidate(ligne.D2_EtabCodeDUCS,
                   [](FieldCall& call) { return controlCode(call, NatureCode::Etablissement); });
        onValidate(ligne.D2_CodeCSC, [](FieldCall& call) {
            return controlCode(call, NatureCode::CodeTable, TypeTable::CodeCSC);
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (ligne.D2_CodeDUCS.isBlank()) {
                MAIN_AfficheBoite(Boite::Information, programText(u"DUCCOD"));
                return ScreenAnswer::FirstField;
            }
            ligne.D2_IndiceTaux = indice_ == 0 ? sansIndice : indice_;
            return ScreenAnswer::Close;
        });
    }

    F_DUCS2 ligne;

private:
    // An accident line declares a rate alone, and some funds take neither rates nor amounts.
    void declareStates()
    {
        const bool versioned = entete_.D1_DUCSVersion != 0;
        const bool basesOnly = versioned && (entete_.D1_TypeDUCSSpecifique & 1);
        const auto accident = [this] { return ligne.D2_LigneDeclarationAT != 0; };
        const auto takeFactor = [this](FieldCall& call) { return changeFactor(call); };
        onField(ligne.D2_Taux,
                {.display = [=](FieldCall&) { return basesOnly ? Answer::Disabled : Answer::Yes; },
                 .validate = takeFactor});
        enabledIf(ligne.D2_Montant, [=] { return !basesOnly && !accident(); });
        onField(SaufAT,
                {.display = [=](FieldCall&) { return accident() ? Answer::Disabled : Answer::Yes; },
                 .validate = takeFactor});
        enabledIf(Contenu, [=] { return versioned && !accident(); });
        enabledIf(ContenuCalcule, [=] { return versioned && !basesOnly && !accident(); });
        onValidate(ligne.D2_LigneDeclarationAT, [this](FieldCall& call) {
            if (call.value.integer() != 0)
                ligne.D2_BaseDUCS2 = ligne.D2_Montant = 0;
            return Answer::YesRedisplay;
        });
    }

    double product() const
    {
        return arrondiDUCS(ligne.D2_BaseDUCS2 * ligne.D2_Taux / 100, arrondi_);
    }

    // The amount follows the base and the rate, unless it was another.
    Answer changeFactor(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const bool follows = ligne.D2_Montant == product();
        call.field.donnee.setNumber(call.value.number());
        if (follows)
            ligne.D2_Montant = product();
        return Answer::YesRedisplay;
    }

    Answer takeFund(FieldCall& call)
    {
        const std::optional<F_KES> caisse = saisieCaisse(call);
        if (!caisse || caisse->KE_Code == 0)
            return Answer::No;
        if (caisse->KE_Code != ligne.D2_CaissePourCodeDUCS) {
            ligne.D2_CodeOrganisme = caisse->KE_DUCS_.CodeOrganisme;
            ligne.D2_CodeDUCS.clear();
            ligne.D2_IntituleDUCS.clear();
        }
        return Answer::YesRedisplay;
    }

    Answer takeCode(FieldCall& call)
    {
        const int numero = ligne.D2_CaissePourCodeDUCS;
        const std::optional<F_KES> caisse = readCaisse(numero);
        std::optional<F_TAB> found;
        if (call.zoom() && caisse) {
            found = TAB_L_ChoisitCode({.type = TypeTable::CodeDUCS,
                                       .caisse = numero,
                                       .masque = masqueDesCodesDucs(*caisse)},
                                      call.value.text());
        } else if (call.value.text().trimmed().isEmpty()) {
            return Answer::Yes;
        } else {
            F_DUCS2 typed = ligne;
            typed.D2_CodeDUCS = call.value.text();
            TablesDUCS tables;
            if (const F_TAB* code = tables.code(typed))
                found = *code;
        }
        if (!found)
            return Answer::No;
        call.value.setText(found->TA_Code.text());
        ligne.D2_CodeCommune = found->TA_CodeCommune;
        ligne.D2_TauxNominal = found->TA_TauxNominal;
        ligne.D2_IntituleDUCS = found->TA_Intitule;
        return Answer::YesRedisplay;
    }

    Answer takePeriod(FieldCall& call)
    {
        const DayNumber typed = typedDate(call);
        if (call.field.donnee == ValueRef(ligne.D2_DebutPeriode)) {
            if (typed == 0)
                ligne.D2_FinPeriode = 0;
            else
                poussee_.follow(typed, ligne.D2_FinPeriode);
        } else if (ligne.D2_DebutPeriode == 0 || isBefore(typed, ligne.D2_DebutPeriode)) {
            call.value.setNumber(ligne.D2_DebutPeriode);
        }
        return Answer::YesRedisplay;
    }

    PushedEnd poussee_;
    const F_DUCS1 entete_;
    const TModeArrondi arrondi_ =
        rattachementDUCS(entete_.ET_Etablissement, entete_.EC_Caisse).EC_PDUCS_.Montant;
    Byte indice_ = 0;
};

} // namespace

bool DUCS_G_SaisitLigne(const F_DUCS1& entete, F_DUCS2& ligne)
{
    const auto contexte = std::make_shared<FicheLigne>(entete, ligne);
    if (OuvreEcran(EcranDUCS::Ligne, contexte, {.alwaysModal = true}) != Commande::Valider)
        return false;
    ligne = contexte->ligne;
    return true;
}

} // namespace ravo
