#include "core/runtime/interaction.h"

#include "core/platform/switches.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/runtime/trace.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace ravo {
namespace {

UserInteraction noDisplay;
UserInteraction* current = &noDisplay;
int busyDepth = 0;

// Code 196 draws a rule in code page 850: a line that begins with it is shown empty.
constexpr QChar ruleCharacter(196);

} // namespace

// A sentence may go on in the next line, which is as long as a stored text allows.
QString BoxMessage::text() const
{
    QString shown;
    for (const QString& line : lines) {
        const bool goesOn = !line.isEmpty() && line[0].isLower() && !shown.endsWith(':');
        if (!shown.isEmpty() && !line.isEmpty())
            shown += goesOn ? ' ' : '\n';
        shown += line;
    }
    return shown;
}

int UserInteraction::showMessage(const BoxMessage& message)
{
    showError({}, message.text());
    return message.box == Boite::Enregistrer || message.box == Boite::Avertissement
               ? Reponse::Annuler
               : Reponse::Non;
}

void UserInteraction::showError(const QString&, const QString& text)
{
    std::fprintf(stderr, "%s\n", qUtf8Printable(text));
}

UserInteraction& interaction()
{
    return *current;
}

InteractionScope::InteractionScope(UserInteraction& installed)
    : previous_(std::exchange(current, &installed))
{
}

InteractionScope::~InteractionScope()
{
    current = previous_;
}

Sablier::Sablier()
{
    if (busyDepth++ == 0)
        interaction().setBusy(true);
}

Sablier::~Sablier()
{
    if (--busyDepth == 0)
        interaction().setBusy(false);
}

BoxMessage numberedMessage(int box, int number, const QString& parameter)
{
    BoxMessage message{box, number};
    if (number == 0)
        return message;
    const QString key = number < 1000 ? textKey(u"AB", number, 3) : textKey(u"B", number, 4);
    char letter = 'A';
    for (QString& line : message.lines) {
        line = programText(key + letter++);
        if (line.startsWith(ruleCharacter))
            line.clear();
        line.replace("%1", parameter);
    }
    // Further ones stand in the third.
    while (hasProgramText(key + letter))
        message.lines.back() += '\n' + programText(key + letter++).replace("%1", parameter);
    std::ranges::transform(message.lines, message.lines.begin(), accordeEnNombre);
    return message;
}

int MAIN_AfficheMessage(int box, int number, const QString& parameter)
{
    BoxMessage message = numberedMessage(box, number, parameter);
    if (number != 0 && diagnosticMode())
        message.lines[0] = textKey(u" ", number, 3) + ' ';
    return interaction().showMessage(message);
}

int MAIN_AfficheBoite(int box, const QString& line1, const QString& line2, const QString& line3)
{
    return interaction().showMessage({box, 0, {line1, line2, line3}});
}

void MERREUR(int number, const QString& detail)
{
    DEBUGW_EcritTrace("MERREUR " + QString::number(number));
    const QString text = programText(textKey(u"E", number, 5));
    interaction().showError(programText(u"E00000"), detail.isEmpty() ? text : text + '\n' + detail);
}

void bip_erreur()
{
    DEBUGW_EcritTraceEntiers(u">>>>>>>    bip_erreur");
    interaction().beep();
}

void MessageAvecTrace(const QString& text)
{
    DEBUGW_EcritTraceEntiers(text);
    interaction().showError({}, text);
}

} // namespace ravo
