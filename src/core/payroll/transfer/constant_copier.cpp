// Constants with the rows of their side files, then groups of constants.
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_CST_CUMUL.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/transfer/copier.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"
#include "core/session/run_mode.h"

namespace ravo {
namespace {

// What is only worked out may be so in another way. The other kinds hold what employees have.
bool isRule(int type)
{
    switch (type) {
    case ConstanteCalcul:
    case ConstanteTest:
    case ConstanteBareme:
    case ConstanteValeur:
    case ConstantePredefinie:
    case ConstanteSommeCumuls:
    case ConstanteSommeRubriques:
    case ConstanteDate:
    case ConstanteEvenements:
        return true;
    default:
        return false;
    }
}

bool isOfAnotherKind(const F_CST& constante, const std::optional<F_CST>& ancienne)
{
    return ancienne && ancienne->CT_TypeCst != constante.CT_TypeCst;
}

// What a constant names must be in the target, and suit it there. Natures of events and questions
// come after it, so those that are marked too will be.
bool constanteRefusee(Copieur& copieur, const F_CST& constante,
                      const std::optional<F_CST>& ancienne)
{
    if (isOfAnotherKind(constante, ancienne) &&
        !(isRule(constante.CT_TypeCst) && isRule(ancienne->CT_TypeCst))) {
        copieur.erreur(LibelleTransfert::AutreFormule);
        return true;
    }
    if (hasSuites(constante) && autreDetenteurDesSuites(constante.CT_Code, copieur.cible)) {
        copieur.erreur(LibelleTransfert::AutreConstanteVoisine);
        return true;
    }
    const auto absente = [&](LibelleTransfert quoi, const QString& code,
                             LibelleTransfert pourquoi = LibelleTransfert::Absente) {
        copieur.erreur(quoi, code, pourquoi);
        return true;
    };
    const Operand& nom = constante.CT_Constante1;
    if (constante.CT_TypeCst == ConstanteSommeRubriques && int(nom.value()) != 0) {
        const int code = int(nom.value());
        const std::optional<F_RUB> rubrique = copieur.rubriqueDeLaCible(code);
        if (!rubrique)
            return absente(LibelleTransfert::Rubrique, QString::number(code));
        if (constante.CT_Operande1 > int(Element::BaseCotisation) ||
            !hasElement(rubrique->RU_type, rubrique->RU_Formule,
                        Element(int(constante.CT_Operande1))))
            return absente(LibelleTransfert::Rubrique, QString::number(code),
                           LibelleTransfert::SansCetElement);
    } else if (constante.CT_TypeCst == ConstanteEvenements) {
        const QString code = nom.code().text().left(4);
        const File<F_GHR> natures = copieur.openSource<F_GHR>();
        if (!readNature(copieur.openCible<F_GHR>(), code) &&
            !(readNature(natures, code) &&
              copieur.estMarque(GenreTransfert::Natures, natures->NoEnreg)))
            return absente(LibelleTransfert::Nature, code);
    } else if (constante.CT_TypeCst == ConstanteReponse) {
        const auto read = [&](const File<F_QUESTION>& questions) {
            PrepareCleQuestion(questions, nom.code().text());
            return found(SCHERCHER(questions, 2));
        };
        const File<F_QUESTION> questions = copieur.openSource<F_QUESTION>();
        if (!read(copieur.openCible<F_QUESTION>()) &&
            !(read(questions) && copieur.estMarque(GenreTransfert::Questions, questions->NoEnreg)))
            return absente(LibelleTransfert::Question, nom.code().text());
    }
    return copieur.dateRefusee(constante, ancienne, &F_CST::CT_DateEffet,
                               &F_CST::CT_DateDeDebutDApplication);
}

// A company numbers its own cumuls, and says by itself when they are reset.
bool numeroteCumul(Copieur& copieur, F_CST& copie, const std::optional<F_CST>& ancienne)
{
    constexpr int optionsByte = 0xFF;
    if (ancienne) {
        int options = ancienne->CT_Operande2 & optionsByte;
        if (modeExecution() == ModeExecution::PlanUtilisateur)
            options =
                (options & ~OptionCumul::Conserve) | (copie.CT_Operande2 & OptionCumul::Conserve);
        copie.CT_Operande2 = std::int16_t((copie.CT_Operande2 & ~optionsByte) | options);
        if (copie.CT_Operande1 >= Cumul::PremierUtilisateur)
            copie.CT_Operande1 = ancienne->CT_Operande1;
    } else if (copie.CT_Operande1 >= Cumul::PremierUtilisateur) {
        copie.CT_Operande1 = BSEL_D_NumeroCumulLibre(copieur.cible, copie.CT_Operande1);
        if (!isSetMember(copie.CT_Operande1)) {
            copieur.erreur(LibelleTransfert::PlusDeCumul);
            return false;
        }
    }
    return true;
}

// What a row of a constant names.
int nomme(const F_CST_RUBRIQUE& ligne)
{
    return ligne.CRB_CodeRubrique;
}

QString nomme(const F_CST_CUMUL& ligne)
{
    return ligne.CC_CodeConstanteCumulIndi.text();
}

int nomme(const F_CSTBMOD& ligne)
{
    return ligne.CBM_CodeBMod;
}

// Whether only the target has it.
bool estPropre(Copieur& copieur, const F_CST_RUBRIQUE& ligne)
{
    return ligne.CRB_CodeRubrique != 0 && copieur.rubriquePropre(ligne.CRB_CodeRubrique);
}

bool estPropre(Copieur& copieur, const F_CST_CUMUL& ligne)
{
    return copieur.cumulPropre(ligne.CC_CodeConstanteCumulIndi);
}

bool estPropre(Copieur& copieur, const F_CSTBMOD& ligne)
{
    return copieur.modelePropre(ligne.CBM_CodeBMod);
}

// The source's rows as the target has them, which goes on counting what it made itself.
template <LigneDeConstante R>
std::vector<R> lignesReprises(Copieur& copieur, const std::vector<R>& anciennes,
                              std::vector<R> nouvelles)
{
    if constexpr (std::same_as<R, F_CSTBMOD>) {
        for (F_CSTBMOD& ligne : nouvelles)
            ligne.CBM_CodeBMod = copieur.modeleDeLaCible(ligne.CBM_CodeBMod);
        std::erase_if(nouvelles, [](const F_CSTBMOD& ligne) { return ligne.CBM_CodeBMod == 0; });
    }
    const auto propre = [&](const R& ligne) { return estPropre(copieur, ligne); };
    std::erase_if(nouvelles, propre);
    std::ranges::copy_if(anciennes, std::back_inserter(nouvelles), propre);
    std::ranges::sort(nouvelles, {}, [](const R& ligne) { return nomme(ligne); });
    return nouvelles;
}

template <LigneDeConstante R>
void copyLignes(Copieur& copieur, const CodeConstante& code, CodeConstante R::*constante,
                Byte R::*indicateurs, bool memeGenre)
{
    R cle;
    cle.*constante = code;
    copieur.replaceLignes<R>(
        cle, constante,
        [&](R& ligne) {
            ligne.*indicateurs = 0;
            return true;
        },
        [&](const std::vector<R>& anciennes, std::vector<R>& nouvelles) {
            if (memeGenre)
                nouvelles = lignesReprises(copieur, anciennes, std::move(nouvelles));
        });
}

// What a sum adds up and the target lacks counts for nothing there.
void reportSommeIncomplete(Copieur& copieur, const F_CST& constante)
{
    const DetailConstante detail = readDetail(constante, copieur.source);
    QStringList absentes;
    for (const F_CST_RUBRIQUE& ligne : detail.rubriques) {
        const int code = ligne.CRB_CodeRubrique;
        if (code != 0 && !copieur.rubriqueDeLaCible(code))
            absentes << QString::number(code);
    }
    if (!absentes.isEmpty())
        copieur.erreur(programText(u"TRFSOM").arg(absentes.join(", ")));
    for (const F_CST_CUMUL& ligne : detail.cumuls)
        copieur.reportConstanteAbsente({Operand::ofCode(ligne.CC_CodeConstanteCumulIndi.text())});
}

QStringList definition(const F_CST& constante, const DetailConstante& detail)
{
    if (constante.CT_TypeCst == ConstanteValeur)
        return {LibelleOperande(constante.CT_Constante1)};
    QStringList lignes = RedigeConstante(constante, detail, {.complete = true});
    for (const F_CSTBMOD& defaut : detail.defauts)
        lignes << programText(u"TRFMOD").arg(defaut.CBM_CodeBMod) + " = " +
                      LibelleOperande(defaut.CBM_Defaut);
    return lignes;
}

void reprends(Copieur& copieur, const DetailConstante& leur, DetailConstante& detail)
{
    detail.rubriques = lignesReprises(copieur, leur.rubriques, detail.rubriques);
    detail.cumuls = lignesReprises(copieur, leur.cumuls, detail.cumuls);
    detail.defauts = lignesReprises(copieur, leur.defauts, detail.defauts);
}

template <typename... Champs>
void writeConstante(Copieur& copieur, const File<F_CST>& cible, const F_CST& constante,
                    const std::optional<F_CST>& ancienne, Champs F_CST::*... dejaComparees)
{
    copieur.write(cible, constante, ancienne, &F_CST::CT_DateEffet, &F_CST::CT_CodeProvenance,
                  &F_CST::CT_DateModification, &F_CST::CT_DateDeMiseAJour,
                  &F_CST::CT_CodeDeMiseAJour, &F_CST::CT_MotifDeMiseAJour,
                  &F_CST::CT_DescriptifDeMiseAJour, &F_CST::CT_DateDeDebutDApplication,
                  &F_CST::CT_DateDeFinDApplication, dejaComparees...);
}

// A weighting table comes with the constant that counts hours by it, unless the target has one of
// that number.
void copyPonderation(Copieur& copieur, const F_CST& constante)
{
    const int numero = lowByte(constante.CT_Operande2);
    const File<F_PARFOR_GHR_TCOEF> tables = copieur.openSource<F_PARFOR_GHR_TCOEF>();
    const File<F_PARFOR_GHR_TCOEF> siennes = copieur.openCible<F_PARFOR_GHR_TCOEF>();
    PARFOR_PrepareCleGHRTCOEF(*tables, numero);
    PARFOR_PrepareCleGHRTCOEF(*siennes, numero);
    if (lowByte<FonctionDate>(constante.CT_Operande1) != FonctionDate::HeuresPonderees ||
        !found(SCHERCHER(tables, 1)) || found(SCHERCHER(siennes, 1)))
        return;
    copieur.write(siennes, F_PARFOR_GHR_TCOEF(*tables), std::optional<F_PARFOR_GHR_TCOEF>());
}

// Payslip entry shows a variable by its groups: a new one joins those that it has in the source.
void joinsSesGroupes(Copieur& copieur, const F_CST& source, int numero)
{
    const File<F_GROUPE> siens = copieur.openCible<F_GROUPE>();
    for (const F_GROUPE& groupe : records(copieur.openSource<F_GROUPE>(), 1)) {
        PrepareCleGroupe(siens, groupe.GRP_Code);
        if (!BSEL_D_CumulDansEnsemble(groupe.GRP_EnsConstantes.Ensembles, source.CT_Operande1) ||
            !found(SCHERCHER(siens, 1)))
            continue;
        F_GROUPE complete = *siens;
        BSEL_D_AjouteCumulEnsemble(complete.GRP_EnsConstantes.Ensembles, numero);
        copieur.write(siens, complete, std::optional<F_GROUPE>(*siens),
                      &F_GROUPE::GRP_EnsConstantes);
    }
}

// `memeGenre`: the target has a constant of that kind, or none. Otherwise all its rows go.
void copyDependances(Copieur& copieur, const F_CST& constante, bool memeGenre)
{
    const CodeConstante& code = constante.CT_Code;
    switch (constante.CT_TypeCst) {
    case ConstanteTest:
    case ConstanteBareme: {
        if (autreDetenteurDesSuites(code, copieur.cible))
            return;
        F_CST suite;
        suite.CT_Code = codeDeSuite(code);
        return copieur.replaceLignes(suite, &F_CST::CT_Code, [](F_CST&) { return true; });
    }
    case ConstanteSommeRubriques:
        return copyLignes(copieur, code, &F_CST_RUBRIQUE::CRB_CodeConstante,
                          &F_CST_RUBRIQUE::ZR_CRB_FlagInfosGenerales, memeGenre);
    case ConstanteSommeCumuls:
        return copyLignes(copieur, code, &F_CST_CUMUL::CC_CodeConstante,
                          &F_CST_CUMUL::ZR_CC_FlagInfosGenerales, memeGenre);
    case ConstanteDate:
        return copyPonderation(copieur, constante);
    case ConstanteCumul:
        if (constante.CT_Operande2 & OptionCumul::RemisALaCloture)
            copyLignes(copieur, code, &F_CSTBMOD::CBM_CodeConstante,
                       &F_CSTBMOD::ZR_CBM_FlagInfosGenerales, memeGenre);
        return;
    default:
        return;
    }
}

} // namespace

void TRANSFERT_CopieConstantes(Copieur& copieur)
{
    const File<F_CST> cible = copieur.openCible<F_CST>();
    copieur.parcourt<F_CST>({GenreTransfert::Constantes}, 1, [&](F_CST constante) {
        if (constante.CT_NoOrdre != 0)
            return; // the further rows come with their constant
        const F_CST source = constante;
        copieur.name(constante.CT_Code.text(), constante.CT_Intitule);
        BSEL_D_PoseCleConstante(cible, constante.CT_Code, 0);
        const auto ancienne =
            found(SCHERCHER(cible, 1)) ? std::optional<F_CST>(*cible) : std::nullopt;
        if (constanteRefusee(copieur, constante, ancienne) ||
            (constante.CT_TypeCst == ConstanteCumul &&
             !numeroteCumul(copieur, constante, ancienne)))
            return;
        if (copieur.codesStandard && ancienne) {
            constante.CT_SpecificitesPopulation = ancienne->CT_SpecificitesPopulation;
            constante.CT_SpecificitesCommentaire = ancienne->CT_SpecificitesCommentaire;
        }
        removeMarqueStandard(copieur, constante, &F_CST::ZR_CT_FlagInfosGenerales);
        constante.CT_CodeProvenance.clear();
        constante.CT_DateModification = DonneDateDuJour();
        // In words when they tell the two apart, else by the fields.
        QStringList avant, apres;
        const bool autreGenre = isOfAnotherKind(source, ancienne);
        if (ancienne) {
            const DetailConstante leur = readDetail(*ancienne, copieur.cible);
            DetailConstante detail = readDetail(source, copieur.source);
            if (!autreGenre)
                reprends(copieur, leur, detail);
            avant = definition(*ancienne, leur);
            apres = definition(source, detail);
        }
        copieur.remplace(programText(u"TRFDEF"), avant, apres);
        if (avant == apres)
            writeConstante(copieur, cible, constante, ancienne);
        else
            writeConstante(copieur, cible, constante, ancienne, &F_CST::CT_TypeCst,
                           &F_CST::CT_CodeOperateur, &F_CST::CT_Operande1, &F_CST::CT_Operande2,
                           &F_CST::CT_Operande3, &F_CST::CT_Constante1, &F_CST::CT_Constante2,
                           &F_CST::CT_Constante3, &F_CST::CT_Constante4);
        if (autreGenre)
            copyDependances(copieur, *ancienne, false); // the source has none: the former ones go
        copyDependances(copieur, source, true);
        if (constante.CT_TypeCst == ConstanteCumul && !ancienne)
            joinsSesGroupes(copieur, source, constante.CT_Operande1);
        if (!copieur.estEcartee())
            reportSommeIncomplete(copieur, source);
    });
    copieur.message(LibelleTransfert::Constantes);
}

void TRANSFERT_CopieGroupes(Copieur& copieur)
{
    const File<F_GROUPE> cible = copieur.openCible<F_GROUPE>();
    copieur.parcourt<F_GROUPE>({GenreTransfert::Groupes}, 1, [&](F_GROUPE groupe) {
        copieur.name(groupe.GRP_Code, groupe.GRP_Intitule);
        PrepareCleGroupe(cible, groupe.GRP_Code);
        const auto ancien =
            found(SCHERCHER(cible, 1)) ? std::optional<F_GROUPE>(*cible) : std::nullopt;
        groupe.GRP_EnsConstantes.Ensembles = copieur.cumulsDeLaCible(
            groupe.GRP_EnsConstantes.Ensembles, [&](const QString& constante) {
                copieur.erreur(constante + " :" + libelle(LibelleTransfert::ConstanteInconnue));
            });
        if (ancien)
            copieur.gardeCumulsPropres(ancien->GRP_EnsConstantes.Ensembles,
                                       groupe.GRP_EnsConstantes.Ensembles);
        removeMarqueStandard(copieur, groupe, &F_GROUPE::ZR_GRP_FlagInfosGenerales);
        if (ancien)
            copieur.remplace(programText(u"TRFCUM"),
                             copieur.nomsDesCumuls(ancien->GRP_EnsConstantes.Ensembles),
                             copieur.nomsDesCumuls(groupe.GRP_EnsConstantes.Ensembles));
        copieur.write(cible, groupe, ancien, &F_GROUPE::GRP_EnsConstantes);
    });
    copieur.message(LibelleTransfert::Groupes);
}

} // namespace ravo
