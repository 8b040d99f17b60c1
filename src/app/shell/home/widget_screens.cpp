// Which widgets a user sees, in which order, and what each of them asks.
#include "app/shell/home/widget_panel.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/web/browser.h"
#include "toolkit/fields/web/web_field.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QUrl>

namespace ravo {
namespace {

enum Ecran { Choix = 20102, Parametres = 20103 };

class EcranChoix : public ContexteStandard {
public:
    explicit EcranChoix(TWidgets& widgets) : widgets_(widgets), lignes_(widgets.tous())
    {
        bind("nom", nom_);
        bind("affiche", affiche_);
        enum Commande { Monter = 184, Descendre = 185, Regler = 200, Afficher = 210 };
        declare(Afficher,
                [this](std::size_t row) { lignes_[row].affiche = !lignes_[row].affiche; });
        declare(Monter, [this](std::size_t row) { swap(row, row - 1); });
        declare(Descendre, [this](std::size_t row) { swap(row, row + 1); });
        declare(Regler, [this](std::size_t row) {
            const std::vector<TWidget> earlier = widgets_.tous();
            widgets_.store(lignes_);
            if (!ParametresWidget(widgets_, int(row)))
                return widgets_.store(earlier);
            lignes_ = widgets_.tous();
            change = true;
        });
        FIN_STD_DeclareCommande(1, [this] {
            widgets_.store(lignes_);
            change = true;
            return ScreenAnswer::Close;
        });
    }

    bool change = false;

private:
    void declare(int commande, std::function<void(std::size_t row)> action)
    {
        FIN_STD_DeclareCommande(commande, [this, action = std::move(action)] {
            if (rows_.hasCurrent())
                action(std::size_t(rows_.current()));
            return ScreenAnswer::Redisplay;
        });
    }

    void swap(std::size_t row, std::size_t other)
    {
        if (other >= lignes_.size())
            return bip_erreur();
        std::swap(lignes_[row], lignes_[other]);
        rows_.select(int(other));
    }

    TWidgets& widgets_;
    std::vector<TWidget> lignes_;
    QString nom_;
    bool affiche_ = false;
    MemoryRows rows_{*this, 1, [this] { return int(lignes_.size()); },
                     [this](int row) {
                         nom_ = lignes_[row].nom;
                         affiche_ = lignes_[row].affiche;
                     }};
};

// The options are a page of the widget, whose fields have the names of what they set.
class EcranParametres : public ContexteStandard {
public:
    EcranParametres(TWidgets& widgets, int indice)
        : widgets_(widgets), indice_(indice), widget_(widgets.tous()[indice]),
          page_(QUrl::fromLocalFile(widget_.pageOptions).toString())
    {
        bind("page", page_);
        setSubtitle(widget_.nom);
        FIN_STD_DeclareCommande(1, [this] { return store(); });
    }

    void init() override
    {
        ContexteStandard::init();
        navigateur_ = navigateurDe(static_cast<TMyMDIChild&>(ecran()));
        if (navigateur_)
            navigateur_->FixeSurFinTelechargement([this] { fill(); });
    }

    bool change = false;

private:
    void fill()
    {
        const std::pair<const char*, int> numbers[] = {{"View", widget_.vue},
                                                       {"NbElements", widget_.nbElements},
                                                       {"MSG", widget_.commande},
                                                       {"MSGItem", widget_.commandeLigne}};
        for (const auto& [name, value] : numbers)
            navigateur_->EcritValeurFormulaire(name, QString::number(value));
        // One that was never set keeps what the page proposes.
        for (const auto& [name, value] : widget_.parametres.asKeyValueRange()) {
            if (!value.isEmpty())
                navigateur_->EcritValeurFormulaire(QString(name).remove('%'), value);
        }
    }

    ScreenAnswer store()
    {
        if (!navigateur_)
            return ScreenAnswer::Close;
        bool valid = true;
        for (const auto& [name, value] :
             {std::pair("View", &widget_.vue), std::pair("NbElements", &widget_.nbElements)}) {
            bool isNumber = false;
            *value = navigateur_->LitValeurFormulaire(name).toInt(&isNumber);
            valid &= isNumber;
        }
        if (!valid || widget_.nbElements < 1 || widget_.nbElements > TWidget::lignesMaximum) {
            MAIN_AfficheBoite(Boite::Information,
                              programText(u"WIDLIG").arg(TWidget::lignesMaximum));
            return ScreenAnswer::Stay;
        }
        widget_.commande = navigateur_->LitValeurFormulaire("MSG").toInt();
        widget_.commandeLigne = navigateur_->LitValeurFormulaire("MSGItem").toInt();
        for (auto parameter = widget_.parametres.begin(); parameter != widget_.parametres.end();
             ++parameter) {
            const QString typed =
                navigateur_->LitValeurFormulaire(QString(parameter.key()).remove('%'));
            if (!typed.isEmpty())
                parameter.value() = typed;
        }
        std::vector<TWidget> all = widgets_.tous();
        all[indice_] = widget_;
        widgets_.store(std::move(all));
        change = true;
        return ScreenAnswer::Close;
    }

    TWidgets& widgets_;
    const int indice_;
    TWidget widget_;
    QString page_;
    TOLEWebBrowser* navigateur_ = nullptr;
};

template <typename Contexte, typename... Arguments>
bool opens(int ecran, Arguments&&... arguments)
{
    const auto contexte = std::make_shared<Contexte>(std::forward<Arguments>(arguments)...);
    OuvreEcran(ecran, contexte, {.alwaysModal = true});
    return contexte->change;
}

} // namespace

bool ChoixWidgets(TWidgets& widgets)
{
    return opens<EcranChoix>(Choix, widgets);
}

bool ParametresWidget(TWidgets& widgets, int indice)
{
    return opens<EcranParametres>(Parametres, widgets, indice);
}

void declareWidgetSamples()
{
    static const auto sample = [](bool (*open)(TWidgets&)) {
        TWidgets widgets("___", [](int) { return true; });
        open(widgets);
    };
    declareScreenSample(Choix, [] { sample(ChoixWidgets); });
    declareScreenSample(Parametres, [] {
        sample([](TWidgets& widgets) {
            return !widgets.tous().empty() && ParametresWidget(widgets, 0);
        });
    });
}

} // namespace ravo
