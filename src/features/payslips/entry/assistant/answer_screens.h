// The fields in which questions are answered, and the screen that shows one question at a time.
#pragma once

#include "core/forms/handlers.h"
#include "core/payroll/questions/answers.h"
#include "toolkit/screens/lists/memory_rows.h"

#include <array>

namespace ravo {

// Up to five questions side by side: group 223 and handler 18. The units of a field's number are
// its slot, from 0; the tens say what it shows.
class CasesReponses {
public:
    CasesReponses(ContexteEcran& contexte, TGestionReponses& reponses);

    void display(const std::vector<int>& lignes);

private:
    // The page of a slot that holds its field.
    enum Controle { Choix, OuiNon, Nombre, Date, Texte, Aucun };

    struct Case {
        int ligne = 0;
        QString question;
        int controle = Aucun;
        int rang = 0; // of the choice, or 1 for yes
        double nombre = 0;
        Day date;
        ShortString<60> texte;
    };

    Answer answerField(FieldCall& call);

    TGestionReponses& reponses_;
    std::array<Case, TGestionReponses::questionsParPage> cases_;
};

// The questions with their answers, as a list of the context: group 242.
class ListeReponses {
public:
    ListeReponses(ContexteEcran& contexte, int numero, TGestionReponses& reponses);

    // Opens the current question. `enregistre` stores the answers; without it they are only kept in
    // memory. Changes that are not validated are undone.
    void SaisitReponses(const QString& sujet, const std::function<bool()>& enregistre = {});

    std::optional<int> groupeDePaie; // only its questions are listed

private:
    int countRows();

    TGestionReponses& reponses_;
    std::vector<int> listees_; // the rank of each row among the questions
    MemoryRows rows_;
    QString groupe_;
    QString code_;
    QString question_;
    QString reponse_;
};

void declareAnswerSamples();

} // namespace ravo
