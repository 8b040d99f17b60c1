#include "core/printing/import/line_import.h"

#include "core/forms/field_input.h"
#include "core/forms/field_text.h"
#include "core/forms/format_files.h"
#include "core/forms/handler_tables.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/mask/field_printing.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <QFile>
#include <QRegularExpression>
#include <QScopedValueRollback>

namespace ravo {

namespace {

using Element = FormatImport::Element;

constexpr auto lastImportedKind = FieldKind(31);
constexpr char16_t endOfFileMark = 0x1A;

ImportRun* runningImport = nullptr;

// A file or a format that cannot be imported.
struct Refusal : Error {
    Refusal(QStringView text, const QString& name) : Error(programText(text).arg(name)) {}
};

FormatImport formatOf(const DemandeImportation& demande)
{
    const std::optional<FormatImport> own = FormatImport::load(demande.format);
    const auto& format = own ? own : demande.formatLivre;
    if (!format || format->longueurFiche() == 0)
        throw Refusal(u"IMOFOR", demande.format);
    return *format;
}

// Its accents take two columns each, which would shift every field after them.
bool isUtf8WithAccents(const QByteArray& bytes)
{
    return QByteArrayView(bytes).isValidUtf8() &&
           std::ranges::any_of(bytes, [](char byte) { return byte & 0x80; });
}

QString textOf(const DemandeImportation& demande)
{
    QFile file(productPath(demande.fichier));
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (file.error() != QFile::NoError)
        throw Refusal(u"IMOFIC", demande.fichier);
    if (isUtf8WithAccents(bytes) || bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF"))
        throw Refusal(u"IMOUTF", demande.fichier);
    QString text =
        IOEDIT_EstAnsi(true, false, demande.format) ? fromCp1252(bytes) : fromCp850(bytes);
    if (text.endsWith(endOfFileMark))
        text.chop(1);
    return text;
}

QStringList recordsOf(const QString& text, int length, bool byLines)
{
    static const QRegularExpression lineEnd("[\r\n]");
    if (byLines)
        return text.split(lineEnd, Qt::SkipEmptyParts);
    QStringList blocks;
    for (qsizetype start = 0; start < text.size(); start += length)
        blocks << text.mid(start, length);
    return blocks;
}

bool isText(FieldKind kind)
{
    using enum FieldKind;
    return kind == FixedText || kind == Text || kind == FixedMask || kind == Mask;
}

bool fitsTarget(FieldKind kind, const ValueRef& target)
{
    using enum FieldKind;
    if (isText(kind))
        return target.isText();
    if (kind == Constant)
        return target.operand();
    if (isRealType(kind))
        return target.isReal() || target.operand();
    if (kind == Date)
        return target.type() == ValueRef::Type::Day ||
               (target.isInteger() && target.bytes().size() >= sizeof(DayNumber));
    const bool number =
        isIntegerType(kind) || kind == Boolean || kind == Enumeration || kind == Time;
    return !number || (target.canHold(0) && target.type() != ValueRef::Type::Day);
}

QString identificationOf(const DescripteurChamp& field)
{
    return QString("%1%2%3").arg(field.Code, -2).arg(field.CodeFile, 5).arg(field.CodeChamp, 5);
}

Answer askHandler(FieldEvent event, DescripteurChamp& field)
{
    FieldCall call{event, field, field.donnee};
    return field.NoFonction == 0 ? Answer::Yes : SAISVARS_AppelleProcChamp(field.NoFonction, call);
}

void tell(const DemandeImportation& demande, const QString& reason)
{
    if (demande.recoitEchec)
        demande.recoitEchec(reason);
    else
        interaction().showError(programText(u"IMOTIT"), reason);
}

} // namespace

class ImportRun {
public:
    // Throws Refusal.
    explicit ImportRun(const DemandeImportation& request)
        : demande(request), format_(formatOf(request)),
          records_(recordsOf(textOf(request), format_.longueurFiche(),
                             request.parLignes || format_.parLignes()))
    {
        for (const Element& element : format_.elements()) {
            if (element.genre == Element::Champ)
                bound(element.champ);
        }
        reportBound(GenreRapport::Debut);
    }

    // False when it is suspended.
    bool readRecords()
    {
        const Sablier hourglass;
        const QScopedValueRollback running(runningImport, this);
        while (counter_ < records_.size()) {
            record_ = records_[counter_++];
            if (!demande.tabulations)
                record_.truncate(format_.longueurFiche());
            const int answer = endRecord(readFields());
            if ((answer & ~SuiteImport::Suspendre) == SuiteImport::Arreter)
                break;
            if (answer & SuiteImport::Suspendre)
                return false;
        }
        reportBound(GenreRapport::Fin);
        return true;
    }

    int recordCount() const { return int(records_.size()); }

    const DemandeImportation demande;
    int error = 0;
    QString fieldText;
    QString fieldTitle;
    QString key;

private:
    using Place = std::vector<Element>::const_iterator;

    DescripteurChamp bound(DescripteurChamp field) const
    {
        field.donnee = demande.champs ? demande.champs(field) : ValueRef();
        if (field.donnee && !fitsTarget(field.TypeChamp, field.donnee))
            throw Refusal(u"IMOTYP", identificationOf(field).simplified());
        return field;
    }

    // These answer whether what they read is accepted. What is left after a layout is read by
    // another whose key it bears, else told.
    bool readFields()
    {
        bool accepted = true;
        column_ = 0;
        const Place end = format_.elements().end();
        for (Place at = format_.elements().begin(); at != end; ++at) {
            if (at->genre == Element::FinDeFiche && column_ > 0) {
                if (isBlank(record_.mid(column_)))
                    break;
                at = layoutHere(at);
                if (at == end) {
                    fieldTitle.clear();
                    refuse(ErreurImport::TexteEnTrop, {});
                    break;
                }
            }
            if (at->genre == Element::Selecteur && column_ >= record_.size())
                break;
            if (at->genre == Element::Selecteur && !followSelector(at))
                return false;
            if (at->genre != Element::Champ)
                column_ += at->champ.LG;
            else if (column_ < record_.size())
                accepted &= readField(*at);
            else if (demande.obligatoire && demande.obligatoire(at->champ))
                return refuse(ErreurImport::LigneIncomplete, at->champ);
        }
        return accepted;
    }

    // The selector whose key the record bears at this column, the next one first.
    Place layoutHere(Place at) const
    {
        const auto bears = [this](const Element& each) {
            return each.genre == Element::Selecteur &&
                   trimmedRight(record_.mid(column_, each.champ.LG)) ==
                       trimmedRight(each.cle.left(each.champ.LG));
        };
        const auto& all = format_.elements();
        const Place found = std::find_if(at, all.end(), bears);
        return found != all.end() ? found : std::ranges::find_if(all, bears);
    }

    bool followSelector(Place& at)
    {
        const auto& all = format_.elements();
        const Place found = layoutHere(at);
        key = found == all.end() ? QString() : found->cle;
        if (found == all.end())
            return refuse(ErreurImport::TypeInconnu, at->champ);
        at = found;
        bound(at->champ);
        return true;
    }

    bool readField(const Element& element)
    {
        const DescripteurChamp& described = element.champ;
        fieldTitle = element.cle;
        // Up to the tab, even when it is too long: the rest belongs to no other field.
        fieldText = demande.tabulations ? record_.mid(column_).section(u'\t', 0, 0)
                                        : record_.mid(column_, described.LG);
        const qsizetype width = demande.tabulations ? fieldText.size() : described.LG;

        error = 0;
        DescripteurChamp field = bound(described);
        const bool accepted = field.TypeChamp > lastImportedKind || convert(field);
        report(GenreRapport::Champ, identificationOf(field));
        column_ += width;
        return accepted;
    }

    bool convert(DescripteurChamp& field)
    {
        SpareValue spare;
        if (!field.donnee) {
            DEBUGW_EcritTraceEntiers(QString("IMPORTE Buffer = Nil : " + field.Code),
                                     field.CodeFile, field.CodeChamp);
            field.donnee = spare.as(field.TypeChamp);
        }
        const bool blank = isBlank(fieldText);
        if ((demande.accepte && !blank && !demande.accepte(field)) ||
            askHandler(FieldEvent::Print4, field) != Answer::Yes)
            return true;
        if (isText(field.TypeChamp) && trimmedRight(fieldText).size() > field.donnee.capacity())
            error = ErreurImport::TexteTropLong;
        if (error == 0)
            error = int(storeImportedText(field, fieldText, field.donnee));
        if (error == 0 && demande.champLu && !blank)
            demande.champLu(field);
        return error == 0 && askHandler(FieldEvent::Print5, field) != Answer::No;
    }

    bool refuse(int code, const DescripteurChamp& field)
    {
        error = code;
        report(GenreRapport::Champ, identificationOf(field));
        return false;
    }

    int endRecord(bool accepted)
    {
        error = 0;
        int answer = SuiteImport::Continuer;
        try {
            if (demande.finDeFiche)
                answer = demande.finDeFiche(!accepted);
        } catch (const std::exception& exception) {
            DEBUGW_EcritTrace(QString::fromUtf8(exception.what()));
            throw EQNImportationLigne("CallTraiteLigne");
        }
        report(GenreRapport::Fiche);
        return answer;
    }

    void reportBound(GenreRapport genre)
    {
        error = ErreurImport::BorneDuRapport;
        report(genre);
    }

    // A report that the user has cancelled is not offered again at each line.
    void report(GenreRapport genre, const QString& identification = {})
    {
        if (error == 0)
            return;
        const LigneRapport line{genre, int(column_ + 1), programText(textKey(u"RAP", error, 3)),
                                identification, int(counter_)};
        if (demande.recoitRapport)
            demande.recoitRapport(line, error);
        else if (demande.rapport && reporting_)
            reporting_ = RAPPORT_Ecrit(report_, line);
    }

    const FormatImport format_;
    const QStringList records_;
    QString record_;
    qsizetype counter_ = 0;
    qsizetype column_ = 0; // from 0
    TravailEdition report_;
    bool reporting_ = true;
};

TravailImportation::TravailImportation() = default;
TravailImportation::~TravailImportation() = default;

ResultatImportation IMPORTE_LanceImportation(TravailImportation& travail,
                                             DemandeImportation demande)
{
    const auto fail = [&](const QString& reason) {
        const std::unique_ptr<ImportRun> run = std::move(travail.run);
        tell(run ? run->demande : demande, reason);
        return run ? ResultatImportation::Echouee : ResultatImportation::NonLancee;
    };
    try {
        if (!travail)
            travail.run = std::make_unique<ImportRun>(demande);
        if (travail.run->readRecords())
            travail.run.reset();
        return ResultatImportation::Faite;
    } catch (const Refusal& refusal) {
        return fail(refusal.reason());
    } catch (const EQNImportationLigne& failure) {
        return fail(failure.ComposeMessage());
    } catch (const std::exception& exception) {
        DEBUGW_EcritTrace(QString::fromUtf8(exception.what()));
        return fail(EQNImportationAutres("Importation Autres").ComposeMessage());
    }
}

ResultatImportation IMPORTE_LanceImportation(DemandeImportation demande)
{
    TravailImportation travail;
    const ResultatImportation result = IMPORTE_LanceImportation(travail, std::move(demande));
    return travail ? ResultatImportation::Echouee : result;
}

void IMPORTE_FixeErreur(int code)
{
    if (runningImport)
        runningImport->error = code;
}

QString IMPORTE_TexteDuChamp()
{
    return runningImport ? runningImport->fieldText : QString();
}

QString IMPORTE_TitreDuChamp()
{
    return runningImport ? runningImport->fieldTitle : QString();
}

int IMPORTE_NombreDeFiches()
{
    return runningImport ? runningImport->recordCount() : 0;
}

QString IMPORTE_CleDeLaFiche()
{
    return runningImport ? runningImport->key : QString();
}

} // namespace ravo
