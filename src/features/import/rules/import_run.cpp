#include "features/import/rules/import_run.h"

#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/forms/handler_tables.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"
#include "features/import/rules/kinds/pay/payslip_lines.h"
#include "features/import/rules/kinds/records/field_checks.h"
#include "features/import/rules/kinds/staff/staff_import.h"
#include "features/import/rules/reading/code_titles.h"
#include "features/import/rules/reading/workbook.h"

#include <QFileInfo>

namespace ravo {

namespace {

using namespace ErreurImportation;

// What a line is about, by the check of its key.
enum class Nature {
    Aucune = 0,
    Reprise = 1,
    FicheDePaie = 2,
    Salarie = 52,
    Valeur = 26,
    Pointage = 27,
    Evenement = 165,
};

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
            for (auto& [fiche, accepted] : questions_)
                accepted =
                    parametres_.procConfirmation(parametres_.valeurConfirmation, fiche.toUtf8());
        }
        int code = pass();
        if (!renamed_.isEmpty()) {
            if (!parametres_.procNoms(parametres_.valeurConfirmation, renamed_.join('\n').toUtf8()))
                return report(CodeImportation::Arretee);
            samePeople_ = true;
            code = pass();
        }
        if (!former_.isEmpty()) {
            if (!parametres_.procAncien(parametres_.valeurConfirmation,
                                        former_.join('\n').toUtf8()))
                return report(CodeImportation::Arretee);
            isFormer_ = true;
            code = pass();
        }
        if (!paid_.isEmpty()) {
            if (!parametres_.procPasse(parametres_.valeurConfirmation, paid_.join('\n').toUtf8()))
                return report(CodeImportation::Arretee);
            alsoPaid_ = true;
            code = pass();
        }
        if (undated_.isEmpty())
            return report(code);
        DayNumber depuis = 0;
        if (!parametres_.procSituation(parametres_.valeurConfirmation, undated_.join('\n').toUtf8(),
                                       depuis))
            return report(CodeImportation::Arretee);
        depuis_ = depuis;
        return report(pass());
    }

private:
    static Verdict compatibility(const F_INSTANCE&, const F_INSTANCE& held)
    {
        constexpr std::array inTheWay{133, 140, numeroImportation};
        return std::ranges::count(inTheWay, int(held.IN_Numero)) > 0 ? Verdict::Conflit
                                                                     : Verdict::Compatible;
    }

    // --- A workbook becomes a text; its rows keep their numbers in the report

    bool readWorkbook()
    {
        const auto format = FormatImport::load(parametres_.fichierDefinition.text());
        workbook_.emplace(
            format.value_or(FormatImport()), parametres_.codeListe.text().trimmed(),
            [titles = IntitulesDesCodes()](const DescripteurChamp& champ,
                                           const QString& cellule) mutable {
                return titles.codeDe(champ, cellule);
            },
            autreNomDuSalarie);
        const QString failure = workbook_->read(parametres_.fichierImport.text());
        if (!failure.isEmpty())
            journal_.refuse(failure);
        return failure.isEmpty();
    }

    void noteRemarks(LigneImportation::Genre genre)
    {
        if (!workbook_)
            return;
        for (const Classeur::Remarque& each : workbook_->remarques()) {
            const bool ofThisKind = each.refus == (genre == LigneImportation::Refus);
            if (!ofThisKind || !journal_.estEcrite(each.rang))
                continue;
            journal_.ligne = each.rang;
            journal_.cle = {each.fiche, workbook_->isOfEmployees()};
            journal_.note(genre, each.message, each.colonne);
        }
    }

    int rowOf(int line) const { return workbook_ ? workbook_->rang(line) : line; }

    int pass()
    {
        journal_ = {};
        line_ = 0;
        noteRemarks(LigneImportation::Refus);
        journal_.lues = int(journal_.refusees.size());
        const ReadGuard reads;
        SocieteCourante->ChargeParametres();
        const HandlerScope scope;
        Transaction transaction;
        const auto confirm = [this](const QString& fiche) { return mayChange(fiche); };
        ImportSalaries staff(journal_, parametres_, confirm, depuis_);
        LignesDesSalaries pay(journal_, parametres_.toujoursCreer != 0);
        ImportFiches others(journal_, parametres_, confirm);
        ImportFichesDePaie payslips(others, parametres_.montants != 0);
        staff_ = &staff;
        pay_ = &pay;
        fiches_ = &others;
        payslips_ = &payslips;
        staff.declare();
        pay.declare();
        payslips.declare();
        others.declare();
        declareKeys();
        const ResultatImportation result = IMPORTE_LanceImportation(
            {.format = parametres_.fichierDefinition.text(),
             .fichier = workbook_ ? workbook_->texte() : parametres_.fichierImport.text(),
             .parLignes = true,
             .champs = [this](const DescripteurChamp& champ) { return valueOf(champ); },
             .accepte =
                 [this](const DescripteurChamp& champ) {
                     return nature_ != Nature::Salarie || staff_->accepte(champ);
                 },
             .champLu =
                 [this](const DescripteurChamp& champ) {
                     fiches_->mark(champ);
                     pay_->mark(champ);
                 },
             .finDeFiche = [this](bool refused) { return endLine(refused); },
             .recoitRapport = [this](const LigneRapport& line, int error) { note(line, error); },
             .recoitEchec = [this](const QString& reason) { journal_.refuse(reason); }});
        if (result == ResultatImportation::NonLancee)
            return CodeImportation::NonLancee;
        if (stopped_)
            return CodeImportation::Arretee;
        noteCutText();
        staff.finish();
        others.finish();
        const bool done = result == ResultatImportation::Faite && !journal_.echec &&
                          pay.saveAll() && !reads.failed() && !transaction.failed();
        if (done && collecting_)
            return 0;
        renamed_ =
            done && !samePeople_ && parametres_.procNoms ? staff.autresNoms() : QStringList();
        if (!renamed_.isEmpty()) // undone, and made again if the user says so
            return 0;
        former_ = done && !isFormer_ && parametres_.procAncien
                      ? dansLeurAncienEtat(staff.avant(), pay.avant())
                      : QStringList();
        if (!former_.isEmpty())
            return 0;
        paid_ = done && !alsoPaid_ && parametres_.procPasse ? others.modelesPayes() : QStringList();
        if (!paid_.isEmpty())
            return 0;
        undated_ = done && !depuis_ && parametres_.procSituation ? staff.sansDate() : QStringList();
        if (!undated_.isEmpty()) // undone, and made again once the user has given their day
            return 0;
        if (done)
            pay.finish();
        return done && transaction.commit() ? 0 : CodeImportation::Annulee;
    }

    // Who gets back what a newer file has replaced, from one that says nothing else.
    static QStringList dansLeurAncienEtat(const DitAvant& fiches, const DitAvant& paie)
    {
        if (fiches.ditDuNouveau() || paie.ditDuNouveau())
            return {};
        std::set<int> numeros = fiches.retours();
        numeros.insert(paie.retours().begin(), paie.retours().end());
        QStringList noms;
        if (numeros.empty())
            return noms;
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            if (numeros.contains(salarie.SA_No_Salarie))
                noms << matriculeEtNom(salarie);
        }
        return noms;
    }

    // A text that was cut ends within a line, whose last value may then be another: 45 for 450.
    void noteCutText()
    {
        QFile text(parametres_.fichierImport.text());
        if (workbook_ || !text.open(QIODevice::ReadOnly) || !text.seek(text.size() - 1))
            return;
        char last = 0;
        if (text.getChar(&last) && last != '\n' && last != '\r' && last != 0x1A)
            journal_.note(LigneImportation::Avertissement, texteErreur(LigneSansFin));
    }

    // The check of a line's key says what the line is about.
    void declareKeys()
    {
        for (const Nature nature :
             {Nature::Salarie, Nature::Valeur, Nature::Pointage, Nature::Evenement})
            checkChamp(int(nature), [this, nature](const ChampLu&) { return open(nature); });
        for (const auto& [controle, nature] :
             {std::pair(ControleDeFiche::Badge, Nature::Evenement),
              std::pair(ControleDeFiche::BadgeDePointage, Nature::Pointage)}) {
            checkChamp(controle, [this, nature](const ChampLu&) {
                badge_ = {key_.text().trimmed(), IMPORTE_TitreDuChamp()};
                commence();
                const int error = pay_->openBadge(badge_.numero);
                if (error == 0)
                    nature_ = nature;
                return error == 0 || refuseChamp(error);
            });
        }
        for (const int key : {ReprisePaie::Arret, ReprisePaie::Ligne, ReprisePaie::Cumul,
                              ReprisePaie::MoisRubrique, ReprisePaie::MoisCumul})
            checkChamp(key, [this, key](const ChampLu&) { return openPastPay(key); });
        for (const int key : {FicheDePaie::Ligne, FicheDePaie::Acompte, FicheDePaie::Compteurs,
                              FicheDePaie::Participation}) {
            checkChamp(key, [this, key](const ChampLu&) {
                if (!open(Nature::FicheDePaie, key))
                    return false;
                payslips_->commence(key);
                return true;
            });
        }
        for (const int key : controlesAutresParties)
            checkChamp(key, [this, key](const ChampLu&) { return open(Nature::Salarie, key); });
    }

    // --- The records that the user is asked about

    bool mayChange(const QString& fiche) { return questions_[fiche] || collecting_; }

    // --- The lines

    ValueRef valueOf(const DescripteurChamp& champ)
    {
        constexpr int groupeCle = 101;
        if (!champ.asksForValue())
            ++keys_;
        if (champ.CodeFile == groupeCle)
            return key_;
        ValueRef value = pay_->champ(champ);
        if (!value)
            value = staff_->champ(champ);
        if (!value)
            value = fiches_->champ(champ);
        // Its column would be lost, or taken unchecked.
        const bool known =
            champ.NoFonction == 0 || HandlerTable::current().hasField(champ.NoFonction);
        if (champ.asksForValue() && (!value || !known)) {
            throw Error(QString("champ %1%2.%3 | %4")
                            .arg(champ.NomDonnee)
                            .arg(champ.CodeFile)
                            .arg(champ.CodeChamp)
                            .arg(champ.NoFonction));
        }
        return value;
    }

    bool open(Nature nature) { return open(nature, int(nature)); }

    void commence()
    {
        journal_.ligne = rowOf(line_ + 1);
        journal_.cle = keyOfEmployee();
        fiches_->suitLesModeles();
    }

    bool open(Nature nature, int key)
    {
        commence();
        if (nature == Nature::Salarie && !pay_->save())
            return false;
        const int error = nature == Nature::Salarie ? staff_->open(key_) : pay_->open(key_, key);
        if (error == 0)
            nature_ = nature;
        return error == 0 || refuseChamp(error);
    }

    bool openPastPay(int key)
    {
        if (!open(Nature::Reprise, key))
            return false;
        reprise_ = key;
        const TableDescription& table = ficheDeReprise(key);
        emptyValeurs(fiches_->lue(table), table);
        return true;
    }

    int endLine(bool refused)
    {
        ++journal_.lues;
        journal_.ligne = rowOf(++line_);
        journal_.cle = keyRead(line_);
        const Nature nature = std::exchange(nature_, Nature::Aucune);
        // A second one on the line would take the place of the first.
        if (std::exchange(keys_, 0) > 1)
            journal_.refuse(texteErreur(DeuxFiches));
        else if (refused)
            journal_.refusees.insert(journal_.ligne);
        else if (const int error = openPorteur(nature))
            journal_.note(LigneImportation::Refus, texteErreur(error), badge_.colonne);
        else if (nature == Nature::Salarie)
            staff_->write();
        else if (nature == Nature::Valeur)
            pay_->takeValeur();
        else if (nature == Nature::Evenement || nature == Nature::Pointage)
            pay_->takeEvenement(nature == Nature::Pointage);
        else if (nature == Nature::FicheDePaie)
            payslips_->take(*pay_);
        else if (nature == Nature::Reprise)
            takePastPay();
        else if (fiches_->ouverte())
            writeRecord();
        else
            journal_.refuse(texteErreur(LigneSansCle));
        key_.clear();
        badge_ = {};
        if (!journal_.estEcrite(journal_.ligne))
            fiches_->noteRefus();
        fiches_->reset();
        if (parametres_.procProgression && !collecting_)
            stopped_ = !parametres_.procProgression(parametres_.valeurConfirmation, line_,
                                                    IMPORTE_NombreDeFiches());
        return journal_.echec || stopped_ ? SuiteImport::Arreter : SuiteImport::Continuer;
    }

    // Whose badge the line gives; 0 when it gives none.
    int openPorteur(Nature nature)
    {
        return badge_.numero.isEmpty() ? 0 : pay_->openPorteur(badge_.numero, int(nature));
    }

    void takePastPay()
    {
        const RecordBytes line = fiches_->lue(ficheDeReprise(reprise_));
        const LigneDeFiche& payslip = fiches_->ligneDe(F_HAFF::table());
        if (const auto value = valeurDonnee(reprise_, line, payslip))
            pay_->noteSiDejaDonnee(*value);
        if (reprise_ == ReprisePaie::Arret)
            pay_->takeArret(*reinterpret_cast<const F_ArretDeTravail*>(line.data()));
        else
            pay_->takePasse(reprisePaie(reprise_, line, payslip),
                            MoisRepris::ligne(reprise_, line, payslip));
    }

    // What waits for an employee is written first: the record may be one that it is calculated by.
    void writeRecord()
    {
        if (pay_->save())
            fiches_->write();
    }

    // The key of most records says nothing by itself: a day, or the number of a child.
    CleDeLigne keyRead(int line) const
    {
        if (!key_.isBlank())
            return keyOfEmployee();
        return workbook_ ? CleDeLigne{workbook_->fiche(line), workbook_->isOfEmployees()}
                         : CleDeLigne{fiches_->cle()};
    }

    // His badge has another number than he.
    CleDeLigne keyOfEmployee() const { return {key_.text().trimmed(), badge_.numero.isEmpty()}; }

    // --- The report

    void note(const LigneRapport& line, int error)
    {
        if (error == ErreurImport::BorneDuRapport)
            return;
        journal_.ligne = rowOf(line.numero);
        journal_.cle = keyRead(line.numero);
        journal_.note(LigneImportation::Avertissement, line.message,
                      line.genre == GenreRapport::Champ ? IMPORTE_TitreDuChamp() : QString());
    }

    int report(int code)
    {
        if (!parametres_.optionRapport || !parametres_.procRapport)
            return code;
        // What became of a cell is told where its row was recorded.
        noteRemarks(LigneImportation::Avertissement);
        const auto send = [this](const LigneImportation& line) {
            parametres_.procRapport(parametres_.valeurConfirmation, line);
        };
        std::ranges::stable_sort(journal_.lignes, {},
                                 [](const LigneImportation& line) { return line.numero.get(); });
        for (LigneImportation& line : journal_.lignes) {
            const bool ofItsLine = line.genre != LigneImportation::Autres;
            if (ofItsLine && journal_.refusees.contains(line.numero))
                line.genre = LigneImportation::Refus;
            else if (ofItsLine && journal_.connues.contains(line.numero))
                line.genre = LigneImportation::Connue;
            send(line);
        }
        LigneImportation summary;
        const int refused = int(journal_.refusees.size());
        std::erase_if(journal_.connues,
                      [this](int line) { return journal_.refusees.contains(line); });
        const int known = int(journal_.connues.size());
        const int created = journal_.crees;
        const int others = journal_.lues - created - known - refused;
        QString counts;
        for (const auto& [count, text] : {std::pair(created, u"IMDCRE"),
                                          {others, created ? u"IMDAUT" : u"IMDPRI"},
                                          {known, u"IMDDEJ"}}) {
            if (count != 0)
                counts += programText(text).arg(count) + ' ';
        }
        summary.message = code == 0 ? accordeEnNombre(programText(u"IMDBIL")
                                                          .arg(journal_.lues)
                                                          .arg(counts + QString::number(refused)))
                                    : programText(textKey(u"IMDC", code, 2));
        send(summary);
        return code;
    }

    const TParamImportation& parametres_;
    JournalImportation journal_;
    ImportSalaries* staff_ = nullptr;
    LignesDesSalaries* pay_ = nullptr;
    ImportFiches* fiches_ = nullptr;
    ImportFichesDePaie* payslips_ = nullptr;
    ShortString<16> key_;
    struct {
        QString numero, colonne;
    } badge_; // in place of the key
    Nature nature_ = Nature::Aucune;
    int reprise_ = 0;
    int line_ = 0; // of the text
    int keys_ = 0; // of lists, on the line
    std::optional<Classeur> workbook_;
    bool stopped_ = false;
    bool collecting_ = false;
    QStringList renamed_;               // who may be somebody else now
    bool samePeople_ = false;           // the answer
    QStringList former_;                // to whom an old file seems to give back what they had
    bool isFormer_ = false;             // the user wants it
    QStringList paid_;                  // weekly models whose closed weeks change too
    bool alsoPaid_ = false;             // the user wants it
    std::map<QString, bool> questions_; // by record: whether it may be changed
    QStringList undated_;               // whose situation changes on a day that is to be asked
    std::optional<DayNumber> depuis_;   // the answer
};

} // namespace

int importeDonnees(const TParamImportation& parametres)
{
    return Importation(parametres).run();
}

} // namespace ravo
