#include "core/payroll/accounting/fund_entries.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/funds.h"
#include "core/forms/input_masks.h"
#include "core/payroll/accounting/account_titles.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/constants/formulas.h"

#include <QScopeGuard>

#include <algorithm>
#include <set>

namespace ravo {
namespace {

enum Sens : Byte { Debit, Credit };

bool takes(const LigneEcriture& ligne, int rubrique, int part)
{
    return std::ranges::any_of(ligne.elements(), [=](const F_MOD& element) {
        return element.MO_TypeElement == part &&
               element.MO_CodeElement.text().trimmed().toInt() == rubrique;
    });
}

bool takesAll(const LigneEcriture& ligne, const std::set<int>& rubriques, int part)
{
    return !rubriques.empty() && std::ranges::all_of(rubriques, [&](int rubrique) {
        return takes(ligne, rubrique, part);
    });
}

void leaves(LigneEcriture& ligne, int rubrique, const std::set<int>& anciennes)
{
    for (const int part : {ElementComptable::MontantSalarial, ElementComptable::MontantPatronal}) {
        if (!takesAll(ligne, anciennes, part))
            continue;
        std::erase_if(ligne.montants, [=](const F_MOD& element) {
            return element.MO_TypeElement == part &&
                   element.MO_CodeElement.text().trimmed().toInt() == rubrique;
        });
    }
}

bool createCompte(TBaseF& files, const QString& code, const QString& intitule, Sens sens)
{
    const auto comptes = files.add<F_CPG>();
    PrepareCleCompte(*comptes, code);
    if (found(SCHERCHER(comptes, 1)))
        return true;
    F_CPG compte;
    compte.CG_Compte = code;
    compte.CG_Intitule = intitule;
    compte.CG_IntituleAbrege = intituleAbrege(intitule);
    compte.CG_Sens = sens;
    *comptes = compte;
    return written(SCREER(comptes));
}

// Adds the line of the shares that no line of this side takes yet.
bool addLigne(TBaseF& files, PieceEcriture& modele, const F_RUB& cotisation, Sens sens)
{
    std::vector<int> parts{ElementComptable::MontantPatronal};
    if (sens == Credit)
        parts.push_back(ElementComptable::MontantSalarial);
    std::erase_if(parts, [&](int part) {
        return std::ranges::any_of(modele.lignes, [&](const LigneEcriture& ligne) {
            return ligne.ecriture.EG_Sens == sens && takes(ligne, cotisation.RU_Rubrique, part);
        });
    });
    if (parts.empty())
        return true;
    const QString compte = compteGeneral(sens == Debit ? "6458" : "4378", files.bases());
    const QString caisse = nomDeLaCaisse(cotisation.RU_Caisse, files.bases()).trimmed();
    LigneEcriture ligne = nouvelleLigneEcriture();
    ligne.ecriture.EG_CompteGeneral = compte;
    ligne.ecriture.EG_Sens = sens;
    ligne.ecriture.EG_Libelle = (sens == Debit ? "Cotisations " + caisse + ", employeur" : caisse)
                                    .left(ligne.ecriture.EG_Libelle.capacity);
    for (const int part : parts) {
        F_MOD& montant = ligne.montants.emplace_back();
        montant.MO_TypeElement = Byte(part);
        montant.MO_CodeElement = QString::number(cotisation.RU_Rubrique);
        montant.MO_Ajout = 1;
    }
    modele.lignes.push_back(ligne);
    return createCompte(
        files, compte,
        sens == Debit ? "Cotisations aux autres organismes" : "Autres organismes sociaux", sens);
}

} // namespace

QString compteGeneral(const QString& code, const TDescripteurBase* bases)
{
    constexpr int masque = NumeroMasque::CompteGeneral;
    Class_PAI& ouverte = SocieteCourante->DonnePAI();
    if (!bases) {
        ouverte.DefinitMasqueSaisie(masque, masque);
        return MASQUE_Applique(masque, false, code);
    }
    Class_PAI sienne(bases);
    sienne.Charge();
    sienne.DefinitMasqueSaisie(masque, masque);
    const auto restore = qScopeGuard([&] { ouverte.DefinitMasqueSaisie(masque, masque); });
    return MASQUE_Applique(masque, false, code);
}

bool ouvreLesEcrituresDeSaCaisse(const F_RUB& cotisation, int ancienneCaisse,
                                 const TDescripteurBase* bases)
{
    if (cotisation.RU_type != RubriqueCotisation || cotisation.RU_Caisse == 0 ||
        cotisation.RU_Caisse == ancienneCaisse)
        return true;
    std::set<int> autres, anciennes;
    for (const F_RUB& autre : records(openFile<F_RUB>(bases), 1)) {
        if (autre.RU_type != RubriqueCotisation || !autre.RU_activite ||
            autre.RU_Rubrique == cotisation.RU_Rubrique)
            continue;
        if (autre.RU_Caisse == cotisation.RU_Caisse)
            return true;
        autres.insert(autre.RU_Rubrique);
        if (autre.RU_Caisse == ancienneCaisse)
            anciennes.insert(autre.RU_Rubrique);
    }
    TBaseF files(nullptr, bases);
    std::vector<PieceEcriture> modeles = lisModeles(files);
    const auto modele = std::ranges::find_if(modeles, [&](const PieceEcriture& piece) {
        return std::ranges::any_of(piece.lignes, [&](const LigneEcriture& ligne) {
            return std::ranges::any_of(autres, [&](int autre) {
                return takes(ligne, autre, ElementComptable::MontantPatronal);
            });
        });
    });
    if (modele == modeles.end())
        return true;
    const std::vector<LigneEcriture> avant = modele->lignes;
    for (LigneEcriture& ligne : modele->lignes)
        leaves(ligne, cotisation.RU_Rubrique, anciennes);
    return addLigne(files, *modele, cotisation, Debit) &&
           addLigne(files, *modele, cotisation, Credit) &&
           (modele->lignes == avant || writeModele(files, *modele));
}

} // namespace ravo
