#include "core/forms/screen_reader.h"

#include "core/forms/field_attributes.h"
#include "core/platform/paths.h"

#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>
#include <QXmlStreamReader>

#include <optional>
#include <set>

namespace ravo {

namespace {

using Attributes = QHash<QString, QString>;

constexpr int deepestInclusion = 8;

QString overrideFolder;
std::optional<QMultiMap<int, QString>> knownFiles;

const QHash<QString, ScreenItem::Kind> layoutElements = {
    {"Texte", ScreenItem::Texte},       {"Groupe", ScreenItem::Groupe},
    {"Ligne", ScreenItem::Ligne},       {"Tableau", ScreenItem::Tableau},
    {"Colonnes", ScreenItem::Colonnes}, {"Bloc", ScreenItem::Bloc},
    {"Boutons", ScreenItem::Boutons},   {"Onglets", ScreenItem::Onglets},
    {"Pages", ScreenItem::Pages},       {"Page", ScreenItem::Page},
    {"Volet", ScreenItem::Volet},       {"Separation", ScreenItem::Separation},
    {"Espace", ScreenItem::Espace},     {"Trait", ScreenItem::Trait},
};

// The type that each field element has when it names none.
const Attributes fieldElements = {
    {"Champ", "texte"}, {"Colonne", "texte"}, {"Bouton", "bouton"},   {"Liste", "liste"},
    {"Arbre", "arbre"}, {"Grille", "grille"}, {"Navigateur", "page"},
};

// <Champ Class="..."> is another way to write these elements.
const Attributes itemClasses = {
    {"QNType", "Champ"},
    {"QNListe", "Liste"},
    {"BorStatic", "Texte"},
    {"Button", "Texte"},
    {"QNPage", "Pages"},
    {"QNOnglet", "Onglets"},
    {"QNContainer", "Bloc"},
    {"QNClassContainer", "Bloc"},
    {"QNElastic", "Bloc"},
    {"QNSplitter", "Separation"},
    {"QNWebBrowser", "Navigateur"},
    {"QNClassSplitter", "Separation"},
};

struct StandardButton {
    int command;
    const char* caption;
};

const QHash<QString, std::vector<StandardButton>> buttonRows = {
    {"fiche", {{1, "&Enregistrer"}, {2, "&Fermer"}}},
    {"ok-annuler", {{1, "OK"}, {2, "Annuler"}}},
    {"fermer", {{2, "&Fermer"}}},
};

QMultiMap<int, QString> filesIn(const QString& folder)
{
    static const QRegularExpression numbered("^(?:ECRAN_)?(\\d+)(?:-.*)?\\.xml$",
                                             QRegularExpression::CaseInsensitiveOption);
    QMultiMap<int, QString> files;
    for (QDirIterator file(folder, QDir::Files, QDirIterator::Subdirectories); file.hasNext();) {
        const QString path = file.next();
        if (const auto match = numbered.match(file.fileName()); match.hasMatch())
            files.insert(match.captured(1).toInt(), path);
    }
    return files;
}

class FileReader {
public:
    FileReader(ScreenDescription& screen, const QString& path, Attributes parameters, int depth)
        : screen_(screen), file_(path), parameters_(std::move(parameters)), depth_(depth)
    {
    }

    // Appends the file's items to `parent`, and answers the attributes of its root.
    Attributes read(ScreenItem& parent)
    {
        if (!file_.open(QIODevice::ReadOnly))
            fail("fichier introuvable ou illisible");
        xml_.setDevice(&file_);
        if (!xml_.readNextStartElement())
            fail(xml_.errorString());
        const Attributes root = attributes();
        readContent(parent);
        while (!xml_.atEnd())
            xml_.readNext();
        if (xml_.hasError())
            fail(xml_.errorString());
        return root;
    }

private:
    [[noreturn]] void fail(const QString& reason) const
    {
        throw ScreenFileError(QString("Écran %1 : %2 (%3, ligne %4)")
                                  .arg(screen_.numero)
                                  .arg(reason, file_.fileName())
                                  .arg(xml_.lineNumber()));
    }

    Attributes attributes() const
    {
        Attributes all;
        for (const QXmlStreamAttribute& attribute : xml_.attributes()) {
            QString value = attribute.value().toString();
            for (auto parameter = parameters_.begin(); parameter != parameters_.end(); ++parameter)
                value.replace('{' + parameter.key() + '}', parameter.value());
            all.insert(attribute.name().toString(), value);
        }
        return all;
    }

    void readContent(ScreenItem& item)
    {
        QString content;
        while (!xml_.atEnd() && xml_.readNext() != QXmlStreamReader::EndElement) {
            if (xml_.isStartElement())
                readElement(item);
            else if (xml_.isCharacters())
                content += xml_.text();
        }
        if (item.text.isEmpty())
            item.text = content.simplified();
    }

    void readElement(ScreenItem& parent)
    {
        QString name = xml_.name().toString();
        const Attributes given = attributes();
        const QString itemClass = given.value("Class");

        if (name == "RensChamps" || itemClass == "QNEcran") {
            Attributes typeParameters = given;
            if (typeParameters.contains("Code"))
                typeParameters.insert("CodeListe", typeParameters.take("Code"));
            parent.attributes.insert(typeParameters);
            return xml_.skipCurrentElement();
        }
        if (name == "Inclure") {
            include(parent, given);
            return xml_.skipCurrentElement();
        }
        if (name == "Font" || (!itemClass.isEmpty() && !itemClasses.contains(itemClass)))
            return xml_.skipCurrentElement();
        if (!itemClass.isEmpty())
            name = itemClasses.value(itemClass);
        // The columns of a list may stand in a wrapper of any name.
        if (parent.kind == ScreenItem::Champ && given.isEmpty())
            return readContent(parent);
        if (parent.kind == ScreenItem::Champ)
            name = "Colonne";
        parent.children.push_back(readItem(name, given));
    }

    ScreenItem readItem(const QString& name, const Attributes& given)
    {
        const bool isField = fieldElements.contains(name);
        if (!isField && !layoutElements.contains(name))
            fail(QString("élément <%1> inconnu").arg(name));

        ScreenItem item;
        item.kind = layoutElements.value(name, ScreenItem::Champ);
        item.attributes = given;
        item.text = given.value("Label", given.value("Title"));
        readContent(item);
        const QString error = describeField(item, fieldElements.value(name, "aucun"));
        if (!error.isEmpty())
            fail(error);
        if (isField)
            adoptColumns(item);
        return item;
    }

    static void adoptColumns(ScreenItem& list)
    {
        for (ScreenItem& column : list.children) {
            column.champ.set(FieldFlag::InList, true);
            column.champ.NoListe = column.number("NoListe", list.champ.NoListe);
        }
    }

    void include(ScreenItem& parent, const Attributes& given)
    {
        if (depth_ >= deepestInclusion)
            fail("inclusions imbriquées sans fin");
        const QString name = given.value("Fichier");
        QString path = overrideFolder + '/' + name;
        if (overrideFolder.isEmpty() || !QFile::exists(path))
            path = dataFolder() + "screens/" + name;
        FileReader(screen_, path, given, depth_ + 1).read(parent);
    }

    ScreenDescription& screen_;
    QFile file_;
    QXmlStreamReader xml_;
    Attributes parameters_;
    int depth_;
};

EnteteEcran headerOf(const ScreenItem& root)
{
    EnteteEcran entete;
    entete.HelpEcran = root.number("HelpEcran");
    entete.EcranPere = root.number("EcranPere");
    entete.EcranFils = root.number("EcranFils");
    entete.ExitEcran = root.number("ExitEcran", entete.ExitEcran);
    entete.EmpileEcran = root.flag("EmpileEcran");
    entete.MsgClose = root.number("MsgClose", entete.MsgClose);
    entete.EcranPersonalisable = root.flag("EcranPersonalisable", entete.EcranPersonalisable);
    entete.ToolbarName = root.attribute("ToolbarName");
    entete.StatusbarName = root.attribute("StatusbarName");
    return entete;
}

// Boutons="fiche" on the screen: the standard buttons follow those that the file gives.
void addStandardButtons(ScreenDescription& screen)
{
    ScreenItem& root = screen.root;
    if (!root.has("Boutons"))
        return;
    if (!buttonRows.contains(root.attribute("Boutons")))
        throw ScreenFileError(QString("Écran %1 : boutons « %2 » inconnus")
                                  .arg(screen.numero)
                                  .arg(root.attribute("Boutons")));
    if (root.children.empty() || root.children.back().kind != ScreenItem::Boutons)
        root.children.emplace_back().kind = ScreenItem::Boutons;

    ScreenItem& row = root.children.back();
    if (!row.children.empty())
        row.children.emplace_back().kind = ScreenItem::Espace;
    for (const StandardButton& standard : buttonRows.value(root.attribute("Boutons"))) {
        ScreenItem& button = row.children.emplace_back();
        button.kind = ScreenItem::Champ;
        button.text = standard.caption;
        button.champ.TypeChamp = FieldKind::Button;
        button.champ.Message = standard.command;
    }
}

// What the user changed must stay with its field when a later version adds others before it.
int settingsKey(const ScreenItem& item, std::set<int>& taken)
{
    const DescripteurChamp& champ = item.champ;
    const QString numbers = QString("%1.%2").arg(champ.CodeFile).arg(champ.CodeChamp);
    const QString name =
        !champ.NomDonnee.isEmpty() ? champ.NomDonnee
        : champ.CodeChamp != 0
            ? numbers
            : QString("%1.%2.%3").arg(int(item.kind)).arg(champ.Message).arg(item.text);
    int key = item.number("ID", qChecksum(name.toUtf8()));
    while (!taken.insert(key).second)
        ++key;
    return key;
}

// Gives the items their keys, and hands a block's family down to the fields that name none.
void complete(ScreenItem& item, int famille, std::set<int>& taken)
{
    item.id = settingsKey(item, taken);
    item.champ.Famille = item.number("Famille", famille);
    for (ScreenItem& child : item.children)
        complete(child, item.champ.Famille, taken);
}

} // namespace

void setScreenOverrideFolder(const QString& folder)
{
    overrideFolder = folder;
    forgetScreenFiles();
}

void forgetScreenFiles()
{
    knownFiles.reset();
}

const QMultiMap<int, QString>& screenFiles()
{
    if (knownFiles)
        return *knownFiles;
    knownFiles = filesIn(dataFolder() + "screens");
    if (!overrideFolder.isEmpty()) {
        const QMultiMap<int, QString> overrides = filesIn(overrideFolder);
        for (const int numero : overrides.uniqueKeys())
            knownFiles->remove(numero);
        knownFiles->unite(overrides);
    }
    return *knownFiles;
}

ScreenDescription readScreen(int numero)
{
    ScreenDescription screen;
    screen.numero = numero;
    screen.file = screenFiles().value(numero);
    if (screen.file.isEmpty())
        throw ScreenFileError(QString("Écran %1 : aucun fichier ne le décrit").arg(numero));

    ScreenItem& root = screen.root;
    const Attributes rootAttributes = FileReader(screen, screen.file, {}, 0).read(root);
    root.attributes.insert(rootAttributes);
    root.text = root.attribute("Title");
    screen.entete = headerOf(root);
    addStandardButtons(screen);
    std::set<int> taken;
    complete(root, 0, taken);
    return screen;
}

} // namespace ravo
