#include "core/session/widgets/widget_store.h"

#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/widgets/widget_query.h"

#include <QDir>
#include <QSettings>
#include <QSqlRecord>
#include <QUrl>
#include <QXmlStreamWriter>

namespace ravo {
namespace {

constexpr int niveauxDeConfidentialite = 16;
constexpr int longueurDUneValeur = 255;

constexpr int dureeDUneRequete = 5000; // ms

QString readText(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

} // namespace

TWidgets::TWidgets(const QString& utilisateur, Niveaux niveauAutorise)
    : utilisateur_(utilisateur), niveauAutorise_(std::move(niveauAutorise))
{
    const QDir folder(productPath("widgets"));
    for (const QString& name : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
        TWidget widget;
        widget.nom = name;
        widget.dossier = folder.filePath(name) + '/';
        const QString own = widget.dossier + "Options.html";
        widget.pageOptions =
            QFile::exists(own) ? own : productPath("rsc/widgets/widget1/Options.html");
        widgets_.push_back(std::move(widget));
    }
    LitRequetes();
}

// Oracle has its own, where the widget comes with one.
void TWidgets::LitRequetes()
{
    const bool oracle = connexion_ && &connexion_->dialect() == &SqlDialect::oracle();
    for (TWidget& widget : widgets_) {
        const QString own = widget.dossier + "query/oquery.sql";
        widget.requete =
            readText(oracle && QFile::exists(own) ? own : widget.dossier + "query/query.sql");
        LitReglages(widget);
    }
    Tri();
}

TWidgets::~TWidgets()
{
    for (const TWidget& widget : widgets_)
        QFile::remove(FichierXML(widget));
}

void TWidgets::connecte(const std::optional<TStringConnection>& serveur)
{
    connexion_.reset();
    if (!serveur)
        return;
    auto connection = std::make_unique<SqlConnection>();
    if (connection->open(*serveur))
        connexion_ = std::move(connection);
    LitRequetes();
}

QString TWidgets::FichierXML(const TWidget& widget) const
{
    return productPath("Util/" + widget.nom + '_' + utilisateur_ + ".xml");
}

// --- Each user's choices

void TWidgets::LitReglages(TWidget& widget) const
{
    QSettings settings(productPath("Util/widgets_" + utilisateur_ + ".ini"), QSettings::IniFormat);
    settings.beginGroup(widget.nom);
    // What the widget itself proposes.
    TWidget initial;
    const QSettings own(widget.dossier + "widget.ini", QSettings::IniFormat);
    initial.commande = own.value("MSG").toInt();
    initial.commandeLigne = own.value("MSGITEM").toInt();
    widget.affiche = settings.value("ENABLED", initial.affiche).toBool();
    widget.vue = settings.value("VIEW", initial.vue).toInt();
    widget.nbElements = std::clamp(settings.value("NB_ELEMENTS", initial.nbElements).toInt(), 1,
                                   TWidget::lignesMaximum);
    widget.commande = settings.value("MSG", initial.commande).toInt();
    widget.commandeLigne = settings.value("MSGITEM", initial.commandeLigne).toInt();
    widget.position = settings.value("POSITION", initial.position).toInt();
    settings.endGroup();
    settings.beginGroup(widget.nom + "_PARAMS");
    for (const QString& parameter : parametresDeRequete(widget.requete))
        widget.parametres[parameter] = settings.value(QString(parameter).remove('%')).toString();
}

void TWidgets::EcritReglages() const
{
    QSettings settings(productPath("Util/widgets_" + utilisateur_ + ".ini"), QSettings::IniFormat);
    for (const TWidget& widget : widgets_) {
        settings.beginGroup(widget.nom);
        settings.setValue("ENABLED", widget.affiche);
        settings.setValue("VIEW", widget.vue);
        settings.setValue("NB_ELEMENTS", widget.nbElements);
        settings.setValue("MSG", widget.commande);
        settings.setValue("MSGITEM", widget.commandeLigne);
        settings.setValue("POSITION", widget.position);
        settings.endGroup();
        settings.beginGroup(widget.nom + "_PARAMS");
        for (const auto& [parameter, value] : widget.parametres.asKeyValueRange())
            settings.setValue(QString(parameter).remove('%'), value);
        settings.endGroup();
    }
    settings.sync();
    if (settings.status() != QSettings::NoError)
        MAIN_AfficheBoite(Boite::Information, programText(u"REGLAG"));
}

void TWidgets::store(std::vector<TWidget> widgets)
{
    widgets_ = std::move(widgets);
    for (std::size_t position = 0; position < widgets_.size(); ++position)
        widgets_[position].position = int(position);
    EcritReglages();
    Tri();
}

void TWidgets::Tri()
{
    std::ranges::stable_sort(widgets_, {}, &TWidget::position);
    montres_.clear();
    for (std::size_t n = 0; n < widgets_.size(); ++n) {
        if (widgets_[n].affiche)
            montres_.push_back(int(n));
    }
}

int TWidgets::Indice(int montre) const
{
    return montre >= 0 && montre < nombre() ? montres_[montre] : 0;
}

const TWidget* TWidgets::widget(int montre) const
{
    return montre >= 0 && montre < nombre() ? &widgets_[montres_[montre]] : nullptr;
}

int TWidgets::Hauteur(int montre) const
{
    constexpr int title = 62;
    constexpr int row = 35;
    const TWidget* shown = widget(montre);
    return shown ? row * shown->nbElements + title : 0;
}

// --- What a query finds

// In a transaction of its own.
std::optional<std::vector<TWidgets::Ligne>> TWidgets::lignes(TWidget& widget)
{
    std::vector<int> levels;
    for (int level = 0; level < niveauxDeConfidentialite; ++level) {
        if (niveauAutorise_(level))
            levels.push_back(level);
    }
    const SqlRequest request = prepareRequeteWidget(widget.requete, widget.parametres, levels);
    widget.derniereRequete = request.text;
    if (request.isEmpty() || !connexion_->begin())
        return std::nullopt;
    std::vector<Ligne> rows;
    const auto keep = [&rows](const QSqlQuery& row) {
        Ligne& values = rows.emplace_back();
        for (int column = 0; column < row.record().count(); ++column)
            values += row.value(column).toString().left(longueurDUneValeur);
    };
    const bool done =
        std::ranges::all_of(connexion_->dialect().readingOnly(dureeDUneRequete),
                            [this](const QString& setting) {
                                return connexion_->execute(SqlRequest{setting, {}}).has_value();
                            }) &&
        connexion_->query(request, keep);
    connexion_->rollback();
    return done ? std::optional(rows) : std::nullopt;
}

QString TWidgets::ressources(const TWidget& widget) const
{
    const QString own = widget.dossier + "ressources";
    if (widget.vue != 0)
        return productPath(QString("rsc/widgets/widget%1/ressources").arg(widget.vue));
    return QFile::exists(own + "/transformer.xsl") ? own
                                                   : productPath("rsc/widgets/widget1/ressources");
}

QString TWidgets::Actualise(int montre)
{
    if (montre < 0 || montre >= nombre())
        return {};
    TWidget& widget = widgets_[montres_[montre]];
    const bool connected = connexion_ && connexion_->isOpen();
    const auto rows = connected ? lignes(widget) : std::vector<Ligne>();

    const QString path = FichierXML(widget);
    QDir().mkpath(QFileInfo(path).path());
    StagedFile file(path);
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    QXmlStreamWriter xml(&file);
    const QString resources = ressources(widget);
    xml.writeStartDocument();
    xml.writeProcessingInstruction(
        "xml-stylesheet", QString("href=\"%1/transformer.xsl\" type=\"text/xsl\"").arg(resources));
    xml.writeStartElement("ROOT");
    for (const auto& [name, value] : std::initializer_list<std::pair<const char*, QString>>{
             {"DIR", resources},
             {"NB_ELEMENTS", QString::number(widget.nbElements)},
             {"MSG", QString::number(widget.commande)},
             {"MSGITEM", QString::number(widget.commandeLigne)},
             {"TITLE", widget.nom},
             {"NOCONNECT", connected ? "0" : "1"},
             {"ERREUR", rows ? "0" : "1"}})
        xml.writeTextElement(name, value);
    for (const Ligne& row : rows.value_or(std::vector<Ligne>())) {
        xml.writeStartElement("ROW");
        xml.writeAttribute("CLE", row.value(0));
        for (const QString& value : row.mid(1))
            xml.writeTextElement("COLUMN", value);
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return file.publish() ? QUrl::fromLocalFile(path).toString() : QString();
}

} // namespace ravo
