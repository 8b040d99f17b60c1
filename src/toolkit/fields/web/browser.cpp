#include "toolkit/fields/web/browser.h"

#include "core/runtime/exceptions.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/fields/web/page.h"

#include <QAbstractTextDocumentLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextBrowser>
#include <QUrlQuery>

namespace ravo {
namespace {

const QUuid classeNavigateur("{8856F961-340A-11D0-A96B-00C04FD705A2}");

namespace Propriete {
constexpr int Document = 203; // the form's values, by name
constexpr int Adresse = 211;
} // namespace Propriete

namespace Evenement {
constexpr int AvantNavigation = 250;
constexpr int FinTelechargement = 104;
} // namespace Evenement

const QString controlScheme = "champ";

class ChampDePage {
public:
    ChampDePage(const ControleDePage& description, QWidget* parent) : description_(description)
    {
        switch (description.genre) {
        case ControleDePage::Texte:
            champ_ = new QLineEdit(parent);
            break;
        case ControleDePage::Case:
            champ_ = new QCheckBox(parent);
            break;
        case ControleDePage::Liste: {
            auto* list = new QComboBox(parent);
            list->addItems(description.libelles);
            champ_ = list;
            break;
        }
        case ControleDePage::Paragraphe: {
            auto* text = new QPlainTextEdit(parent);
            text->setTabChangesFocus(true);
            champ_ = text;
            break;
        }
        case ControleDePage::Cache:
            cache_ = description.valeur;
            return;
        }
        champ_->setAccessibleName(description.nom);
        ecris(description.valeur);
        champ_->resize(taille());
    }

    const QString& nom() const { return description_.nom; }
    QWidget* widget() const { return champ_; }

    QSize taille() const
    {
        if (!champ_)
            return {1, 1};
        const QSize wanted = champ_->sizeHint();
        const QFontMetrics metrics(champ_->font());
        const int text = metrics.averageCharWidth() * (description_.largeur + 2);
        switch (description_.genre) {
        case ControleDePage::Texte:
            return {text, wanted.height()};
        case ControleDePage::Paragraphe:
            return {text, metrics.lineSpacing() * (description_.hauteur + 1)};
        default:
            return wanted;
        }
    }

    QString lis() const
    {
        if (auto* line = qobject_cast<QLineEdit*>(champ_))
            return line->text();
        if (auto* box = qobject_cast<QCheckBox*>(champ_))
            return box->isChecked() ? "1" : "0";
        if (auto* list = qobject_cast<QComboBox*>(champ_))
            return description_.valeurs.value(list->currentIndex());
        if (auto* text = qobject_cast<QPlainTextEdit*>(champ_))
            return text->toPlainText();
        return cache_;
    }

    void ecris(const QString& valeur)
    {
        if (auto* line = qobject_cast<QLineEdit*>(champ_))
            line->setText(valeur);
        else if (auto* box = qobject_cast<QCheckBox*>(champ_))
            box->setChecked(valeur == "1");
        else if (auto* list = qobject_cast<QComboBox*>(champ_))
            list->setCurrentIndex(int(description_.valeurs.indexOf(valeur)));
        else if (auto* text = qobject_cast<QPlainTextEdit*>(champ_))
            text->setPlainText(valeur);
        else
            cache_ = valeur;
    }

private:
    ControleDePage description_;
    QWidget* champ_ = nullptr;
    QString cache_;
};

class Navigateur final : public ControleAX {
public:
    explicit Navigateur(QWidget* hote) : vue_(new Vue(hote, *this)) {}
    ~Navigateur() override { vue_->navigateur = nullptr; }

    QWidget* fenetre() override { return vue_; }

    QVariant LitPropriete(int dispId) const override
    {
        if (dispId == Propriete::Adresse)
            return adresse_;
        QVariantMap values;
        for (const auto& field : champs_)
            values[field->nom()] = field->lis();
        return values;
    }

    void EcritPropriete(int dispId, const QVariant& valeur) override
    {
        if (dispId == Propriete::Adresse)
            return navigue(valeur.toUrl());
        const QVariantMap values = valeur.toMap();
        for (const auto& field : champs_) {
            if (values.contains(field->nom()))
                field->ecris(values[field->nom()].toString());
        }
    }

private:
    struct Vue : QTextBrowser {
        Vue(QWidget* parent, Navigateur& owner) : QTextBrowser(parent), navigateur(&owner)
        {
            setOpenLinks(false);
            setFrameShape(QFrame::NoFrame);
            connect(this, &QTextBrowser::anchorClicked, this,
                    [this](const QUrl& link) { navigateur->suis(link); });
            connect(verticalScrollBar(), &QScrollBar::valueChanged, this,
                    [this] { navigateur->placeChamps(); });
            connect(horizontalScrollBar(), &QScrollBar::valueChanged, this,
                    [this] { navigateur->placeChamps(); });
        }

        QVariant loadResource(int type, const QUrl& name) override
        {
            if (name.scheme() == controlScheme && navigateur)
                return navigateur->placeVide(name.path().toInt());
            const QUrl file = navigateur ? navigateur->adresse_.resolved(name) : name;
            return file.isLocalFile() ? QTextBrowser::loadResource(type, file) : QVariant();
        }

        // From one of the page's controls: its links are not between them.
        bool focusNextPrevChild(bool next) override { return QWidget::focusNextPrevChild(next); }

        void resizeEvent(QResizeEvent* event) override
        {
            QTextBrowser::resizeEvent(event);
            if (navigateur)
                navigateur->placeChamps();
        }

        Navigateur* navigateur;
    };

    void suis(const QUrl& lien)
    {
        const QUrl target = adresse_.resolved(lien);
        if (!accepte(target))
            return;
        if (target.isLocalFile())
            load(target);
        else
            openWebAddress(target.toString());
    }

    void navigue(const QUrl& adresse)
    {
        if (accepte(adresse))
            load(adresse);
    }

    bool accepte(const QUrl& adresse)
    {
        QVariantList parameters{adresse, false}; // the handler may set the second one to cancel
        evenement(Evenement::AvantNavigation, parameters);
        return !parameters.back().toBool();
    }

    void load(const QUrl& adresse)
    {
        adresse_ = adresse;
        for (const auto& field : champs_)
            delete field->widget();
        champs_.clear();
        try {
            const PageWeb page = lisPageWeb(adresse);
            for (const ControleDePage& control : page.controles)
                champs_.push_back(std::make_unique<ChampDePage>(control, vue_->viewport()));
            vue_->setHtml(page.html);
        } catch (const Error& error) {
            vue_->setPlainText("La page ne peut pas être lue : " + error.reason());
        }
        placeChamps();
        QVariantList none;
        evenement(Evenement::FinTelechargement, none);
    }

    QPixmap placeVide(int rang) const
    {
        if (rang < 0 || rang >= std::ssize(champs_))
            return {};
        QPixmap empty(champs_[rang]->taille());
        empty.fill(Qt::transparent);
        return empty;
    }

    // Over their pictures, wherever the text has them now.
    void placeChamps()
    {
        if (champs_.empty())
            return;
        for (QTextBlock block = vue_->document()->begin(); block.isValid(); block = block.next()) {
            for (auto fragment = block.begin(); !fragment.atEnd(); ++fragment) {
                const QTextImageFormat picture = fragment.fragment().charFormat().toImageFormat();
                const QUrl name(picture.name());
                if (name.scheme() != controlScheme)
                    continue;
                const int first = name.path().toInt();
                if (first < 0 || first >= std::ssize(champs_) || !champs_[first]->widget())
                    continue;
                QTextCursor after(vue_->document());
                after.setPosition(fragment.fragment().position() + 1);
                const QRect place = vue_->cursorRect(after);
                QWidget& widget = *champs_[first]->widget();
                widget.move(place.left() - widget.width(), place.bottom() - widget.height());
                widget.show();
            }
        }
    }

    Vue* vue_;
    QUrl adresse_;
    std::vector<std::unique_ptr<ChampDePage>> champs_;
};

} // namespace

TOLEWebBrowser::TOLEWebBrowser(QWidget* parent)
    : QWidget(parent), extension_(*this, classeNavigateur)
{
    static const bool registered = [] {
        TAXExtension::saveClasse(classeNavigateur,
                                 [](QWidget* hote) { return std::make_unique<Navigateur>(hote); });
        return true;
    }();
    Q_UNUSED(registered);
    extension_.CreeControle();
}

void TOLEWebBrowser::Navigue()
{
    if (!adresse_.isEmpty())
        extension_.EcritPropriete(Propriete::Adresse, QUrl(adresse_));
}

void TOLEWebBrowser::FixeSurAvantNavigation(std::function<bool(const QUrl&)> accepte)
{
    extension_.FixeEvenement(Evenement::AvantNavigation,
                             [accepte = std::move(accepte)](QVariantList& parameters) {
                                 parameters.back() = !accepte(parameters.front().toUrl());
                             });
}

void TOLEWebBrowser::FixeSurFinTelechargement(std::function<void()> action)
{
    extension_.FixeEvenement(Evenement::FinTelechargement,
                             [action = std::move(action)](QVariantList&) { action(); });
}

QString TOLEWebBrowser::LitValeurFormulaire(const QString& nom) const
{
    return extension_.LitPropriete(Propriete::Document).toMap().value(nom).toString();
}

void TOLEWebBrowser::EcritValeurFormulaire(const QString& nom, const QString& valeur)
{
    extension_.EcritPropriete(Propriete::Document, QVariantMap{{nom, valeur}});
}

QWidgetList TOLEWebBrowser::controles() const
{
    const auto* view = findChild<QTextBrowser*>();
    return view ? view->viewport()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)
                : QWidgetList();
}

int parametreDuLien(const QUrl& lien, const QString& nom)
{
    return lien.isLocalFile() ? QUrlQuery(lien).queryItemValue(nom).toInt() : 0;
}

} // namespace ravo
