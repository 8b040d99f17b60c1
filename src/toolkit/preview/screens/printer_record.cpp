#include "toolkit/preview/screens/printer_record.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/platform/code_pages.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/preview/screens/printer_rows.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QRegularExpression>

namespace ravo {

namespace {

constexpr int BoiteModifiee = 90;
constexpr int Enregistrer = 200, Fermer = 201, Precedente = 202, Suivante = 203;
constexpr int SequencesLibres = 210;
constexpr int ChampCode = 1, ChampSequence = 5;
constexpr int SequenceNames = 189;
constexpr int FirstFreeSequence = 50, SequenceCount = 100;
constexpr int LongestSequence = 30;
constexpr int CodeInUse = 2;

Destination newPrinter()
{
    constexpr int UsualLines = 66;
    int number = 1;
    while (findDestination(zeroPadded(number, 2)))
        ++number;
    return {.code = zeroPadded(number, 2),
            .linesPerPage = UsualLines,
            .sequences = {{sequence::PageEnd, "\f"}, {sequence::LineEnd, "\r\n"}}};
}

class FicheImprimante : public ContexteStandard {
public:
    explicit FicheImprimante(const Destination* given) : creating_(!given)
    {
        load(given ? *given : newPrinter());
        bindGroup(groupeImprimante,
                  [this](int numero) { return champImprimante(printer_, numero); });
        declareSequences(2, groupeImprimante + 1, 0, sequence::StandardCount);
        declareSequences(3, groupeImprimante + 2, FirstFreeSequence,
                         SequenceCount - FirstFreeSequence);
        onField(
            ChampCode,
            {.display = [this](FieldCall&) { return creating_ ? Answer::Yes : Answer::Disabled; },
             .enter = [this](FieldCall&) { return yesIf(creating_); },
             .validate = [this](FieldCall& call) { return checkCode(call.value); }});
        onValidate(ChampSequence, [](FieldCall& call) {
            const bool valid = sequenceBytes(call.value.text()).has_value();
            if (!valid)
                MAIN_AfficheBoite(Boite::Information, programText(u"IMPSEQ"));
            return yesIf(valid);
        });
        FIN_STD_DeclareCommande(Enregistrer, [this] { return closeIf(save()); });
        FIN_STD_DeclareCommande(Fermer, [this] { return closeIf(mayLeave()); });
        FIN_STD_DeclareCommande(Precedente, [this] { return step(-1); });
        FIN_STD_DeclareCommande(Suivante, [this] { return step(1); });
        FIN_STD_DeclareCommande(SequencesLibres, [this] {
            WINSTD_OuvreEcranStandard(*this, ecran_impression::SequencesLibres);
            return ScreenAnswer::Stay;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        SUNT_ActiveBouton(!creating_, Precedente);
        SUNT_ActiveBouton(!creating_, Suivante);
    }

    const QString& code() const { return stored_.code; }

private:
    static ScreenAnswer closeIf(bool done)
    {
        return done ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    void declareSequences(int list, int group, int first, int count)
    {
        bindGroup(group, [=, this](int column) {
            const int number = first + std::clamp(LigneCouranteMemoire, 1, count) - 1;
            return ValueRef(column == 1 ? labels_[number] : notations_[number]);
        });
        const HandlerScope own(handlers());
        SAISVARS_DeclareListe({.numero = list, .nbLignes = count});
    }

    void load(const Destination& printer)
    {
        stored_ = printer_ = printer;
        for (int number = 0; number < SequenceCount; ++number) {
            labels_[number] = sequenceLabel(number);
            notations_[number] = sequenceNotation(printer.sequence(number));
        }
    }

    Destination edited() const
    {
        Destination printer = printer_;
        printer.name = printer.name.trimmed();
        for (int number = 0; number < SequenceCount; ++number) {
            printer.sequences[number] =
                sequenceBytes(notations_[number]).value_or(stored_.sequence(number));
            if (printer.sequences[number].isEmpty())
                printer.sequences.erase(number);
        }
        return printer;
    }

    Answer checkCode(ValueRef value) const
    {
        if (!creating_)
            return Answer::Yes;
        const QString typed = value.text().trimmed();
        const bool number = typed.toInt() > 0;
        if (!number && (!diagnosticMode() || typed.isEmpty())) {
            bip_erreur();
            return Answer::No;
        }
        value.setText(number ? zeroPadded(typed.toInt(), 2) : typed.leftJustified(2, u'A'));
        if (!findDestination(value.text()))
            return Answer::Yes;
        MERREUR(CodeInUse);
        return Answer::No;
    }

    bool save()
    {
        // Another workstation may have taken the number since it was proposed.
        if (!accepts(checkCode(printer_.code)))
            return false;
        Destination printer = edited();
        if (creating_ && isPort(DestinationType(printer.number())))
            printer.type = DestinationType(printer.number());
        if (!saveDestination(printer))
            return false;
        stored_ = printer;
        return true;
    }

    bool mayLeave()
    {
        if (edited() == stored_)
            return true;
        const int answer = MAIN_AfficheBoite(BoiteModifiee);
        return answer == Reponse::Abandonner || (answer == Reponse::Enregistrer && save());
    }

    ScreenAnswer step(int direction)
    {
        if (creating_ || !mayLeave())
            return ScreenAnswer::Stay;
        const std::vector<Destination> printers = destinationsWhere(isListedPrinter);
        const auto rank = std::ranges::find(printers, stored_.code, &Destination::code) -
                          printers.begin() + direction;
        const bool exists = rank >= 0 && rank < std::ssize(printers);
        if (!exists)
            bip_erreur();
        load(exists ? printers[rank] : Destination(stored_));
        return ScreenAnswer::Redisplay;
    }

    bool creating_;
    Destination printer_;
    Destination stored_;
    std::array<QString, SequenceCount> labels_;
    std::array<QString, SequenceCount> notations_;
};

} // namespace

QString ROOTUNIT_FicheImprimante(const Destination* imprimante)
{
    const auto fiche = std::make_shared<FicheImprimante>(imprimante);
    OuvreEcran(ecran_impression::FicheImprimante, fiche, {.alwaysModal = true});
    return fiche->code();
}

QString sequenceNotation(const QByteArray& bytes)
{
    QString notation;
    for (const char byte : bytes) {
        const bool plain = byte > ' ' && byte <= '~' && byte != '<';
        notation +=
            plain ? QString(QLatin1Char(byte)) : QString("<%1>").arg(int(std::uint8_t(byte)));
    }
    return notation;
}

std::optional<QByteArray> sequenceBytes(const QString& notation)
{
    static const QRegularExpression Piece(R"(<(\d{1,3})>|[^<])");
    QByteArray bytes;
    qsizetype read = 0;
    for (const QRegularExpressionMatch& piece : Piece.globalMatch(notation)) {
        const int code = piece.captured(1).toInt();
        if (code > 255)
            return std::nullopt;
        bytes += piece.hasCaptured(1) ? char(code) : toCp1252(piece.captured().front());
        read += piece.capturedLength();
    }
    return read == notation.size() && bytes.size() <= LongestSequence ? std::optional(bytes)
                                                                      : std::nullopt;
}

QString sequenceLabel(int number)
{
    return number < sequence::StandardCount
               ? LibelleCodeTable(SequenceNames, number + 1)
               : QString("Séquence libre %1").arg(number - FirstFreeSequence + 1);
}

} // namespace ravo
