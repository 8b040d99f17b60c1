#include "toolkit/launcher/company_runs.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/company_opening.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/file_names.h"
#include "core/runtime/program.h"
#include "core/runtime/relayed_interaction.h"
#include "core/runtime/texts.h"
#include "core/session/company_paths.h"
#include "core/session/company_processings.h"
#include "core/session/presence.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"
#include "toolkit/screens/standard/standard_screen.h"

#include <QFileInfo>
#include <QLocale>
#include <QScopedValueRollback>

namespace ravo {

std::function<SocietesDuLot()> SocietesMarquees;
std::function<void()> ReprendSocietesMarquees;

namespace {

constexpr int groupeJournal = 201;
constexpr int champLigne = 12;
constexpr int listeJournal = 3;

QStringList* journal = nullptr;

// The run closes and opens months, so it has the company for itself: it starts when nobody else is
// there, and keeps the others out. What it reserves meanwhile is reserved in that company.
class CompanyHold {
public:
    CompanyHold(const QString& path, const QString& group)
        : code_(PRCI_CodeSociete()), file_(fichierTraitementsSociete()),
          folder_(companyFolderOf(group))
    {
        const RecordFile processings = PRG_X_OuvreFichierReseau(path);
        if (!processings) {
            entry_ = Reservation::granted();
            return;
        }
        const QString folder = companyFolderOf(path);
        PRCI_FixeSociete("SOC", processings, folder);
        presence_ = Presence(folder, currentUserCode());
        entry_ = PRCI_DebutTraitement(
            {.numero = wholeCompany, .compatibilite = [](const auto& wanted, const auto& held) {
                 return wanted.IN_Utilisateur == held.IN_Utilisateur ? Verdict::Compatible
                                                                     : Verdict::Conflit;
             }});
    }
    ~CompanyHold()
    {
        entry_.release();
        PRCI_FixeSociete(code_, file_, folder_);
    }
    CompanyHold(const CompanyHold&) = delete;

    explicit operator bool() const { return bool(entry_); }

private:
    static constexpr int wholeCompany = 2533; // no session opens beside it

    QString code_;
    RecordFile file_;
    QString folder_;
    Presence presence_;
    Reservation entry_;
};

// Nobody is there to read a box or to answer it.
class InteractionDuLot : public RelayedInteraction {
public:
    explicit InteractionDuLot(QStringList& lines) : lines_(lines) {}

private:
    int showMessage(const BoxMessage& message) override
    {
        const int answer = UserInteraction::showMessage(message);
        if (answer == Reponse::Annuler || message.box == Boite::Question)
            lines_ << "  " + programText(u"LOTNON");
        return answer;
    }
    void showError(const QString&, const QString& text) override
    {
        for (const QString& line : text.split(u'\n', Qt::SkipEmptyParts))
            lines_ << "  " + line.simplified();
    }
    void beep() override {}
    std::optional<QString> askPassword(const QString&) override { return std::nullopt; }

    QStringList& lines_;
};

} // namespace

QString nomDuMois(const Periode& mois)
{
    return QLocale(QLocale::French).toString(toQDate(mois.debut), "MMMM yyyy");
}

std::vector<MoisDeSociete> moisDesSocietesDuLot()
{
    const Sablier wait;
    std::vector<MoisDeSociete> trouves;
    for (const SocieteMarquee& societe : societesDuLot()) {
        ScopedBases base;
        if (!openBases(&base, societe.chemin))
            continue;
        Class_PAI paie(&base);
        paie.Charge();
        if (paie.EnregistrementPresent())
            trouves.push_back({lastKnownName(societe.chemin), paie.DonneMoisDePaie()});
    }
    return trouves;
}

void suitLeMoisDesSocietes()
{
    std::map<DayNumber, int> sharing;
    for (const MoisDeSociete& each : moisDesSocietesDuLot())
        ++sharing[each.mois.debut];
    const auto shared = std::ranges::max_element(
        sharing, [](const auto& a, const auto& b) { return a.second <= b.second; });
    Class_PAI& plan = SocieteCourante->DonnePAI();
    plan.Charge();
    if (shared == sharing.end() || plan.DonneMoisDePaie().debut == shared->first)
        return;
    const CalendarDate first = DateDepuisJour(shared->first);
    plan->PP_MoisEnCours = first.mois;
    plan->PP_AnneeEnCours = first.annee;
    if (!plan.Sauve())
        plan.Charge();
}

void AfficheJournalEdition(const QStringList& lines)
{
    QString shown;
    const auto declareList = [&] {
        SAISVARS_DeclareListe({.numero = listeJournal,
                               .nbLignes = int(lines.size()),
                               .procLigne = [&](RowRequest request) {
                                   if (request == RowRequest::Load)
                                       shown = lines.value(LigneCouranteMemoire - 1);
                                   return RowAnswer::Accept;
                               }});
    };
    const auto binder = [&](const DescripteurChamp& champ) {
        const bool line = champ.CodeFile == groupeJournal && champ.CodeChamp == champLigne;
        return line ? ValueRef(shown) : ValueRef();
    };
    WINSTD_OuvreEcranStandard(ecranJournalEdition, {.binder = binder, .init = declareList});
}

void AjouteLigneJournalEdition(LigneJournal ligne, const QString& parametre)
{
    if (journal)
        *journal << (LibelleCodeC(int(ligne)) + u' ' + parametre).trimmed();
}

ScreenAnswer pourChaqueSociete(FileOwner& contexte, const std::function<ScreenAnswer()>& run,
                               const std::function<bool()>& givenUp)
{
    QStringList lines;
    std::optional<InteractionDuLot> silence(std::in_place, lines);
    const QScopedValueRollback logging(journal, &lines);
    const auto leave = [&] {
        OFIC_FermeFichiers(contexte);
        closeCompany();
    };
    const auto enter = [&](const QString& path) {
        const bool open = openCompany(path);
        if (open) {
            SUIVI_FixeSociete(DonneNomBaseSansExtension());
            OFIC_RouvreFichiers(contexte);
        }
        return open;
    };

    const QString group = GSOC_CheminBase();
    const SocietesDuLot companies = societesDuLot();
    ScreenAnswer answer = ScreenAnswer::Stay;
    leave();
    for (const auto& [path, password] : companies) {
        // Two of them may have one name.
        AjouteLigneJournalEdition(
            LigneJournal::Societe,
            QString("%1 (%2)").arg(lastKnownName(path), QFileInfo(path).fileName()));
        if (givenUp && givenUp()) {
            AjouteLigneJournalEdition(LigneJournal::Abandon);
            continue;
        }
        const CompanyHold hold(path, group);
        if (!hold) {
            AjouteLigneJournalEdition(LigneJournal::SocieteReservee);
        } else if (!enter(path)) {
            AjouteLigneJournalEdition(LigneJournal::OuvertureImpossible);
        } else {
            if (accesSociete(SocieteCourante->DonnePSC(), password) == AccesSociete::Permis)
                answer = run();
            else
                AjouteLigneJournalEdition(LigneJournal::SansDroit);
            leave();
        }
    }
    if (!enter(group)) {
        AjouteLigneJournalEdition(LigneJournal::OuvertureImpossible, QFileInfo(group).fileName());
        answer = ScreenAnswer::Close;
    }
    AjouteLigneJournalEdition(LigneJournal::Fin);
    silence.reset();
    AfficheJournalEdition(lines);
    return answer;
}

} // namespace ravo
