#include "toolkit/fields/web/page.h"

#include "core/runtime/exceptions.h"

#include <QFile>
#include <QRegularExpression>
#include <QUrlQuery>

#include <libxml/HTMLparser.h>
#include <libxml/HTMLtree.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltutils.h>

#include <memory>

namespace ravo {
namespace {

template <auto Free>
struct Freed {
    template <typename T>
    void operator()(T* pointer) const
    {
        Free(pointer);
    }
};
using Document = std::unique_ptr<xmlDoc, Freed<xmlFreeDoc>>;
using Text = std::unique_ptr<xmlChar, Freed<[](xmlChar* text) { xmlFree(text); }>>;

QString fromXml(const xmlChar* text)
{
    return QString::fromUtf8(reinterpret_cast<const char*>(text));
}

const xmlChar* toXml(const QByteArray& text)
{
    return reinterpret_cast<const xmlChar*>(text.constData());
}

QString attribute(xmlNode* node, const char* name)
{
    return fromXml(Text(xmlGetProp(node, toXml(name))).get());
}

bool isElement(const xmlNode* node, const char* name)
{
    return node->type == XML_ELEMENT_NODE && xmlStrcasecmp(node->name, toXml(name)) == 0;
}

QString contentOf(xmlNode* node)
{
    return fromXml(Text(xmlNodeGetContent(node)).get()).trimmed();
}

[[noreturn]] void refuse(const QString& path)
{
    throw Error(path);
}

// --- XML through its style sheet

using Preferences = std::unique_ptr<xsltSecurityPrefs, Freed<xsltFreeSecurityPrefs>>;

// It may read files, for its own includes, and do nothing else.
Preferences readOnly()
{
    Preferences preferences(xsltNewSecurityPrefs());
    for (const xsltSecurityOption option : {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
                                            XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
        xsltSetSecurityPrefs(preferences.get(), option, xsltSecurityForbid);
    return preferences;
}

QString styleSheetOf(const xmlDoc& document)
{
    static const QRegularExpression href(R"x(href="([^"]*)")x");
    for (const xmlNode* node = document.children; node; node = node->next) {
        if (node->type == XML_PI_NODE && xmlStrEqual(node->name, toXml("xml-stylesheet")))
            return href.match(fromXml(node->content)).captured(1);
    }
    return {};
}

QByteArray transformed(const QString& path)
{
    // The parsers of the sheet and of document() have no restriction of their own.
    xmlSetExternalEntityLoader(xmlNoNetExternalEntityLoader);
    const Document source(xmlReadFile(QFile::encodeName(path).constData(), nullptr,
                                      XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
    if (!source)
        refuse(path);
    const QString sheetPath = styleSheetOf(*source);
    using Sheet = std::unique_ptr<xsltStylesheet, Freed<xsltFreeStylesheet>>;
    const Sheet sheet(xsltParseStylesheetFile(toXml(QFile::encodeName(sheetPath))));
    if (!sheet)
        refuse(sheetPath);
    using Context = std::unique_ptr<xsltTransformContext, Freed<xsltFreeTransformContext>>;
    const Preferences preferences = readOnly();
    const Context context(xsltNewTransformContext(sheet.get(), source.get()));
    xsltSetCtxtSecurityPrefs(preferences.get(), context.get());
    const Document result(xsltApplyStylesheetUser(sheet.get(), source.get(), nullptr, nullptr,
                                                  nullptr, context.get()));
    xmlChar* text = nullptr;
    int length = 0;
    if (!result || context->state == XSLT_STATE_ERROR ||
        xsltSaveResultToString(&text, &length, result.get(), sheet.get()) != 0)
        refuse(sheetPath);
    const Text owned(text);
    return QByteArray(reinterpret_cast<const char*>(text), length);
}

// --- The page

class Lecture {
public:
    explicit Lecture(const QUrl& adresse) : query_(adresse) {}

    PageWeb lis(const QByteArray& source, const QString& path)
    {
        const Document document(htmlReadMemory(
            source.constData(), int(source.size()), nullptr, "UTF-8",
            HTML_PARSE_RECOVER | HTML_PARSE_NONET | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING));
        xmlNode* root = document ? xmlDocGetRootElement(document.get()) : nullptr;
        if (!root)
            refuse(path);
        visit(root, false);
        xmlChar* text = nullptr;
        int length = 0;
        htmlDocDumpMemory(document.get(), &text, &length);
        const Text owned(text);
        page_.html = QString::fromUtf8(reinterpret_cast<const char*>(text), length);
        return std::move(page_);
    }

private:
    void visit(xmlNode* node, bool inForm)
    {
        for (xmlNode* child = node->children; child;) {
            xmlNode* next = child->next;
            if (child->type == XML_ELEMENT_NODE)
                visitElement(child, inForm);
            child = next;
        }
    }

    void visitElement(xmlNode* node, bool inForm)
    {
        const QString wanted = attribute(node, "data-si");
        if (isElement(node, "script") || (!wanted.isEmpty() && value(wanted).isEmpty()))
            return remove(node);
        if (const QString name = attribute(node, "data-valeur"); !name.isEmpty()) {
            xmlNodeSetContent(node, nullptr);
            xmlNodeAddContent(node, toXml(value(name).toUtf8())); // which escapes it
            return;
        }
        if (const QString name = attribute(node, "data-lien"); !name.isEmpty())
            xmlSetProp(node, toXml("href"), toXml(value(name).toUtf8()));
        if (isElement(node, "form")) {
            const bool first = !std::exchange(formSeen_, true);
            return visit(node, first);
        }
        if (inForm && takeControl(node))
            return;
        visit(node, inForm);
    }

    QString value(const QString& name) const
    {
        return query_.queryItemValue(name, QUrl::FullyDecoded);
    }

    static void remove(xmlNode* node)
    {
        xmlUnlinkNode(node);
        xmlFreeNode(node);
    }

    bool takeControl(xmlNode* node)
    {
        ControleDePage control;
        control.nom = attribute(node, "name");
        control.valeur = attribute(node, "value");
        if (isElement(node, "input")) {
            const QString type = attribute(node, "type").toLower();
            control.genre = type == "hidden"     ? ControleDePage::Cache
                            : type == "checkbox" ? ControleDePage::Case
                                                 : ControleDePage::Texte;
            if (control.genre == ControleDePage::Case)
                control.valeur = xmlHasProp(node, toXml("checked")) ? "1" : "0";
            control.largeur = attribute(node, "size").toInt();
        } else if (isElement(node, "textarea")) {
            control.genre = ControleDePage::Paragraphe;
            control.valeur = contentOf(node);
            control.largeur = attribute(node, "cols").toInt();
            control.hauteur = attribute(node, "rows").toInt();
        } else if (isElement(node, "select")) {
            control.genre = ControleDePage::Liste;
            readOptions(node, control);
        } else {
            return false;
        }
        control.largeur = control.largeur > 0 ? control.largeur : ControleDePage().largeur;
        control.hauteur = std::max(control.hauteur, 1);
        replaceByPicture(node);
        page_.controles.push_back(std::move(control));
        return true;
    }

    static void readOptions(xmlNode* list, ControleDePage& control)
    {
        for (xmlNode* option = list->children; option; option = option->next) {
            if (!isElement(option, "option"))
                continue;
            control.libelles += contentOf(option);
            control.valeurs += xmlHasProp(option, toXml("value")) ? attribute(option, "value")
                                                                  : control.libelles.back();
            if (control.valeurs.size() == 1 || xmlHasProp(option, toXml("selected")))
                control.valeur = control.valeurs.back();
        }
    }

    void replaceByPicture(xmlNode* node)
    {
        xmlNode* picture = xmlNewNode(nullptr, toXml("img"));
        xmlNewProp(picture, toXml("src"),
                   toXml("champ:" + QByteArray::number(int(page_.controles.size()))));
        xmlReplaceNode(node, picture);
        xmlFreeNode(node);
    }

    QUrlQuery query_;
    PageWeb page_;
    bool formSeen_ = false;
};

} // namespace

PageWeb lisPageWeb(const QUrl& adresse)
{
    const QString path = adresse.toLocalFile();
    if (path.endsWith(".xml", Qt::CaseInsensitive))
        return Lecture(adresse).lis(transformed(path), path);
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        refuse(path);
    return Lecture(adresse).lis(file.readAll(), path);
}

} // namespace ravo
