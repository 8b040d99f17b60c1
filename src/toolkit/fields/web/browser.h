// Shows a page of ours (page.h). A link to another local page is followed, one to the Web opens in
// the user's own browser, unless the program takes it first.
#pragma once

#include "toolkit/fields/web/ax_extension.h"

namespace ravo {

class TOLEWebBrowser : public QWidget {
public:
    explicit TOLEWebBrowser(QWidget* parent = nullptr);

    void FixeAdresse(const QString& adresse) { adresse_ = adresse; }
    const QString& adresse() const { return adresse_; }
    void Navigue();
    void Actualise() { Navigue(); }

    // Answers whether the browser may follow that address.
    void FixeSurAvantNavigation(std::function<bool(const QUrl& adresse)> accepte);
    void FixeSurFinTelechargement(std::function<void()> action);

    // The fields of the page's first form. One that it lacks is empty, and stays so.
    QString LitValeurFormulaire(const QString& nom) const;
    void EcritValeurFormulaire(const QString& nom, const QString& valeur);
    // The controls of the page that take the keyboard, in its order.
    QWidgetList controles() const;

private:
    TAXExtension extension_;
    QString adresse_;
};

// The number after "M=" and the like in the query of a link between our pages; 0 when it has no
// such parameter.
int parametreDuLien(const QUrl& lien, const QString& nom);

} // namespace ravo
