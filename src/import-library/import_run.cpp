#include "import-library/import_run.h"

#include "database/read_guard.h"
#include "database/transaction.h"
#include "datamodel/company/company.h"
#include "forms/handler_tables.h"
#include "import-library/field_checks.h"
#include "import-library/pay_import.h"
#include "import-library/spreadsheet.h"
#include "import-library/staff_import.h"
#include "print/job/import/line_import.h"
#include "runtime/exceptions.h"
#include "runtime/texts.h"
#include "session/processings.h"
#include "session/records/F_INSTANCE.h"

#include <QFileInfo>

namespace ravo {

void JournalImportation::note(LigneImportation::Genre genre, const QString& message,
                              const QString& colonne)
{
    lignes.push_back({genre, ligne, colonne, cle, message});
    if (genre == LigneImportation::Refus)
        refusees.insert(ligne);
}

namespace {

using namespace ErreurImportation;

// What a line is about, by the check of its key.
enum class Nature { Aucune = 0, Salarie = 52, Valeur = 26, Evenement = 165 };

constexpr int numeroImportation = 2005;

class Importation {
public:
    explicit Importation(const TParamImportation& parametres) : parametres_(parametres) {}

    int run()
    {
        if (!QFileInfo(parametres_.fichierImport.text()).isFile())
            return CodeImportation::FichierAbsent;
        const Reservation processing =
            PRCI_DebutTraitement({.numero = numeroImportation, .compatibilite = compatibility});
        if (!processing)
            return CodeImportation::Occupee;
        if (parametres_.sourceExcel && !readWorkbook())
            return report(CodeImportation::NonLancee);
        // Questions wait until no transaction is open: a first pass that is undone collects them.
        if (parametres_.mode == ModeImportation::Demande && parametres_.procConfirmation) {
            collecting_ = true;
            if (const int code = pass())
                return report(code);
            collecting_ = false;
            for (auto& [matricule, question] : questions_)
                question.accepted = parametres_.procConfirmation(parametres_.valeurConfirmation,
                                                                 question.text.toUtf8());
        }
        return report(pass());
    }

private:
    struct Question {
        QString text;
        bool accepted = false;
    };

    static Verdict compatibility(const F_INSTANCE&, const F_INSTANCE& held)
    {
        constexpr std::array inTheWay{133, 140, numeroImportation};
        return std::ranges::count(inTheWay, int(held.IN_Numero)) > 0 ? Verdict::Conflit
                                                                     : Verdict::Compatible;
    }

    // --- A workbook becomes a text; its rows keep their numbers in the report

    bool readWorkbook()
    {
        const auto format = FormatImport::charge(parametres_.fichierDefinition.text());
        workbook_.emplace(format.value_or(FormatImport()), parametres_.codeListe.text().trimmed());
        const QString failure = workbook_->lit(parametres_.fichierImport.text());
        if (!failure.isEmpty())
            journal_.refuse(failure);
        return failure.isEmpty();
    }

    void noteRemarks()
    {
        if (!workbook_)
            return;
        for (const Classeur::Remarque& each : workbook_->remarques()) {
            journal_.ligne = each.rang;
            journal_.note(each.refus ? LigneImportation::Refus : LigneImportation::Avertissement,
                          each.message, each.colonne);
        }
        journal_.lues = int(journal_.refusees.size());
    }

    int rowOf(int line) const { return workbook_ ? workbook_->rang(line) : line; }

    int pass()
    {
        journal_ = {};
        line_ = 0;
        noteRemarks();
        const ReadGuard reads;
        SocieteCourante->ChargeParametres();
        const HandlerScope scope;
        Transaction transaction;
        ImportSalaries staff(journal_, parametres_.mode,
                             [this](const F_SAL& salarie) { return mayChange(salarie); });
        ImportPaie pay(journal_);
        staff_ = &staff;
        pay_ = &pay;
        staff.declare();
        pay.declare();
        for (const Nature nature : {Nature::Salarie, Nature::Valeur, Nature::Evenement})
            controleChamp(int(nature), [this, nature](const ChampLu&) { return open(nature); });

        const ResultatImportation result = IMPORTE_LanceImportation(
            {.format = parametres_.fichierDefinition.text(),
             .fichier = workbook_ ? workbook_->texte() : parametres_.fichierImport.text(),
             .parLignes = true,
             .champs = [this](const DescripteurChamp& champ) { return valueOf(champ); },
             .finDeFiche = [this](bool refused) { return endLine(refused); },
             .recoitRapport = [this](const LigneRapport& line, int error) { note(line, error); },
             .recoitEchec = [this](const QString& reason) { journal_.refuse(reason); }});
        if (result == ResultatImportation::NonLancee)
            return CodeImportation::NonLancee;
        if (stopped_)
            return CodeImportation::Arretee;
        const bool done = result == ResultatImportation::Faite && !journal_.echec &&
                          pay.enregistre() && !reads.failed() && !transaction.failed();
        if (done && collecting_)
            return 0;
        return done && transaction.commit() ? 0 : CodeImportation::Annulee;
    }

    // --- The employees that the user is asked about

    bool mayChange(const F_SAL& salarie)
    {
        const QString matricule = salarie.SA_Matricule;
        if (collecting_)
            questions_[matricule].text = matricule.trimmed() + " " + salarie.SA_Nom.text();
        return collecting_ || questions_[matricule].accepted;
    }

    // --- The lines

    ValueRef valueOf(const DescripteurChamp& champ)
    {
        constexpr int groupeCle = 101;
        if (champ.CodeFile == groupeCle)
            return key_;
        const ValueRef own = pay_->champ(champ);
        const ValueRef value = own ? own : staff_->champ(champ);
        // Its column would be lost, or taken unchecked.
        const bool known =
            champ.NoFonction == 0 || HandlerTable::current().hasField(champ.NoFonction);
        if (champ.CodeFile != 0 && (!value || !known))
            throw Error(QString("champ %1.%2").arg(champ.CodeFile).arg(champ.CodeChamp));
        return value;
    }

    bool open(Nature nature)
    {
        journal_.ligne = rowOf(line_ + 1);
        journal_.cle = key_.text().trimmed();
        if (nature == Nature::Salarie && !pay_->enregistre())
            return false;
        const int error = nature == Nature::Salarie ? staff_->ouvre(key_)
                                                    : pay_->ouvre(key_, nature == Nature::Valeur);
        if (error == 0)
            nature_ = nature;
        return error == 0 || refuseChamp(error);
    }

    int endLine(bool refused)
    {
        ++journal_.lues;
        journal_.ligne = rowOf(++line_);
        journal_.cle = key_.text().trimmed();
        const Nature nature = std::exchange(nature_, Nature::Aucune);
        if (refused)
            journal_.refusees.insert(journal_.ligne);
        else if (nature == Nature::Salarie)
            staff_->ecrit();
        else if (nature == Nature::Valeur)
            pay_->prendValeur();
        else if (nature == Nature::Evenement)
            pay_->prendEvenement();
        else
            journal_.refuse(programText(textKey(u"RAP", LigneSansCle, 3)));
        key_.clear();
        if (parametres_.procProgression && !collecting_)
            stopped_ = !parametres_.procProgression(parametres_.valeurConfirmation, line_,
                                                    IMPORTE_NombreDeFiches());
        return journal_.echec || stopped_ ? SuiteImport::Arreter : SuiteImport::Continuer;
    }

    // --- The report

    void note(const LigneRapport& line, int error)
    {
        if (error == ErreurImport::BorneDuRapport)
            return;
        journal_.ligne = rowOf(line.numero);
        journal_.cle = key_.text().trimmed();
        journal_.note(LigneImportation::Avertissement, line.message,
                      line.genre == GenreRapport::Champ ? IMPORTE_TitreDuChamp() : QString());
    }

    int report(int code)
    {
        if (!parametres_.optionRapport || !parametres_.procRapport)
            return code;
        const auto send = [this](const LigneImportation& line) {
            parametres_.procRapport(parametres_.valeurConfirmation, line);
        };
        std::ranges::stable_sort(journal_.lignes, {},
                                 [](const LigneImportation& line) { return line.numero.get(); });
        for (LigneImportation& line : journal_.lignes) {
            if (journal_.refusees.contains(line.numero))
                line.genre = LigneImportation::Refus;
            send(line);
        }
        LigneImportation summary;
        const int refused = int(journal_.refusees.size());
        summary.message = code == 0 ? programText(u"IMDBIL")
                                          .arg(journal_.lues)
                                          .arg(journal_.crees)
                                          .arg(journal_.lues - journal_.crees - refused)
                                          .arg(refused)
                                    : programText(textKey(u"IMDC", code, 2));
        send(summary);
        return code;
    }

    const TParamImportation& parametres_;
    JournalImportation journal_;
    ImportSalaries* staff_ = nullptr;
    ImportPaie* pay_ = nullptr;
    ShortString<16> key_;
    Nature nature_ = Nature::Aucune;
    int line_ = 0; // of the text
    std::optional<Classeur> workbook_;
    bool stopped_ = false;
    bool collecting_ = false;
    std::map<QString, Question> questions_;
};

} // namespace

int importeDonnees(const TParamImportation& parametres)
{
    return Importation(parametres).run();
}

} // namespace ravo
