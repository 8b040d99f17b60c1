// The steps on establishments, constants and payroll items.
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/maintenance/checks/steps.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_rules.h"

#include <set>

namespace ravo {

void Coherence::etablissements()
{
    parcourt<F_ETA>([&](const File<F_ETA>& fiche) {
        if (!fiche->CO_Convention.isEmpty() && !codes_.conventions.contient(fiche->CO_Convention))
            erreur(Incoherence::ConventionInconnue, fiche->ET_Code, fiche->CO_Convention);
        if (!fiche->ET_Caisse.isEmpty() && fiche->KE_Caisse != 0 &&
            !codes_.caisses.contient(fiche->KE_Caisse))
            erreur(Incoherence::CaisseInconnue, fiche->ET_Code, QString::number(fiche->KE_Caisse));
    });
}

// Older versions kept the only item of a sum in the constant itself. 0 is the item being
// calculated.
void Coherence::rubriquesSommees(const F_CST& constante)
{
    constexpr int highest = 32767;
    std::set<int> rubriques{wholePart(constante.CT_Constante1.value(), highest)};
    for (const F_CST_RUBRIQUE& ligne :
         lignesDeConstante(openFile<F_CST_RUBRIQUE>(), constante.CT_Code))
        rubriques.insert(ligne.CRB_CodeRubrique);
    rubriques.erase(0);
    for (const int rubrique : rubriques) {
        if (!codes_.rubriques.contient(rubrique))
            erreur(Incoherence::RubriqueInconnue, constante.CT_Code.text(),
                   QString::number(rubrique));
    }
}

void Coherence::constantes()
{
    parcourt<F_CST>([&](const File<F_CST>& fiche) {
        const int type = fiche->CT_TypeCst;
        if (type == ConstantePredefinie || type == ConstanteCumul || type == ConstanteCumulBis)
            return;
        const QString code = fiche->CT_Code.text();
        // Those codes are for the rows in which tests and scales go on.
        if (code.startsWith("^^") && type != ConstanteTest && type != ConstanteBareme)
            erreur(Incoherence::CodeReserve, code);
        if (type == ConstanteSommeRubriques)
            rubriquesSommees(fiche);
        // The first operand of the last two is a question or a nature; the second of all these but
        // questions is a month.
        if (type != ConstanteReponse && type != ConstanteEvenements)
            constante(fiche->CT_Constante1, code);
        if (type != ConstanteSommeCumuls && type != ConstanteSommeRubriques &&
            type != ConstanteEvenements)
            constante(fiche->CT_Constante2, code);
        constante(fiche->CT_Constante3, code);
        constante(fiche->CT_Constante4, code);
    });
    parcourt<F_GHR>([&](const File<F_GHR>& nature) {
        constante(nature->NE_NombreDefaut, nature->NE_Code.text());
        constante(nature->NE_LeControle, nature->NE_Code.text());
    });
    parcourt<F_ACUMULERGHR>([&](const File<F_ACUMULERGHR>& cible) {
        constante(cible->ACG_Nombre, cible->ACG_Nature.text());
    });
}

void Coherence::rubriques()
{
    parcourt<F_RUB>([&](const File<F_RUB>& fiche) {
        const auto& elements = fiche->RU_Elements_;
        for (const Operand& element :
             {fiche->RU_plafond, fiche->RU_plancher, fiche->RU_BaseCotisation, fiche->RU_PlafondTB,
              fiche->RU_PlafondTC, elements.Nombre, elements.BaseDeCalcul, elements.TauxSalarial,
              elements.MontantSal, elements.TauxPat, elements.MontantPat})
            constante(element, QString::number(fiche->RU_Rubrique));
    });
}

} // namespace ravo
