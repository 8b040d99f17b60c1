#include "toolkit/fields/addresses.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

namespace ravo {

bool MAPI_EnvoieMail(const QString& recipient)
{
    QUrl url;
    url.setScheme("mailto");
    url.setPath(recipient.trimmed()); // encodes a "?", which would add headers or attachments
    return !url.path().isEmpty() && QDesktopServices::openUrl(url);
}

bool openWebAddress(const QString& address)
{
    const QString text = address.trimmed();
    const QUrl url(text.contains("://") ? text : "https://" + text);
    const bool web = url.scheme() == "http" || url.scheme() == "https" || url.scheme() == "ftp";
    return web && url.isValid() && !url.host().isEmpty() && QDesktopServices::openUrl(url);
}

bool openDocument(const QString& path)
{
    const QFileInfo file(path);
    return file.isFile() && !file.isExecutable() && file.suffix() != "desktop" &&
           QDesktopServices::openUrl(QUrl::fromLocalFile(file.absoluteFilePath()));
}

} // namespace ravo
