// What follows the files of transfers: they are announced, and sent.
#include "features/payments/transfers.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/payments/paid_advances.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/launcher/run_report.h"

#include <QDateTime>
#include <QDir>
#include <QUuid>

namespace ravo {
namespace {

constexpr int messageComptesSansFichier = 5633;

} // namespace

void TObjetVir::TesteSelection(ScreenAnswer& reponse)
{
    const bool written = resultat == ResultatEdition::Faite && writeFichier() && !fichiers_.empty();
    if (written && sortie == Fichier) {
        noteDe(fichiers_[courant_])();
        liste_->relisLesSorties(fichiers_[courant_]);
        verses_.insert(verses_.end(), fichiers_[courant_].begin(), fichiers_[courant_].end());
    }
    sorties_.release();
    if (!written && ecrits_.size() > courant_)
        ecrits_.pop_back(); // what failed was to be the current one
    enSuite_ = relance = written && courant_ + 1 < fichiers_.size();
    if (relance) {
        ++courant_;
        return;
    }
    if (writeFichier() && (fichiers_.empty() || !ecrits_.empty()))
        nomme(RemarquePaiement::SansCompte);
    if (writeFichier() && !ecrits_.empty()) {
        nomme(RemarquePaiement::SansBic);
        if (!written)
            MAIN_AfficheMessage(Boite::Information, messageComptesSansFichier,
                                QString::number(fichiers_.size() - courant_));
        else if (envoie_)
            EnvoieFichiers();
    }
    if (controle_)
        liste_.reset(); // who is not paid does not matter to it
    fichiers_.clear();
    courant_ = 0;
    const std::vector<FichierEcrit> ecrits = std::exchange(ecrits_, {});
    const std::vector<Paiement> verses = std::exchange(verses_, {});
    TObjetEP::TesteSelection(reponse);
    if (!ecrits.empty())
        annonce(ecrits, verses);
}

QString TObjetVir::autresJours() const
{
    QStringList autres;
    if (!liste_) // a screen that is only shown
        return {};
    for (const auto& [jour, paiements] : parJour(liste_->paiements)) {
        QStringList noms;
        for (const Paiement& paiement : paiements)
            noms << matriculeEtNom(paiement.salarie);
        const bool late = std::ranges::all_of(
            paiements, [jour](const Paiement& paiement) { return paiement.prevuLe < jour; });
        if (jour != datePaiement)
            autres << programText(late ? u"PAITOT" : u"PAIAUJ")
                          .arg(FormateDate(jour), quelquesUns(noms));
    }
    return autres.join('\n');
}

// Where the files are, then what they leave to do.
void TObjetVir::annonce(std::span<const FichierEcrit> ecrits, std::span<const Paiement> verses)
{
    QStringList totals{programText(u"NOU06")};
    for (const FichierEcrit& ecrit : ecrits)
        totals << ecrit.resume << "    " + ecrit.nom;
    if (!proposeDeRetenir(verses, datePaiement, totals.join('\n')))
        MAIN_AfficheBoite(Boite::Information, totals.join('\n'));
    if (sortie == Fichier && !isAcompte())
        nommeLesMoisPrecedents();
}

// Those before the ones that were paid: these transfers leave out what they still owe.
void TObjetVir::nommeLesMoisPrecedents() const
{
    const DayNumber enCours = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const DayNumber premier =
        avecHistorique ? std::min(enCours, DonneDebutDeMois(periode().debut)) : enCours;
    const int fonction = traitement.tri.fonction;
    if (const QStringList oublies = moisOublies(premier, fonction); !oublies.isEmpty()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"NETOUB"), listeAbregee(oublies));
        return;
    }
    const DayNumber fin = addDays(premier, -1);
    const QStringList nets = netsARegler({DonneDebutDeMois(fin), fin}, fonction);
    const auto rang = [](DayNumber jour) {
        const CalendarDate date = DateDepuisJour(jour);
        return 12 * date.annee + date.mois;
    };
    if (!nets.isEmpty())
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"NETREG").arg(duMoisDePaie(rang(fin) - rang(enCours))),
                          listeAbregee(nets));
}

// Nothing is lost when the portal does not take one: the files are there to be sent by other means.
ReponseEnLigne TObjetVir::send(const FichierEcrit& ecrit) const
{
    QFile file(productPath(ecrit.nom));
    ReponseEnLigne reponse;
    if (!file.open(QIODevice::ReadOnly))
        reponse = {.issue = IssueEnvoi::SansService, .motif = file.errorString()};
    else
        reponse = TKelmPiloteEBics().EnvoieOrdre({.sepa = format == Sepa,
                                                  .essai = sortie == Essai,
                                                  .fichier = QFileInfo(ecrit.nom).fileName(),
                                                  .banque = ecrit.bic},
                                                 QString::fromUtf8(file.readAll()));
    if (!reponse)
        reponse.conserve = ecrit.nom;
    return reponse;
}

// What a bank has refused does not keep the others from being sent, and is sent again alone. What
// had no answer may have been received, so it is not.
void TObjetVir::EnvoieFichiers() const
{
    for (std::vector<FichierEcrit> toSend = ecrits_; !toSend.empty();) {
        QStringList outcomes;
        std::vector<FichierEcrit> refused;
        bool reachable = true, accepted = true;
        ReponseEnLigne reponse;
        for (const FichierEcrit& ecrit : toSend) {
            reponse = reachable ? send(ecrit) : ReponseEnLigne();
            accepted &= bool(reponse);
            reachable &= reponse || reponse.issue == IssueEnvoi::Refuse;
            if (reponse.issue == IssueEnvoi::Refuse || reponse.issue == IssueEnvoi::SansService)
                refused.push_back(ecrit);
            constexpr std::array outcome{u"PAIACC", u"PAIREF", u"PAIINJ", u"PAINON"};
            outcomes << QString("%1 : %2 %3")
                            .arg(ecrit.nom, programText(outcome.at(int(reponse.issue))),
                                 reponse.motif)
                            .trimmed();
        }
        if (accepted || ecrits_.size() == 1)
            return showReponse(reponse);
        const QString text = outcomes.join('\n');
        if (refused.empty())
            return void(MAIN_AfficheBoite(Boite::Information, text));
        if (MAIN_AfficheBoite(Boite::Question, text, programText(u"PAIREN")) != Reponse::Oui)
            return;
        toSend = std::move(refused);
    }
}

} // namespace ravo
