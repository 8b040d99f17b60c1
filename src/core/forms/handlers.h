// The calls that a screen's code receives: field events and screen requests, and their answers.
#pragma once

#include "core/forms/field_descriptor.h"

#include <functional>

namespace ravo {

enum class FieldEvent {
    Display = 0,  // which display state?
    Enter = 1,    // may the field be entered?
    Validate = 2, // is the candidate value accepted? Also carries the commands of a field
    Print3 = 3,   // print-time requests; trees use 3 and 4 too
    Print4 = 4,
    Print5 = 5,
    MultipleSelection = 14,
    GridNotified = 200,
    GridZoomAccepted = 201,
    GridConverting = 202,
    GridLeaveRow = 203,
};

// An answer to Enter or Validate, or the display state that answers Display.
enum class Answer : int {
    No = 0, // as a display state: leave the field as it is
    Yes = 1,
    NoRedisplay = 2,
    YesRedisplay = 3,
    Disabled = 4,
    Unchanged = 5,
    Dashes = 6, // hides a field, draws dashes in a cell
    Hidden = 7,
    Highlighted = 8,
    Marked = 9,
    Plain = 10,
    Erased = 11, // hides
    CloseScreen = 20,
    FirstField = 21,
    RedisplayFirstField = 22,
    LockCell = 30,
    Refill = 50, // a list fills itself again
    CurrentItemDisabled = 51,
    Extended = 64, // this one and those above go through the field type first
    ExtendedHidden = 67,
    ExtendedDisabled = 68,
    Totalled = 71,   // shows "(Totalisé)"
    Calculated = 72, // shows "(Calculé)"
};
constexpr Answer C_VRAI = Answer::Yes;
constexpr Answer C_VRAI_ET_AFFICHE = Answer::YesRedisplay;

constexpr Answer yesIf(bool accepted)
{
    return accepted ? Answer::Yes : Answer::No;
}

// The value is stored, or the field entered.
constexpr bool accepts(Answer answer)
{
    return answer == Answer::Yes || answer == Answer::YesRedisplay;
}

constexpr bool asksRedisplay(Answer answer)
{
    return answer == Answer::NoRedisplay || answer == Answer::YesRedisplay;
}

constexpr bool SAISVARS_ReponseAcceptee(Answer answer)
{
    return answer != Answer::No && answer != Answer::NoRedisplay;
}

// Whether the answer is one of those that forbid entering a field.
bool SAISVARS_ReponsesRefus(Answer answer);

// The plain answer that an extended one acts as; any other answer is returned as it is.
Answer plainAnswer(Answer answer);

// Whether a display state hides a field.
bool hides(Answer state);

// The field command of the zoom button, F5 and F10.
constexpr int commandeZoom = 10;

struct FieldCall;
using FieldHandler = std::function<Answer(FieldCall&)>;

struct FieldCall {
    FieldEvent event;
    DescripteurChamp& field;
    // On Validate, a copy that holds what was typed: the handler may change it, and it is stored
    // only when accepted. Otherwise the stored value, `field.donnee`.
    ValueRef value;
    // The work word: the field command (zoom, a list's 113...), 0 when the field is simply left.
    int command = 0;
    int key = 0;
    // The handler of the same number that this one hides.
    FieldHandler previous = {};
    // In a grid cell, whose record already holds the new value during Validate: the old one.
    ValueRef before = {};

    bool displaying() const { return event == FieldEvent::Display; }
    bool entering() const { return event == FieldEvent::Enter; }
    bool validating() const { return event == FieldEvent::Validate; }
    bool zoom() const { return validating() && command == commandeZoom; }
    // Whether the candidate differs from the stored value.
    bool changed() const;
    Answer callPrevious();
};

// A field handler given event by event; what is left out answers Yes.
struct FieldEvents {
    FieldHandler display = {};
    FieldHandler enter = {};
    FieldHandler validate = {};
};
FieldHandler handlerOf(FieldEvents events);

enum class ScreenAnswer : int {
    Stay = 0,
    Close = 1,
    Redisplay = 2,
    Nothing = 3,
    FirstField = 4,
    RedisplayFirstField = 5,
    AskAgain = 6, // the handler is called again with requeteConfirmation
    Ignored = 7,
    RedisplayRefocus = 8,
};

constexpr int requeteConfirmation = 32004;
constexpr int resultatNonModal = 32007; // also: the screen could not be opened
constexpr int requeteReappliqueModes = 32008;
constexpr int requeteRefusee = 32009;

struct ScreenCall {
    int request;     // the command; a modal screen that closes answers it, changed or not
    int famille = 0; // of the field that has the focus
};
using ScreenHandler = std::function<ScreenAnswer(ScreenCall&)>;

// What a command gets when nobody declared it: those below 256 close the screen.
ScreenAnswer CommandeParDefaut(const ScreenCall& call);

} // namespace ravo
