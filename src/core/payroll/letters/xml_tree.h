// A part of a word-processor document in memory. Unlike a DOM it keeps the blanks that stand alone,
// which separate words, and every prefix as it was written.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

namespace ravo {

struct XmlNode {
    QString name; // with its prefix; empty for a text
    std::vector<std::pair<QString, QString>> attributes;
    QString text;
    std::vector<XmlNode> children;

    QString attribute(const QString& wanted) const;
    const XmlNode* child(const QString& wanted) const;
    // All the text inside.
    QString content() const;
};

std::optional<XmlNode> readXml(const QByteArray& content);
QString writeXml(const XmlNode& root, bool declaration = true);

} // namespace ravo
