#include "features/documents/document_screen.h"

#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/platform/switches.h"
#include "core/printing/output/printers.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/documents/employee_prints.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/field_control.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

enum Choix { Continuer = 200, Recalculer = 202, Nouveau = 203, Enregistrer = 210 };

constexpr int questionConserver = 73;
constexpr int messageDateManquante = 6211;
constexpr int messageSansSignataire = 6221;
constexpr int messageSansResponsable = 6222;

// The masks are the letters of these tables, by the number of the print.
constexpr int tableDesMasques = 28;
constexpr int tableDesFichiers = 46;

QString periodeEcrite(DayNumber debut, DayNumber fin)
{
    if (debut == 0 || fin == 0)
        return debut == fin ? QString()
                            : programText(fin == 0 ? u"DOC34" : u"DOC32")
                                  .arg(FormateDate(std::max(debut, fin)));
    return programText(u"DOCDAU").arg(FormateDate(debut), FormateDate(fin));
}

bool withFiles()
{
    return ParametrePresent(u"/ASP", Qt::CaseInsensitive);
}

} // namespace

std::optional<F_CONTACT> readContact(const QString& code)
{
    const auto contacts = openFile<F_CONTACT>();
    PrepareCleContact(contacts, code);
    if (code.trimmed().isEmpty() || !found(SCHERCHER(contacts, 1)))
        return std::nullopt;
    return *contacts;
}

QString identiteComplete(const F_RENSSAL& fiche)
{
    constexpr int tableCivilites = 22;
    const auto& identite = fiche.FP_Identite_;
    const bool married = !identite.NomJeuneFille.isBlank();
    const QString names = married ? identite.NomJeuneFille.text() + ' ' + identite.Prenom.text() +
                                        ' ' + identite.Nom.text()
                                  : identite.Nom.text() + ' ' + identite.Prenom.text();
    return (LibelleCodeTable(tableCivilites, identite.Civilite + 1) + ' ' + names).simplified();
}

EcranDocument::EcranDocument(const F_SAL& salarie) : dossier_(salarie)
{
    setSubtitle(identiteSalarie(salarie));
    bindRecord(const_cast<F_SAL&>(dossier_.salarie()));
    bindRecord(dossier_.fiche());
    bindRecord(const_cast<F_ETA&>(dossier_.etablissement()));
    bind("avertissement", avertissement_);
    bind("numero", numero_);
    bind("signataire", signataire_);
    bind("faitA", faitA_);
    visibleIf(Avertissement, [this] { return !avertissement_.isEmpty(); });
    visibleIf(SansAvertissement, [this] { return avertissement_.isEmpty(); });
    // Once one of them is typed, the sentences are shown again.
    onValidate(MoisPaye,
               [](FieldCall& call) { return call.changed() ? Answer::YesRedisplay : Answer::Yes; });
    edition_.onLevel(
        0, [this](DemandeFiche demande) { return documentSuivant(demande); },
        [this] {
            const std::vector<Blocs> parts = parties();
            Blocs every;
            every.set();
            return parts.empty() ? every : parts[partie_];
        });
    declareCommands();
}

void EcranDocument::declareCommands()
{
    for (const int choice : {Continuer, Recalculer, Nouveau})
        FIN_STD_DeclareCommande(choice, [this] {
            const QString missing = dateManquante();
            if (missing.isEmpty())
                return ScreenAnswer::Close;
            MAIN_AfficheMessage(Boite::Information, messageDateManquante, missing);
            return ScreenAnswer::Stay;
        });
    FIN_STD_DeclareCommande(Enregistrer, [this] {
        if (check())
            save();
        return ScreenAnswer::Redisplay;
    });
    declareChanging({Enregistrer});
    FIN_STD_DeclareCommande(Commande::Valider, [this] { return print(); });
    changing_.erase(Commande::Valider);
    FIN_STD_DeclareCommande(Commande::Fermer, [this] {
        const int answer = isModified() && seConserve() ? MAIN_AfficheBoite(Boite::Enregistrer)
                                                        : int(Reponse::Abandonner);
        const bool leaves =
            answer == Reponse::Enregistrer ? check() && save() : answer != Reponse::Annuler;
        return leaves ? ScreenAnswer::Close : ScreenAnswer::Stay;
    });
}

bool EcranDocument::commence(const EcransDocument& ecrans)
{
    const bool exists = document().load();
    const bool kept = exists && document().estDuDernierSejour(); // he may have come back since
    if (!kept)
        document().propose();
    begin();
    const QStringList outdated = kept ? perime() : QStringList();
    avertissement_ = outdated.join('\n');
    const DayNumber proposed = document().jourDemande();
    const int ecran = kept ? ecrans.conserve : ecrans.nouveau;
    const int choice = ecran != 0 ? WINSTD_OuvreEcranStandard(*this, ecran) : int(Continuer);
    if (choice != Continuer && choice != Recalculer && choice != Nouveau)
        return false;

    // Unless he has just typed a date there. A new one is seldom about the same stoppage.
    if (kept && choice == Nouveau && !isModified() && !dateSaisie_)
        document().propose();
    else if (choice != Continuer && document().jourDemande() == proposed && !dateSaisie_)
        document().followFiche();

    const Sablier busy;
    const bool fresh = !kept || choice == Nouveau;
    aConserver_ = fresh || choice == Recalculer;
    if (aConserver_)
        document().compute(fresh);
    else
        document().load();    // its amounts go with the dates that it was kept with
    if (choice == Recalculer) // it is another paper, of today
        document().signeLe(std::max(document().date(), DonneDateDeTravail()));
    begin();
    QStringList said = doutes(kept);
    if (exists && !kept)
        said << programText(u"DOCSEJ");
    if (!aConserver_)
        said << outdated;
    avertissement_ = said.join('\n');
    return true;
}

// The sentences are asked for at each redisplay.
ValueRef EcranDocument::resolve(const DescripteurChamp& champ)
{
    if (champ.NomDonnee == u"avertissement")
        retireLaDemandeDesMois();
    return ContexteStandard::resolve(champ);
}

void EcranDocument::retireLaDemandeDesMois()
{
    if (moisDemandes_.isEmpty() || encoreIncompletAvant() != 0)
        return;
    QStringList said = avertissement_.split(u'\n');
    said.removeAll(std::exchange(moisDemandes_, {}));
    avertissement_ = said.join(u'\n');
}

QStringList EcranDocument::doutes(bool kept)
{
    QStringList said;
    if (dossier_.attendUnBulletin(document().jusquAu()))
        said << programText(u"DOCBUL").replace("%1", duMoisDePaie());
    else if (const DayNumber fin = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
             document().jusquAu() > fin)
        said << programText(u"DOCFUT").arg(FormateDate(fin));
    // One that was kept may have been completed by hand.
    const DayNumber debut = aConserver_ ? document().incompletAvant() : DayNumber(0);
    const DayNumber depuis = document().incompletDepuis();
    moisDemandes_ =
        debut == 0 ? QString()
        : depuis == 0 || depuis >= debut
            ? programText(u"DOCPUR").arg(FormateDate(debut))
            : programText(u"DOCPUD").arg(FormateDate(depuis), FormateDate(addDays(debut, -1)));
    if (debut != 0)
        said << moisDemandes_;
    if (const DayNumber fin = document().sansHeuresJusquAu(); aConserver_ && fin != 0)
        said << programText(u"DOCHEM").arg(FormateDate(fin));
    if (const DayNumber suite = document().payeEnsuite().date; aConserver_ && suite != 0)
        said << programText(u"DOCENS").arg(FormateDate(suite));
    if (const DayNumber seul = document().seulementApres(); aConserver_ && seul != 0)
        said << programText(u"DOCSEU").arg(FormateDate(seul));
    if (const std::optional<Periode> arret = document().arretCorrige(); kept && arret)
        said << programText(u"DOCARR").arg(FormateDate(arret->debut),
                                           arret->fin != 0 ? FormateDate(arret->fin) : "…");
    if (const QStringList gardes = document().gardes(); aConserver_ && !gardes.isEmpty())
        said << programText(u"DOCGAR").arg(gardes.join(", "));
    return said;
}

QStringList EcranDocument::perime()
{
    constexpr std::size_t mostNamed = 4;
    // Its amounts are still to come: doutes() says it.
    if (!ditLaPaie() || dossier_.attendUnBulletin(document().jusquAu()))
        return {};
    const auto [ecarts, suite] = controle();
    QStringList said;
    for (const EcartDePaie& each : ecarts | std::views::take(mostNamed))
        said << programText(u"DOCECA").arg(formatAmount(each.bulletins), formatAmount(each.ici),
                                           each.nom);
    if (!said.isEmpty())
        said = {
            programText(u"DOCVIE").arg(said.join(", ") + (ecarts.size() > mostNamed ? ", …" : ""))};
    if (suite != 0)
        said << programText(u"DOCENS").arg(FormateDate(suite));
    return said;
}

bool EcranDocument::acceptPerime()
{
    QStringList news = perime();
    news.removeIf([this](const QString& each) { return avertissement_.contains(each); });
    if (news.isEmpty())
        return true;
    if (!avertissement_.isEmpty())
        avertissement_ += '\n';
    avertissement_ += news.join('\n');
    return MAIN_AfficheBoite(Boite::Question, news.join('\n'), programText(u"DOCIQM")) ==
           Reponse::Oui;
}

bool EcranDocument::loadDeLaSerie(int numero)
{
    if (!dossier_.readNumero(numero))
        return false;
    const bool kept = document().load();
    if (!dus_.contains(numero) || (kept && document().estDuDernierSejour()))
        return kept;
    document().propose();
    document().compute(true);
    nouveaux_.push_back(numero);
    return true;
}

bool EcranDocument::keepNouveaux()
{
    if (!nouveaux_.empty() && parametresSociete().PS_NomResponsable.isBlank()) {
        MAIN_AfficheMessage(Boite::Information, messageSansResponsable);
        return false;
    }
    const Sablier busy;
    for (const int numero : std::exchange(nouveaux_, {})) {
        if (!loadDeLaSerie(numero))
            continue;
        const Reservation reservation = ReserveFonctionEnregistrement(dossier_, reservation_);
        if (!reservation || !save())
            return false;
    }
    return true;
}

// Whose payslip is still to be calculated has amounts that may change.
bool EcranDocument::acceptPerimes()
{
    constexpr int mostNamed = 8;
    const Sablier busy;
    QStringList named;
    int others = 0;
    for (const int numero : serie_) {
        if (!ditLaPaie() || !loadDeLaSerie(numero))
            continue;
        begin();
        const bool isNew = !nouveaux_.empty() && nouveaux_.back() == numero;
        QStringList said = isNew ? QStringList() : perime();
        if (const QStringList missing = isNew ? manques() : QStringList(); !missing.isEmpty())
            said << programText(u"DOCSMQ").arg(missing.join(", "));
        if (dossier_.attendUnBulletin(document().jusquAu()))
            said << programText(u"DOCBUL").replace("%1", duMoisDePaie());
        if (said.isEmpty())
            continue;
        if (named.size() < mostNamed)
            named << identiteSalarie(dossier_.salarie()) + " : " + said.front();
        else
            ++others;
    }
    if (others != 0)
        named << programText(u"DOCAUS").arg(others);
    return named.isEmpty() || MAIN_AfficheBoite(Boite::Question, named.join('\n'),
                                                programText(u"DOCIQS")) == Reponse::Oui;
}

void EcranDocument::noteSaisie(const FieldCall& call)
{
    dateSaisie_ |= call.validating() && call.key == Qt::Key_Insert;
}

void EcranDocument::commenceConserve()
{
    const bool kept = document().load();
    begin();
    if (kept)
        avertissement_ = (doutes(true) + perime()).join('\n');
}

bool EcranDocument::save()
{
    Transaction transaction;
    if (!document().save() || !transaction.commit()) {
        transaction.rollback();
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return false;
    }
    keep();
    aConserver_ = false;
    return true;
}

ScreenAnswer EcranDocument::print()
{
    {
        const ReadGuard reads;
        CommandCall call{Commande::Valider};
        if (prepareImpression(call) != Check::GoOn)
            return call.result;
        if (reads.failed())
            return ScreenAnswer::Stay;
    }
    edition_.output.sujet =
        nomComplet(dossier_.salarie()) + ' ' + toQDate(document().date()).toString(u"yyyy-MM-dd");
    edition_.execute();
    return edition_.reponse;
}

Check EcranDocument::prepareImpression(CommandCall& call)
{
    if (!isSigned() || !acceptManques() || !acceptPerime() || !check())
        return call.stay();
    if (!enFichier())
        document().compacte();
    if (seConserve() && (isModified() || aConserver_)) {
        const int answer = MAIN_AfficheMessage(Boite::Question, questionConserver);
        if (answer == Reponse::Oui && !save())
            return call.stay();
    }
    retientLeSignataire();
    if (!document().noteSortie()) {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return call.stay();
    }
    chooseMasque();
    return Check::GoOn;
}

bool EcranDocument::acceptManques() const
{
    QStringList missing = manques();
    if (nommeLAssure() && numeroDAssure().isEmpty())
        missing << programText(u"DOCMNS");
    return missing.isEmpty() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"DOCMNQ").arg(missing.join(", "))) ==
               Reponse::Oui;
}

bool EcranDocument::isSigned()
{
    if (!signe_ || !signe_().front().isEmpty())
        return true;
    MAIN_AfficheMessage(Boite::Information, messageSansSignataire);
    auto& fenetre = static_cast<TMyMDIChild&>(ecran());
    const std::vector<TEditChamps*> champs = fenetre.fields();
    const auto nom = std::ranges::find_if(champs, [](const TEditChamps* champ) {
        return champ->descripteur().NoFonction == Signataire;
    });
    if (nom != champs.end())
        fenetre.moveFocusTo(**nom);
    return false;
}

void EcranDocument::retientLeSignataire()
{
    if (!responsable_ || !parametresSociete().PS_NomResponsable.isBlank())
        return;
    Class_PSC& societe = SocieteCourante->DonnePSC();
    societe.Charge();
    if (!societe->PS_NomResponsable.isBlank())
        return;
    responsable_(societe.fiche());
    if (!societe.Sauve()) // somebody has it open, and may be naming him
        societe.Charge();
}

QString EcranDocument::numeroDAssure() const
{
    return numeroSecuEtCle(dossier_.fiche());
}

void EcranDocument::bindPeriode(const QString& nom, const Day& debut, const Day& fin)
{
    bind(nom, periodes_.emplace_back(debut, fin).texte);
}

void EcranDocument::prepare()
{
    for (PeriodeEcrite& each : periodes_)
        each.texte = periodeEcrite(each.debut, each.fin);
    numero_ = numeroDAssure();
    if (signe_) {
        QStringList named = signe_();
        named.removeAll({});
        signataire_ = named.join(", ");
        faitA_ = faitA(lieu_());
    }
    document().readSonEtablissement();
    prepareMasque();
}

bool EcranDocument::enFichier() const
{
    return withFiles() && masque() != ImpressionSalarie::Certificat &&
           masque() != ImpressionSalarie::Embauche;
}

void EcranDocument::setMasque()
{
    edition_.setMasque(withFiles() ? tableDesFichiers : tableDesMasques, masque() - 1);
    if (enFichier())
        edition_.output.code = destination_code::Export;
}

void EcranDocument::chooseMasque()
{
    prepare();
    setMasque();
}

void EcranDocument::printSerie(std::vector<int> salaries, const SerieDeDocuments& serie,
                               int reservation)
{
    serie_ = std::move(salaries);
    departs_ = serie.departs;
    dus_ = serie.dus;
    reservation_ = reservation;
    if (serie_.empty())
        return;
    // Those that are not kept are signed by the company's person in charge.
    if (!seConserve() && parametresSociete().PS_NomResponsable.isBlank()) {
        MAIN_AfficheMessage(Boite::Information, messageSansResponsable);
        return;
    }
    if (seConserve() && (!acceptPerimes() || !keepNouveaux()))
        return;
    setMasque();
    edition_.execute();
}

int EcranDocument::documentSuivant(DemandeFiche demande)
{
    if (demande == DemandeFiche::NouvellePage)
        return ReponseFiche::Prete;
    if (demande == DemandeFiche::Suivante && partie_ + 1 < parties().size()) {
        ++partie_;
        return ReponseFiche::Prete;
    }
    partie_ = 0;
    if (serie_.empty())
        return ReponseFiche::preteSi(demande == DemandeFiche::Premiere);
    if (demande == DemandeFiche::Premiere)
        rang_ = 0;
    while (rang_ < serie_.size()) {
        if (rang_ < departs_.size())
            setAuPlusTard(departs_[rang_]);
        if (!dossier_.readNumero(serie_[rang_++]))
            continue;
        if (!seConserve())
            document().compute(true);
        else if (!document().load())
            continue;
        if (!enFichier())
            document().compacte();
        prepare();
        return demande == DemandeFiche::Premiere ? ReponseFiche::Prete
                                                 : ReponseFiche::SurNouvellePage;
    }
    return ReponseFiche::Fin;
}

} // namespace ravo
