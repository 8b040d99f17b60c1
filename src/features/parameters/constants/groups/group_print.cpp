// The print of the cumuls of each group.
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "features/parameters/constants/groups/constant_groups.h"
#include "toolkit/common/range_print.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupeMasques = 95;
constexpr int masqueExport = 1;

class EditionGroupes : public EditionIntervalle {
public:
    EditionGroupes(const QString& code, bool exporte)
    {
        std::vector<Borne> codes;
        for (const F_GROUPE& groupe : records(groupe_, 1))
            codes.push_back({groupe.GRP_Code, groupe.GRP_Intitule});
        declareRange(codes, [](QString& borne, const QString& depart) {
            return ChoisitElementParametre(borne, {.depart = depart});
        });
        if (!code.isEmpty())
            narrowTo(code);
        export_ = exporte;
        bind(200, 1, groupe_->GRP_Code);
        bind(200, 2, groupe_->GRP_Intitule);
        bind(202, 1, cumul_->CT_Code);
        bind(202, 2, cumul_->CT_Intitule);
        bind(202, 3, cumul_->CT_Operande1);

        onLevel(0, lectureDuFichier(groupe_, 1, [this] { return inRange(groupe_->GRP_Code); }));
        onLevel(1, lectureDuFichier(cumul_, 2, [this] {
                    return cumul_->CT_TypeCst == ConstanteCumul &&
                           BSEL_D_CumulDansEnsemble(groupe_->GRP_EnsConstantes.Ensembles,
                                                    cumul_->CT_Operande1);
                }));
    }

private:
    bool composeRangs() override
    {
        setMasque(groupeMasques, export_ ? masqueExport : 0);
        return true;
    }

    File<F_GROUPE> groupe_ = files().add<F_GROUPE>();
    File<F_CST> cumul_ = files().add<F_CST>();
};

} // namespace

void ImprimeCumulsGroupes(const QString& groupe, bool exporte)
{
    OuvreEcran(ecranEditionGroupes, std::make_shared<EditionGroupes>(groupe, exporte));
}

} // namespace ravo
