// Payslip models with their lines and groups, and the payslips of the employees who follow them.
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/transfer/copier.h"
#include "core/payroll/transfer/own_models.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

class LignesDuModele {
public:
    Class_BulletinModele lignes;
    ChangementModele changement; // for the employees who follow the target's model
    bool complet = true;

    explicit LignesDuModele(Copieur& copieur)
        : lignes(copieur.cible), copieur_(copieur), source_(copieur.source)
    {
        for (const F_RUB& rubrique : records(copieur.openSource<F_RUB>(), 1))
            rubriques_.push_back(rubrique);
    }

    // Brings the lines of the source's model over those of the target's; 0 is a new one.
    void copy(const F_BMOD& modele, int compteurCible)
    {
        nouveau_ = compteurCible == 0;
        code_ = copieur_.modeleDeLaCible(modele.BM_Code);
        changement = {};
        complet = true;
        copieur_.exige(source_.LireFichier(std::uint16_t(modele.BM_CompteurNumero)) &&
                       lignes.LireFichier(compteurCible));
        for (const F_RUB& rubrique : rubriques_) {
            if (rubrique.RU_type == RubriqueCotisation)
                copyLigne<F_COTMOD>(rubrique, &F_COTMOD::CM_Numero, [](F_COTMOD& ligne) -> Byte& {
                    return ligne.CM_Rubrique_.ModeActive;
                });
            else
                copyLigne<F_BNSMOD>(rubrique, &F_BNSMOD::RM_Numero, [](F_BNSMOD& ligne) -> Byte& {
                    return ligne.RM_Rubrique_.ModeActive;
                });
        }
    }

private:
    template <typename R, typename Active>
    void copyLigne(const F_RUB& rubrique, Int16 R::*numero, Active active)
    {
        R* ligne = source_.LireLigne<R>(rubrique.RU_Rubrique);
        const auto surLaLigne = copieur_.surLaLigne(rubrique.RU_Rubrique);
        if (copieur_.estEcartee())
            return;
        const std::optional<F_RUB> cible = copieur_.rubriqueDeLaCible(rubrique);
        if (!ligne || !active(*ligne) || rubrique.RU_activite == 0) {
            R* sienne = cible ? lignes.LireLigne<R>(cible->RU_Rubrique) : nullptr;
            if (sienne && active(*sienne) && isGivenUp(rubrique, *cible)) {
                changement.retirees.insert(cible->RU_Rubrique);
                lignes.remove<R>(cible->RU_Rubrique);
            }
            return;
        }
        // The item's own line says that the target has switched it off.
        if (cible && cible->RU_activite == 0 &&
            copieur_.estMarque(GenreTransfert::Rubriques, rubrique.NoEnreg))
            return;
        if (!cible || cible->RU_activite == 0) {
            refuse(rubrique, cible ? LibelleTransfert::Inactive : LibelleTransfert::Absente);
            return;
        }
        if (copieur_.rubriqueRefusee(rubrique, cible)) {
            complet = false;
            return;
        }
        const auto respect = copieur_.respecte(estUneAutreRubrique(rubrique, *cible));
        if (nouveau_ && copieur_.attendLAccord()) {
            copieur_.erreur(libelle(LibelleTransfert::FichePropre).arg(cible->RU_Intitule.text()));
            return;
        }
        R* place = lignes.LigneLibre<R>(cible->RU_Rubrique);
        if (!place) {
            refuse(rubrique, LibelleTransfert::SansPlace);
            return;
        }
        if (active(*place)) {
            replaceValeurs(rubrique, *cible);
            BMOD_X_Ecr_rub_Mod(lignes, *place);
            return;
        }
        if (!nouveau_)
            copieur_.remplace(designation(rubrique, *cible), {}, {programText(u"TRFAJO")});
        if (copieur_.attendLAccord())
            return;
        changement.ajoutees.insert(cible->RU_Rubrique);
        R copie = *ligne;
        copie.*numero = cible->RU_Rubrique;
        BMOD_X_Ecr_rub_Mod(lignes, copie);
    }

    // The source's model no longer has an item that the target's has.
    bool isGivenUp(const F_RUB& rubrique, const F_RUB& cible)
    {
        // An item that is switched off and marked is in the list by itself.
        const bool listee = rubrique.RU_activite == 0 &&
                            copieur_.estMarque(GenreTransfert::Rubriques, rubrique.NoEnreg);
        if (cible.RU_activite == 0 || listee || !estLaMemeRubrique(rubrique, cible))
            return false;
        const QString nom = designation(rubrique, cible);
        // What was typed there counts no more either.
        const QStringList saisies = copieur_.options.cibles == CiblesTransfert::Societes
                                        ? salariesAvecSaisie(copieur_.cible, code_, cible)
                                        : QStringList();
        return copieur_.surDemande(
            nom, saisies.isEmpty() ? QString() : programText(u"TRFSAI").arg(saisies.join(", ")),
            programText(u"TRFRTI"), libelle(LibelleTransfert::LigneGardee).arg(nom),
            libelle(LibelleTransfert::LigneRetiree).arg(nom));
    }

    // A value that the source's line leaves to the item is no reason to wipe the target's own.
    void replaceValeurs(const F_RUB& rubrique, const F_RUB& cible)
    {
        for (const Element element : elementsDUneRubrique) {
            const Operand* theirs = operandeDeModele(source_, rubrique, element);
            Operand* ours = operandeDeModele(lignes, cible, element);
            if (!theirs || !ours || !theirs->isEntered() || *theirs == *ours)
                continue;
            const auto texte = [](const Operand& operande) {
                return operande.isEntered() ? LibelleOperande(operande) : QString();
            };
            copieur_.remplace(
                designation(rubrique, cible) + " : " +
                    LibelleCodeTable(TableConstante::Elements, int(element) + 1).trimmed(),
                {texte(*ours)}, {texte(*theirs)});
            if (!copieur_.attendLAccord())
                *ours = *theirs;
        }
    }

    // The same whether or not the item itself is copied.
    static QString designation(const F_RUB& rubrique, const F_RUB& cible)
    {
        return QString::number(cible.RU_Rubrique) + ' ' + rubrique.RU_Intitule.text();
    }

    void refuse(const F_RUB& rubrique, LibelleTransfert pourquoi)
    {
        complet = false;
        copieur_.erreur(LibelleTransfert::Rubrique, QString::number(rubrique.RU_Rubrique),
                        pourquoi);
    }

    Copieur& copieur_;
    Class_BulletinModele source_;
    std::vector<F_RUB> rubriques_;
    int code_ = 0;         // of the target's model
    bool nouveau_ = false; // all of a new model's lines are
};

void attachGroupes(Copieur& copieur, const F_BMOD& modele, int code)
{
    const File<F_GROUPE> groupes = copieur.openCible<F_GROUPE>();
    const File<F_GROUPEBMOD> theirs = copieur.openSource<F_GROUPEBMOD>();
    const File<F_GROUPEBMOD> ours = copieur.openCible<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(theirs, modele.BM_Code, {});
    copieur.exige(changeGroup(
        theirs, 1,
        [&](const F_GROUPEBMOD& lien) { return lien.BM_BulletinModele == modele.BM_Code; },
        [&](const F_GROUPEBMOD& lien) {
            PrepareCleGroupe(groupes, lien.GRP_Code);
            F_GROUPEBMOD copie = lien;
            copie.BM_BulletinModele = code;
            *ours = copie;
            return !found(SCHERCHER(groupes, 1)) || found(SCHERCHER(ours, 1)) ||
                   (*ours = copie, written(SCREER(ours)));
        }));
}

} // namespace

void TRANSFERT_CopieModeles(Copieur& copieur)
{
    const File<F_BMOD> cible = copieur.openCible<F_BMOD>();
    LignesDuModele lignes(copieur);
    ModelesPropres propres(copieur);
    copieur.parcourt<F_BMOD>({GenreTransfert::Modeles}, 1, [&](F_BMOD modele) {
        const F_BMOD source = modele;
        copieur.name(QString::number(modele.BM_Code), modele.BM_Intitule);
        modele.BM_Code = copieur.modeleDeLaCible(source.BM_Code);
        PrepareCleBulletinModele(cible, modele.BM_Code);
        const auto ancien =
            found(SCHERCHER(cible, 1)) ? std::optional<F_BMOD>(*cible) : std::nullopt;
        if (ancien && ancien->BM_Type != modele.BM_Type)
            return copieur.erreur(LibelleTransfert::AutreType);

        lignes.copy(source, ancien ? std::uint16_t(ancien->BM_CompteurNumero) : 0);
        const bool avecLignes = lignes.complet || copieur.options.modelesIncomplets;
        if (!lignes.complet)
            copieur.erreur(avecLignes ? LibelleTransfert::ModeleIncomplet
                                      : LibelleTransfert::ModeleNonTransfere);
        if (!avecLignes && !ancien)
            return;

        if (!ancien && modele.BM_Code != source.BM_Code)
            copieur.erreur(programText(u"TRFNUM").arg(modele.BM_Code));
        modele.BM_CompteurNumero = 0;
        if (ancien) {
            modele.BM_CompteurNumero = ancien->BM_CompteurNumero;
            modele.BM_ChoixTypeBulletin = ancien->BM_ChoixTypeBulletin;
            modele.BM_CodeBulletinPerso = ancien->BM_CodeBulletinPerso;
        }
        modele.BM_CodeProvenance.clear();
        removeMarqueStandard(copieur, modele, &F_BMOD::ZR_BM_FlagInfosGenerales);
        modele = copieur.write(cible, modele, ancien, &F_BMOD::BM_DateModification,
                               &F_BMOD::BM_CodeProvenance);
        if (avecLignes) {
            copieur.exige(lignes.lignes.EcrireFichier(BMOD_DonneCompteurNumero(modele)));
            copieur.propage(modele.BM_Code, lignes.lignes, lignes.changement);
        }
        if (!copieur.estEcartee())
            attachGroupes(copieur, source, modele.BM_Code);
    });
    propres.complete();
    copieur.message(LibelleTransfert::Modeles);
}

} // namespace ravo
