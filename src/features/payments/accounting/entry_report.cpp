#include "features/payments/accounting/entry_report.h"

#include "core/database/steady_reads.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/run_mode.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/printing/output/printers.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/payments/payment_list.h"
#include "toolkit/common/code_fields.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace ravo {
namespace {

enum Bloc { Piece = 1, Ligne, Analytique, Detail, Solde, TotalPiece, Total };
enum Message {
    SansCompteDAttente = 90,
    TransfertTermine = 389,
    LigneSansSelection = 5610,
    RemplacerTransfert,
    MarquageImpossible,
    RienATransferer,
    SalariesOublies = 5616,
    UnSeulMois,
    BulletinsCorriges,
    DejaComptabilises = 5647,
    AutreMois = 5649,
};

// A piece of the file is balanced at least every so many lines.
constexpr int longuestPiece = 254;

enum Champ { Transferer = 303, Imprimer };
constexpr int tousLesAxes = 2; // PP_PNMPourAvantage

// That of the entries in such a file, which give two digits of it; 0 without any.
int yearOfTheEntries(QFile& fichier, int now)
{
    static const QRegularExpression dated("^...\\d{4}(\\d{2})OD",
                                          QRegularExpression::MultilineOption);
    if (!fichier.open(QIODevice::ReadOnly))
        return 0;
    const auto entry = dated.match(QString::fromLatin1(fichier.readAll()));
    fichier.close();
    constexpr int century = 100;
    return entry.hasMatch() ? now - (now - entry.captured(1).toInt()) % century : 0;
}

// Each year has the same twelve names. The file of another one is kept under that year's name.
void keepOtherYear(const QString& nom, DayNumber fin)
{
    QFile other(productPath(nom));
    const int now = DateDepuisJour(fin).annee;
    const int year = yearOfTheEntries(other, now);
    const QFileInfo place(other.fileName());
    if (year != 0 && year != now)
        other.rename(QString("%1/%2-%3.%4")
                         .arg(place.path(), place.completeBaseName())
                         .arg(year)
                         .arg(place.suffix()));
}

// A clerk knows an item by its number, and the others by their title alone.
QString nomDeLElement(const F_MOD& element)
{
    const QString titre = intituleDeLElement(element);
    return isConstante(element) ? titre : element.MO_CodeElement.text() + ' ' + titre;
}

} // namespace

bool confirmeLeRemplacement(const QString& fichier)
{
    return !QFile::exists(productPath(fichier)) ||
           MAIN_AfficheMessage(Boite::Avertissement, RemplacerTransfert, productPath(fichier)) ==
               ouiMalgreTout;
}

QString TObjetEditionEcritures::fichierDeTransfert(DayNumber jour)
{
    return QString("TRANSFERT/%1-%2.PNM")
        .arg(DonneNomBaseSansExtension())
        .arg(DateDepuisJour(jour).mois, 2, 10, QChar(u'0'));
}

void TObjetEditionEcritures::CreeEnvironnement()
{
    TObjetEditionCalculee::CreeEnvironnement();
    // What the user leaves out: documents, and entries.
    exclus.emplace();
    exclusSecondaires.emplace();
    proposeLeMois();
}

void TObjetEditionEcritures::proposeLeMois()
{
    reste_ = resteATransferer();
    if (!reste_.premier)
        return;
    if (!isTransfert()) {
        // It has all that is still to be transferred.
        if (isBefore(*reste_.premier, debut)) {
            modePeriode = ModePeriode::Dates;
            debut = DonneDebutDeMois(*reste_.premier);
        }
        return;
    }
    modePeriode = ModePeriode::Dates;
    setPeriode({DonneDebutDeMois(*reste_.premier), DonneFinDeMois(*reste_.premier)});
}

void TObjetEditionEcritures::EnregistreGestionnaires()
{
    bind("avecFichier", avecFichier);
    bind("marqueTransferes", marqueTransferes);
    bind("detaille", detaille);
    onField(avecFichier,
            {.display = [this](FieldCall&) { return isTransfert() ? Answer::Yes : Answer::Hidden; },
             .validate =
                 [this](FieldCall& call) {
                     marqueTransferes = call.value.integer() != 0;
                     return Answer::YesRedisplay;
                 }});
    onField(
        marqueTransferes, {.display = [this](FieldCall&) {
            return !isTransfert() ? Answer::Hidden : avecFichier ? Answer::Yes : Answer::Disabled;
        }});
    visibleIf(detaille, [this] { return !isTransfert(); });
    visibleIf(Transferer, [this] { return writeFichier(); });
    visibleIf(Imprimer, [this] { return !writeFichier(); });
    bindComputed("regleDuTransfert", [this] {
        return isTransfert()    ? programText(u"CPTREG")
               : dejaTransferes ? QString()
                                : programText(u"CPTJRN");
    });
    bindComputed("periode", [this] {
        const Periode booked = journal_ ? journal_->periode() : periode();
        return dejaTransferes
                   ? libelleDePeriode(booked)
                   : programText(u"CPTPER").arg(FormateDate(booked.debut), FormateDate(booked.fin));
    });
    bind("journal", rang_.journal);
    bind("compte", rang_.compte);
    bind("intitule", rang_.intitule);
    bind("marque", rang_.marque);
    bind("auxiliaire", rang_.auxiliaire);
    bind("reference", rang_.reference);
    bind("libelle", rang_.libelle);
    bind("axe", rang_.axe);
    bindComputed("nomDAxe", [this] {
        return rang_.axe == 0 ? programText(u"CPTAXP") : programText(u"CPTAXN").arg(rang_.axe);
    });
    bind("montant", rang_.montant);
    bind("debit", debit_);
    bind("credit", credit_);
    bind("sens", sens_);
    bind("dateEcriture", date_);
    bind("monnaie", monnaie_);
}

Lancement TObjetEditionEcritures::LanceImpression()
{
    if (EstModeTraitementLot() && !dejaTransferes)
        proposeLeMois(); // each company has its own
    if (TObjetEditionCalculee::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    if (isTransfert() && !dejaTransferes && modePeriode == ModePeriode::Dates)
        debut = DonneDebutDeMois(fin);
    // Its entries have one date.
    if (isTransfert() && DonneDebutDeMois(debut) != DonneDebutDeMois(fin)) {
        tell(UnSeulMois);
        return Lancement::Arret;
    }
    const CalendarDate jour = DateDepuisJour(fin);
    date_ = QString("%1%2%3")
                .arg(jour.jour, 2, 10, QChar(u'0'))
                .arg(jour.mois, 2, 10, QChar(u'0'))
                .arg(jour.annee % 100, 2, 10, QChar(u'0'));
    const F_PAI& paie = parametresPaie();
    monnaie_ = paie.PP_MonnaieTenuePaie.Code;
    if (!writeFichier()) {
        masque = isTransfert() ? "PC1" : detaille ? "PC2" : "PC3";
        return Lancement::Continue;
    }
    masque = !paie.PP_PNMPour6 ? "PC0" : paie.PP_PNMPourAvantage == tousLesAxes ? "PC1MM" : "PC1M";
    QDir().mkpath(productPath("TRANSFERT"));
    output = {
        .code = destination_code::Export, .fileName = fichierDeTransfert(fin), .nameGiven = true};
    return Lancement::Continue;
}

// A payslip is booked where it was paid. The books lack nobody, whatever the user's level; on paper
// he finds those whom he may see.
bool TObjetEditionEcritures::ConstruitSelection()
{
    QScopedValueRollback fonction(traitement.tri.fonction);
    if (writeFichier())
        traitement.tri.fonction = 0;
    traitement.aReconstruire |= !selectionManuelle;
    return ConstruitSelectionPartout();
}

bool TObjetEditionEcritures::composeRangs()
{
    journal_ = std::make_unique<JournalDePaie>(
        OptionsJournal{.bulletinEnCours = !isTransfert(),
                       .dejaTransferes = dejaTransferes,
                       .avecLesAnciens = !isTransfert(),
                       .debut = debut,
                       .fin = fin,
                       .parMois = !isTransfert(),
                       .ecrituresNulles = !isTransfert(),
                       .tousLesAxes = !ParametrePresent(u"/NOMULTIAXES", Qt::CaseInsensitive),
                       .ordreAnalytique = ParametrePresent(u"/ORDREANA", Qt::CaseInsensitive),
                       .piecesExclues = &*exclus,
                       .lignesExclues = &*exclusSecondaires,
                       .accepte = [this](const F_SAL& lieu) { return lieuDansLesBornes(lieu); }});
    if (const LigneEcriture* orphan = journal_->ligneSansSelection()) {
        MAIN_AfficheMessage(Boite::Information, LigneSansSelection,
                            orphan->ecriture.EG_CompteGeneral);
        return false;
    }
    if (!parcourt([this](const LigneSelection& ligne) { journal_->add(ligne.salarie); }))
        return false;
    journal_->finish();
    if (isTransfert() && journal_->isEmpty()) {
        conclut(RienATransferer);
        return false;
    }
    if (!confirmeLesEcarts())
        return false;
    if (writeFichier() && !journal_->isEmpty()) {
        keepOtherYear(output.fileName, fin);
        if (!confirmeLeRemplacement(output.fileName) || !reserve())
            return false;
    }
    intitules_.clear();
    totalDebit_ = totalCredit_ = 0;
    for (const PieceDePaie& piece : journal_->pieces()) {
        if (!composePiece(piece))
            return false;
    }
    if (!writeFichier() && !journal_->isEmpty())
        add({.bloc = Total});
    return true;
}

bool TObjetEditionEcritures::reserve()
{
    sorties_ = ReserveSorties();
    if (!sorties_ || dejaTransferes)
        return bool(sorties_);
    SteadyReads::renew();
    const auto bulletins = files().add<F_HAFF>();
    const bool booked = std::ranges::any_of(journal_->bulletins(), [&](RecordNumber numero) {
        return !found(readRecord(bulletins, numero)) ||
               bulletins->HA_FlagsBulletin & bulletinTransfere;
    });
    if (!booked)
        return true;
    sorties_.release();
    conclut(DejaComptabilises);
    return false;
}

// What goes to the analytic waiting account while there is none.
double TObjetEditionEcritures::sansSection() const
{
    double montant = 0;
    for (const PieceDePaie& piece : journal_->pieces()) {
        for (const EcritureDePaie& ecriture : piece.ecritures) {
            for (const EcritureAnalytique& part : ecriture.analytiques)
                montant += part.compte.trimmed().isEmpty() ? part.montant : 0;
        }
    }
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, montant);
}

bool TObjetEditionEcritures::confirmeLesEcarts() const
{
    QStringList ecarts;
    if (!journal_->sansEcriture().empty())
        ecarts << programText(u"CPTOUB").arg(forgottenItems());
    const QString attente = parametresPaie().PP_GeneralAttente;
    for (const PieceDePaie& piece : journal_->pieces()) {
        if (const double solde = piece.solde(); writeFichier() && !attente.isEmpty() && solde != 0)
            ecarts << programText(u"CPTATT").arg(piece.modele->piece.PC_Libelle.text(), attente,
                                                 formatAmount(std::abs(solde)));
    }
    if (const double montant = sansSection(); writeFichier() && montant != 0)
        ecarts << programText(u"CPTANA").arg(formatAmount(montant));
    if (const QStringList places = journal_->sansParts(); writeFichier() && !places.isEmpty())
        ecarts << programText(u"CPTSEC").arg(
            quelquesUns(places), parametresPaie().PP_AnalytiqueAttente.text().trimmed());
    if (const QStringList noms = journal_->sansAuxiliaire(); writeFichier() && !noms.isEmpty())
        ecarts << programText(u"CPTAUX").arg(quelquesUns(noms));
    // A payslip has one mark for all the models.
    if (writeFichier() && marqueTransferes && !dejaTransferes &&
        !journal_->modelesLaisses().isEmpty())
        ecarts << programText(u"CPTLAI").arg(quelquesUns(journal_->modelesLaisses()));
    return ecarts.isEmpty() || MAIN_AfficheBoite(Boite::Confirmation, ecarts.join("\n\n"), {},
                                                 programText(u"CPTCON")) == Reponse::Oui;
}

QString TObjetEditionEcritures::forgottenItems() const
{
    QStringList names;
    for (const int rubrique : journal_->sansEcriture()) {
        F_MOD element;
        element.MO_CodeElement = QString::number(rubrique);
        names << nomDeLElement(element);
    }
    return quelquesUns(names);
}

// --- The printed lines

QString TObjetEditionEcritures::intituleDe(const QString& compte, const QString& auxiliaire)
{
    const auto [place, isNew] = intitules_.try_emplace({compte, auxiliaire});
    if (!isNew)
        return place->second;
    if (!auxiliaire.isEmpty())
        place->second = libelleCode(NatureCode::CompteAuxiliaire, auxiliaire);
    if (place->second.isEmpty())
        place->second = libelleCode(NatureCode::CompteGeneral, compte);
    return place->second;
}

QString TObjetEditionEcritures::texte(const QString& modele, const EcritureDePaie& ecriture,
                                      const PieceDePaie& piece) const
{
    QString text = modele;
    const std::pair<QString, QString> values[] = {
        {"%NOM", ecriture.salarie ? ecriture.salarie->SA_Nom.text() : QString()},
        {"%CODE", ecriture.salarie ? ecriture.salarie->SA_Matricule.text() : QString()},
        {"%LIB", piece.modele->piece.PC_Libelle},
        {"%REF", piece.modele->piece.PC_Reference}};
    for (const auto& [name, value] : values) {
        if (const qsizetype at = foldText(text).indexOf(name); at >= 0)
            text.replace(at, name.size(), value);
    }
    return text.trimmed();
}

// With its month, where the journal has several.
QString TObjetEditionEcritures::titreDe(const PieceDePaie& piece) const
{
    const QString libelle = piece.modele->piece.PC_Libelle;
    const std::vector<PieceDePaie>& pieces = journal_->pieces();
    return pieces.front().mois == pieces.back().mois
               ? libelle
               : libelle + ", " +
                     libelleDePeriode({piece.mois, DonneFinDeMois(piece.mois)}).toLower();
}

void TObjetEditionEcritures::add(const Rang& rang)
{
    addRang(rang.bloc, [this, rang] { display(rang); });
}

void TObjetEditionEcritures::addEcriture(const PieceDePaie& piece, const EcritureDePaie& ecriture)
{
    const F_ECR& modele = ecriture.ligne->ecriture;
    const QString libelle = modele.EG_Libelle.isEmpty() ? piece.modele->piece.PC_Libelle.text()
                                                        : modele.EG_Libelle.text();
    const QString reference = modele.EG_Reference.isEmpty()
                                  ? piece.modele->piece.PC_Reference.text()
                                  : modele.EG_Reference.text();
    Rang rang{.bloc = Ligne,
              .journal = piece.modele->piece.JL_Journal,
              .compte = writeFichier()
                            ? compteTransfere(modele.EG_CompteGeneral, ecriture.compteAuxiliaire)
                            : modele.EG_CompteGeneral.text(),
              .intitule = intituleDe(modele.EG_CompteGeneral, ecriture.compteAuxiliaire),
              .marque = ecriture.compteAuxiliaire.isEmpty() ? "" : "X",
              .auxiliaire = ecriture.compteAuxiliaire,
              .reference = texte(reference, ecriture, piece),
              .libelle = texte(libelle, ecriture, piece),
              .sens = ecriture.sens,
              .montant = ecriture.montant};
    add(rang);
    if (!writeFichier() && masque == "PC2") {
        for (const ElementEcriture& element : ecriture.elements)
            add({.bloc = Detail,
                 .libelle = nomDeLElement(*element.element),
                 .sens = modele.EG_Sens ? Sens::Credit : Sens::Debit,
                 .montant = element.montant});
    }
    for (const EcritureAnalytique& part : ecriture.analytiques) {
        if (writeFichier() && part.axe != 0 && masque != "PC1MM")
            continue; // each axis holds the whole amount
        Rang share = rang;
        share.bloc = Analytique;
        share.marque = "A";
        share.auxiliaire = part.compte;
        share.axe = part.axe;
        if (!writeFichier())
            share.intitule =
                libelleCode(part.axe ? NatureCode::CompteDAxe : NatureCode::CompteAnalytique,
                            part.compte, part.axe);
        share.sens = part.sens;
        share.montant = part.montant;
        add(share);
    }
}

void TObjetEditionEcritures::addSolde(const PieceDePaie& piece, double solde)
{
    const QString attente = parametresPaie().PP_GeneralAttente;
    add({.bloc = Solde,
         .journal = piece.modele->piece.JL_Journal,
         .compte = attente,
         .intitule = intituleDe(attente),
         .libelle = programText(u"CPTSOL"),
         .sens = solde > 0 ? Sens::Credit : Sens::Debit,
         .montant = std::abs(solde)});
}

// The lines of a file that does not balance would be refused, so the waiting account takes the
// rest.
bool TObjetEditionEcritures::equilibreLeFichier(const PieceDePaie& piece, double solde)
{
    if (parametresPaie().PP_GeneralAttente.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, SansCompteDAttente, formatAmount(std::abs(solde)));
        return false;
    }
    addSolde(piece, solde);
    return true;
}

bool TObjetEditionEcritures::composePiece(const PieceDePaie& piece)
{
    if (!writeFichier())
        add({.bloc = Piece, .journal = piece.modele->piece.JL_Journal, .libelle = titreDe(piece)});
    double solde = 0;
    int count = 0;
    for (const EcritureDePaie& ecriture : piece.ecritures) {
        // A long piece is closed and opened again on the waiting account.
        if (writeFichier() && ++count >= longuestPiece && solde != 0) {
            if (!equilibreLeFichier(piece, solde))
                return false;
            addSolde(piece, -solde);
            count = 2;
        }
        addEcriture(piece, ecriture);
        solde = ArrondiDecimales(
            parametresPaie().PP_NbDecimales_Montant,
            solde + (ecriture.sens == Sens::Debit ? ecriture.montant : -ecriture.montant));
        if (solde == 0)
            count = 0;
    }
    if (writeFichier())
        return solde == 0 || equilibreLeFichier(piece, solde);
    if (solde != 0)
        addSolde(piece, solde);
    add({.bloc = TotalPiece});
    return true;
}

void TObjetEditionEcritures::display(const Rang& rang)
{
    rang_ = rang;
    const bool debit = rang.sens == Sens::Debit;
    sens_ = debit ? "D" : "C";
    debit_ = debit ? rang.montant : 0;
    credit_ = debit ? 0 : rang.montant;
    switch (rang.bloc) {
    case Piece:
        debitPiece_ = creditPiece_ = 0;
        break;
    case Ligne:
    case Solde:
        debitPiece_ += debit_;
        creditPiece_ += credit_;
        break;
    case TotalPiece:
        debit_ = debitPiece_;
        credit_ = creditPiece_;
        totalDebit_ += debit_;
        totalCredit_ += credit_;
        break;
    case Total:
        debit_ = std::exchange(totalDebit_, 0);
        credit_ = std::exchange(totalCredit_, 0);
        break;
    }
}

void TObjetEditionEcritures::TesteSelection(ScreenAnswer& reponse)
{
    const bool unmarked = resultat == ResultatEdition::Faite && writeFichier() &&
                          marqueTransferes && !MarqueBulletinsTransferes();
    sorties_.release();
    if (resultat == ResultatEdition::Faite) {
        if (!writeFichier())
            conclut(0);
        else
            conclut(unmarked ? MarquageImpossible : TransfertTermine,
                    productPath(fichierDeTransfert(fin)));
        if (isTransfert())
            reponse = ScreenAnswer::Redisplay;
        if (!dejaTransferes) {
            const DayNumber done = debut;
            proposeLeMois();
            relance =
                EstModeTraitementLot() && debut != done; // nobody is there to ask for the next
            if (isTransfert() && reste_.premier && debut != done && !EstModeTraitementLot())
                MAIN_AfficheMessage(Boite::Information, AutreMois,
                                    libelleDePeriode(periode()).toLower());
        }
    }
    journal_.reset();
}

// With those who have pay and are in no entry; nothing when there is nothing to say.
void TObjetEditionEcritures::conclut(int message, const QString& parametre) const
{
    const QStringList& oublies = journal_->salariesSansEcriture();
    QStringList lines;
    if (message != 0)
        lines << numberedMessage(Boite::Information, message, parametre).text();
    if (!oublies.isEmpty())
        lines << numberedMessage(Boite::Information, SalariesOublies, quelquesUns(oublies)).text();
    QStringList corriges;
    for (std::size_t i = 0; isTransfert() && i < reste_.corriges.size(); ++i) {
        // Those that are booked again have no difference left.
        if (!journal_->modelesLaisses().isEmpty() ||
            !std::ranges::count(journal_->bulletins(), reste_.corriges[i]))
            corriges << reste_.nomsDesCorriges[qsizetype(i)];
    }
    if (!corriges.isEmpty())
        lines
            << numberedMessage(Boite::Information, BulletinsCorriges, quelquesUns(corriges)).text();
    if (!lines.isEmpty())
        MAIN_AfficheBoite(Boite::Information, lines.join("\n\n"));
}

bool TObjetEditionEcritures::MarqueBulletinsTransferes()
{
    Transaction transaction;
    const auto bulletins = files().add<F_HAFF>();
    const auto mark = [&](const std::vector<RecordNumber>& numeros, Byte added) {
        return std::ranges::all_of(numeros, [&](RecordNumber numero) {
            if (!found(readRecord(bulletins, numero)))
                return false;
            bulletins->HA_FlagsBulletin |= added;
            bulletins->HA_FlagsBulletin &= ~corrigeDepuisSonTransfert; // they are named here
            bulletins->HA_EcartTransfert = 0;
            return written(SMODIFIER(bulletins));
        });
    };
    return mark(reste_.corriges, 0) && mark(journal_->bulletins(), bulletinTransfere) &&
           transaction.commit();
}

} // namespace ravo
