// Catches the addresses and the documents that the program hands to the desktop.
#pragma once

#include <QDesktopServices>
#include <QTextBrowser>
#include <QUrl>

namespace ravo::test {

// Stands for the desktop: the slot is one that Qt already has with a QUrl.
class OpenedAddresses : public QTextBrowser {
public:
    OpenedAddresses()
    {
        for (const char* scheme : schemes_)
            QDesktopServices::setUrlHandler(scheme, this, "setSource");
    }
    ~OpenedAddresses() override
    {
        for (const char* scheme : schemes_)
            QDesktopServices::unsetUrlHandler(scheme);
    }

    QStringList opened;

private:
    void doSetSource(const QUrl& url, QTextDocument::ResourceType) override
    {
        opened << url.toString(QUrl::FullyEncoded);
    }

    static constexpr const char* schemes_[] = {"https", "mailto", "file"};
};

} // namespace ravo::test
