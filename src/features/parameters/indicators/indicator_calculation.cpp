#include "features/parameters/indicators/indicator_calculation.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/indicators/indicators.h"
#include "core/report-objects/counted_payslips.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/parameters/indicators/indicator_screens.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {
namespace {

constexpr int droitCalcul = 21800;
constexpr int droitEffacement = 24900;

class EcranCalculIndicateurs : public ContexteEdition {
public:
    explicit EcranCalculIndicateurs(bool efface)
    {
        // Whoever had left before this month is no longer one of the staff.
        if (!efface)
            setFiltre([](const F_SAL& candidat, bool) {
                return candidat.SA_Etat_Paie != EtatPaie::HorsPaie &&
                       candidat.SA_Etat_Paie != EtatPaie::Parti;
            });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this, efface](CommandCall&) {
            // The closing has emptied the payslips, whose values would all become 0.
            if (!efface && !parametresPaie().PP_Mois_Ouvert) {
                MAIN_AfficheBoite(Boite::Information,
                                  programText(u"BILCLO").arg(nomDuMoisDePaie()));
                return;
            }
            QStringList refuses;
            int faits = 0;
            sousProgression([&] {
                CalculDesIndicateurs calcul(*this);
                bool kept = true;
                parcourt(
                    [&] {
                        if (efface ? calcul.clear() : calcul.compute())
                            ++faits;
                        else
                            refuses << salarie->SA_Matricule.text().trimmed();
                        return true;
                    },
                    [&] { kept &= calcul.commit(); });
                if (!calcul.commit() || !kept)
                    refuses << programText(u"TPSECH");
            });
            MAIN_AfficheBoite(
                Boite::Information, programText(u"BILFIN").arg(faits),
                refuses.isEmpty() ? QString() : programText(u"BILREF").arg(refuses.join(", ")),
                efface ? QString()
                       : nonCalcules(traitement, salarie->SA_No_Salarie, pickedByHand_));
        });
    }
};

} // namespace

void BILSOC_LanceCalcul(bool efface)
{
    LanceEcranEdition<EcranCalculIndicateurs>(efface ? EcransIndicateurs::Effacement
                                                     : EcransIndicateurs::Calcul,
                                              efface ? droitEffacement : droitCalcul, efface);
}

} // namespace ravo
