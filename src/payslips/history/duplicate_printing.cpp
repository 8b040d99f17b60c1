#include "payslips/history/duplicate_printing.h"

#include "datamodel/company/company.h"
#include "payroll/payslips/closed_payslips.h"
#include "payroll/payslips/duplicate_store.h"
#include "payroll/payslips/payslip_pages.h"
#include "payslips/history/history_screen.h"
#include "payslips/printing/document_output.h"
#include "reports/framework/launcher.h"
#include "runtime/dates.h"
#include "runtime/interaction.h"
#include "runtime/texts.h"

#include <QTemporaryDir>

namespace ravo {

namespace {

constexpr int groupeDates = 202;
constexpr int champDebut = 51;
constexpr int champFin = 52;

class Reimpression : public ContexteEdition {
public:
    Reimpression()
    {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        to_ = parametresPaie().PP_Mois_Ouvert ? addDays(month.debut, -1) : month.fin;
        // In the first month of a year, all that is closed belongs to the year before.
        from_ = DonneDatesPeriodeCourante(to_ < DonneDatesPeriodeCourante().debut ? -1 : 0).debut;
        bind(groupeDates, 1, from_);
        bind(groupeDates, 2, to_);
        onValidate(champDebut,
                   [this](FieldCall& call) { return yesIf(call.value.integer() <= to_); });
        onValidate(champFin,
                   [this](FieldCall& call) { return yesIf(call.value.integer() >= from_); });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) {
            call.result = ScreenAnswer::Stay;
            run();
        });
    }

private:
    void run()
    {
        DonneesDePaie donnees;
        std::vector<F_HAFF> bulletins;
        const auto collect = [&] {
            std::ranges::copy_if(
                bulletinsClotures(donnees, salarie->SA_No_Salarie), std::back_inserter(bulletins),
                [this](const F_HAFF& b) { return b.HA_Date >= from_ && b.HA_Date <= to_; });
            return true;
        };
        bool whole = false;
        sousProgression([&] { whole = parcourt(collect); });
        if (whole)
            imprimeDuplicatas(bulletins, false);
    }

    Day from_;
    Day to_;
};

} // namespace

void imprimeDuplicatas(const std::vector<F_HAFF>& bulletins, bool apercu)
{
    const QTemporaryDir folder;
    if (!folder.isValid())
        return void(
            MAIN_AfficheBoite(Boite::Information, programText(u"BULDOC"), folder.errorString()));
    LiasseDeBulletins liasse(folder.filePath("DUPLICATA.SPO"));
    const auto missing = std::ranges::count_if(bulletins, [&](const F_HAFF& bulletin) {
        const auto pages = litDuplicata(bulletin.SA_No_Salarie, bulletin.HA_No_Cloture);
        return !pages || !liasse.ajoute(*pages);
    });
    if (missing == std::ssize(bulletins))
        return void(MAIN_AfficheBoite(Boite::Information, programText(u"HBUAUC")));
    if (missing > 0)
        MAIN_AfficheBoite(Boite::Information, programText(u"HBUABI").arg(missing));

    if (std::optional<SpoolFile> spool = liasse.termine())
        produitLeDocument(std::move(*spool), apercu, true);
    else
        MAIN_AfficheBoite(Boite::Information, programText(u"BULDOC"));
}

void SALIV_L_ReimprimeDuplicata()
{
    LanceEcranEdition<Reimpression>(ecranReimpression,
                                    DroitHistorique::Duplicatas + DroitHistorique::Imprimer);
}

} // namespace ravo
