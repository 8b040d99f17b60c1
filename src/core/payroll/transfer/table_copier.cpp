// Code tables, agreements, natures of events, questions, actions and declared amounts, each with
// the records that belong to it.
#include "core/datamodel/records/F_ACTE.h"
#include "core/datamodel/records/F_ACTION.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/payroll/questions/given_choices.h"
#include "core/payroll/transfer/copier.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

// Copies each marked record over the target's own, which has the same key of that index. `adapte`
// may change the copy, and answers false to refuse it; `suite` copies what belongs to the record.
// Each company gives the next free code, so one of another title there may be quite another thing.
template <typename R, typename Titre, typename Adapte, typename Suite>
void copyEach(Copieur& copieur, const CategorieTransfert& categorie, int index,
              Byte R::*indicateurs, Titre R::*titre, Adapte adapte, Suite suite)
{
    const auto intitule = [&](const R& record) {
        return foldText((record.*titre).text().trimmed());
    };
    const File<R> cible = copieur.openCible<R>();
    copieur.parcourt<R>(categorie, index, [&](R copie) {
        const R source = copie;
        *cible = copie;
        const auto ancien =
            found(SCHERCHER(cible, index)) ? std::optional<R>(*cible) : std::nullopt;
        if (!adapte(copie, ancien))
            return;
        removeMarqueStandard(copieur, copie, indicateurs);
        const auto respect = copieur.respecte(copieur.dUneSociete && ancien &&
                                              intitule(source) != intitule(*ancien));
        if (copieur.attendLAccord() && !copieur.estEcartee())
            copieur.erreur(
                libelle(LibelleTransfert::FichePropre).arg((*ancien.*titre).text().trimmed()));
        suite(source, copieur.write(cible, copie, ancien));
    });
}

template <typename R, typename Code, typename Titre>
void copyCodes(Copieur& copieur, const CategorieTransfert& categorie, int index,
               Byte R::*indicateurs, Code R::*code, Titre R::*titre)
{
    copyEach(
        copieur, categorie, index, indicateurs, titre,
        [&](R& copie, const auto&) {
            copieur.name((copie.*code).text(), (copie.*titre).text());
            return true;
        },
        [](const R&, const R&) {});
}

// A question or an action names a constant, or an item by its number. The target must have it, and
// of the same kind.
bool entiteRefusee(Copieur& copieur, const QString& entite, bool rubrique)
{
    const auto genre = [&](const auto& constantes, const auto& rubriques) -> std::optional<int> {
        if (rubrique) {
            PrepareCleRubrique(rubriques, entite.toInt());
            return found(SCHERCHER(rubriques, 2)) ? std::optional<int>(rubriques->RU_Formule)
                                                  : std::nullopt;
        }
        BSEL_D_PoseCleConstante(constantes, entite, 0);
        return found(SCHERCHER(constantes, 1)) ? std::optional<int>(constantes->CT_TypeCst)
                                               : std::nullopt;
    };
    const auto ours = genre(copieur.openSource<F_CST>(), copieur.openSource<F_RUB>());
    const auto theirs = genre(copieur.openCible<F_CST>(), copieur.openCible<F_RUB>());
    if (theirs && (!ours || *ours == *theirs))
        return false;
    copieur.erreur(rubrique ? LibelleTransfert::Rubrique : LibelleTransfert::Constante, entite,
                   theirs ? LibelleTransfert::AutreNature : LibelleTransfert::Absente);
    return true;
}

bool questionRefusee(Copieur& copieur, const F_QUESTION& question,
                     const std::optional<F_QUESTION>& ancienne)
{
    if (ancienne && (ancienne->QUEST_NatureDeLaQuestion != question.QUEST_NatureDeLaQuestion ||
                     ancienne->QUEST_TypeDeLaQuestion != question.QUEST_TypeDeLaQuestion)) {
        copieur.erreur(LibelleTransfert::AutreNature);
        return true;
    }
    if (question.QUEST_NatureDeLaQuestion != NatureQuestion::Bulletin ||
        question.QUEST_Entite.isBlank())
        return false;
    bool isNumber = false;
    question.QUEST_Entite.text().toInt(&isNumber);
    return entiteRefusee(copieur, question.QUEST_Entite, isNumber);
}

// What an action does is done to a model, a constant or an item.
bool acteRefuse(Copieur& copieur, F_ACTE& acte)
{
    enum Type { SurModele = 0, SurConstante = 3, DernierType = 4 };
    const QString entite = acte.ACTE_CodeEntite;
    if (acte.ACTE_TypeDacte > DernierType)
        return false;
    if (acte.ACTE_TypeDacte != SurModele)
        return entiteRefusee(copieur, entite, acte.ACTE_TypeDacte != SurConstante);
    const File<F_BMOD> modeles = copieur.openCible<F_BMOD>();
    const int sien = copieur.modeleDeLaCible(entite.toInt());
    PrepareCleBulletinModele(modeles, sien);
    if (found(SCHERCHER(modeles, 1))) {
        if (sien != entite.toInt())
            acte.ACTE_CodeEntite = QString::number(sien);
        return false;
    }
    copieur.erreur(LibelleTransfert::Modele, entite, LibelleTransfert::Absent);
    return true;
}

// A nature feeds the target's own cumuls.
bool adapteAccumulation(Copieur& copieur, F_ACUMULERGHR& ligne)
{
    if (ligne.ACG_Constante < Cumul::PremierUtilisateur)
        return true;
    ligne.ACG_Constante = copieur.cumulDeLaCible(ligne.ACG_Constante, [&](const QString& code) {
        copieur.erreur(LibelleTransfert::Constante, code, LibelleTransfert::Absente);
    });
    return ligne.ACG_Constante != 0;
}

// What the target has made itself goes on being fed.
bool compteLeursPropres(Copieur& copieur, const F_ACUMULERGHR& ligne)
{
    return ligne.ACG_Type == VersRubrique ? copieur.rubriquePropre(ligne.ACG_Rubrique)
                                          : copieur.cumulPropre(ligne.ACG_Constante);
}

// A line whose cumuls or elements the target lacks would give another amount.
bool ligneDeMontantAcceptee(Copieur& copieur, F_MONTANTDEF& ligne)
{
    if (ligne.MDF_TypeDeDonnee == DonneeDeMontant::Cumuls) {
        EnsembleCumuls& moins = ligne.MDF_EnsConstantesMoins.Ensembles;
        EnsembleCumuls& plus = ligne.MDF_EnsConstantesPlus.Ensembles;
        for (std::size_t classe = 0; classe < plus.size(); ++classe) {
            for (int indice = 0; indice < CumulsParClasse; ++indice) {
                if (plus[classe].test(indice) && moins[classe].test(indice)) {
                    plus[classe].set(indice, false); // they cancel out
                    moins[classe].set(indice, false);
                }
            }
        }
        QStringList absents;
        const auto absent = [&](const QString& code) { absents << code; };
        plus = copieur.cumulsDeLaCible(plus, absent);
        moins = copieur.cumulsDeLaCible(moins, absent);
        if (!absents.isEmpty())
            copieur.erreur(LibelleTransfert::LigneDeMontant, absents.join(", "),
                           LibelleTransfert::Absente);
        return absents.isEmpty();
    }
    if (ligne.MDF_TypeDeDonnee != DonneeDeMontant::Rubrique || ligne.MDF_CodeRubrique <= 0)
        return true;
    const std::optional<F_RUB> rubrique = copieur.rubriqueDeLaCible(int(ligne.MDF_CodeRubrique));
    if (!rubrique)
        return true;
    const bool bySets =
        !ligne.MDF_EnsElementsMoins.isEmpty() || !ligne.MDF_EnsElementsPlus.isEmpty();
    for (int element = 0; element <= int(Element::Assiette); ++element) {
        const bool used = bySets ? ligne.MDF_EnsElementsMoins.test(element) ||
                                       ligne.MDF_EnsElementsPlus.test(element)
                                 : ligne.MDF_Element == element;
        if (used && !hasElement(rubrique->RU_type, rubrique->RU_Formule, Element(element))) {
            copieur.erreur(LibelleTransfert::LigneDeMontant,
                           QString::number(ligne.MDF_CodeRubrique),
                           LibelleTransfert::SansCetElement);
            return false;
        }
    }
    return true;
}

} // namespace

void TRANSFERT_CopieTable(Copieur& copieur, const CategorieTransfert& categorie)
{
    // These two are told apart by their fund as well.
    const bool parCaisse = categorie.type == TypeTable::Classification ||
                           categorie.type == TypeTable::BaseContratSocial;
    switch (categorie.genre) {
    case GenreTransfert::TableGRH:
        copyCodes(copieur, categorie, 1, &F_TABGRH::ZR_TG_FlagInfosGenerales, &F_TABGRH::TG_Table,
                  &F_TABGRH::TG_Intitule);
        break;
    case GenreTransfert::TableGCC:
        copyCodes(copieur, categorie, 1, &F_TABGCC::ZR_TCC_InfosGenerales, &F_TABGCC::TCC_Code,
                  &F_TABGCC::TCC_Intitule);
        break;
    default:
        copyCodes(copieur, categorie, parCaisse ? 2 : 1, &F_TAB::ZR_TA_FlagInfosGenerales,
                  &F_TAB::TA_Code, &F_TAB::TA_Intitule);
    }
    copieur.message(LibelleTransfert::Tables);
}

void TRANSFERT_CopieConventions(Copieur& copieur)
{
    copyCodes(copieur, {GenreTransfert::Conventions}, 1, &F_COL::ZR_HC_FlagInfosgeneral,
              &F_COL::CO_Code, &F_COL::CO_Intitule);
    copieur.message(LibelleTransfert::Conventions);
}

void TRANSFERT_CopieNaturesEvenements(Copieur& copieur)
{
    copyEach(
        copieur, {GenreTransfert::Natures}, 1, &F_GHR::ZR_NE_FlagInfosGenerales,
        &F_GHR::NE_Intitule,
        [&](F_GHR& nature, const auto&) {
            copieur.name(nature.NE_Code, nature.NE_Intitule);
            copieur.reportConstanteAbsente({nature.NE_NombreDefaut, nature.NE_LeControle,
                                            nature.NE_ValeurArrondiHeureArrivee,
                                            nature.NE_ValeurArrondiHeureDepart});
            nature.NE_CstesAnalytiquesUtilis =
                copieur.cumulsDeLaCible(EnsembleCumuls{{{}, {}, nature.NE_CstesAnalytiquesUtilis}},
                                        [](const QString&) {})[2];
            return true;
        },
        [&](const F_GHR& nature, const F_GHR&) {
            F_ACUMULERGHR cle;
            PrepareCleNatureACumuler(cle, nature.NE_Code, 0, 0, 0);
            copieur.replaceLignes<F_ACUMULERGHR>(
                cle, &F_ACUMULERGHR::ACG_Nature,
                [&](F_ACUMULERGHR& ligne) { return adapteAccumulation(copieur, ligne); },
                [&](const std::vector<F_ACUMULERGHR>& anciennes,
                    std::vector<F_ACUMULERGHR>& nouvelles) {
                    std::ranges::copy_if(anciennes, std::back_inserter(nouvelles),
                                         [&](const F_ACUMULERGHR& ligne) {
                                             return compteLeursPropres(copieur, ligne);
                                         });
                });
        });
    copieur.message(LibelleTransfert::Natures);
}

void TRANSFERT_CopieQuestions(Copieur& copieur)
{
    constexpr int byCode = 2;
    const File<F_GROUPE> groupes = copieur.openCible<F_GROUPE>();
    copyEach(
        copieur, {GenreTransfert::Questions}, byCode, &F_QUESTION::ZR_QUEST_FlagInfosGenerales,
        &F_QUESTION::QUEST_Intitule,
        [&](F_QUESTION& question, const std::optional<F_QUESTION>& ancienne) {
            copieur.name(question.QUEST_Code, question.QUEST_Intitule);
            if (questionRefusee(copieur, question, ancienne))
                return false;
            if (!question.QUEST_Groupe.isBlank()) {
                PrepareCleGroupe(groupes, question.QUEST_Groupe);
                if (!found(SCHERCHER(groupes, 1))) {
                    PrepareCleGroupe(groupes, question.QUEST_Groupe);
                    copieur.exige(written(SCREER(groupes)));
                }
            }
            return true;
        },
        [&](const F_QUESTION& question, const F_QUESTION&) {
            if (question.QUEST_TypeDeLaQuestion != TypeReponse::Choix)
                return;
            F_CHOIX cle;
            PrepareCleChoix(cle, question.QUEST_Code, 0);
            copieur.replaceLignes<F_CHOIX>(
                cle, &F_CHOIX::QUEST_CODE, [](F_CHOIX&) { return true; },
                [&](const std::vector<F_CHOIX>& anciens, std::vector<F_CHOIX>& nouveaux) {
                    const ChoixGardes gardes =
                        gardeChoixDonnes(copieur.openCible<F_REPONSE>(), anciens, nouveaux);
                    if (!gardes.choix.empty())
                        copieur.erreur(programText(u"CHXGAR").arg(gardes.textes()));
                });
        });
    copieur.message(LibelleTransfert::Questions);
}

void TRANSFERT_CopieActions(Copieur& copieur)
{
    copyEach(
        copieur, {GenreTransfert::Actions}, 2, &F_ACTION::ZR_ACTION_FlagInfosGenerales,
        &F_ACTION::ACTION_Intitule,
        [&](F_ACTION& action, const std::optional<F_ACTION>& ancienne) {
            copieur.name(action.ACTION_Code, action.ACTION_Intitule);
            const bool autre =
                ancienne && ancienne->ACTION_NatureDAction != action.ACTION_NatureDAction;
            if (autre)
                copieur.erreur(LibelleTransfert::AutreNature);
            return !autre;
        },
        [&](const F_ACTION& action, const F_ACTION&) {
            F_ACTE cle;
            PrepareCleActe(cle, action.ACTION_Code, 0, {});
            copieur.replaceLignes(cle, &F_ACTE::ACTION_Code,
                                  [&](F_ACTE& acte) { return !acteRefuse(copieur, acte); });
        });
    copieur.message(LibelleTransfert::Actions);
}

void TRANSFERT_CopieMontants(Copieur& copieur)
{
    copyEach(
        copieur, {GenreTransfert::Montants}, 1, &F_MONTANT::ZR_MT_InfosGenerales,
        &F_MONTANT::MT_Intitule,
        [&](F_MONTANT& montant, const std::optional<F_MONTANT>& ancien) {
            copieur.name(montant.MT_Code, montant.MT_Intitule);
            montant.IdMontant = ancien ? int(ancien->IdMontant) : 0;
            return true;
        },
        [&](const F_MONTANT& source, const F_MONTANT& cible) {
            F_MONTANTDEF theirs, ours;
            PrepareCleMontantDef(theirs, source.IdMontant, 0, 0);
            PrepareCleMontantDef(ours, cible.IdMontant, 0, 0);
            copieur.replaceLignes<F_MONTANTDEF>(
                theirs, ours, 3, &F_MONTANTDEF::MDF_IdMontant,
                [&](F_MONTANTDEF& ligne) {
                    ligne.MDF_IdMontant = cible.IdMontant;
                    return ligneDeMontantAcceptee(copieur, ligne);
                },
                [&](const std::vector<F_MONTANTDEF>& anciennes,
                    std::vector<F_MONTANTDEF>& nouvelles) {
                    const auto propre = [&](const F_MONTANTDEF& ligne) {
                        return ligne.MDF_TypeDeDonnee == DonneeDeMontant::Rubrique &&
                               copieur.rubriquePropre(int(ligne.MDF_CodeRubrique));
                    };
                    std::erase_if(nouvelles, propre);
                    std::ranges::copy_if(anciennes, std::back_inserter(nouvelles), propre);
                });
        });
    copieur.message(LibelleTransfert::Montants);
}

} // namespace ravo
