// Asks what to import, hands it to the import module, and prints what it has to say.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/forms/named_values.h"
#include "core/payroll/employees/situation_change.h"
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"
#include "core/report-objects/report.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "core/workstation/modules.h"
#include "features/import/rules/parameters.h"
#include "features/import/screens/registration.h"
#include "features/import/screens/workbook_columns.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_import.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <QFile>
#include <QFileInfo>

namespace ravo {
namespace {

constexpr int ecranImportation = 239;
constexpr int ecranImportationListe = 1289;
constexpr int ecranSituation = 8310;
constexpr int commandeImportation = 196;
constexpr int droitImportation = 19600;
enum Message { SansFichier = 5, AutreVersion = 383, SansModule = 384, SansEntree = 385 };
constexpr int champMode = 301;

struct Ligne {
    int numero = 0;
    QString cle;
    bool salarie = false;
    QString colonne;
    QString message;
    LigneImportation::Genre genre = LigneImportation::Avertissement;

    bool refus() const { return genre == LigneImportation::Refus; }
};

// From which day the employees whose situation a file changes have the new one.
class NouvelleSituation : public ContexteEcran {
public:
    explicit NouvelleSituation(const QStringList& salaries)
        : salaries_(listeAbregee(salaries)), depuis_(DonneDebutDeMois(finDuProchainBulletin()))
    {
        bind("salaries", salaries_);
        bind("depuis", depuis_);
        onValidate(depuis_, [](FieldCall& call) {
            const auto day = DayNumber(call.value.integer());
            return yesIf(day != 0 &&
                         (!call.changed() ||
                          acceptDateEffet(addDays(day, -1), finDuProchainBulletin(), true)));
        });
    }

    // 0 when it corrects the former one; nothing when the import is given up.
    static std::optional<DayNumber> ask(const QStringList& salaries)
    {
        constexpr int corriger = 2;
        const auto question = std::make_shared<NouvelleSituation>(salaries);
        const int answer = OuvreEcran(ecranSituation, question, {.alwaysModal = true});
        if (answer != Commande::Valider && answer != corriger)
            return std::nullopt;
        return answer == corriger ? DayNumber(0) : question->depuis_.get();
    }

private:
    QString salaries_;
    Day depuis_;
};

class ImportationDonnees : public ContexteStandard {
public:
    // From a list, only what fills it.
    explicit ImportationDonnees(const RecordFile& liste = {}) : deLaListe_(bool(liste))
    {
        offerts_ = contenusPersonnels();
        std::ranges::copy(contenusStandard(), std::back_inserter(offerts_));
        std::erase_if(offerts_, [](const ContenuImport& each) { return !each.permis(); });
        if (liste)
            std::erase_if(offerts_, [&](const ContenuImport& each) { return !each.fill(liste); });
        bind("fichier", fichier_);
        bind("liste", liste_);
        bind("mode", mode_);
        bind("historiques", historiques_);
        bind("anciennete", anciennete_);
        bind("remplace", remplaceVentilations_);
        bind("toujoursCreer", toujoursCreer_);
        bind("cleRib", cleRib_);
        bind("montants", montants_);
        bind("modele", modele_);
        bind("colonnes", colonnes_);
        describe();
        onValidate(fichier_, [this](FieldCall& call) {
            fichier_ = call.value.text();
            return Answer::YesRedisplay;
        });
        // Another job or salary is no correction, unless the user says so.
        onValidate(champMode, [this](FieldCall& call) {
            modeChoisi_ |= call.changed();
            return Answer::Yes;
        });
        onField(historiques_, [](FieldCall& call) {
            return keepHistoriques()   ? Answer::Yes
                   : call.displaying() ? Answer::Disabled
                                       : Answer::No;
        });
        onField(liste_, [this](FieldCall& call) { return manageListe(call); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return run(); });
    }

private:
    // A company may keep none.
    static bool keepHistoriques() { return !parametresPaie().PP_HistoriquesNon.test(0); }

    // A text says by itself what each of its lines is.
    Answer manageListe(FieldCall& call)
    {
        if (call.event == FieldEvent::Validate) {
            liste_ = Byte(call.value.integer());
            describe();
            if (!modeChoisi_)
                proposeMode();
            return Answer::YesRedisplay;
        }
        if (call.displaying()) {
            QStringList titles;
            for (const ContenuImport& contenu : offerts_)
                titles << contenu.titre;
            FixeLignesCombo(call.field, titles);
        }
        return isWorkbook() ? Answer::Yes : Answer::Disabled;
    }

    // A list that only completes employees is refused as long as nobody may be changed.
    void proposeMode()
    {
        const bool complete = liste_ < offerts_.size() && offerts_[liste_].completeLesSalaries();
        mode_ = complete ? ModeImportation::Remplace : ModeImportation::Conserve;
    }

    void describe()
    {
        if (liste_ >= offerts_.size())
            return;
        const ContenuImport& contenu = offerts_[liste_];
        constexpr int montrees = 25;
        QStringList colonnes = contenu.colonnes();
        if (colonnes.size() > montrees)
            colonnes = colonnes.first(montrees) << "etc";
        colonnes_ = programText(u"IMDTIC").arg(colonnes.join(", "));
        if (contenu.code == "LB" || contenu.code == "CM")
            colonnes_ += '\n' + programText(u"IMDTOT");
        // The columns that he named himself are those of a workbook that he has.
        modele_ = contenu.personnel
                      ? QString()
                      : programText(u"IMDMOD").arg(productPath(modeleDeClasseur(contenu.titre)));
    }

    // A text with tabs is what a spreadsheet saves; ours has columns of a fixed width.
    bool isWorkbook() const
    {
        if (QFileInfo(fichier_).suffix().toLower() != "txt")
            return true;
        QFile text(fichier_);
        constexpr int enough = 4096;
        return text.open(QIODevice::ReadOnly) && text.readLine(enough).contains('\t');
    }

    ScreenAnswer run()
    {
        TParamImportation parametres;
        parametres.fichierImport = fichier_;
        if (fichier_.isEmpty()) {
            MAIN_AfficheBoite(Boite::Information, programText(u"IMDFIC"));
            return ScreenAnswer::Stay;
        }
        if (!QFileInfo(fichier_).isFile() || parametres.fichierImport.text() != fichier_) {
            MAIN_AfficheMessage(Boite::Information, SansFichier);
            return ScreenAnswer::Stay;
        }
        const Module module(librairieImportation);
        if (!module)
            return refuse(SansModule);
        auto* const import = module.entry<ImportationDeDonneesPAIE_t>("ImportationDeDonneesPAIE");
        auto* const version = module.entry<GetNoVersionDLLImport_t>("GetNoVersionDLLImport");
        if (!import || !version)
            return refuse(SansEntree);
        if (version() != GetNoVersionLibrairie())
            return refuse(AutreVersion);

        parametres.entete = enteteDeLaSociete();
        parametres.fichierDefinition =
            isWorkbook() ? formatDuContenu(offerts_[liste_]) : formatStandard;
        parametres.sourceExcel = isWorkbook();
        parametres.codeListe = offerts_[liste_].code;
        parametres.mode = mode_;
        parametres.historiques = historiques_;
        parametres.anciennete = anciennete_;
        parametres.remplaceVentilations = remplaceVentilations_;
        parametres.toujoursCreer = toujoursCreer_;
        parametres.cleRib = cleRib_;
        parametres.montants = deLaListe_ || montants_;
        parametres.valeurConfirmation = this;
        parametres.procRapport = [](void* self, const LigneImportation& line) {
            static_cast<ImportationDonnees*>(self)->note(line);
        };
        parametres.procConfirmation = [](void*, const char* salarie) {
            return MAIN_AfficheBoite(Boite::Question, programText(u"IMDQUE"),
                                     QString::fromUtf8(salarie)) == Reponse::Oui;
        };
        parametres.procSituation = [](void*, const char* salaries, DayNumber& depuis) {
            const auto answer = NouvelleSituation::ask(QString::fromUtf8(salaries).split('\n'));
            depuis = answer.value_or(0);
            return answer.has_value();
        };
        parametres.procNoms = [](void*, const char* salaries) {
            return accepte(u"IMDNMS", salaries);
        };
        parametres.procAncien = [](void*, const char* salaries) {
            return accepte(u"IMDANC", salaries);
        };
        parametres.procPasse = [](void*, const char* modeles) {
            return accepte(u"IMDSEM", modeles);
        };
        parametres.procProgression = [](void* self, int lignes, int total) {
            return static_cast<ImportationDonnees*>(self)->progression_.avance(lignes, total);
        };
        lignes_.clear();
        bilan_.clear();
        int code = 0;
        progression_.pendant([&] { code = import(&parametres); });
        oublieFormat(offerts_[liste_]);
        SocieteCourante->ChargeParametres();
        ActualiseLibellesSociete();
        if (bilan_.isEmpty())
            bilan_ = programText(u"IMDECH").arg(code);
        if (!lignes_.empty())
            bilan_ += ' ' + programText(u"IMDLIR");
        MAIN_AfficheBoite(Boite::Information, bilan_);
        // Nothing else keeps what was refused.
        while (!lignes_.empty() && !print() &&
               MAIN_AfficheBoite(Boite::Question, programText(u"IMDABA")) != Reponse::Oui)
            continue;
        // What was refused is corrected in the file, and imported again from here.
        return code == 0 && std::ranges::none_of(lignes_, &Ligne::refus) ? ScreenAnswer::Close
                                                                         : ScreenAnswer::Stay;
    }

    static bool accepte(QStringView question, const char* salaries)
    {
        const QString noms = listeAbregee(QString::fromUtf8(salaries).split('\n'));
        return MAIN_AfficheBoite(Boite::Question, programText(question).arg(noms)) == Reponse::Oui;
    }

    static ScreenAnswer refuse(int message)
    {
        MAIN_AfficheMessage(Boite::Information, message);
        return ScreenAnswer::Stay;
    }

    // The module is gone when the lines are printed: they are copies.
    void note(const LigneImportation& line)
    {
        constexpr int longest = 250; // that a field of the report prints
        const QString message(line.message.constData(), line.message.size());
        if (line.genre == LigneImportation::Bilan) {
            bilan_ = message;
            return;
        }
        QStringList parts = enLignes(message, longest);
        lignes_.push_back(
            {line.numero, line.cle, line.salarie, line.colonne, parts.takeFirst(), line.genre});
        for (const QString& part : parts)
            lignes_.push_back({.message = part});
    }

    // False when the user gave it up.
    bool print()
    {
        Ligne line;
        QString nom, outcome;
        NamedValues values;
        values.bind("fichier", fichier_);
        values.bind("bilan", bilan_);
        values.bind("ligne", line.numero);
        values.bind("salarie", line.cle);
        values.bind("nom", nom);
        values.bind("colonne", line.colonne);
        values.bind("message", line.message);
        values.bind("suite", outcome);
        const auto read = lectureDuTableau(lignes_, [&](const Ligne& each) {
            line = each;
            nom = each.salarie ? nomDuSalarie(each.cle).value_or("") : QString();
            // A remark on the sheet itself has no record.
            const bool isWritten =
                each.genre == LigneImportation::Avertissement && !each.cle.isEmpty();
            outcome = each.refus()                             ? programText(u"IMDREF")
                      : each.genre == LigneImportation::Connue ? programText(u"IMDCON")
                      : isWritten                              ? programText(u"IMDAVE")
                                                               : QString();
        });
        const auto blocs = [&] {
            constexpr int messageOnOneLine = 90, columnOnOneLine = 24, nameOnOneLine = 28;
            const bool wraps = line.message.size() > messageOnOneLine ||
                               line.colonne.size() > columnOnOneLine || nom.size() > nameOnOneLine;
            return Blocs{wraps ? 2 : 1};
        };
        return IMPRESS_LanceEdition("RAPPIMPORT", std::cref(values),
                                    {.levels = {{0, {read, blocs}}}}) != ResultatEdition::NonLancee;
    }

    const bool deLaListe_;
    std::vector<ContenuImport> offerts_;
    QString colonnes_;
    QString modele_;
    QString fichier_;
    Byte liste_ = 0;
    Byte mode_ = ModeImportation::Conserve;
    bool modeChoisi_ = false; // by the user
    Byte historiques_ = keepHistoriques();
    Byte anciennete_ = 0;
    Byte remplaceVentilations_ = 0;
    Byte toujoursCreer_ = 0;
    Byte cleRib_ = 0;
    Byte montants_ = 0;
    std::vector<Ligne> lignes_;
    QString bilan_;
    Progression progression_{*this};
};

// A user may have the right to import, but not into any list.
bool mayImport()
{
    const bool any = std::ranges::any_of(contenusStandard(), &ContenuImport::permis);
    if (!any)
        reportMissingRight();
    return any;
}

void openImport()
{
    if (!mayImport())
        return;
    OuvreEcran(ecranImportation, std::make_shared<ImportationDonnees>(), {.alwaysModal = true});
}

void openListImport(const RecordFile& liste)
{
    OuvreEcran(ecranImportationListe, std::make_shared<ImportationDonnees>(liste),
               {.alwaysModal = true});
}

bool fills(int fichier)
{
    return UFILED_FonctionAutorisee(droitImportation) &&
           std::ranges::any_of(contenusStandard(), [fichier](const ContenuImport& contenu) {
               return contenu.fichiers.contains(fichier) && contenu.permis();
           });
}

} // namespace

void registerImport()
{
    registerWorkbookColumns();
    importDesListes() = {.remplit = fills, .ouvre = openListImport};
    registerCommand({.numero = commandeImportation,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::SocieteSeule,
                     .run = openImport,
                     .droit = droitImportation});
    registerEmployeeAction(ActionSalarie::Importer, [](const DemandeSalarie&) { openImport(); });
    declareScreenSample(ecranImportation, openImport);
    declareScreenSample(ecranImportationListe, [] { openListImport(openFile<F_TAB>()); });
    declareScreenSample(ecranSituation, [] { NouvelleSituation::ask({"0012 ROUX"}); });
}

} // namespace ravo
