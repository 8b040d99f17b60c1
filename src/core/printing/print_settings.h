// What a job is told of its output, and what it tells its caller in return.
#pragma once

#include "core/printing/mask/page_geometry.h"

#include <QString>

#include <functional>
#include <memory>

namespace ravo {

enum class ModeSortie {
    Imprimante = 0, // paper, or the preview when `optionSortie` is set
    Pdf = 1,
    Spool = 2, // a spool file that the user names
    Tableur = 3,
};

struct ParametresImpression {
    // False prints on paper at once, whatever the mode.
    bool optionSortie = false;
    QString peripherique{}; // empty for the default printer
    int copies = 1;
    int rectoVerso = 0;                               // a QPrinter::DuplexMode
    Orientation orientation = Orientation::ParDefaut; // the mask's own prevails

    // The choices that the destination dialog must not offer.
    struct Interdits {
        bool autresSorties = false; // the list of the other destinations
        bool apercu = false;
        bool tableur = false;
        bool texte = false;
        bool fichiers = false; // PDF and spool files
    } interdits{};

    QString masque{}; // set by the job
    ModeSortie mode = ModeSortie::Imprimante;
    bool modeCaractere = false; // the printer gets characters and its own control sequences
    bool ouvreResultat = true;  // a PDF, a sheet or a spool file is shown once it is written
};

// Where a job's output goes.
struct OutputChoice {
    // Of the destination; an empty or unknown one lets the user choose. The usual codes are in
    // output/printers.h.
    QString code{};
    QString fileName{};
    bool append = false;
    bool nameGiven = false; // the file name is used as it stands, without asking the user
    ParametresImpression settings{};
    QString title{};
    QString sujet{};    // whose or of when, in the name of its file; else the open month
    int leastLines = 0; // per page, or the destination is refused
};

// What came out of a job.
struct Livraison {
    enum Genre { Rien, Fichier, Spool, Apercu, Papier, Pdf };

    Genre genre = Rien;
    QString fichier;
    int pages = 0;
};

// Lets a form act at each record step of its job: 0 first record, 1 new page, 2 next record,
// 3 end of the run.
class TObjectImpression {
public:
    virtual ~TObjectImpression() = default;
    virtual void TraiteEvenement(int /*etape*/, int /*reponse*/) {}
};

enum class CodeNotification : char {
    PremierePage = 101,
    DernierePage = 102,
    ApercuDetruit = 103,
    ApercuFerme = 104,
    Imprime = 'i', // paper or a PDF was really produced, now or later from the preview
    PagesPrecedentes = 106,
    PagesSuivantes = 107,
    NonImprime = 'l',
    Creation = 'n', // the moment to make `objet`
    Destruction = 'o',
    Variable = 'p', // `texte` is the name of a "$name$" text, to be replaced by its value
};

struct NotificationImpression {
    CodeNotification code;
    std::unique_ptr<TObjectImpression>& objet;
    QString& texte;
};

// It may be called after the job has returned, for as long as the preview stays open.
using FabriqueImpression = std::function<void(NotificationImpression&)>;

// Keeps the caller of a job informed, from the job's start until its pages are let go.
class PrintListener {
public:
    explicit PrintListener(FabriqueImpression callback) : callback_(std::move(callback))
    {
        notify(CodeNotification::Creation);
    }
    ~PrintListener() { notify(CodeNotification::Destruction); }
    PrintListener(const PrintListener&) = delete;

    QString notify(CodeNotification code, QString text = {})
    {
        NotificationImpression notification{code, object_, text};
        if (callback_)
            callback_(notification);
        return text;
    }

    void step(int step, int answer)
    {
        if (object_)
            object_->TraiteEvenement(step, answer);
    }

private:
    FabriqueImpression callback_;
    std::unique_ptr<TObjectImpression> object_;
};

} // namespace ravo
