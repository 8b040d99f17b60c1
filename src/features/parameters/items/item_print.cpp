// The print of the payroll items.
#include "core/datamodel/tables/funds.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/payslip_line.h"
#include "features/parameters/items/items.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int masqueExport = 2;
constexpr int groupeMasques = 43;

class EditionRubriques : public EditionIntervalle {
public:
    EditionRubriques()
    {
        std::vector<Borne> codes;
        for (const F_RUB& rubrique : records(rubrique_, 2))
            codes.push_back({numberCode(rubrique.RU_Rubrique), rubrique.RU_Intitule});
        declareRange(codes, [](QString& code, const QString& depart) {
            const auto after = [&](const F_RUB& rubrique) {
                return rubrique.RU_Rubrique >= depart.toInt();
            };
            const auto choisie = ChoisitChamp({.code = code.toInt(), .filtre = after});
            if (choisie)
                code = numberCode(choisie->RU_Rubrique);
            return choisie.has_value();
        });
        bind(groupeOptions, 12, detail_);
        bind(groupeOptions, 13, type_);
        bind(groupeOptions, 14, inactives_);
        bind(200, 1, caisse_);
        bind(200, 2, ajouts_);
        bind(200, 3, retraits_);
        for (int index = 0; index < std::ssize(elements_); ++index)
            bind(202, index, elements_[index]);

        onLevel(
            0, lectureDuFichier(rubrique_, DonneIndexParcours(true), [this] { return takeItem(); }),
            [this] { return rubrique_->RU_type == RubriqueCotisation ? Blocs{2} : Blocs{1}; });
    }

private:
    bool composeRangs() override
    {
        setMasque(groupeMasques, export_ ? masqueExport : detail_);
        return ChercheFicheFiltree(rubrique_, 1, true, [this] { return takeItem(); }) ||
               nothingToPrint();
    }

    bool takeItem()
    {
        const F_RUB& rubrique = *rubrique_;
        if (!inRange(numberCode(rubrique.RU_Rubrique)) ||
            (type_ != 0 && rubrique.RU_type != type_) || !(rubrique.RU_activite || inactives_) ||
            rubrique.ZR_RU_FlagInfosGenerales & IndicateurPlan::CodeReserve)
            return false;
        caisse_ = nomDeLaCaisse(rubrique.RU_Caisse);
        for (int index = 0; index < std::ssize(elements_); ++index) {
            const auto element = Element(index);
            elements_[index] = formulaUses(rubrique.RU_Formule, element)
                                   ? operandeDeRubrique(rubrique, element)
                                   : Operand();
        }
        QStringList ajouts;
        QStringList retraits;
        for (const TotalRubrique& cumul :
             detail_ ? cumulsDeLaRubrique(rubrique) : std::vector<TotalRubrique>()) {
            if (const int sens = cumul.sens(rubrique))
                (sens > 0 ? ajouts : retraits)
                    << (cumul.code.isEmpty() ? cumul.libelle : cumul.code);
        }
        ajouts_ = ajouts.join(", ");
        retraits_ = retraits.join(", ");
        return true;
    }

    File<F_RUB> rubrique_ = files().add<F_RUB>();
    Byte detail_ = 0;
    Byte type_ = 0;
    bool inactives_ = false;
    QString caisse_;
    QString ajouts_;
    QString retraits_;
    std::array<Operand, int(Element::MontantPatronal) + 1> elements_;
};

} // namespace

void RUB_E_EditeRubriques()
{
    OuvreEcran(ecranEditionRubriques, std::make_shared<EditionRubriques>());
}

} // namespace ravo
