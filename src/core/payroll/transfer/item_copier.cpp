// Social funds with their declaration codes, then payroll items.
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/accounting/fund_entries.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/transfer/copier.h"
#include "core/runtime/calendar.h"
#include "core/runtime/text_forms.h"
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

// A contribution goes to a fund, under a declaration code there.
void prendsLaCaisse(F_RUB& rubrique, const F_RUB& autre)
{
    rubrique.RU_Caisse = autre.RU_Caisse;
    rubrique.RU_CodeDUCS = autre.RU_CodeDUCS;
    rubrique.RU_CodeCommunePourCodeDucs = autre.RU_CodeCommunePourCodeDucs;
    rubrique.RU_TauxNominalPourCodeDucs = autre.RU_TauxNominalPourCodeDucs;
}

// A contribution keeps the fund and the declaration code that the target has for it where the
// source has none, and brings its own only if the target knows them.
void rattache(Copieur& copieur, const File<F_TAB>& codes, F_RUB& rubrique,
              const std::optional<F_RUB>& ancienne)
{
    const auto garde = [&] { prendsLaCaisse(rubrique, ancienne.value_or(F_RUB())); };
    const bool placee = ancienne && (ancienne->RU_Caisse != 0 || !ancienne->RU_CodeDUCS.isEmpty());
    if (placee && (copieur.codesStandard || copieur.depuisLePlan || rubrique.RU_Caisse == 0))
        return garde();
    if (copieur.depuisLePlan) {
        rubrique.RU_Caisse = 0;
        return;
    }
    if (rubrique.RU_type != RubriqueCotisation || rubrique.RU_Caisse == 0)
        return;

    const int caisse = copieur.caisseDesCotisations(rubrique.RU_Caisse);
    if (caisse == 0 ||
        (rubrique.RU_CodeDUCS.isEmpty() && ancienne && ancienne->RU_Caisse == caisse))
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

// A plan knows nothing of the company's own contracts and accounts, and the accounts of another
// company are none of this one's.
void keepPropres(F_RUB& copie, const F_RUB& ancienne, bool dUneSociete)
{
    if (copie.RU_ContratPrevoyance.isEmpty())
        copie.RU_ContratPrevoyance = ancienne.RU_ContratPrevoyance;
    for (const auto compte :
         {&F_RUB::RU_CompteRemuneration, &F_RUB::RU_CompteCharge, &F_RUB::RU_CompteCaisse}) {
        if (dUneSociete || (copie.*compte).isEmpty())
            copie.*compte = ancienne.*compte;
    }
}

// How a fund knows one company: its numbers, contacts and accounts. A plan leaves them empty, and
// those of another company are none of this one's.
void keepCoordonnees(F_KES& caisse, const F_KES& ancienne, bool dUneSociete)
{
    const F_KES vide;
    const auto garde = [&](bool toujours, auto... champs) {
        ((toujours || caisse.*champs == vide.*champs ? void(caisse.*champs = ancienne.*champs)
                                                     : void()),
         ...);
    };
    garde(dUneSociete, &F_KES::KE_No_Affiliation, &F_KES::KE_NumRattachement,
          &F_KES::KE_CodeContact, &F_KES::KE_EDI_, &F_KES::KE_CFONB_, &F_KES::KE_Banque_);
    garde(false, &F_KES::KE_Siret, &F_KES::KE_CodePrevoyance, &F_KES::KE_OrgDestin,
          &F_KES::KE_OrganismeGestionnaire, &F_KES::KE_Mel, &F_KES::KE_Adr);
    if (dUneSociete || caisse.KE_.RIB_.NoCompte.isEmpty())
        caisse.KE_ = ancienne.KE_;
}

// Whether the target's users made the fund that has this number there.
bool estUneAutreCaisse(const F_KES& source, const F_KES& cible)
{
    const auto differe = [&](auto champ) {
        return foldText((source.*champ).text().trimmed()) !=
               foldText((cible.*champ).text().trimmed());
    };
    return differe(&F_KES::KE_Intitule1) && differe(&F_KES::KE_Intitule2);
}

// The source has switched the item off.
void arrete(Copieur& copieur, const File<F_RUB>& cible, const F_RUB& rubrique, F_RUB sienne)
{
    if (sienne.RU_activite == 0 || !estLaMemeRubrique(rubrique, sienne) ||
        copieur.rubriqueRefusee(rubrique, sienne))
        return;
    const bool societe = copieur.options.cibles == CiblesTransfert::Societes;
    // What was typed there counts no more either.
    const QStringList saisies =
        societe ? salariesAvecSaisie(copieur.cible, {}, sienne) : QStringList();
    QString enService = programText(u"TRFOUI");
    if (!saisies.isEmpty())
        enService += " ; " + programText(u"TRFSAI").arg(saisies.join(", "));
    if (!copieur.surDemande(programText(u"TRFSER"), enService, programText(u"TRFNON"),
                            libelle(LibelleTransfert::RubriqueEnService),
                            libelle(LibelleTransfert::RubriqueArretee)))
        return;
    const std::optional avant(sienne);
    sienne.RU_activite = 0;
    copieur.write(cible, sienne, avant, &F_RUB::RU_activite);
    if (!societe)
        return;
    const QString echec = clearMonthAmounts(sienne, copieur.cible);
    if (!echec.isEmpty())
        throw CibleRefusee{echec};
}

// The target has switched the item off by itself.
void reprend(Copieur& copieur, const File<F_RUB>& cible, F_RUB& sienne)
{
    const auto reprise = copieur.change(ObjetTransfert::Reprise);
    if (!copieur.surDemande(programText(u"TRFSER"), programText(u"TRFNON"), programText(u"TRFOUI"),
                            libelle(LibelleTransfert::RubriqueLaisseeArretee)))
        return;
    const std::optional avant(sienne);
    sienne.RU_activite = 1;
    sienne = copieur.write(cible, sienne, avant, &F_RUB::RU_activite);
}

// The closed payslips of a contribution are declared to the fund that it has now.
bool emporteDesMoisClos(const Copieur& copieur, const F_RUB& rubrique, const F_RUB& ancienne)
{
    return copieur.options.cibles == CiblesTransfert::Societes && ancienne.RU_Caisse != 0 &&
           rubrique.RU_Caisse != ancienne.RU_Caisse &&
           estDansUnBulletinClos(ancienne, copieur.cible);
}

void changeDeCaisse(Copieur& copieur, const File<F_RUB>& cible, F_RUB& sienne, const F_RUB& voulue)
{
    const auto changement = copieur.change(ObjetTransfert::Caisse);
    const auto nom = [&](int caisse) {
        return QString::number(caisse) + ' ' + nomDeLaCaisse(caisse, copieur.cible);
    };
    const QString ancienne = nom(sienne.RU_Caisse), nouvelle = nom(voulue.RU_Caisse);
    if (!copieur.surDemande(programText(u"TRFCAI"), ancienne, nouvelle,
                            libelle(LibelleTransfert::CaisseGardee).arg(ancienne, nouvelle)))
        return;
    const std::optional avant(sienne);
    prendsLaCaisse(sienne, voulue);
    sienne = copieur.write(cible, sienne, avant, &F_RUB::RU_Caisse, &F_RUB::RU_CodeDUCS,
                           &F_RUB::RU_CodeCommunePourCodeDucs, &F_RUB::RU_TauxNominalPourCodeDucs);
}

// In the target's entries it goes where its fund's other contributions are.
void comptabilise(Copieur& copieur, const F_RUB& rubrique, const std::optional<F_RUB>& ancienne)
{
    const int avant = ancienne ? ancienne->RU_Caisse.get() : 0;
    const bool suivie =
        ancienne ? rubrique.RU_Caisse == avant || suitSaCaisse(rubrique, avant, copieur.cible)
                 : comptabiliseCotisation(rubrique, copieur.cible);
    copieur.exige(suivie && ouvreLesEcrituresDeSaCaisse(rubrique, avant, copieur.cible));
    if (copieur.options.cibles == CiblesTransfert::Societes)
        copieur.exige(noteCaisseCorrigee(rubrique, avant, copieur.cible) &&
                      (!ancienne || revoitSesDeclarations(rubrique, *ancienne, copieur.cible)));
}

// The sums that add up a new item where it comes from do so here too: what is taxed depends on
// them.
void joinsSesSommes(Copieur& copieur, int source, const F_RUB& rubrique)
{
    const File<F_CST> constantes = copieur.openCible<F_CST>();
    const File<F_CST_RUBRIQUE> sommes = copieur.openCible<F_CST_RUBRIQUE>();
    for (F_CST_RUBRIQUE ligne : records(copieur.openSource<F_CST_RUBRIQUE>(), 1)) {
        BSEL_D_PoseCleConstante(constantes, ligne.CRB_CodeConstante, 0);
        if (ligne.CRB_CodeRubrique != source || !found(SCHERCHER(constantes, 1)) ||
            constantes->CT_TypeCst != ConstanteSommeRubriques)
            continue;
        ligne.CRB_CodeRubrique = rubrique.RU_Rubrique;
        ligne.ZR_CRB_FlagInfosGenerales = 0;
        *sommes = ligne;
        if (found(SCHERCHER(sommes, 1)))
            continue;
        *sommes = ligne;
        sommes.setRecordNumber(0);
        copieur.exige(written(SCREER(sommes)));
    }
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

// A new item takes no part and no place that the target has given to another.
void prendsPlace(const Copieur& copieur, F_RUB& rubrique)
{
    laisseSonCodeMemo(rubrique, copieur.cible);
    if (!numeroOrdreLibre(rubrique, copieur.cible))
        rubrique.RU_NoDOrdre =
            numeroOrdreApres(rubrique.RU_type, rubrique.RU_NoDOrdre, copieur.cible);
}

// What is as it was keeps its date.
void date(F_RUB& rubrique, const std::optional<F_RUB>& ancienne)
{
    if (ancienne) {
        rubrique.NoEnreg = ancienne->NoEnreg;
        rubrique.RU_DateModification = ancienne->RU_DateModification;
    }
    if (!ancienne || rubrique != *ancienne)
        rubrique.RU_DateModification = DonneDateDuJour();
}

void copyRubrique(Copieur& copieur, const File<F_RUB>& cible, const File<F_TAB>& codes,
                  F_RUB rubrique, const std::optional<F_RUB>& ancienne)
{
    const int source = rubrique.RU_Rubrique;
    rattache(copieur, codes, rubrique, ancienne);
    if (copieur.codesStandard) {
        number(rubrique, ancienne, &F_RUB::RU_Rubrique, &F_RUB::RU_CodeKELM);
        if (ancienne)
            keepReglages(rubrique, *ancienne);
    }
    removeMarqueStandard(copieur, rubrique, &F_RUB::ZR_RU_FlagInfosGenerales);
    rubrique.RU_CodeProvenance.clear();
    const F_RUB voulue = rubrique;
    const auto respect = copieur.respecte(ancienne && estUneAutreRubrique(rubrique, *ancienne));
    if (ancienne || copieur.dUneSociete)
        keepPropres(rubrique, ancienne.value_or(F_RUB()), copieur.dUneSociete);
    if (ancienne) {
        if (emporteDesMoisClos(copieur, rubrique, *ancienne))
            prendsLaCaisse(rubrique, *ancienne);
        rubrique.RU_activite = ancienne->RU_activite;
        copieur.remplace(programText(u"TRFCUM"), cumulsAlimentes(copieur, *ancienne),
                         cumulsAlimentes(copieur, rubrique));
    } else {
        prendsPlace(copieur, rubrique);
    }
    date(rubrique, ancienne);
    rubrique =
        copieur.write(cible, rubrique, ancienne, &F_RUB::RU_AAjouter, &F_RUB::RU_ASoustraire,
                      &F_RUB::RU_AjouterAutres, &F_RUB::RU_SoustraireAutres, &F_RUB::RU_CodeKELM,
                      &F_RUB::RU_DateEffet, &F_RUB::RU_CodeProvenance, &F_RUB::RU_DateModification,
                      &F_RUB::RU_DateDeMiseAJour, &F_RUB::RU_CodeDeMiseAJour,
                      &F_RUB::RU_MotifDeMiseAJour, &F_RUB::RU_DescriptifDeMiseAJour,
                      &F_RUB::RU_DateDeDebutDApplication, &F_RUB::RU_DateDeFinDApplication);
    if (copieur.estEcartee())
        return;
    if (copieur.attendLAccord()) {
        copieur.erreur(libelle(LibelleTransfert::FichePropre).arg(ancienne->RU_Intitule.text()));
        return copieur.garde(source);
    }
    if (rubrique.RU_Caisse != voulue.RU_Caisse)
        changeDeCaisse(copieur, cible, rubrique, voulue);
    if (rubrique.RU_activite == 0)
        reprend(copieur, cible, rubrique);
    copieur.retiensRubrique(rubrique, !ancienne);
    comptabilise(copieur, rubrique, ancienne);
    if (!ancienne)
        joinsSesSommes(copieur, source, rubrique);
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
        if (ancienne || copieur.dUneSociete)
            keepCoordonnees(caisse, ancienne.value_or(F_KES()), copieur.dUneSociete);
        const auto respect = copieur.respecte(ancienne && estUneAutreCaisse(caisse, *ancienne));
        caisse.KE_CodeProvenance.clear();
        caisse.KE_DateModification = DonneDateDuJour();
        copieur.write(cible, caisse, ancienne, &F_KES::KE_DateEffet, &F_KES::KE_CodeKELM,
                      &F_KES::KE_CodeProvenance, &F_KES::KE_DateModification,
                      &F_KES::KE_ModiFiche_);
        if (copieur.attendLAccord())
            copieur.erreur(
                libelle(LibelleTransfert::FichePropre).arg(ancienne->KE_Intitule1.text()));
        if (!ancienne && copieur.options.cibles == CiblesTransfert::Societes &&
            !copieur.estEcartee())
            copieur.exige(attachSitesTo(caisse, copieur.cible));
        for (const int type : {TypeTable::CodeDUCS, TypeTable::RuptureDUCS})
            copyCodesDeLaCaisse(copieur, type, source, caisse.KE_Code);
    });
    copieur.message(LibelleTransfert::Caisses);
}

void TRANSFERT_CopieRubriques(Copieur& copieur)
{
    const File<F_RUB> cible = copieur.openCible<F_RUB>();
    const File<F_TAB> codes = copieur.openCible<F_TAB>();
    copieur.parcourt<F_RUB>({GenreTransfert::Rubriques}, 1, [&](const F_RUB& rubrique) {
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
        copyRubrique(copieur, cible, codes, rubrique, ancienne);
    });
    copieur.message(LibelleTransfert::Rubriques);
}

} // namespace ravo
