#include "features/exchange/rules/defined_amounts.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/forms/lists/xml_resources.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int libelleListe = 185;

// How an amount is broken down.
enum Niveau { Aucun = 0, ParRubrique = 1, ParCaisse = 2, ParContrat = 3 };

// A rate without its amount declares nothing.
double elementPaye(const LignePayee& ligne, Element element)
{
    const auto valeur = [&](Element e) { return ligne.valeurs[std::size_t(e)]; };
    if ((element == Element::TauxSalarial && valeur(Element::MontantSalarial) == 0) ||
        (element == Element::TauxPatronal && valeur(Element::MontantPatronal) == 0))
        return 0;
    return valeur(element);
}

} // namespace

std::vector<std::pair<int, bool>> cumulsDeLaLigne(const F_MONTANTDEF& ligne)
{
    std::vector<std::pair<int, bool>> cumuls;
    const EnsembleCumuls& moins = ligne.MDF_EnsConstantesMoins.Ensembles;
    const EnsembleCumuls& plus = ligne.MDF_EnsConstantesPlus.Ensembles;
    for (int classe = 0; classe < int(plus.size()); ++classe) {
        for (int indice = 0; indice < CumulsParClasse; ++indice) {
            if (plus[classe].test(indice) != moins[classe].test(indice))
                cumuls.emplace_back(BSEL_D_NumeroCumul(classe, indice), moins[classe].test(indice));
        }
    }
    return cumuls;
}

MontantsDefinis::MontantsDefinis(int appartenance)
{
    std::map<int, std::vector<F_MONTANTDEF>> lignes;
    for (const F_MONTANTDEF& ligne : records(openFile<F_MONTANTDEF>(), 3))
        lignes[ligne.MDF_IdMontant].push_back(ligne);
    std::vector<MontantDefini> autres;
    for (const F_MONTANT& montant : records(openFile<F_MONTANT>(), 1)) {
        const bool premier = montant.MT_CodeDAppartenance == appartenance;
        if (premier || (appartenance != 0 && montant.MT_CodeDAppartenance != 0))
            (premier ? montants_ : autres).push_back({montant, lignes[montant.IdMontant]});
    }
    montants_.insert(montants_.end(), autres.begin(), autres.end());

    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 2))
        rubriques_[rubrique.RU_Rubrique] = rubrique;
    const TGenXmlDoc descriptions(xmlResource(LibelleCodeC(libelleListe)));
    for (const QStringList& ligne : descriptions.Lignes())
        niveaux_[ligne.value(0)] = int(CodeAppartenanceDepuisLibelle(ligne.value(2)));
}

// The finest breakdown that every line allows, and then its parts.
int MontantsDefinis::niveau(const MontantDefini& montant, std::vector<PartDeMontant>& parts) const
{
    const QString correspondant = montant.montant.MT_CodeCorrespondant.isBlank()
                                      ? montant.montant.MT_Code.text()
                                      : montant.montant.MT_CodeCorrespondant.text();
    const auto connu = niveaux_.find(correspondant);
    int niveau = correspondant.isEmpty()   ? Aucun
                 : connu == niveaux_.end() ? ParContrat
                                           : connu->second;
    for (std::size_t rang = 0; niveau != Aucun && rang < montant.lignes.size(); ++rang) {
        const F_MONTANTDEF& ligne = montant.lignes[rang];
        if (ligne.MDF_TypeDeDonnee != DonneeDeMontant::Rubrique || ligne.MDF_CodeItem.isBlank())
            return Aucun;
        PartDeMontant part{ligne.MDF_CodeItem};
        if (niveau > ParRubrique) {
            const auto rubrique = rubriques_.find(ligne.MDF_CodeRubrique);
            const bool allowed =
                rubrique != rubriques_.end() &&
                (niveau == ParContrat ? !rubrique->second.RU_ContratPrevoyance.isBlank()
                                      : rubrique->second.RU_Caisse != 0);
            if (!allowed) {
                niveau = rubrique == rubriques_.end() ? int(ParRubrique) : niveau - 1;
                parts.clear();
                rang = std::size_t(-1); // from the first line again
                continue;
            }
            if (niveau == ParContrat)
                part.contrat = rubrique->second.RU_ContratPrevoyance;
            else
                part.caisse = rubrique->second.RU_Caisse;
        }
        const auto meme = [&](const PartDeMontant& each) {
            return each.item == part.item && each.contrat == part.contrat &&
                   each.caisse == part.caisse;
        };
        if (std::ranges::none_of(parts, meme))
            parts.push_back(part);
    }
    return niveau;
}

std::vector<PartDeMontant> MontantsDefinis::parts(const MontantDefini& montant,
                                                  const BulletinPaye& bulletin)
{
    std::vector<PartDeMontant> parts;
    if (niveau(montant, parts) == Aucun || parts.empty()) {
        PartDeMontant tout;
        for (const F_MONTANTDEF& ligne : montant.lignes)
            tout.valeur += valeur(ligne, bulletin);
        return {tout};
    }
    for (PartDeMontant& part : parts) {
        for (const F_MONTANTDEF& ligne : montant.lignes) {
            const F_RUB& rubrique = rubriques_[ligne.MDF_CodeRubrique];
            if (ligne.MDF_CodeItem == part.item &&
                (part.contrat.isEmpty() || rubrique.RU_ContratPrevoyance == part.contrat) &&
                (part.caisse == 0 || rubrique.RU_Caisse == part.caisse))
                part.valeur += valeur(ligne, bulletin);
        }
    }
    return parts;
}

double MontantsDefinis::valeur(const F_MONTANTDEF& ligne, const BulletinPaye& bulletin) const
{
    if (ligne.MDF_TypeDeDonnee == DonneeDeMontant::Rubrique) {
        const LignePayee* payee = bulletin.ligne(ligne.MDF_CodeRubrique);
        if (!payee || ligne.MDF_Element > Byte(Element::Assiette))
            return 0;
        const double montant = elementPaye(*payee, Element(ligne.MDF_Element));
        return ligne.MDF_Operation ? montant : -montant;
    }
    double total = 0;
    for (const auto& [numero, retire] : cumulsDeLaLigne(ligne)) {
        const auto cumul = bulletin.cumuls.find(numero);
        if (cumul != bulletin.cumuls.end())
            total += retire ? -cumul->second : cumul->second;
    }
    return total;
}

} // namespace ravo
