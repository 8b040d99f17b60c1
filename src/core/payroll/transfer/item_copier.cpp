// Social funds with their declaration codes, then payroll items.
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/calculation/formulas.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/transfer/copier.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

// The record takes its place among the target's: under the target's own code when it has it.
template <typename R>
void number(R& copie, const std::optional<R>& ancien, Int16 R::*code, Int16 R::*codeStandard)
{
    const int standard = copie.*code;
    copie.*code = ancien ? int((*ancien).*code) : contrepartie(copie, codeStandard, code);
    copie.*codeStandard = standard;
}

// The fund that gathers this one must be there too, or be on its way.
bool placeCaisseDeRegroupement(Copieur& copieur, F_KES& caisse)
{
    Int16& regroupement = caisse.KE_DUCS_.P_.CaisseRegroupement;
    if (regroupement == 0)
        return true;
    const File<F_KES> caisses = copieur.openSource<F_KES>();
    PoseCleNumero(caisses, regroupement);
    const bool known = found(SCHERCHER(caisses, 1));
    if (known) {
        if (const auto there = copieur.caisseDeLaCible(caisses)) {
            regroupement = there->KE_Code;
            return true;
        }
        if (copieur.estMarque(GenreTransfert::Caisses, caisses->NoEnreg)) {
            if (copieur.codesStandard)
                regroupement = contrepartie(*caisses, &F_KES::KE_CodeKELM, &F_KES::KE_Code);
            return true;
        }
    }
    copieur.erreur(LibelleTransfert::CaisseDeRegroupement, QString::number(regroupement),
                   LibelleTransfert::Absente);
    return false;
}

void copyCodesDeLaCaisse(Copieur& copieur, int type, int source, int cible)
{
    constexpr int completeKey = 2;
    const File<F_TAB> theirs = copieur.openSource<F_TAB>();
    const File<F_TAB> ours = copieur.openCible<F_TAB>();
    TABLE_PrepareCleComplete(theirs, type, source, 0, {}, {});
    copieur.exige(changeGroup(
        theirs, completeKey,
        [&](const F_TAB& code) { return code.TA_TypeTable == type && code.TA_Caisse == source; },
        [&](const F_TAB& code) {
            TABLE_PrepareCleComplete(ours, type, cible, code.TA_TauxNominal, code.TA_Code,
                                     code.TA_CodeCommune);
            const bool known = found(SCHERCHER(ours, completeKey));
            F_TAB copie = code;
            copie.TA_Caisse = cible;
            copieur.write(ours, copie, known ? std::optional<F_TAB>(*ours) : std::nullopt);
            return true;
        }));
}

bool codeDucsExiste(const File<F_TAB>& codes, const F_RUB& rubrique, int caisse)
{
    TABLE_PrepareCleComplete(codes, TypeTable::CodeDUCS, caisse,
                             rubrique.RU_TauxNominalPourCodeDucs, rubrique.RU_CodeDUCS,
                             rubrique.RU_CodeCommunePourCodeDucs);
    return found(SCHERCHER(codes, 2));
}

void detach(F_RUB& rubrique)
{
    rubrique.RU_Caisse = 0;
    rubrique.RU_CodeDUCS.clear();
}

// A contribution keeps the fund and the declaration code that the target has for it, and brings its
// own only if the target knows them.
void rattache(Copieur& copieur, const File<F_TAB>& codes, F_RUB& rubrique,
              const std::optional<F_RUB>& ancienne)
{
    const auto garde = [&] {
        detach(rubrique);
        if (ancienne) {
            rubrique.RU_Caisse = ancienne->RU_Caisse;
            rubrique.RU_CodeDUCS = ancienne->RU_CodeDUCS;
        }
    };
    if (copieur.codesStandard && ancienne &&
        (ancienne->RU_Caisse != 0 || !ancienne->RU_CodeDUCS.isEmpty()))
        return garde();
    if (copieur.depuisLePlan) {
        rubrique.RU_Caisse = 0;
        return;
    }
    if (rubrique.RU_type != RubriqueCotisation || rubrique.RU_Caisse == 0)
        return;

    const int caisse = copieur.caisseDesCotisations(rubrique.RU_Caisse);
    if (caisse == 0)
        return garde();
    if (!rubrique.RU_CodeDUCS.isEmpty() && !codeDucsExiste(codes, rubrique, caisse)) {
        copieur.erreur(LibelleTransfert::CodeDucs, rubrique.RU_CodeDUCS, LibelleTransfert::Absent);
        if (ancienne)
            return garde();
        rubrique.RU_CodeDUCS.clear();
    }
    rubrique.RU_Caisse = caisse;
}

// What a company sets in the items of the standard plan. Its memo code is no setting when it is the
// one that the plan gave before these codes placed the items on the official payslip.
void keepReglages(F_RUB& copie, const F_RUB& ancienne)
{
    static const QStringList dAncienPlan{"", "URSSA", "RETR", "PREV", "CSG", "NET"};
    const auto garde = [&](auto... champs) { ((copie.*champs = ancienne.*champs), ...); };
    garde(&F_RUB::RU_GroupeInterneDUCS, &F_RUB::RU_AAjouter, &F_RUB::RU_ASoustraire,
          &F_RUB::RU_AjouterAutres, &F_RUB::RU_SoustraireAutres, &F_RUB::RU_NoDOrdre,
          &F_RUB::RU_SpecificitesPopulation, &F_RUB::RU_SpecificitesCommentaire);
    if (!dAncienPlan.contains(ancienne.RU_CodeMemo.text()))
        garde(&F_RUB::RU_CodeMemo);
}

// A plan leaves empty how a fund knows one company: its numbers, contacts and accounts.
void keepCoordonnees(F_KES& caisse, const F_KES& ancienne)
{
    const F_KES vide;
    const auto garde = [&](auto... champs) {
        ((caisse.*champs == vide.*champs ? void(caisse.*champs = ancienne.*champs) : void()), ...);
    };
    garde(&F_KES::KE_No_Affiliation, &F_KES::KE_Siret, &F_KES::KE_NumRattachement,
          &F_KES::KE_CodePrevoyance, &F_KES::KE_OrgDestin, &F_KES::KE_OrganismeGestionnaire,
          &F_KES::KE_Mel, &F_KES::KE_CodeContact, &F_KES::KE_Adr, &F_KES::KE_EDI_,
          &F_KES::KE_CFONB_, &F_KES::KE_Banque_);
    if (caisse.KE_.RIB_.NoCompte.isEmpty())
        caisse.KE_ = ancienne.KE_;
}

// The source has switched the item off.
void arrete(Copieur& copieur, const File<F_RUB>& cible, const F_RUB& rubrique, F_RUB sienne)
{
    if (sienne.RU_activite == 0 || !estLaMemeRubrique(rubrique, sienne) ||
        copieur.rubriqueRefusee(rubrique, sienne) ||
        !copieur.abolit(programText(u"TRFSER"), programText(u"TRFOUI"), programText(u"TRFNON"),
                        libelle(LibelleTransfert::RubriqueEnService),
                        libelle(LibelleTransfert::RubriqueArretee)))
        return;
    const std::optional avant(sienne);
    sienne.RU_activite = 0;
    copieur.write(cible, sienne, avant, &F_RUB::RU_activite);
    if (copieur.options.cibles != CiblesTransfert::Societes)
        return;
    const QString echec = clearMonthAmounts(sienne, copieur.cible);
    if (!echec.isEmpty())
        throw CibleRefusee{echec};
}

QStringList cumulsAlimentes(Copieur& copieur, const F_RUB& rubrique)
{
    QStringList cumuls;
    for (int numero = 1; numero < CumulsParClasse; ++numero) {
        if (const int sens = sensDuCumul(rubrique, numero))
            cumuls << (sens > 0 ? "+ " : "- ") + copieur.nomDuCumul(numero);
    }
    return cumuls;
}

} // namespace

void TRANSFERT_CopieCaisses(Copieur& copieur)
{
    const File<F_KES> cible = copieur.openCible<F_KES>();
    copieur.parcourt<F_KES>({GenreTransfert::Caisses}, 1, [&](F_KES caisse) {
        const int source = caisse.KE_Code;
        copieur.name(QString::number(source), caisse.KE_Intitule1);
        const std::optional<F_KES> ancienne = copieur.caisseDeLaCible(caisse);
        // The target's contributions would be paid to it.
        if (ancienne && ancienne->KE_NatureOrganisme != caisse.KE_NatureOrganisme)
            return copieur.erreur(LibelleTransfert::Caisse, QString::number(source),
                                  LibelleTransfert::AutreNature);
        if (!placeCaisseDeRegroupement(copieur, caisse))
            return;
        if (copieur.codesStandard)
            number(caisse, ancienne, &F_KES::KE_Code, &F_KES::KE_CodeKELM);
        removeMarqueStandard(copieur, caisse, &F_KES::ZR_KE_FlagInfosGenerales);
        if (ancienne)
            keepCoordonnees(caisse, *ancienne);
        caisse.KE_CodeProvenance.clear();
        caisse.KE_DateModification = DonneDateDuJour();
        copieur.write(cible, caisse, ancienne, &F_KES::KE_DateEffet, &F_KES::KE_CodeKELM,
                      &F_KES::KE_CodeProvenance, &F_KES::KE_DateModification,
                      &F_KES::KE_ModiFiche_);
        for (const int type : {TypeTable::CodeDUCS, TypeTable::RuptureDUCS})
            copyCodesDeLaCaisse(copieur, type, source, caisse.KE_Code);
    });
    copieur.message(LibelleTransfert::Caisses);
}

void TRANSFERT_CopieRubriques(Copieur& copieur)
{
    const File<F_RUB> cible = copieur.openCible<F_RUB>();
    const File<F_TAB> codes = copieur.openCible<F_TAB>();
    copieur.parcourt<F_RUB>({GenreTransfert::Rubriques}, 1, [&](F_RUB rubrique) {
        const auto elle = copieur.surLaLigne(rubrique.RU_Rubrique);
        const std::optional<F_RUB> ancienne = copieur.rubriqueDeLaCible(rubrique);
        copieur.name(copieur.codesStandard && ancienne
                         ? colonneDuCode(rubrique.RU_Rubrique, ancienne->RU_Rubrique)
                         : colonneDuCode(rubrique.RU_Rubrique, rubrique.RU_CodeKELM),
                     rubrique.RU_Intitule);
        if (rubrique.RU_activite == 0)
            return ancienne ? arrete(copieur, cible, rubrique, *ancienne) : void();
        if (copieur.rubriqueRefusee(rubrique, ancienne))
            return;
        const auto& elements = rubrique.RU_Elements_;
        copieur.reportConstanteAbsente(
            {rubrique.RU_plafond, rubrique.RU_plancher, rubrique.RU_BaseCotisation,
             rubrique.RU_PlafondTB, rubrique.RU_PlafondTC, elements.Nombre, elements.BaseDeCalcul,
             elements.TauxSalarial, elements.MontantSal, elements.TauxPat, elements.MontantPat});
        rattache(copieur, codes, rubrique, ancienne);
        if (copieur.codesStandard) {
            number(rubrique, ancienne, &F_RUB::RU_Rubrique, &F_RUB::RU_CodeKELM);
            if (ancienne)
                keepReglages(rubrique, *ancienne);
        }
        removeMarqueStandard(copieur, rubrique, &F_RUB::ZR_RU_FlagInfosGenerales);
        rubrique.RU_CodeProvenance.clear();
        rubrique.RU_DateModification = DonneDateDuJour();
        if (!ancienne)
            laisseSonCodeMemo(rubrique, copieur.cible);
        if (!ancienne && !numeroOrdreLibre(rubrique, copieur.cible))
            rubrique.RU_NoDOrdre =
                numeroOrdreApres(rubrique.RU_type, rubrique.RU_NoDOrdre, copieur.cible);
        if (ancienne)
            copieur.remplace(programText(u"TRFCUM"), cumulsAlimentes(copieur, *ancienne),
                             cumulsAlimentes(copieur, rubrique));
        copieur.write(cible, rubrique, ancienne, &F_RUB::RU_AAjouter, &F_RUB::RU_ASoustraire,
                      &F_RUB::RU_AjouterAutres, &F_RUB::RU_SoustraireAutres, &F_RUB::RU_CodeKELM,
                      &F_RUB::RU_DateEffet, &F_RUB::RU_CodeProvenance, &F_RUB::RU_DateModification,
                      &F_RUB::RU_DateDeMiseAJour, &F_RUB::RU_CodeDeMiseAJour,
                      &F_RUB::RU_MotifDeMiseAJour, &F_RUB::RU_DescriptifDeMiseAJour,
                      &F_RUB::RU_DateDeDebutDApplication, &F_RUB::RU_DateDeFinDApplication);
        if (copieur.estEcartee())
            return;
        copieur.retiensRubrique(rubrique, !ancienne);
        if (!ancienne)
            copieur.exige(comptabiliseCotisation(rubrique, copieur.cible));
    });
    copieur.message(LibelleTransfert::Rubriques);
}

} // namespace ravo
