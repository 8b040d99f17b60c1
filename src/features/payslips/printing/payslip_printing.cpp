#include "features/payslips/printing/payslip_printing.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/payslips/payslip_run.h"
#include "core/platform/switches.h"
#include "core/printing/output/output_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/payslips/printing/document_output.h"
#include "features/payslips/printing/staff_reports.h"
#include "toolkit/common/outdated_payslips.h"
#include "toolkit/common/pending_advances.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/preview/pdf.h"

namespace ravo {

namespace {

constexpr int droitEdition = commandeEditionBulletins * 100;
constexpr int droitProvisoires = 11759;
constexpr int groupeEdition = 210;

// Those whom a calculation could not store stay to be calculated, and are refused afterwards.
bool acceptsAnomalies(const BilanCalcul& bilan)
{
    if (bilan.avecAnomalies.isEmpty())
        return true;
    if (EstModeTraitementLot()) {
        AjouteLigneJournalEdition(LigneJournal::ErreursDeCalcul,
                                  listeAbregee(bilan.avecAnomalies, " "));
        return false;
    }
    return MAIN_AfficheBoite(Boite::Question,
                             programText(u"BULANO").arg(listeAbregee(bilan.avecAnomalies, " ")),
                             programText(u"BULAN2")) == Reponse::Oui;
}

// The folder of this employee's own PDF file; none when he goes with the others.
QString folderFor(FileOwner& owner, SortieBulletin sortie, const QString& folder)
{
    if (sortie != SortieBulletin::Imprimante)
        return sortie == SortieBulletin::Pdf ? folder : QString();
    TBaseF& set = employeeSet(owner);
    const bool paperless = LIRE_SAL(set, ownerFile<F_SAL>(owner)->SA_No_Salarie, LireSal::Fiche) &&
                           set.add<F_RENSSAL>()->FP_BulletinDematerialise;
    return paperless ? folder : QString();
}

Patience showing(QStringView label)
{
    return [text = programText(label)](int done, int total) {
        return interaction().showProgress(text, done, total);
    };
}

BilanEdition deliver(EditionDesBulletins& edition, SortieBulletin sortie, const QString& sujet = {})
{
    std::optional<SpoolFile> document = edition.document();
    const bool produced = document && produceDocument(std::move(*document),
                                                      sortie == SortieBulletin::Apercu, {}, sujet);
    const BilanEdition bilan = edition.commit(produced, showing(u"BULENR"));
    interaction().endProgress();
    return bilan;
}

void report(const BilanEdition& bilan, const QString& folder)
{
    if (bilan.edites == 0 && bilan.refus.isEmpty() && bilan.dejaPayes.isEmpty())
        return;
    QStringList details = bilan.refus;
    if (!bilan.dejaPayes.isEmpty())
        details.prepend(programText(u"BULDEJ").arg(listeAbregee(bilan.dejaPayes, ", ")));
    const QString count = bilan.edites > 1 ? programText(u"BULFIN").arg(bilan.edites)
                                           : programText(bilan.edites ? u"BULFI1" : u"BULFI0");
    MAIN_AfficheBoite(Boite::Information, count,
                      bilan.pdf > 0 ? programText(u"BULFID").arg(folder) : QString(),
                      listeAbregee(details));
}

class EcranEditionBulletins : public ContexteEdition {
public:
    EcranEditionBulletins()
    {
        unSeulDocument = false; // a payslip is printed once its page is
        bind(groupeEdition, 1, sortie_);
        bind(groupeEdition, 2, folder_);
        bind(groupeEdition, 3, calculatesFirst_);
        bind(groupeEdition, 4, skipsIssued_);
        onValidate(sortie_, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(folder_,
                  [this] { return sortie_ != SortieBulletin::Apercu && !EstModeTraitementLot(); });
        setFiltre([this](const F_SAL& candidat, bool messages) {
            return BCAL_G_FiltreSalarie(candidat, false, messages) &&
                   !(skipsIssued_ && candidat.SA_Etat_Paie == EtatPaie::ACloturer);
        });
        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall& call) {
            if (sortie_ == SortieBulletin::Apercu || !folder().isEmpty())
                return Check::GoOn;
            MAIN_AfficheBoite(Boite::Information, programText(u"BULSAN"));
            return call.stay();
        });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall& call) {
            if (!run())
                call.result = ScreenAnswer::Redisplay;
        });
    }

private:
    // Each company of a group has its own.
    QString folder() const
    {
        return EstModeTraitementLot() ? dossierDesBulletinsPdf() : folder_.trimmed();
    }

    // All that are to be calculated, or only those that have just been sent back.
    bool calculate(const std::set<int>& remis)
    {
        if (!calculatesFirst_ && remis.empty())
            return true;
        ContexteLot lot;
        CalculParLot calcul(*this, lot, {.ignorerCalcules = true});
        bool whole = false;
        sousProgression([&] {
            whole = parcourt(
                [&] {
                    if (calculatesFirst_ || remis.contains(salarie->SA_No_Salarie))
                        calcul.BCAL_G_CalculeSalarie();
                    return true;
                },
                [&] { calcul.commit(); });
            calcul.commit();
        });
        return whole && acceptsAnomalies(calcul.finish());
    }

    bool acceptsAdvances()
    {
        const std::set<int> pending = employeesWithPendingAcompte();
        QStringList names;
        const auto name = [&] {
            if (pending.contains(salarie->SA_No_Salarie))
                names << identiteSalarie(salarie);
            return true;
        };
        bool whole = pending.empty();
        if (!whole)
            sousProgression([&] { whole = parcourt(name); });
        return whole && acceptsPendingAdvances(names);
    }

    // True when nothing is left to do on this screen.
    bool run()
    {
        if (!acceptsAdvances())
            return false;
        const std::optional<BulletinsTries> perimes = sortBulletinsPerimes(*this, calculatesFirst_);
        if (!perimes || !calculate(perimes->remis))
            return false;
        EditionDesBulletins edition(*this, pdfOfSpool);
        bool whole = false;
        sousProgression(
            [&] {
                whole = parcourt([&] {
                    return perimes->ecartes.contains(salarie->SA_No_Salarie) ||
                           edition.passeLeDejaPaye() ||
                           edition.prepare(folderFor(*this, sortie_, folder()));
                });
                edition.attendLesPdf([&, label = programText(u"BULCON")](int done, int total) {
                    return whole && progression.avance(done, total, label);
                });
            },
            ParametrePresent(u"/NODEFILEMENT") ? ecranImpressionSansDefilement : ecranImpression);
        // After a stop nothing is printed, but the files that were written count.
        const BilanEdition bilan = whole ? deliver(edition, sortie_) : edition.commit(false);
        report(bilan, folder());
        return whole && bilan.edites + bilan.dejaPayes.size() > 0 && bilan.refus.isEmpty();
    }

    // A run on several companies would wait at the preview of each.
    SortieBulletin sortie_ =
        EstModeTraitementLot() ? SortieBulletin::Imprimante : SortieBulletin::Apercu;
    QString folder_ = dossierDesBulletinsPdf();
    bool calculatesFirst_ = parametresPaie().PP_ModeCalculEditionBulletin != 0;
    bool skipsIssued_ = false;
};

// Payslips to be read over: they are stamped as drafts, and printing them changes nothing.
class EcranBulletinsProvisoires : public ContexteEdition {
public:
    EcranBulletinsProvisoires()
    {
        setFiltre([](const F_SAL& candidat, bool messages) {
            return BCAL_G_FiltreSalarie(candidat, false, messages);
        });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this](CommandCall&) { run(); });
    }

private:
    void run()
    {
        EditionDesBulletins edition(*this);
        bool whole = false;
        sousProgression([&] { whole = parcourt([&] { return edition.prepare(); }); },
                        ecranImpression);
        std::optional<SpoolFile> document = whole ? edition.document() : std::nullopt;
        if (const QStringList refus = edition.commit(false).refus; !refus.isEmpty())
            MAIN_AfficheBoite(Boite::Information, listeAbregee(refus));
        if (document)
            produceDocument(std::move(*document), true, programText(u"BULPRO"));
    }
};

} // namespace

void BCUM_E_ImprimeBulletinObjets(GenreEdition genre)
{
    if (genre == GenreEdition::Cumuls)
        startEditionDesCumuls();
    else if (genre == GenreEdition::Acomptes)
        startEditionDesAcomptes();
    else if (genre == GenreEdition::Provisoires)
        LanceEcranEdition<EcranBulletinsProvisoires>(ecranBulletinsProvisoires, droitProvisoires);
    else
        LanceEcranEdition<EcranEditionBulletins>(ecranEditionBulletins, droitEdition);
}

bool BCUM_E_ImprimeBulletinSelon(FileOwner& fichiers, SortieBulletin sortie)
{
    const File<F_SAL> salarie = ownerFile<F_SAL>(fichiers);
    if (!requireRight(droitEdition, salarie->SA_Confidentialite) ||
        !BCAL_G_FiltreSalarie(*salarie, false, true))
        return false;
    if (!checkBulletin(salarie))
        return false;
    if (employeesWithPendingAcompte().contains(salarie->SA_No_Salarie) &&
        !acceptsPendingAdvances({identiteSalarie(salarie)}))
        return false;
    if (salarie->SA_Etat_Paie == EtatPaie::ACalculer) {
        ContexteLot lot;
        CalculParLot calcul(fichiers, lot, {.ignorerCalcules = true});
        calcul.BCAL_G_CalculeSalarie();
        if (!acceptsAnomalies(calcul.finish()))
            return false;
    }

    const QString folder = dossierDesBulletinsPdf();
    EditionDesBulletins edition(fichiers, pdfOfSpool);
    edition.prepare(folderFor(fichiers, sortie, folder));
    const QString mois = moisDuFichier(SocieteCourante->DonnePAI().DonneMoisDePaie());
    const BilanEdition bilan = deliver(edition, sortie, nomComplet(*salarie) + ' ' + mois);
    if (bilan.pdf > 0 || !bilan.refus.isEmpty())
        report(bilan, folder);
    return bilan.edites > 0;
}

} // namespace ravo
