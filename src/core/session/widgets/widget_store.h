// The widgets: small live reports on the open company, each a query of the folder "widgets/" whose
// rows become an XML document and, through a style sheet, a page. Everyone chooses his own.
#pragma once

#include "core/database/sql/server/connection.h"
#include "core/database/sql/server/connection_string.h"

#include <QMap>

#include <functional>
#include <memory>
#include <vector>

namespace ravo {

struct TWidget {
    static constexpr int lignesMaximum = 100;

    QString nom;
    QString requete;
    bool affiche = false;
    QString dossier;
    int position = 1000;
    QString pageOptions;
    QMap<QString, QString> parametres;
    int vue = 1;
    int nbElements = 3;    // the rows that it shows, from 1 to lignesMaximum
    int commande = 0;      // opens the widget
    int commandeLigne = 0; // opens one row
    QString derniereRequete = {};
};

class TWidgets {
public:
    // Which confidentiality levels the user may see.
    using Niveaux = std::function<bool(int niveau)>;

    TWidgets(const QString& utilisateur, Niveaux niveauAutorise);
    ~TWidgets(); // deletes what the queries found

    // The server of the open company; none when it is on the engine.
    void connecte(const std::optional<TStringConnection>& serveur);

    const std::vector<TWidget>& tous() const { return widgets_; }
    // Replaces them all, in this order, and remembers the choices.
    void store(std::vector<TWidget> widgets);

    // Those that are shown, from 0. An index beyond them answers 0 or nothing.
    int nombre() const { return int(montres_.size()); }
    int Indice(int montre) const;
    const TWidget* widget(int montre) const;
    int Hauteur(int montre) const;

    // Runs the query again; the address of the document, or nothing when it could not be written.
    QString Actualise(int montre);
    QString FichierXML(const TWidget& widget) const;

private:
    void LitRequetes();
    void LitReglages(TWidget& widget) const;
    void EcritReglages() const;
    void Tri();
    using Ligne = QStringList;
    std::optional<std::vector<Ligne>> lignes(TWidget& widget);
    QString ressources(const TWidget& widget) const;

    const QString utilisateur_;
    const Niveaux niveauAutorise_;
    std::vector<TWidget> widgets_;
    std::vector<int> montres_;
    std::unique_ptr<SqlConnection> connexion_;
};

} // namespace ravo
