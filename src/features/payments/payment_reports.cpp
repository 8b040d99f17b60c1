#include "features/payments/payment_reports.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/employees/entered_amounts.h"
#include "core/payroll/employees/past_elsewhere.h"
#include "core/payroll/periods/advances.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/payments/accounting/entry_report.h"
#include "features/payments/paid_advances.h"
#include "features/payments/paying_account.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/pending_advances.h"

#include <QDir>

namespace ravo {
namespace {

enum Commande { ChoisirCompte = 233, ModifierCompte = 236 };
enum Champ { CompteDesPaiements = 810, Salaires = 812 };
enum Bloc { Groupe = 1, Ligne, TotalGroupe, Total };
enum Message {
    SansHistorique = 5620,
    SansTresorerie = 5622,
    SansCollectif = 5624,
    SansDate,
    NonNotes = 5638,
    ChequesEnTrop = 5646,
};
constexpr int ecrituresEcrites = 389;
constexpr int tableDesModes = 65;
constexpr int tableDesMois = 4;
const QString fichierDuPont = "TRANSFERT/PONTCPT.PNM";

bool noteLesSorties(std::span<const Paiement> paiements, Voie voie, DayNumber date)
{
    FileOwner apart;
    Transaction transaction;
    for (const Paiement& paiement : paiements) {
        if (!oublieSorties(apart, paiement.remplace))
            return false;
    }
    for (const Paiement& paiement : paiements) {
        for (const PartDePaiement& part : paiement.parts) {
            if (!noteSortie(apart, part.piece, voie,
                            {.montant = part.montant,
                             .date = date,
                             .banque = paiement.banque,
                             .emetteur = paiement.emetteur}))
                return false;
        }
    }
    return transaction.commit();
}

double sumOf(std::span<const Paiement> paiements)
{
    return sansBruit(std::accumulate(
        paiements.begin(), paiements.end(), 0.0,
        [](double sum, const Paiement& paiement) { return sum + paiement.montant; }));
}

// Calls `use` with those of each paying account. They are sorted by account.
template <typename Use>
void forEachEmetteur(std::span<const Paiement> paiements, const Use& use)
{
    while (!paiements.empty()) {
        const auto last = std::ranges::find_if(paiements, [&](const Paiement& paiement) {
            return paiement.emetteur != paiements.front().emetteur;
        });
        const std::size_t count = std::size_t(last - paiements.begin());
        use(paiements.first(count));
        paiements = paiements.subspan(count);
    }
}

bool unBulletinEstEdite()
{
    return parametresPaie().PP_Mois_Ouvert && anyRecord<F_SAL>([](const F_SAL& salarie) {
               return salarie.SA_Etat_Paie == EtatPaie::ACloturer;
           });
}

} // namespace

QString dateSurSix(DayNumber jour)
{
    const CalendarDate date = DateDepuisJour(jour);
    return QString("%1%2%3")
        .arg(date.jour, 2, 10, QChar(u'0'))
        .arg(date.mois, 2, 10, QChar(u'0'))
        .arg(date.annee % 100, 2, 10, QChar(u'0'));
}

bool TObjetPaiements::isAcompte() const
{
    using namespace GenreEdition;
    return genre == EtatDesAcomptes || genre == ChequesAcomptes || genre == VirementsAcomptes ||
           genre == PontBancaireAcomptes;
}

std::set<int> TObjetPaiements::modes() const
{
    return {ModePaiement::Virement};
}

void TObjetPaiements::CreeEnvironnement()
{
    TObjetEditionCalculee::CreeEnvironnement();
    datePaiement = DonneDateDuJour();
    // Once the next month is open, nobody can be paid for it until a payslip is printed.
    if (!isAcompte() && !isPremierMois() && !unBulletinEstEdite()) {
        avecHistorique = true;
        bulletinEnCours = false;
        proposeLeMoisClos();
    }
}

void TObjetPaiements::EnregistreGestionnaires()
{
    bind("bulletinEnCours", bulletinEnCours);
    bind("avecHistorique", avecHistorique);
    bind("acompte", acompte);
    bind("datePaiement", datePaiement);
    bind("compteUnique", compteUnique);
    bind("titreCompte", titreCompte_);
    visibleIf(FieldKey::value(acompte), [this] { return isAcompte(); });
    visibleIf(Salaires, [this] { return !isAcompte(); });
    enabledIf(CompteDesPaiements, [this] { return compteUnique; });
    onValidate(compteUnique, [](FieldCall&) { return Answer::YesRedisplay; });
    onValidate(avecHistorique, [this](FieldCall& call) {
        if (!call.changed())
            return Answer::YesRedisplay;
        const std::optional<ChoixAvant> avant = std::exchange(avant_, std::nullopt);
        if (call.value.integer() != 0 && modePeriode != ModePeriode::Dates) {
            avant_ = {modePeriode, bulletinEnCours, {}};
            proposeLeMoisClos();
            avant_->propose = periode();
        } else if (call.value.integer() == 0 && avant && avant->propose == periode()) {
            modePeriode = avant->mode;
            bulletinEnCours = avant->enCours;
            CalculePeriodeParDefaut();
        }
        return Answer::YesRedisplay;
    });
    onValidate(datePaiement, [](FieldCall& call) {
        if (typedDate(call) != 0)
            return Answer::Yes;
        MAIN_AfficheMessage(Boite::Information, SansDate);
        return Answer::No;
    });

    bindRecord(paiement_.salarie, "paye");
    bind("montant", paiement_.montant);
    bind("banqueSalarie", paiement_.compte.banque);
    bind("guichetSalarie", paiement_.compte.guichet);
    bind("ibanSalarie", iban_);
    bind("bicSalarie", paiement_.compte.rib.Bic);
    bind("banqueEmetteur", emetteur_.banque);
    bind("tireSur", tireSur_);
    bind("guichetEmetteur", emetteur_.guichet);
    bind("titulaireEmetteur", emetteur_.titulaire);
    bind("ibanEmetteur", ibanEmetteur_);
    bind("modePaiement", modeEnLettres_);
    bind("autreMode", autreMode_);
}

// The current month once it is closed, if only for one employee; before that, the one before it in
// place of the open payslips.
void TObjetPaiements::proposeLeMoisClos()
{
    Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    bool clos = false;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
        clos |= salarie.SA_Cloture & IndicateurCloture::MensuelleDue;
    if (!clos) {
        mois.fin = addDays(mois.debut, -1);
        mois.debut = DonneDebutDeMois(mois.fin);
        bulletinEnCours = false;
    }
    modePeriode = ModePeriode::Dates;
    setPeriode(mois);
}

bool TObjetPaiements::EvenementCommande(int commande)
{
    if (commande != ChoisirCompte && commande != ModifierCompte)
        return false;
    if (commande == ChoisirCompte || !compteChoisi_)
        chooseCompte();
    if (commande == ModifierCompte && compteChoisi_)
        editCompteEmetteur(compte_);
    return true;
}

void TObjetPaiements::chooseCompte()
{
    FileOwner apart;
    QString code;
    if (!hasCode(ChoisitCodeParNature(
            {.owner = apart, .nature = NatureCode::CompteSociete, .code = code, .liste = true})))
        return;
    compte_ = *apart.files().add<F_RIB>();
    compteChoisi_ = CompteEmetteur{compte_.ET_Code, compte_.RI_Numero};
    compteUnique = true;
    titreCompte_ =
        QString("%1  %2").arg(compte_.RI_NomBanque.text(), compte_.RI_LibelleCompte.text());
}

Lancement TObjetPaiements::LanceImpression()
{
    if (TObjetEditionCalculee::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    if (!isAcompte() && !bulletinEnCours && !avecHistorique) {
        MAIN_AfficheMessage(Boite::Information, SansHistorique);
        return Lancement::Arret;
    }
    if (compteUnique && !compteChoisi_)
        chooseCompte();
    return compteUnique && !compteChoisi_ ? Lancement::Arret : Lancement::Continue;
}

bool TObjetPaiements::composeRangs()
{
    liste_ = std::make_shared<ListeDesPaiements>(
        OptionsPaiements{.modes = modes(),
                         .acompte = isAcompte() ? std::optional(acompte) : std::nullopt,
                         .bulletinEnCours = bulletinEnCours,
                         .historique = avecHistorique,
                         .periode = periode(),
                         .compteUnique = compteUnique ? compteChoisi_ : std::nullopt,
                         .voie = voie()});
    if (!parcourt([this](const LigneSelection& ligne) { liste_->add(ligne.salarie); }))
        return false;
    if (voie() == Voie::Paiement && !liste_->noteCompensations())
        return false;
    liste_->sort();
    const bool nobody = liste_->paiements.empty() && liste_->dejaSortis.empty();
    if (!liste_->dejaSortis.empty())
        gardeLeReste();
    if (voie())
        confirmeLesAutresModes();
    if (!nobody && liste_->paiements.empty())
        return false;
    if (!liste_->paiements.empty() && !composePaiements())
        return false;
    // Or the first box would say that there is nothing to print, and not why.
    return !sansRang() || !nommeLesNonPayes();
}

bool TObjetPaiements::refait(std::span<const Paiement> paiements) const
{
    const bool paie = voie() == Voie::Paiement;
    DayNumber last = 0;
    for (const Paiement& paiement : paiements)
        last = std::max(last, paiement.sortiLe);
    QStringList comptes;
    forEachEmetteur(paiements, [&](std::span<const Paiement> deUnCompte) {
        comptes << resume(deUnCompte, sumOf(deUnCompte));
    });
    return MAIN_AfficheBoite(
               Boite::Avertissement, programText(paie ? u"NOU08" : u"NOU12").arg(FormateDate(last)),
               comptes.join('\n'), programText(paie ? u"NOU09" : u"NOU13")) == ouiMalgreTout;
}

void TObjetPaiements::gardeLeReste()
{
    const std::vector<Paiement>& sortis = liste_->dejaSortis;
    // A bank may have refused its file, and another one not.
    if (refait(sortis)) {
        const bool several =
            voie() == Voie::Paiement && sortis.front().emetteur != sortis.back().emetteur;
        std::vector<CompteEmetteur> again;
        forEachEmetteur(sortis, [&](std::span<const Paiement> deUnCompte) {
            if (!several || refait(deUnCompte))
                again.push_back(deUnCompte.front().emetteur);
        });
        liste_->refais(again);
    }
    if (voie() == Voie::Paiement)
        confirmeLesDifferences();
}

QStringList TObjetPaiements::partsEnDoute(Doute doute) const
{
    QStringList lignes;
    for (const Paiement& paiement : liste_->paiements) {
        for (const PartDePaiement& part : paiement.parts) {
            if (part.doute == doute)
                lignes << QString("%1 : %2 €")
                              .arg(designation(paiement.salarie), formatAmount(part.montant));
        }
    }
    return lignes;
}

void TObjetPaiements::ecarteLesParts(Doute doute)
{
    for (Paiement& paiement : liste_->paiements) {
        std::erase_if(paiement.parts, [&](const PartDePaiement& part) {
            const bool leaves = part.doute == doute;
            if (leaves)
                paiement.montant = sansBruit(paiement.montant - part.montant);
            return leaves;
        });
    }
    std::erase_if(liste_->paiements,
                  [](const Paiement& paiement) { return paiement.parts.empty(); });
}

void TObjetPaiements::confirmeLesDifferences()
{
    const QStringList changes = partsEnDoute(Doute::Difference);
    if (!changes.isEmpty() &&
        MAIN_AfficheBoite(Boite::Question, programText(u"NOU10"), quelquesUns(changes),
                          programText(u"NOU11")) != Reponse::Oui)
        ecarteLesParts(Doute::Difference);
}

void TObjetPaiements::confirmeLesAutresModes()
{
    const QStringList autres = partsEnDoute(Doute::AutreMode);
    if (!autres.isEmpty() &&
        MAIN_AfficheBoite(Boite::Avertissement, programText(u"NOU15"), quelquesUns(autres),
                          programText(voie() == Voie::Paiement ? u"NOU16" : u"NOU17")) !=
            ouiMalgreTout)
        ecarteLesParts(Doute::AutreMode);
}

bool TObjetPaiements::reserve(std::span<const Paiement> paiements)
{
    sorties_ = ReserveSorties();
    if (!sorties_)
        return false;
    const RemarquesPaiement changes = liste_->changesDepuis(paiements);
    if (!changes.empty())
        sorties_.release();
    return !name(RemarquePaiement::Change, changes);
}

std::function<void()> TObjetPaiements::noteDe(std::vector<Paiement> paiements) const
{
    // The pages of a preview may be printed once another company is open.
    return [paiements = std::move(paiements), voie = *voie(), date = datePaiement.get(),
            societe = GSOC_CheminBase()] {
        if (GSOC_CheminBase() != societe)
            return;
        if (!noteLesSorties(paiements, voie, date))
            MAIN_AfficheMessage(Boite::Information, NonNotes);
    };
}

void TObjetPaiements::TesteSelection(ScreenAnswer&)
{
    sorties_.release();
    nommeLesNonPayes();
}

bool TObjetPaiements::nommeLesNonPayes()
{
    using enum RemarquePaiement::Motif;
    if (liste_ && liste_->concerneQuelquun())
        liste_->prends(Parti);
    bool told = false;
    for (const RemarquePaiement::Motif motif :
         {NonEdite, SansNet, Cloture, AutreMoyen, Parti, DejaVerse, AcompteNonRetenu, TropPaye,
          TropComptabilise})
        told |= nomme(motif);
    liste_.reset();
    return told;
}

bool TObjetPaiements::nomme(RemarquePaiement::Motif motif)
{
    const int message = motif == RemarquePaiement::Parti ? RemarquePaiement::SansNet : motif;
    return liste_ && name(message, liste_->prends(motif));
}

bool TObjetPaiements::name(int message, const RemarquesPaiement& salaries)
{
    if (!salaries.empty())
        MAIN_AfficheMessage(Boite::Information, message, quelquesUns(designations(salaries)));
    return !salaries.empty();
}

bool TObjetPaiements::confirmeLesMois(std::span<const Paiement> paiements) const
{
    // Without a window there is nobody to ask.
    if (!fenetre.ouvreEcran)
        return true;
    if (!acceptsPendingAdvances(designations(liste_->prends(RemarquePaiement::AcompteNonRetenu))))
        return false;
    std::map<DayNumber, double> clotures;
    for (const Paiement& paiement : paiements) {
        for (const PartDePaiement& part : paiement.parts) {
            if (part.piece.bulletin != DateSansFin)
                clotures[DonneDebutDeMois(part.piece.bulletin)] += part.montant;
        }
    }
    const DayNumber premier = clotures.empty() ? SocieteCourante->DonnePAI().DonneMoisDePaie().debut
                                               : clotures.begin()->first;
    if (!isAcompte() && isBefore(datePaiement, premier) &&
        MAIN_AfficheBoite(Boite::Question, programText(u"NOU14").arg(FormateDate(datePaiement))) !=
            Reponse::Oui)
        return false;
    QStringList months;
    for (const auto& [debut, total] : clotures) {
        const CalendarDate mois = DateDepuisJour(debut);
        if (sansBruit(total) != 0)
            months << programText(u"NOU03")
                          .arg(LibelleCodeTable(tableDesMois, mois.mois + 1).trimmed())
                          .arg(mois.annee)
                          .arg(formatAmount(total));
    }
    return months.size() < 2 ||
           MAIN_AfficheBoite(Boite::Question, programText(u"NOU02"), months.join('\n'),
                             programText(u"NOU04")) == Reponse::Oui;
}

QString TObjetPaiements::resume(std::span<const Paiement> paiements, double total) const
{
    FileOwner apart;
    const CompteEmetteur& emetteur = paiements.front().emetteur;
    const F_RIB compte = readCompte(apart, emetteur).value_or(F_RIB());
    const auto site = apart.files().add<F_ETA>();
    QStringList sites;
    for (const Paiement& paiement : paiements) {
        const QString& code = paiement.emetteur.etablissement;
        const QString titre =
            ChercheEtablissement(site, code) ? site->ET_Intitule.text().trimmed() : code.trimmed();
        if (!sites.contains(titre))
            sites << titre;
    }
    QString name = sites.join(", ");
    if (!compte.RI_NomBanque.isBlank())
        name += ", " + compte.RI_NomBanque.text().trimmed();
    return programText(u"NOU05").arg(name).arg(paiements.size()).arg(formatAmount(total));
}

void TObjetPaiements::display(const Paiement& paiement)
{
    paiement_ = paiement;
    iban_ = paiement.compte.iban;
    const auto label = [](int mode) { return LibelleCodeTable(tableDesModes, mode + 1).trimmed(); };
    modeEnLettres_ = label(paiement.mode);
    autreMode_ = paiement.mode == paiement.modeDeLaFiche
                     ? QString()
                     : programText(u"PAIMOD").arg(label(paiement.modeDeLaFiche));
}

std::optional<F_RIB> TObjetPaiements::readCompte(FileOwner& owner,
                                                 const CompteEmetteur& emetteur) const
{
    return compteUnique && emetteur == compteChoisi_ ? compte_
                                                     : readCompteEmetteur(owner, emetteur);
}

void TObjetPaiements::showEmetteur(const CompteEmetteur& emetteur)
{
    FileOwner apart;
    const auto compte = readCompte(apart, emetteur);
    emetteur_ = compte ? compteDe(apart, *compte) : CompteBancaire{};
    ibanEmetteur_ = emetteur_.iban;
    tireSur_ = emetteur_.banque.trimmed().isEmpty() ? QString()
                                                    : programText(u"PAITIR").arg(emetteur_.banque);
    readEtablissement(emetteur.etablissement);
    if (compteUnique) // it pays for all the sites
        etablissement->ET_Intitule = parametresSociete().PS_Raison;
}

// --- The statement

void TObjetEP::EnregistreGestionnaires()
{
    TObjetPaiements::EnregistreGestionnaires();
    bind("montantTotal", montantTotal_);
    bind("nombre", nombre_);
    for (int mode = 0; mode < ModePaiement::Nombre; ++mode) {
        bind(QString("mode%1").arg(mode), modesChoisis_[mode]);
        bind(QString("libelleMode%1").arg(mode),
             libellesDesModes_[mode] = LibelleCodeTable(tableDesModes, mode + 1).trimmed());
    }
}

std::set<int> TObjetEP::modes() const
{
    std::set<int> chosen;
    for (int mode = 0; mode < ModePaiement::Nombre; ++mode) {
        if (modesChoisis_[mode])
            chosen.insert(mode);
    }
    return chosen;
}

void TObjetEP::composeGroupe(std::span<const Paiement> paiements)
{
    const Paiement& first = paiements.front();
    addRang(Groupe, [this, first] {
        display(first);
        showEmetteur(first.emetteur);
    });
    double total = 0;
    for (const Paiement& paiement : paiements) {
        addRang(Ligne, [this, paiement] { display(paiement); });
        total += paiement.montant;
    }
    addRang(TotalGroupe, [this, total = sansBruit(total), count = int(paiements.size())] {
        montantTotal_ = total;
        nombre_ = count;
    });
}

bool TObjetEP::composePaiements()
{
    const std::vector<Paiement>& all = liste_->paiements;
    const auto key = [](const Paiement& paiement) {
        return std::pair(paiement.mode, paiement.emetteur);
    };
    double total = 0;
    for (auto first = all.begin(); first != all.end();) {
        const auto last = std::find_if(first, all.end(),
                                       [&](const Paiement& p) { return key(p) != key(*first); });
        composeGroupe({first, last});
        total = std::accumulate(first, last, total, [](double sum, const Paiement& paiement) {
            return sum + paiement.montant;
        });
        first = last;
    }
    addRang(Total, [this, total = sansBruit(total), count = int(all.size())] {
        montantTotal_ = total;
        nombre_ = count;
    });
    return true;
}

// --- Cheques

void TObjetChe::EnregistreGestionnaires()
{
    TObjetPaiements::EnregistreGestionnaires();
    bind("disposition", disposition);
    bind("lieu", lieu);
    bind("montantEnChiffres", chiffres_);
    bind("montantEnLettres", premiereLigne_);
    bind("suiteEnLettres", secondeLigne_);
}

Lancement TObjetChe::LanceImpression()
{
    constexpr int ecranParametres = 389;
    constexpr int imprimer = 150;
    if (TObjetPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    masque = disposition == 0 ? "ChqEur1" : "ChqEur2";
    if (lieu.isEmpty())
        lieu = parametresSociete().PS_Adr.Commune;
    return disposition != 0 || !fenetre.ouvreEcran ||
                   fenetre.ouvreEcran(ecranParametres) == imprimer
               ? Lancement::Continue
               : Lancement::Arret;
}

QString entreAsterisques(QString texte, int largeur)
{
    for (bool before = true; texte.size() < largeur; before = !before)
        texte = before ? u'*' + texte : texte + u'*';
    return texte;
}

// A preview may stay open for long: whoever was paid meanwhile is named, and not noted again.
std::function<void()> TObjetChe::noteDesCheques() const
{
    return [liste = liste_, date = datePaiement.get(), societe = GSOC_CheminBase()] {
        if (GSOC_CheminBase() != societe)
            return;
        Reservation sorties = ReserveSorties();
        std::vector<Paiement> cheques = liste->paiements;
        const RemarquesPaiement changes = liste->changesDepuis(cheques);
        std::erase_if(cheques, [&](const Paiement& cheque) {
            return std::ranges::any_of(changes, [&](const RemarquePaiement& change) {
                return change.salarie.SA_No_Salarie == cheque.salarie.SA_No_Salarie;
            });
        });
        const bool noted = noteLesSorties(cheques, Voie::Paiement, date);
        sorties.release();
        if (!noted)
            MAIN_AfficheMessage(Boite::Information, NonNotes);
        name(ChequesEnTrop, changes);
        if (noted)
            proposeDeRetenir(cheques, date, {});
    };
}

bool TObjetChe::composePaiements()
{
    constexpr int widthInFigures = 14;
    constexpr int widthInWords = 60;
    std::erase_if(liste_->paiements,
                  [](const Paiement& paiement) { return paiement.montant <= 0; });
    if (!confirmeLesMois(liste_->paiements))
        return false;
    // They pay once they are on paper, not while they are only shown. Those of several companies
    // are printed together, when each is closed.
    ecoute = [note = noteDesCheques(), printed = false](NotificationImpression& news) mutable {
        const bool now = news.code == CodeNotification::Imprime && !EstModeTraitementLot();
        if (now && !std::exchange(printed, true))
            note();
    };
    for (const Paiement& paiement : liste_->paiements) {
        addRang(
            1,
            [this, paiement] {
                display(paiement);
                showEmetteur(paiement.emetteur);
                LIRE_SAL(files(), paiement.salarie.SA_No_Salarie, LireSal::Fiche);
                chiffres_ = entreAsterisques(
                    formatAmount(paiement.montant, parametresPaie().PP_NbDecimales_Montant, false),
                    widthInFigures);
                const QString words = SOMLET_MontantEnLettres(paiement.montant);
                premiereLigne_ = SOMLET_LigneCheque(words, widthInWords, 1);
                secondeLigne_ = SOMLET_LigneCheque(words, widthInWords, 2);
            },
            true);
    }
    return true;
}

void TObjetChe::TesteSelection(ScreenAnswer& reponse)
{
    QStringList totals;
    if (resultat == ResultatEdition::Faite && liste_) {
        forEachEmetteur(liste_->paiements, [&](std::span<const Paiement> deUnCompte) {
            totals << resume(deUnCompte, sumOf(deUnCompte));
        });
        if (EstModeTraitementLot())
            noteDe(liste_->paiements)();
    }
    TObjetPaiements::TesteSelection(reponse);
    if (!totals.isEmpty())
        MAIN_AfficheBoite(Boite::Information, programText(u"NOU07"), totals.join('\n'));
}

// --- The bridge to the accounting program

void TObjetLB::EnregistreGestionnaires()
{
    TObjetPaiements::EnregistreGestionnaires();
    bind("journal", journal_);
    bind("dateEcriture", date_);
    bind("compte", ligne_.compte);
    bind("marque", ligne_.marque);
    bind("auxiliaire", ligne_.auxiliaire);
    bind("reference", reference_);
    bind("libelle", ligne_.libelle);
    bind("sens", ligne_.sens);
    bind("montant", ligne_.montant);
    bind("axe", axe_);
}

Lancement TObjetLB::LanceImpression()
{
    if (TObjetPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    QDir().mkpath(productPath("TRANSFERT"));
    output = {.code = destination_code::Export, .fileName = fichierDuPont, .nameGiven = true};
    return Lancement::Continue;
}

void TObjetLB::add(const Ligne& ligne)
{
    addRang(2, [this, ligne] { ligne_ = ligne; });
}

// An advance goes to the account from which the entries of the payslips take it back.
QString TObjetLB::compteDesAcomptes()
{
    const auto rubriques = files().add<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    const QString code = QString::number(rubriques->RU_Rubrique);
    for (const PieceEcriture& modele : lisModeles(files())) {
        for (const LigneEcriture& ligne : modele.lignes) {
            for (const F_MOD& element : ligne.elements()) {
                if (!isConstante(element) && element.MO_CodeElement.text() == code)
                    return ligne.ecriture.EG_CompteGeneral;
            }
        }
    }
    return parametresPaie().PP_CollectifSalarie;
}

// Paid from the treasury account of the first journal that has one.
bool TObjetLB::composePaiements()
{
    const QString collectif = parametresPaie().PP_CollectifSalarie;
    if (collectif.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, SansCollectif);
        return false;
    }
    if (!confirmeLesMois(liste_->paiements))
        return false;
    const QString compte = isAcompte() ? compteDesAcomptes() : collectif;
    QString treasury;
    for (const F_JNL& journal : records(files().add<F_JNL>(), 1)) {
        if (treasury.isEmpty() && !journal.ZR_JL_CptTresorerie.isEmpty()) {
            treasury = journal.ZR_JL_CptTresorerie;
            journal_ = journal.JL_Code;
        }
    }
    if (treasury.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, SansTresorerie);
        return false;
    }
    liste_->gardeLesVirements(FormatVirement::Sepa);
    if (liste_->paiements.empty())
        return !nomme(RemarquePaiement::SansCompte);
    if (!confirmeLeRemplacement(fichierDuPont) || !reserve(liste_->paiements))
        return false;
    date_ = dateSurSix(datePaiement);
    const QString libelle = programText(isAcompte() ? u"PAIACO" : u"PAISAL");
    for (const Paiement& paiement : liste_->paiements) {
        LIRE_SAL(files(), paiement.salarie.SA_No_Salarie, LireSal::Fiche);
        const QString auxiliaire =
            compte == collectif ? fiche->FP_Salaire_.CompteAuxiliaire.text() : QString();
        add({.compte = compteTransfere(compte, auxiliaire),
             .marque = auxiliaire.isEmpty() ? "" : "X",
             .auxiliaire = auxiliaire,
             .libelle = libelle + ' ' + paiement.salarie.SA_Nom.text(),
             .sens = "D",
             .montant = paiement.montant});
    }
    forEachEmetteur(liste_->paiements, [&](std::span<const Paiement> deUnCompte) {
        const F_RIB compte = readCompte(*this, deUnCompte.front().emetteur).value_or(F_RIB());
        const QString name =
            compte.RI_LibelleCompte.isBlank() ? compte.RI_NomBanque : compte.RI_LibelleCompte;
        add({.compte = treasury,
             .libelle = (libelle + ' ' + name).trimmed(),
             .sens = "C",
             .montant = sumOf(deUnCompte)});
    });
    return true;
}

void TObjetLB::TesteSelection(ScreenAnswer& reponse)
{
    if (resultat == ResultatEdition::Faite && liste_) {
        noteDe(liste_->paiements)();
        sorties_.release();
        MAIN_AfficheMessage(Boite::Information, ecrituresEcrites, fichierDuPont);
    }
    nomme(RemarquePaiement::SansCompte);
    TObjetPaiements::TesteSelection(reponse);
}

} // namespace ravo
