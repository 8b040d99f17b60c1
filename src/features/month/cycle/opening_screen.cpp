// The opening of the next month, and of the next payroll year. It takes every employee.
#include "features/month/registration.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/payroll/periods/period_opening.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/session/rights.h"
#include "features/month/batch_screen.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

constexpr int ecranOuverture = 291;
constexpr int ecranPurgeSortants = 380;
constexpr int droitOuverture = 14100;
constexpr int champFinDAnnee = 51;

constexpr int libelleAnnee = 112;
constexpr int libelleTrimestre = 113;
constexpr int libelleMois = 114;

class EcranOuverture : public EcranDeLot {
public:
    EcranOuverture() : EcranDeLot(0, 0)
    {
        traitement.trie = false;
        lanceSansSalarie = true;
        periode_ = LibelleCodeC(finDAnnee()        ? libelleAnnee
                                : finDeTrimestre() ? libelleTrimestre
                                                   : libelleMois);
        bind(groupeLot, 1, nouveauMois_);
        bind(groupeLot, 2, periode_);
        bind(groupeLot, 3, reporterConges_);
        bind(groupeLot, 4, choisirLaPurge_);
        bind(groupeLot, 5, supprimerHonoraires_);
        visibleIf(champFinDAnnee, [] { return finDAnnee() && !EstModeTraitementLot(); });
    }

private:
    void execute(CommandCall&) override
    {
        OptionsOuverture options{.avancement = std::bind_front(&EcranOuverture::avance, this)};
        if (!EstModeTraitementLot()) {
            options.reporterConges = reporterConges_;
            options.supprimerHonoraires = supprimerHonoraires_;
        }
        const bool purges = finDAnnee() && parametresPaie().PP_SupressionSal;
        BilanOuverture bilan{BilanOuverture::Interrompu};
        sousProgression([&] { bilan = openNextMonth(options); },
                        purges ? ecranPurgeSortants : ecranProgression);

        conclut(outcome(bilan));
        // A purge cannot be undone, and nobody has looked at each company's years.
        if (bilan.nouvelleAnnee && !EstModeTraitementLot())
            EMS_G_LanceEcran(choisirLaPurge_ ? ModePurge::AuChoix : ModePurge::AnneesAnciennes);
    }

    static QStringList outcome(const BilanOuverture& bilan)
    {
        QStringList lines{
            programText(textKey(u"OUV", bilan.issue, 1)).replace("%1", duMoisDePaie())};
        if (!bilan.matricule.isEmpty())
            lines << programText(u"OUVMAT").arg(bilan.matricule.trimmed());
        if (bilan.sortantsSupprimes > 0)
            lines << programText(u"OUVSUP").arg(bilan.sortantsSupprimes);
        if (!bilan.sansBulletin.isEmpty())
            lines << programText(u"OUVIMP").arg(nomDuMoisDePaie(-1)) + '\n' +
                         listeAbregee(bilan.sansBulletin);
        if (bilan.issue == BilanOuverture::Ouvert)
            lines << arretsQuiFinissent() << roulementsQuiFinissent();
        if (bilan.nouvelleAnnee)
            lines << semainesDeLAnPasse();
        return lines;
    }

    QString nouveauMois_ = nomDuMoisDePaie(1);
    QString periode_;
    bool reporterConges_ = parametresPaie().PP_ReportConges & reporteLesConges;
    bool choisirLaPurge_ = true; // on its own screen, which asks first
    bool supprimerHonoraires_ = false;
};

} // namespace

void BOUV_G_LanceOuverture()
{
    if (requireRight(droitOuverture))
        LanceEcranEdition<EcranOuverture>(ecranOuverture, 0);
}

void declareOpeningSamples()
{
    declareScreenSample(ecranPurgeSortants, [] {
        EcranOuverture contexte;
        contexte.onField(champTravail, [](FieldCall&) { return Answer::No; });
        WINSTD_OuvreEcranStandard(contexte, ecranPurgeSortants);
    });
}

} // namespace ravo
