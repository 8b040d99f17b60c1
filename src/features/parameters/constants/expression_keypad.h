// A short arithmetic expression that the user composes on a keypad: numbers, constants ("&SMIC")
// and the caller's numbered references ("#3", "#3:2"), joined by the four operators.
#pragma once

#include "core/forms/handlers.h"

#include <optional>

namespace ravo {

// Where the text stops following the grammar; none when it is valid.
std::optional<int> FORMCALC_Erreur(const QString& text);
// False, and a message, when the text names a constant that the company lacks: it would count for
// 0.
bool FORMCALC_ControleConstantes(const QString& text);

// One for each opening of a keypad screen.
class ClavierExpression {
public:
    struct Options {
        int capacite = 255;
        bool sansSousReference = false; // ":" is refused
        // Answers a reference without its "#", or nothing. None: the key does nothing.
        std::function<QString()> chooseReference = {};
    };

    // `etat` becomes " " or "E" as the text is valid or not.
    ClavierExpression(QString& texte, QString& etat, Options options);

    // The handler of the field that gets the keypad's commands.
    Answer FORMCALC_TraiteChamp(FieldCall& call);
    void execute(int commande);

    // On an invalid text, the next keys overwrite it from the point of the error.
    bool FORMCALC_Valide();

private:
    bool allows(QChar key) const;
    void put(QChar key);
    void appendTerm(QChar sign, const QString& term);
    void eraseLastTerm();

    QString& texte_;
    QString& etat_;
    Options options_;
    int apresLeCurseur_ = 0;
};

} // namespace ravo
