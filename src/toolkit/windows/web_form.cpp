#include "toolkit/windows/web_form.h"

#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QFile>

#include <map>

namespace ravo {
namespace {

constexpr int hauteurDeBande = 20;
constexpr int sameRow = hauteurDeBande / 2;
const QString dossier = "WEBFORM/";

QString& marqueur()
{
    static QString path = "/etc/VIVUDAR.TXT";
    return path;
}

QStringList linesOf(const QString& name)
{
    QFile file(productPath(dossier + name));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList lines = QString::fromUtf8(file.readAll()).remove(u'\r').split(u'\n');
    if (lines.back().isEmpty())
        lines.removeLast();
    return lines;
}

// Each placeholder once in a line.
bool fill(QString& line, const QString& placeholder, const QString& text)
{
    const qsizetype at = line.indexOf(placeholder);
    if (at >= 0)
        line.replace(at, placeholder.size(), text.toHtmlEscaped());
    return at >= 0;
}

QString withoutMnemonic(QString text)
{
    return text.replace("&&", "\x01").remove(u'&').replace(u'\x01', u'&');
}

std::pair<int, int> sortKey(const TPageWeb::Controle& controle)
{
    return {controle.y - controle.y % hauteurDeBande, controle.x};
}

// The tabs whose page holds the widget, or none.
const TCustomOngletFP* tabsHolding(const QWidget* widget)
{
    while ((widget = widget->parentWidget())) {
        if (const auto* tabs = dynamic_cast<const TCustomOngletFP*>(widget))
            return tabs;
    }
    return nullptr;
}

class Exportation {
public:
    explicit Exportation(TMyMDIChild& ecran) : ecran_(ecran) {}

    void run()
    {
        const std::vector<TEditChamps*>& fields = ecran_.body().allFields();
        for (std::size_t rank = 0; rank < fields.size(); ++rank)
            addField(*fields[rank], int(rank) + 1);
        for (const TStatic2* sentence : ecran_.body().sentences())
            addText(*sentence, sentence->text());
        for (const TCustomOngletFP* tabs : ecran_.body().allTabs())
            add(*tabs, "CHAMPONG.HTML",
                {{"&SrcNameFrame&", nameOf(tabs)}, {"&NameFrame&", nameOf(tabs)}});
        for (auto& [tabs, controles] : controles_) {
            TPageWeb page(nameOf(tabs), ecran_.description().root.text); // names nobody
            alignRows(controles);
            for (TPageWeb::Controle& controle : controles)
                page.EnregistreControle(std::move(controle));
            page.Ecrit();
        }
    }

private:
    // Each tab has a page of its own.
    QString nameOf(const TCustomOngletFP* tabs) const
    {
        const QString numero = QString::number(ecran_.NumeroEcran());
        if (!tabs)
            return "ECRAN_" + numero;
        const auto rank =
            std::ranges::find(ecran_.body().allTabs(), tabs) - ecran_.body().allTabs().begin();
        return QString("ONGLET_%1_%2_%3").arg(numero).arg(rank + 1).arg(tabs->OngletCourant() + 1);
    }

    void add(const QWidget& widget, const QString& fragment,
             std::vector<std::pair<QString, QString>> valeurs)
    {
        if (!widget.isVisibleTo(&ecran_))
            return;
        // Those of one row are centred on it; a tall one begins there.
        const QPoint corner = widget.mapTo(&ecran_, QPoint());
        const int middle = std::min(widget.height(), 2 * hauteurDeBande) / 2;
        controles_[tabsHolding(&widget)].push_back(
            {corner.x(), corner.y() + middle, fragment, std::move(valeurs)});
    }

    void addText(const QWidget& widget, const QString& text)
    {
        if (!text.isEmpty())
            add(widget, "CHAMPSTA.HTML", {{"&NameChamp&", withoutMnemonic(text)}});
    }

    void addField(TEditChamps& field, int identifiant)
    {
        if (field.label())
            addText(*field.label(), field.label()->text());
        const QString id = QString::number(identifiant);
        const FieldKind type = field.descripteur().TypeChamp;
        const bool button = type == FieldKind::Button;
        const bool check = field.showsOwnCaption() && !button;
        add(field,
            button  ? "CHAMPBTN.HTML"
            : check ? "CHAMPCHK.HTML"
                    : "CHAMPDYN.HTML",
            {{"&ID&", id},
             {"&TextID&", "Text" + id},
             {"&Width&", QString::number(field.width())},
             {"&Height&", QString::number(field.height())},
             {"&Label&", withoutMnemonic(field.caption())}});
    }

    // A pixel more or less must not part a field from its label.
    static void alignRows(std::vector<TPageWeb::Controle>& controles)
    {
        std::ranges::stable_sort(controles, {}, &TPageWeb::Controle::y);
        int row = controles.front().y;
        for (TPageWeb::Controle& controle : controles) {
            if (controle.y - row >= sameRow)
                row = controle.y;
            controle.y = row;
        }
    }

    TMyMDIChild& ecran_;
    std::map<const TCustomOngletFP*, std::vector<TPageWeb::Controle>> controles_;
};

} // namespace

QString TPageWeb::page() const
{
    std::vector<Controle> sorted = controles_;
    std::ranges::stable_sort(sorted, {}, sortKey);
    QStringList inserted;
    int limite = sorted.empty() ? 0 : sorted.front().y + hauteurDeBande;
    for (const Controle& controle : sorted) {
        if (controle.y > limite) {
            inserted << "<BR>";
            limite = controle.y + hauteurDeBande;
        }
        for (QString line : linesOf(controle.fragment)) {
            for (const auto& [placeholder, text] : controle.valeurs)
                fill(line, placeholder, text);
            inserted << line;
        }
    }

    QStringList lines;
    qsizetype insertion = 0;
    for (QString line : linesOf("ECRAN.HTML")) {
        fill(line, "&NameTitle&", titre_);
        const bool isForm = fill(line, "&NameForm&", formulaire_);
        lines << line;
        if (isForm)
            insertion = lines.size();
    }
    return (lines.mid(0, insertion) + inserted + lines.mid(insertion)).join(u'\n') + '\n';
}

void TPageWeb::Ecrit() const
{
    if (!controles_.empty())
        replaceFile(dossier + "ECRANS/" + formulaire_ + ".HTML", page().toUtf8());
}

void exporteFormulaireWeb(TMyMDIChild& ecran)
{
    if (QFile::exists(marqueur()))
        Exportation(ecran).run();
}

void setMarqueurWeb(const QString& path)
{
    marqueur() = path;
}

} // namespace ravo
