#include "toolkit/screens/screen_audit.h"

#include "core/runtime/choice_tables.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/boxes.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QTabBar>
#include <QTimer>

namespace ravo {

namespace {

// What is left of 1366 × 768 once the title and task bars are taken off.
constexpr QSize largestScreen(1340, 700);
constexpr int deepestLayout = 12;

std::map<int, std::function<void()>> samples;

// What leads to a screen from another one, which shows already.
struct Step {
    int from;
    std::function<void(TMyMDIChild&)> go;
};
std::map<int, Step> steps;

QString nameOf(const ScreenItem& item)
{
    if (!item.champ.NomDonnee.isEmpty())
        return QString("\"%1\" (%2)").arg(item.text, item.champ.NomDonnee);
    return QString("\"%1\" (%2, %3)")
        .arg(item.text)
        .arg(item.champ.CodeFile)
        .arg(item.champ.CodeChamp);
}

void checkWiring(TMyMDIChild& ecran, const ScreenItem& item, QStringList& defects)
{
    DescripteurChamp champ = item.champ;
    if (champ.asksForValue() && champ.TypeChamp != FieldKind::List && !ecran.bind(champ))
        defects << nameOf(item) + " is bound to nothing";
    if (champ.NoFonction != 0 && !ecran.handlers().hasField(champ.NoFonction))
        defects << nameOf(item) + QString(" has no handler %1").arg(champ.NoFonction);
    for (const ScreenItem& column : item.children)
        checkWiring(ecran, column, defects);
}

// Sentences and pages are no fields, but may follow a value too.
void checkLayoutNames(TMyMDIChild& ecran, const ScreenItem& item, QStringList& defects)
{
    if (item.kind == ScreenItem::Champ)
        return;
    if (!item.champ.NomDonnee.isEmpty() && ecran.modes().contains(item.champ.Famille)) {
        if (DescripteurChamp champ = item.champ; !ecran.bind(champ))
            defects << nameOf(item) + " is bound to nothing";
    }
    for (const ScreenItem& child : item.children)
        checkLayoutNames(ecran, child, defects);
}

void checkResources(const ScreenItem& item, QStringList& defects)
{
    if (item.champ.CodeMulti != 0 && codeTable(item.champ.CodeMulti).entries.empty())
        defects << nameOf(item) + QString(" has no code table %1").arg(item.champ.CodeMulti);
    if (item.has("Icone") && icon(item.attribute("Icone")).isNull())
        defects << "there is no icon " + item.attribute("Icone");
    for (const ScreenItem& child : item.children)
        checkResources(child, defects);
}

QString captionOf(const QWidget& widget)
{
    if (const auto* label = qobject_cast<const QLabel*>(&widget))
        return label->wordWrap() ? QString() : label->text();
    const auto* button = qobject_cast<const QAbstractButton*>(&widget);
    return button && !widget.inherits("QToolButton") ? button->text() : QString();
}

void visitPages(TMyMDIChild& ecran, const std::function<void(TMyMDIChild&, int)>& look)
{
    int page = 0;
    const auto lookAtPage = [&] {
        // A change of size climbs one layout at each turn of the event loop.
        for (int turn = 0; turn < deepestLayout; ++turn)
            QApplication::processEvents();
        look(ecran, ++page);
    };
    const std::function<void(TCustomOngletFP&)> turn = [&](TCustomOngletFP& tabs) {
        const int first = tabs.OngletCourant();
        for (int index = 0; index < tabs.NombreOnglets(); ++index) {
            if (!tabs.bar().isTabVisible(index) || tabs.item().children[index].children.empty())
                continue;
            tabs.SelectionneOnglet(index);
            if (index != first)
                lookAtPage();
            for (TCustomOngletFP* inner : ecran.body().allTabs()) {
                if (inner != &tabs && tabs.isAncestorOf(inner) && inner->isVisible())
                    turn(*inner);
            }
        }
    };

    lookAtPage();
    std::vector<TCustomOngletFP*> outermost = ecran.body().allTabs();
    std::erase_if(outermost, [&](const TCustomOngletFP* tabs) {
        return std::ranges::any_of(ecran.body().allTabs(), [&](const TCustomOngletFP* other) {
            return other != tabs && other->isAncestorOf(tabs);
        });
    });
    for (TCustomOngletFP* tabs : outermost)
        turn(*tabs);
}

} // namespace

QStringList wiringDefects(TMyMDIChild& ecran)
{
    QStringList defects;
    for (const ScreenItem* item : ecran.body().unbuilt())
        defects << nameOf(*item) + " is of a type that has no control";
    for (const TEditChamps* field : ecran.fields()) {
        if (ecran.modes().contains(field->descripteur().Famille))
            checkWiring(ecran, field->item(), defects);
    }
    checkLayoutNames(ecran, ecran.description().root, defects);
    return defects;
}

QStringList lookDefects(TMyMDIChild& ecran)
{
    QStringList defects;
    if (ecran.title().isEmpty())
        defects << "it has no title";
    if (const QSize size = ecran.sizeHint(); size.boundedTo(largestScreen) != size)
        defects << QString("it needs %1 × %2 pixels").arg(size.width()).arg(size.height());
    checkResources(ecran.description().root, defects);
    for (const QWidget* widget : ecran.body().findChildren<QWidget*>()) {
        const QString caption = captionOf(*widget);
        if (widget->isVisible() && !caption.isEmpty() &&
            widget->width() < widget->minimumSizeHint().width())
            defects << '"' + caption + "\" is clipped";
    }
    return defects;
}

void declareScreenSample(int numero, std::function<void()> open)
{
    samples[numero] = std::move(open);
}

void declareScreenSample(int numero, int from, Command command)
{
    steps[numero] = {from, [command](TMyMDIChild& ecran) { ecran.TraiteCommande(command); }};
}

void declareSubScreenSample(int numero, int from)
{
    steps[numero] = {from, [numero](TMyMDIChild& ecran) {
                         ecran.run([&] { WINSTD_OuvreEcranStandard(ecran.Contexte(), numero); });
                     }};
}

bool hasScreenSample(int numero)
{
    return samples.contains(numero) || steps.contains(numero);
}

bool visitScreen(int numero, const std::function<void(TMyMDIChild&, int)>& look)
{
    std::map<int, std::function<void(TMyMDIChild&)>> way; // by the screen that it goes on from
    int first = numero;
    for (auto step = steps.find(first); step != steps.end(); step = steps.find(first)) {
        first = step->second.from;
        way[first] = step->second.go;
    }

    bool visited = false;
    QPointer<TMyMDIChild> leaving;
    const std::size_t openBefore = TMyMDIChild::openScreens().size();
    const auto visit = [&] {
        TMyMDIChild* ecran = TMyMDIChild::active();
        if (!ecran || leaving || TMyMDIChild::openScreens().size() == openBefore)
            return;
        const int shown = ecran->NumeroEcran();
        if (shown == numero && !std::exchange(visited, true)) {
            visitPages(*ecran, look);
        } else if (const auto step = way.extract(shown)) {
            // Queued: a timer does not fire again while its screen waits for another one.
            leaving = ecran;
            const auto go = [ecran, &leaving, go = step.mapped()] {
                leaving = nullptr;
                go(*ecran);
            };
            QMetaObject::invokeMethod(ecran, go, Qt::QueuedConnection);
            return;
        }
        ecran->FermeEcran(resultatNonModal);
    };

    QTimer next;
    QObject::connect(&next, &QTimer::timeout, visit);
    next.start(0);
    if (samples.contains(first))
        samples[first]();
    else
        MAIN_AfficheBoiteMessage(
            {.box = numero, .lines = {"Le bulletin de DUPONT Marie est déjà calculé."}});
    // A modal screen has had its own event loop.
    while (TMyMDIChild::openScreens().size() > openBefore && TMyMDIChild::active())
        QApplication::processEvents();
    return visited;
}

} // namespace ravo
