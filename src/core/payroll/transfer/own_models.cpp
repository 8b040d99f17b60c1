#include "core/payroll/transfer/own_models.h"

#include "core/datamodel/lines/model_lines.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

template <typename R>
bool copyLigne(Class_BulletinModele& lignes, const Class_BulletinModele& source, int rubrique,
               int sienne, Int16 R::*numero)
{
    const R* ligne = source.LireLigne<R>(rubrique);
    if (!ligne || !lignes.LigneLibre<R>(sienne))
        return false;
    R copie = *ligne;
    copie.*numero = sienne;
    return BMOD_X_Ecr_rub_Mod(lignes, copie);
}

} // namespace

ModelesPropres::Modeles ModelesPropres::readModeles(const TDescripteurBase* bases)
{
    Modeles modeles;
    Class_BulletinModele lignes(bases);
    for (const F_BMOD& modele : records(openFile<F_BMOD>(bases), 1)) {
        if (lignes.LireFichier(BMOD_DonneCompteurNumero(modele)))
            modeles[modele.BM_Code] = {modele, rubriquesDuModele(lignes)};
    }
    return modeles;
}

ModelesPropres::ModelesPropres(Copieur& copieur)
    : copieur_(copieur), cible_(readModeles(copieur.cible))
{
    for (auto& [code, modele] : readModeles(copieur.source)) {
        constexpr int nullePart = 1 << 16; // after the target's numbers
        const int numero = copieur.modeleDeLaCible(code);
        modele.fiche.BM_Code = std::int16_t(numero);
        source_[numero == 0 ? nullePart + code : numero] = modele;
    }
}

// A model of the same number may be quite another one.
bool ModelesPropres::estPropre(const Modele& sien) const
{
    const auto autre = source_.find(sien.fiche.BM_Code);
    const auto titre = [](const Modele& modele) {
        return foldText(modele.fiche.BM_Intitule.text().trimmed());
    };
    return autre == source_.end() ||
           (titre(autre->second) != titre(sien) &&
            !copieur_.estMarque(GenreTransfert::Modeles, autre->second.fiche.NoEnreg));
}

// The source's model that it was most likely made from, as the target had it.
int ModelesPropres::plusProche(const Modele& sien) const
{
    const auto ecart = [&](const std::pair<const int, Modele>& each) {
        const auto connu = cible_.find(each.first);
        const std::set<int>& autres =
            connu == cible_.end() ? each.second.rubriques : connu->second.rubriques;
        std::vector<int> differentes;
        std::ranges::set_symmetric_difference(autres, sien.rubriques,
                                              std::back_inserter(differentes));
        return differentes.size();
    };
    return std::ranges::min_element(source_, {}, ecart)->first;
}

// It has just come to the target, or to the model that this one was made from. Whoever overlooked a
// contribution may still add it, until it is paid or he has gone through his model.
bool ModelesPropres::estNouvelle(const F_RUB& rubrique, const F_RUB& sienne, const Modele& sien,
                                 const Modele& proche) const
{
    if (copieur_.vientDArriver(sienne.RU_Rubrique))
        return true;
    if (!proche.rubriques.contains(rubrique.RU_Rubrique))
        return false;
    const auto connu = cible_.find(proche.fiche.BM_Code);
    return (connu != cible_.end() && !connu->second.rubriques.contains(sienne.RU_Rubrique)) ||
           (sienne.RU_type == RubriqueCotisation && sienne.RU_DateModification != 0 &&
            !isBefore(sienne.RU_DateModification, sien.fiche.BM_DateModification) &&
            !estDansUnBulletinClos(sienne, copieur_.cible));
}

void ModelesPropres::complete()
{
    for (const auto& [code, sien] : cible_) {
        if (!source_.empty() && estPropre(sien))
            complete(sien);
    }
}

void ModelesPropres::complete(const Modele& sien)
{
    const int code = sien.fiche.BM_Code;
    const Modele& proche = source_.at(plusProche(sien));
    // Its lines are those of the nearest model that has them.
    std::vector<const Modele*> origines{&proche};
    for (const auto& [numero, modele] : source_)
        origines.push_back(&modele);
    std::erase_if(origines, [&](const Modele* modele) {
        return !copieur_.estMarque(GenreTransfert::Modeles, modele->fiche.NoEnreg);
    });

    Class_BulletinModele lignes(copieur_.cible);
    copieur_.exige(lignes.LireFichier(BMOD_DonneCompteurNumero(sien.fiche)));
    copieur_.name(QString::number(code), sien.fiche.BM_Intitule);
    ChangementModele changement;
    QStringList sans;
    for (const F_RUB& rubrique : records(copieur_.openSource<F_RUB>(), 1)) {
        const auto origine = std::ranges::find_if(origines, [&](const Modele* modele) {
            return modele->rubriques.contains(rubrique.RU_Rubrique);
        });
        const std::optional<F_RUB> sienne = copieur_.rubriqueDeLaCible(rubrique);
        if (origine == origines.end() || !rubrique.RU_activite || !sienne || !sienne->RU_activite ||
            sien.rubriques.contains(sienne->RU_Rubrique) ||
            !estNouvelle(rubrique, *sienne, sien, proche))
            continue;
        const QString nom =
            QString::number(sienne->RU_Rubrique) + ' ' + rubrique.RU_Intitule.text();
        const auto ligne = copieur_.surLeModele(code, rubrique.RU_Rubrique);
        if (copieur_.estEcartee())
            continue;
        if (!copieur_.surDemande(nom, {}, programText(u"TRFAJO"))) {
            sans << nom;
            continue;
        }
        Class_BulletinModele source(copieur_.source);
        copieur_.exige(source.LireFichier(BMOD_DonneCompteurNumero((*origine)->fiche)));
        const bool placee = sienne->RU_type == RubriqueCotisation
                                ? copyLigne(lignes, source, rubrique.RU_Rubrique,
                                            sienne->RU_Rubrique, &F_COTMOD::CM_Numero)
                                : copyLigne(lignes, source, rubrique.RU_Rubrique,
                                            sienne->RU_Rubrique, &F_BNSMOD::RM_Numero);
        if (placee)
            changement.ajoutees.insert(sienne->RU_Rubrique);
        else
            copieur_.erreur(LibelleTransfert::Rubrique, QString::number(rubrique.RU_Rubrique),
                            LibelleTransfert::SansPlace);
    }
    if (!sans.isEmpty())
        copieur_.erreur(libelle(LibelleTransfert::ModeleSans).arg(sans.join(", ")));
    if (changement.ajoutees.empty())
        return;
    copieur_.exige(lignes.EcrireFichier(BMOD_DonneCompteurNumero(sien.fiche)));
    copieur_.propage(code, lignes, changement);
}

} // namespace ravo
