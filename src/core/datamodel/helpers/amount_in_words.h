// An amount written out in French, for payslips, certificates and cheques.
#pragma once

#include <QString>

#include <optional>

namespace ravo {

struct MontantEnLettres {
    int decimales = 2; // 0 to 3
    // By default the company's labels, in small letters; a singular is its plural without the final
    // "s".
    std::optional<QString> monnaies = {};
    std::optional<QString> monnaie = {};
    std::optional<QString> centiemes = {};
    std::optional<QString> centieme = {};
    // Without one the text starts with a capital.
    QString prefixe = {};
    // A longer text loses its start, but not a "," or ":" that opens it.
    int longueurMaximale = 255;
    // Then it loses its end.
    int capacite = 255;
};

// The sign is ignored, and so are the digits above the billions.
QString SOMLET_MontantEnLettres(double montant, const MontantEnLettres& options = {});

enum class Etoiles { Aucune = 0, Apres = 1, Autour = 2 };

// The length, `position` at most, of a first line that does not end inside a word.
int SOMLET_PositionCoupure(QString texte, int position, Etoiles etoiles = Etoiles::Aucune);

// Line 1 or 2 of a cheque, in capitals between stars.
QString SOMLET_LigneCheque(const QString& texte, int largeur, int partie);

} // namespace ravo
