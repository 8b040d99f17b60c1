// Payroll items, the funds that they are paid to, and payslip models.
#include "core/database/file_set.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/parameters/model_groups.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

#include <QRegularExpression>

namespace ravo {

using namespace ErreurImportation;

// --- Items

// A contribution's DUCS code is one of its fund's.
static int verifyCodeDucs(const FicheLue& ligne, F_RUB& rubrique)
{
    if (rubrique.RU_Caisse == 0 || rubrique.RU_CodeDUCS.isBlank() ||
        (!ligne.nouvelle() && ligne.avant<F_RUB>().RU_CodeDUCS == rubrique.RU_CodeDUCS &&
         ligne.avant<F_RUB>().RU_Caisse == rubrique.RU_Caisse))
        return 0;
    const QString code = codeDeCaisse(TypeTable::CodeDUCS, rubrique.RU_Caisse,
                                      rubrique.RU_CodeDUCS.text().trimmed());
    const auto codes = openFile<F_TAB>();
    for (const int nominal : {0, 1}) {
        TABLE_PrepareCleComplete(codes, TypeTable::CodeDUCS, rubrique.RU_Caisse, nominal, code,
                                 rubrique.RU_CodeCommunePourCodeDucs);
        if (!hasRecord(SCHERCHER(codes, 2)) || codes->TA_TypeTable != TypeTable::CodeDUCS ||
            codes->TA_Caisse != rubrique.RU_Caisse || codes->TA_Code.text() != code)
            continue;
        rubrique.RU_CodeDUCS = codes->TA_Code.text();
        rubrique.RU_CodeCommunePourCodeDucs = codes->TA_CodeCommune;
        rubrique.RU_TauxNominalPourCodeDucs = codes->TA_TauxNominal;
        return 0;
    }
    return CodeDucsInconnu;
}

// What a stored item is can't change: payslips were worked out by it.
static int verifyRubriqueConnue(F_RUB& rubrique, const F_RUB& avant)
{
    if (avant.RU_type != rubrique.RU_type)
        return TypeDeRubrique;
    if (avant.RU_Formule != rubrique.RU_Formule)
        return FormuleDeRubrique;
    if (avant.RU_gain != rubrique.RU_gain)
        return SensDeRubrique;
    if (rubrique.RU_NoDOrdre == 0)
        rubrique.RU_NoDOrdre = avant.RU_NoDOrdre;
    return rubrique.RU_NoDOrdre == avant.RU_NoDOrdre ? 0 : int(OrdreDeRubrique);
}

// A new one has the defaults of its type, and the place that it asks for or a free one.
static int completeNouvelleRubrique(FicheLue& ligne, F_RUB& rubrique)
{
    F_RUB defauts{};
    defauts.RU_type = rubrique.RU_type;
    defauts.RU_Formule = rubrique.RU_Formule;
    setDefautsDuType(defauts);
    initialiseElements(defauts);
    for (const Element element : elementsDUneRubrique)
        operandeDeRubrique(rubrique, element).flags |= operandeDeRubrique(defauts, element).flags;
    defauts.RU_gain = 0; // a deduction
    ligne.complete(defauts);
    const bool given = rubrique.RU_NoDOrdre != 0;
    if (!given)
        rubrique.RU_NoDOrdre = CalculeNumeroOrdreRubrique(rubrique);
    if (numeroOrdreLibre(rubrique))
        return 0;
    if (given)
        return OrdrePris;
    rubrique.RU_NoDOrdre = numeroOrdreApres(rubrique.RU_type, rubrique.RU_NoDOrdre);
    return 0;
}

// The amounts that follow from what the line gives keep their former value.
static void keepMontantsCalcules(const FicheLue& ligne, F_RUB& rubrique)
{
    static const F_RUB vide{};
    auto& e = rubrique.RU_Elements_;
    const auto& avant = (ligne.nouvelle() ? vide : ligne.avant<F_RUB>()).RU_Elements_;
    const auto lu = [&](auto element) {
        return e.*element == avant.*element ? &(vide.RU_Elements_.*element) : &(e.*element);
    };
    using E = std::remove_cvref_t<decltype(e)>;
    if (isCalculated({lu(&E::Nombre), lu(&E::BaseDeCalcul), lu(&E::TauxSalarial)}))
        e.MontantSal = avant.MontantSal;
    if (isCalculated({lu(&E::Nombre), lu(&E::BaseDeCalcul), lu(&E::TauxPat)}))
        e.MontantPat = avant.MontantPat;
}

int verifyRubrique(FicheLue& ligne)
{
    F_RUB& rubrique = ligne.lue<F_RUB>();
    if (rubrique.RU_type < RubriqueBrut || rubrique.RU_type > RubriqueNet)
        return TypeDeRubriqueAbsent;
    if (rubrique.RU_type == RubriqueCotisation && rubrique.RU_Caisse != 0 &&
        !readCaisse(rubrique.RU_Caisse))
        return CaisseInconnue;
    if (const int refus = verifyCodeDucs(ligne, rubrique))
        return refus;
    if (const int refus = ligne.nouvelle() ? completeNouvelleRubrique(ligne, rubrique)
                                           : verifyRubriqueConnue(rubrique, ligne.avant<F_RUB>()))
        return refus;
    if (!ligne.options.montants)
        keepMontantsCalcules(ligne, rubrique);
    for (const Element element : elementsDUneRubrique)
        avertitOperandes(ligne, {&operandeDeRubrique(rubrique, element)});
    rubrique.RU_CodeMemo = foldText(rubrique.RU_CodeMemo.text());
    if (ligne.nouvelle() && laisseSonCodeMemo(rubrique))
        ligne.avertit(CodeMemoPris);
    return 0;
}

bool putCumuls(F_RUB& rubrique, const QString& numeros, bool soustraits)
{
    constexpr int dernier = 255;
    const int sens = soustraits ? -1 : 1;
    for (int cumul = 1; cumul <= dernier; ++cumul) {
        if (sensDuCumul(rubrique, cumul) == sens)
            setSensDuCumul(rubrique, cumul, 0);
    }
    const QStringList all = codesCites(numeros);
    return std::ranges::all_of(
        all, [&](const QString& each) { return setSensDuCumul(rubrique, each.toInt(), sens); });
}

bool completeRubrique(FicheLue& ligne)
{
    const F_RUB& rubrique = ligne.lue<F_RUB>();
    const bool stopped =
        !ligne.nouvelle() && ligne.avant<F_RUB>().RU_activite != 0 && rubrique.RU_activite == 0;
    const F_RUB ancienne = ligne.nouvelle() ? F_RUB() : ligne.avant<F_RUB>();
    return (!stopped || clearMonthAmounts(rubrique)) &&
           accordeLaCotisation(rubrique, ligne.nouvelle() ? nullptr : &ancienne);
}

// --- Funds

void prepareCaisse(RecordBytes fiche)
{
    initialiseCaisse(ficheDe<F_KES>(fiche));
}

int verifyCaisse(FicheLue& ligne)
{
    F_KES& caisse = ligne.lue<F_KES>();
    if (caisse.KE_Code <= 0)
        return CodeDeCaisse;
    auto& code = caisse.KE_DUCS_.Code;
    static const QRegularExpression form("^[AEL]+$");
    if (!form.match(code.Forme.text()).hasMatch())
        return FormeInvalide;
    code.Longueur = Byte(code.Forme.text().size());
    // The codes on file have the stored form.
    if (!ligne.nouvelle()) {
        auto stockee = ligne.avant<F_KES>().KE_DUCS_.Code;
        stockee.Longueur = code.Longueur;
        if (code != stockee)
            ligne.avertit(FormeConservee);
        code = ligne.avant<F_KES>().KE_DUCS_.Code;
    }
    takeOneContact(ligne, &F_KES::KE_CodeContact);
    const int refus = putIBAN(ligne, caisse.KE_.RIB_, caisse.KE_CFONB_);
    return refus != 0 ? refus : verifyPaiements(ligne, caisse.KE_Banque_);
}

bool completeCaisse(FicheLue& ligne)
{
    const F_KES avant = ligne.nouvelle() ? F_KES() : ligne.avant<F_KES>();
    return carryCaissePrincipale(ligne.lue<F_KES>(), avant);
}

void prepareModele(RecordBytes fiche)
{
    constexpr Byte bulletinStandard = 23;
    ficheDe<F_BMOD>(fiche).BM_ChoixTypeBulletin = bulletinStandard;
    ficheDe<F_BMOD>(fiche).BM_HoraireStandard = horaireDUnNouveauModele();
}

// Those that the file gives take the place of the usual ones.
bool completeModele(FicheLue& ligne)
{
    return !ligne.nouvelle() ||
           writeGroupesDuModele(ligne.lue<F_BMOD>().BM_Code, groupesParDefaut());
}

int verifyModele(FicheLue& ligne)
{
    return ligne.lue<F_BMOD>().BM_Code > 0 ? 0 : int(CleInvalide);
}

// A group would take the place of those that the model has.
int verifyGroupeDeModele(FicheLue& ligne)
{
    const auto modeles = openFile<F_BMOD>();
    PrepareCleBulletinModele(modeles, ligne.lue<F_GROUPEBMOD>().BM_BulletinModele);
    return !ligne.nouvelle() || !found(SCHERCHER(modeles, 1)) ||
                   ligne.canChange(modeles, modeles->BM_Intitule)
               ? 0
               : int(FicheConservee);
}

// A model keeps the groups that the file gives it.
bool completeGroupeDeModele(FicheLue& ligne)
{
    const int modele = ligne.lue<F_GROUPEBMOD>().BM_BulletinModele;
    const auto liens = openFile<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(liens, modele, "");
    return changeGroup(
        liens, 1, [=](const F_GROUPEBMOD& lien) { return lien.BM_BulletinModele == modele; },
        [&](const F_GROUPEBMOD&) { return ligne.ecriteIci(liens) || written(SDETRUIRE(liens)); });
}

// The constants that it groups, by their codes.
int verifyGroupe(FicheLue& ligne)
{
    const QStringList codes = codesCites(ligne.texte(2).toUpper());
    EnsembleCumuls ensemble{};
    for (const QString& code : codes) {
        int cumul = 0;
        if (const int refus = readCumul(code, cumul))
            return refus == Constante ? int(OperandeInconnu) : refus;
        BSEL_D_AjouteCumulEnsemble(ensemble, cumul);
    }
    if (!codes.isEmpty())
        ligne.lue<F_GROUPE>().GRP_EnsConstantes.Ensembles = ensemble;
    return 0;
}

// --- The items of a payslip model: its lines are keyed by its counter, not by its code

// A line that the model has already is kept as any other record is.
int verifyLigneModele(FicheLue& ligne)
{
    const F_COTMOD& lue = ligne.lue<F_COTMOD>();
    TBaseF& files = ligne.owner.files();
    const auto rubriques = files.add<F_RUB>();
    PrepareCleRubrique(rubriques, lue.CM_Numero);
    if (!found(SCHERCHER(rubriques, 2)))
        return RubriqueInconnue;
    const auto& elements = lue.CM_Rubrique_.Elt;
    const std::array operandes{&elements.Nombre,     &elements.BaseDeCalcul, &elements.TauxSalarial,
                               &elements.MontantSal, &elements.TauxPat,      &elements.MontantPat};
    for (int i = 0; i < std::ssize(operandes); ++i) {
        if (const int refus = isCalculated({operandes[i]}) ? refusElement(*rubriques, i) : 0)
            return refus;
    }
    const auto modeles = files.add<F_BMOD>();
    PrepareCleBulletinModele(modeles, lue.CM_NumMod);
    if (!found(SCHERCHER(modeles, 1)))
        return Modele;
    if (!Lire_Mod_0(files, BMOD_DonneCompteurNumero(modeles)))
        return EcritureRefusee;
    Class_BulletinModele& lignes = Get_PBulletinModele(files);
    const F_COTMOD* cotisation = BMOD_X_Lire_Rub_Mod<F_COTMOD>(lignes, lue.CM_Numero);
    const F_BNSMOD* autre = BMOD_X_Lire_Rub_Mod<F_BNSMOD>(lignes, lue.CM_Numero);
    const bool known = (cotisation && cotisation->CM_Rubrique_.ModeActive != 0) ||
                       (autre && autre->RM_Rubrique_.ModeActive != 0);
    ligne.existait = known;
    if (known)
        return ligne.canChange(modeles, modeles->BM_Intitule) ? 0 : int(FicheConservee);
    const bool tient = rubriques->RU_type == RubriqueCotisation
                           ? BMOD_X_Free_rub_Mod<F_COTMOD>(lignes, lue.CM_Numero) != nullptr
                           : BMOD_X_Free_rub_Mod<F_BNSMOD>(lignes, lue.CM_Numero) != nullptr;
    return tient ? 0 : int(ModelePlein);
}

bool completeLigneModele(FicheLue& ligne)
{
    const F_COTMOD& lue = ligne.lue<F_COTMOD>();
    TBaseF& files = ligne.owner.files();
    const auto modeles = files.add<F_BMOD>();
    const auto rubriques = files.add<F_RUB>();
    PrepareCleBulletinModele(modeles, lue.CM_NumMod);
    PrepareCleRubrique(rubriques, lue.CM_Numero);
    if (!found(SCHERCHER(modeles, 1)) || !found(SCHERCHER(rubriques, 2)))
        return false;
    const int compteur = BMOD_DonneCompteurNumero(modeles);
    if (!Lire_Mod_0(files, compteur))
        return false;
    Class_BulletinModele& lignes = Get_PBulletinModele(files);
    const auto store = [&]<typename R>(R* line, auto& elements) {
        if (!line)
            return false;
        const auto take = [](Operand& to, const Operand& from) {
            if (from.isEntered())
                to = from;
        };
        const R avant = *line;
        elements(*line, take);
        if (!ligne.existait || *line != avant)
            ligne.changeModele(lue.CM_NumMod, lue.CM_Numero, !ligne.existait);
        return BMOD_X_Ecr_rub_Mod(lignes, *line) && Ecrire_Mod_0(files, compteur);
    };
    F_COTMOD calculee = lue;
    auto& typed = calculee.CM_Rubrique_;
    if (!ligne.options.montants) {
        if (isCalculated({&typed.Elt.Nombre, &typed.Elt.BaseDeCalcul, &typed.Elt.TauxSalarial}))
            typed.Elt.MontantSal = {};
        if (isCalculated({&typed.Elt.Nombre, &typed.Elt.BaseDeCalcul, &typed.Elt.TauxPat}))
            typed.Elt.MontantPat = {};
    }
    if (rubriques->RU_type == RubriqueCotisation) {
        const auto fill = [&](F_COTMOD& line, auto take) {
            auto& to = line.CM_Rubrique_;
            to.ModeActive = 1;
            take(to.Elt.Nombre, typed.Elt.Nombre);
            take(to.Elt.BaseDeCalcul, typed.Elt.BaseDeCalcul);
            take(to.Elt.TauxSalarial, typed.Elt.TauxSalarial);
            take(to.Elt.MontantSal, typed.Elt.MontantSal);
            take(to.Elt.TauxPat, typed.Elt.TauxPat);
            take(to.Elt.MontantPat, typed.Elt.MontantPat);
            take(to.Plafond, typed.Plafond);
            take(to.Plancher, typed.Plancher);
            take(to.RapportTB, typed.RapportTB);
            take(to.RapportTC, typed.RapportTC);
            take(to.Base, typed.Base);
        };
        return store(BMOD_X_Free_rub_Mod<F_COTMOD>(lignes, lue.CM_Numero), fill);
    }
    const auto fill = [&](F_BNSMOD& line, auto take) {
        auto& to = line.RM_Rubrique_;
        to.ModeActive = 1;
        take(to.EltNombre, typed.Elt.Nombre);
        take(to.EltBaseDeCalcul, typed.Elt.BaseDeCalcul);
        take(to.EltTauxSal, typed.Elt.TauxSalarial);
        take(to.EltMontantSal, typed.Elt.MontantSal);
    };
    return store(BMOD_X_Free_rub_Mod<F_BNSMOD>(lignes, lue.CM_Numero), fill);
}

} // namespace ravo
