// A screen written as an HTML form, for those who rebuild it on the web. It only happens where the
// marker file exists: the form of each screen shown then goes to WEBFORM/ECRANS/ in the product
// folder, made from the page and the fragments that stand in WEBFORM/.
#pragma once

#include <QString>

#include <vector>

namespace ravo {

class TMyMDIChild;

class TPageWeb {
public:
    struct Controle {
        int x = 0;
        int y = 0;
        QString fragment = {};                                 // a file of WEBFORM/
        std::vector<std::pair<QString, QString>> valeurs = {}; // by placeholder
    };

    TPageWeb(QString formulaire, QString titre)
        : formulaire_(std::move(formulaire)), titre_(std::move(titre))
    {
    }

    void EnregistreControle(Controle controle) { controles_.push_back(std::move(controle)); }
    // The whole page: the controls from top to bottom, a line break between the rows.
    QString page() const;
    // Nothing is written for a page with no control; a file that cannot be written is passed over.
    void Ecrit() const;

private:
    QString formulaire_;
    QString titre_;
    std::vector<Controle> controles_;
};

// Does nothing without the marker. The screen has been laid out.
void exporteFormulaireWeb(TMyMDIChild& ecran);

// "/etc/VIVUDAR.TXT" until a test chooses another.
void setMarqueurWeb(const QString& path);

} // namespace ravo
