#include "features/payslips/history/duplicate_printing.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/payslip_pages.h"
#include "core/printing/output/output_files.h"
#include "core/printing/output/spool_bundle.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/payslips/history/history_screen.h"
#include "features/payslips/printing/document_output.h"
#include "toolkit/launcher/launcher.h"

#include <QTemporaryDir>

namespace ravo {

namespace {

constexpr int groupeDates = 202;

class Reimpression : public ContexteEdition {
public:
    Reimpression()
    {
        to_ = dernierJourClos();
        from_ = anneeClose().debut;
        bind(groupeDates, 1, from_);
        bind(groupeDates, 2, to_);
        onValidate(from_, [this](FieldCall& call) { return yesIf(call.value.integer() <= to_); });
        onValidate(to_, [this](FieldCall& call) { return yesIf(call.value.integer() >= from_); });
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
            printDuplicatas(bulletins, false);
    }

    Day from_;
    Day to_;
};

// "0012 DUPONT Marie, 31/01/2026"
QString nameOf(const F_HAFF& bulletin)
{
    const auto fiche = openFile<F_RENSSAL>();
    PrepareCleFichePersonnel(fiche, bulletin.SA_No_Salarie);
    const QString date = FormateDate(bulletin.HA_Date);
    if (!found(SCHERCHER(fiche, 1)))
        return date;
    return identiteSalarie(fiche).simplified() + ", " + date;
}

} // namespace

void printDuplicatas(const std::vector<F_HAFF>& bulletins, bool apercu)
{
    const QTemporaryDir folder;
    if (!folder.isValid())
        return void(
            MAIN_AfficheBoite(Boite::Information, programText(u"BULDOC"), folder.errorString()));
    LiasseDeSpools liasse(folder.filePath("DUPLICATA.SPO"));
    QStringList missing;
    bool anyKept = false;
    for (const F_HAFF& bulletin : bulletins) {
        const auto pages = readDuplicata(bulletin.SA_No_Salarie, bulletin.HA_No_Cloture);
        anyKept |= pages.has_value();
        if (!pages || !liasse.add(*pages))
            missing << nameOf(bulletin);
    }
    if (!anyKept)
        return void(MAIN_AfficheBoite(Boite::Information, programText(u"HBUAUC")));
    if (!missing.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"HBUABI").arg(missing.size()),
                          listeAbregee(missing));
    if (missing.size() == std::ssize(bulletins))
        return;

    const auto [first, last] = std::ranges::minmax(bulletins, {}, &F_HAFF::HA_Date);
    if (std::optional<SpoolFile> spool = liasse.finish())
        produceDocument(std::move(*spool), apercu, programText(u"HBUMEN"),
                        moisDuFichier({first.HA_Date, last.HA_Date}));
    else
        MAIN_AfficheBoite(Boite::Information, programText(u"BULDOC"));
}

void SALIV_L_ReimprimeDuplicata()
{
    LanceEcranEdition<Reimpression>(ecranReimpression,
                                    DroitHistorique::Duplicatas + DroitHistorique::Imprimer);
}

} // namespace ravo
