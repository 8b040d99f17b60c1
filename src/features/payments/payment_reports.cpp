#include "features/payments/payment_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/late_payslips.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "features/payments/paying_account.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/common/pending_advances.h"
#include "toolkit/launcher/company_runs.h"

namespace ravo {
namespace {

enum Commande { ChoisirCompte = 233, ModifierCompte = 236 };
enum Champ { CompteDesPaiements = 810, Salaires = 812 };
enum Bloc { Groupe = 1, Ligne, TotalGroupe, Total };
enum Message { SansHistorique = 5620, SansDate = 5625 };
constexpr int tableDesModes = 65;

bool unBulletinEstEdite()
{
    return parametresPaie().PP_Mois_Ouvert && anyRecord<F_SAL>([](const F_SAL& salarie) {
               return salarie.SA_Etat_Paie == EtatPaie::ACloturer;
           });
}

// Nothing is noted as paid for that month, and something for a later one: it may have been paid
// elsewhere.
bool estOublie(DayNumber mois)
{
    const DayNumber fin = DonneFinDeMois(mois);
    return dernierNetSorti(Voie::Paiement, DateSansFin) > fin && !moisPayes(fin).contains(mois);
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

bool TObjetPaiements::isEtat() const
{
    return genre == GenreEdition::EtatDesPaiements || genre == GenreEdition::EtatDesAcomptes;
}

// Closed payslips are chosen by where they were made.
bool TObjetPaiements::ConstruitSelection()
{
    return isEtat() && avecHistorique && !traitement.avecSelectionGA
               ? ConstruitSelectionPartout()
               : TObjetEditionCalculee::ConstruitSelection();
}

std::set<int> TObjetPaiements::modes() const
{
    return {ModePaiement::Virement};
}

void TObjetPaiements::CreeEnvironnement()
{
    TObjetEditionCalculee::CreeEnvironnement();
    // Without a day, each entry and each line of a statement has its own.
    datePaiement = voie() == Voie::Ecriture || isEtat() ? DayNumber(0) : DonneDateDuJour();
    // Once the next month is open, nobody can be paid for it until a payslip is printed.
    if (!isAcompte() && !isPremierMois() && !unBulletinEstEdite()) {
        avecHistorique = true;
        bulletinEnCours = false;
        proposeLeMoisClos();
    }
    proposeLeJour();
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
    visibleIf(titreCompte_, [this] { return !titreCompte_.isEmpty(); });
    onValidate(compteUnique, [](FieldCall&) { return Answer::YesRedisplay; });
    onField(avecHistorique,
            {.display = [this](FieldCall&) { return isAcompte() ? Answer::Hidden : Answer::Yes; },
             .validate = [this](FieldCall& call) { return changeAvecHistorique(call); }});
    onField(datePaiement, {.display =
                               [this](FieldCall&) {
                                   proposeLeJour();
                                   return Answer::Yes;
                               },
                           .validate = [this](FieldCall& call) { return changeDate(call); }});
    bind("chacunSonJour", chacunSonJour_ = programText(u"PAICHA"));
    visibleIf(chacunSonJour_, [this] { return ontPlusieursJours_ && aSonJour() && !dateTapee_; });

    bindRecord(paiement_.salarie, "paye");
    bind("montant", paiement_.montant);
    bind("banqueSalarie", paiement_.compte.banque);
    bind("guichetSalarie", paiement_.compte.guichet);
    bind("ibanSalarie", iban_);
    bind("bicSalarie", paiement_.compte.rib.Bic);
    bindComputed("emetteur", [this] {
        QStringList parts{etablissement->ET_Intitule.text().trimmed(),
                          (compteEmetteur_ + ' ' + emetteur_.guichet).trimmed()};
        parts.removeAll(QString());
        return parts.join(" · ");
    });
    bind("tireSur", tireSur_);
    bind("ibanEmetteur", ibanEmetteur_);
    bind("modePaiement", modeEnLettres_);
    bind("autreMode", autreMode_);
}

Answer TObjetPaiements::changeDate(const FieldCall& call)
{
    const DayNumber date = typedDate(call);
    if (date == 0 && voie() != Voie::Ecriture && !isEtat()) {
        MAIN_AfficheMessage(Boite::Information, SansDate);
        return Answer::No;
    }
    dateTapee_ = date != 0 && (dateTapee_ || call.changed());
    return Answer::YesRedisplay;
}

Answer TObjetPaiements::changeAvecHistorique(const FieldCall& call)
{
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
}

// The current month once it is closed, if only for one employee; before that, the one before it in
// place of the open payslips.
void TObjetPaiements::proposeLeMoisClos()
{
    Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    bool clos = false;
    FileOwner apart;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
        clos = clos || salarie.SA_Cloture & IndicateurCloture::MensuelleDue ||
               !bulletinsEnRetard(apart, salarie.SA_No_Salarie, mois).empty();
    if (!clos) {
        mois.fin = addDays(mois.debut, -1);
        mois.debut = DonneDebutDeMois(mois.fin);
        bulletinEnCours = false;
    }
    const DayNumber paye = dernierNetSorti(voie().value_or(Voie::Paiement), mois.fin);
    if (voie() == Voie::Paiement && paye >= mois.debut)
        mois = moisAPayer(mois, modes());
    else if (paye != 0) // with those that were left out since the last month that was paid
        mois.debut = std::min(mois.debut, addDays(DonneFinDeMois(paye), 1));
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
    std::function<bool(const F_SAL&)> accepte;
    if (isEtat() && avecHistorique)
        accepte = [this](const F_SAL& lieu) { return lieuDansLesBornes(lieu); };
    liste_ = std::make_shared<ListeDesPaiements>(
        OptionsPaiements{.modes = modes(),
                         .acompte = isAcompte() ? std::optional(acompte) : std::nullopt,
                         .bulletinEnCours = bulletinEnCours,
                         .historique = avecHistorique,
                         .periode = periode(),
                         .compteUnique = compteUnique ? compteChoisi_ : std::nullopt,
                         .voie = voie(),
                         .etat = isEtat(),
                         .accepte = accepte});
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
    proposeLeJourDesBulletins();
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
    for (const std::span<const Paiement> deUnCompte : parEmetteur(paiements))
        comptes << resume(deUnCompte, totalDe(deUnCompte));
    return MAIN_AfficheBoite(
               Boite::Avertissement, programText(paie ? u"NOU08" : u"NOU12").arg(FormateDate(last)),
               comptes.join('\n'), programText(paie ? u"NOU09" : u"NOU13")) == ouiMalgreTout;
}

std::vector<std::vector<Paiement>> TObjetPaiements::parLot(std::span<const Paiement> paiements)
{
    std::vector<std::vector<Paiement>> lots;
    for (const std::span<const Paiement> deUnCompte : parEmetteur(paiements))
        lots.emplace_back(deUnCompte.begin(), deUnCompte.end());
    return lots;
}

void TObjetPaiements::gardeLeReste()
{
    const std::vector<Paiement>& sortis = liste_->dejaSortis;
    // A bank may have refused its file, and another one not.
    if (refait(sortis)) {
        const std::vector<std::vector<Paiement>> lots = parLot(sortis);
        const bool several = voie() == Voie::Paiement && lots.size() > 1;
        std::vector<CompteEmetteur> again;
        for (const std::vector<Paiement>& lot : lots) {
            if (!several || refait(lot))
                std::ranges::transform(lot, std::back_inserter(again), &Paiement::emetteur);
        }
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
                              .arg(matriculeEtNom(paiement.salarie), formatAmount(part.montant));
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
    for (Paiement& paiement : paiements)
        paiement.sortiLe = voie() == Voie::Ecriture ? DonneDateDuJour() : jourDe(paiement);
    // The pages of a preview may be printed once another company is open.
    return [paiements = std::move(paiements), voie = *voie(), societe = GSOC_CheminBase()] {
        if (GSOC_CheminBase() != societe)
            return;
        if (!noteLesSorties(paiements, voie))
            MAIN_AfficheMessage(Boite::Information, messageNonNotes);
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
    if (!isAcompte() && datePaiement != 0 && isBefore(datePaiement, premier) &&
        MAIN_AfficheBoite(Boite::Question, programText(u"NOU14").arg(FormateDate(datePaiement))) !=
            Reponse::Oui)
        return false;
    QStringList months, oublies;
    for (const auto& [debut, total] : clotures) {
        if (sansBruit(total) == 0)
            continue;
        months << programText(u"NOU03").arg(nomDuMois({debut, debut}), formatAmount(total));
        if (voie() == Voie::Paiement && !isAcompte() && estOublie(debut))
            oublies << months.last();
    }
    if (!oublies.isEmpty() &&
        MAIN_AfficheBoite(Boite::Avertissement, programText(u"NOU20"), oublies.join('\n'),
                          programText(u"NOU21")) != ouiMalgreTout)
        return false;
    return months.size() < 2 || months.size() == oublies.size() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"NOU02"), months.join('\n'),
                             programText(voie() == Voie::Paiement ? u"NOU04" : u"NOU22")) ==
               Reponse::Oui;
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
    if (const QString compteNomme = nomDuCompte(compte); !compteNomme.isEmpty())
        name += ", " + compteNomme;
    return accordeEnNombre(
        programText(u"NOU05").arg(name).arg(paiements.size()).arg(formatAmount(total)));
}

void TObjetPaiements::display(const Paiement& paiement)
{
    paiement_ = paiement;
    iban_ =
        paiement.mode == ModePaiement::Virement ? ibanEnGroupes(paiement.compte.iban) : QString();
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
    compteEmetteur_ = compte ? nomDuCompte(*compte) : QString();
    ibanEmetteur_ = ibanEnGroupes(emetteur_.iban);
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
    bind("jours", jours_);
    bind("jour", jour_);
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
        addRang(Ligne, [this, paiement] {
            display(paiement);
            jour_ = plusieursJours_ ? programText(u"PAILE").arg(FormateDate(jourDe(paiement)))
                                    : QString();
        });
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
    const auto [first, last] = std::ranges::minmax(
        all | std::views::transform([this](const Paiement& paiement) { return jourDe(paiement); }));
    plusieursJours_ = first != last;
    jours_ = first == last ? programText(u"PAIJOU").arg(FormateDate(first))
                           : programText(u"PAIJRS").arg(FormateDate(first), FormateDate(last));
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

} // namespace ravo
