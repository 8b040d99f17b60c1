#include "core/payroll/letters/xml_tree.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace ravo {
namespace {

// Each level of a document is a call here, and in whatever walks the tree.
constexpr int deepest = 1000;

void readChildren(QXmlStreamReader& reader, XmlNode& parent, int depth = 1)
{
    if (depth > deepest)
        return reader.raiseError("too deep");
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement: {
            XmlNode node{.name = reader.qualifiedName().toString()};
            for (const QXmlStreamAttribute& each : reader.attributes())
                node.attributes.emplace_back(each.qualifiedName().toString(),
                                             each.value().toString());
            readChildren(reader, node, depth + 1);
            parent.children.push_back(std::move(node));
            break;
        }
        case QXmlStreamReader::Characters:
            parent.children.push_back({.text = reader.text().toString()});
            break;
        case QXmlStreamReader::EndElement:
            return;
        default:
            break;
        }
    }
}

void write(QXmlStreamWriter& writer, const XmlNode& node)
{
    if (node.name.isEmpty())
        return writer.writeCharacters(node.text);
    writer.writeStartElement(node.name);
    for (const auto& [name, value] : node.attributes)
        writer.writeAttribute(name, value);
    for (const XmlNode& child : node.children)
        write(writer, child);
    writer.writeEndElement();
}

} // namespace

QString XmlNode::attribute(const QString& wanted) const
{
    const auto found = std::ranges::find(attributes, wanted, &std::pair<QString, QString>::first);
    return found == attributes.end() ? QString() : found->second;
}

const XmlNode* XmlNode::child(const QString& wanted) const
{
    const auto found = std::ranges::find(children, wanted, &XmlNode::name);
    return found == children.end() ? nullptr : &*found;
}

QString XmlNode::content() const
{
    QString all = text;
    for (const XmlNode& child : children)
        all += child.content();
    return all;
}

std::optional<XmlNode> readXml(const QByteArray& content)
{
    QXmlStreamReader reader(content);
    reader.setNamespaceProcessing(false);
    XmlNode document;
    readChildren(reader, document);
    const auto root = std::ranges::find_if(
        document.children, [](const XmlNode& node) { return !node.name.isEmpty(); });
    if (reader.hasError() || root == document.children.end())
        return std::nullopt;
    return std::move(*root);
}

QString writeXml(const XmlNode& root, bool declaration)
{
    QString text;
    QXmlStreamWriter writer(&text);
    if (declaration)
        writer.writeStartDocument("1.0", true);
    write(writer, root);
    writer.writeEndDocument();
    return text;
}

} // namespace ravo
