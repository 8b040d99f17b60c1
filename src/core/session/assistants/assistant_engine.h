// The engine of the guided assistants: a sequence of steps, each shown by a screen, in which the
// answers given so far decide which step comes next. The path is a text file, one transition a
// line:
//
//     step|next step|screen|page|condition|
//
// The lines of one step and next step are alternatives, and the next steps are tried in the order
// of their first line. The screen and the page are those of the step's first line; a next step of 0
// there makes it the last. A condition is "N001=1 et N002=0"; an empty one holds.
#pragma once

#include <QString>

#include <memory>
#include <vector>

namespace ravo {

// The answers, by name. A missing one is 0.
class TLstReponse {
public:
    virtual ~TLstReponse() = default;

    int Valeur(const QString& nom) const;
    void FixeValeur(const QString& nom, int valeur);

    // Where they are kept between two runs; nowhere here.
    virtual void ChargeReponses() {}
    [[nodiscard]] virtual bool SauveReponses() { return true; }

protected:
    std::vector<std::pair<QString, int>> reponses_;
};

class TMoteurAssistant {
public:
    // Throws Error, naming the line, when the file does not lead anywhere from `premiere`.
    TMoteurAssistant(const QString& liens, int premiere, std::unique_ptr<TLstReponse> reponses);

    TLstReponse& reponses() const { return *reponses_; }

    // Neither moves when there is nowhere to go.
    void EcranSuivant();
    void EcranPrecedent();

    int ecran() const { return courante().ecran; }
    const QString& page() const { return courante().page; }
    bool estPremiere() const { return parcours_.size() == 1; }
    bool estDerniere() const { return courante().transitions.front().suivante == 0; }

private:
    struct Transition {
        int suivante;
        std::vector<QString> conditions; // any of them
    };
    struct Etape {
        int numero;
        int ecran;
        QString page;
        std::vector<Transition> transitions;
    };

    const Etape& courante() const { return *parcours_.back(); }
    const Etape* etape(int numero) const;
    void addLine(const QString& ligne, const QString& lieu);
    bool holds(const QString& condition) const;

    std::vector<std::unique_ptr<Etape>> etapes_;
    std::vector<const Etape*> parcours_; // the steps gone through, the current one last
    std::unique_ptr<TLstReponse> reponses_;
};

} // namespace ravo
