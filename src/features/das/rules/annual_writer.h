// What the writers of the annual files share (das_writing.h, crc_file.cpp): their anomalies, and
// the first reason that leaves no file at all.
#pragma once

#include "features/das/rules/das_file.h"
#include "features/das/rules/das_texts.h"
#include "features/das/rules/das_zones.h"

namespace ravo {

class RedactionAnnuelle {
protected:
    // `degree` is that of RemarqueFichierDAS, `zone` one of das_texts::Zone.
    void remark(int degree, const QString& text);
    void missing(int degree, int zone, const QString& value);

    // The rest is still written, for its anomalies.
    void abandon(const QString& reason);
    static FichierDAS refuse(const QString& reason);

    // With as many zeros as the width needs. A wider one abandons the file.
    QString amount(int width, double value, int decimals = 0);

    // The post office is that of the town when none is given.
    template <typename Address>
    static QString officeOf(const Address& address)
    {
        return address.BureauDistributeur.isBlank() ? address.Commune.text()
                                                    : address.BureauDistributeur.text();
    }

    template <typename Address>
    static void placeAddress(EnregistrementDAS& record, int position, const Address& address,
                             const QString& insee)
    {
        record.place(position, 32, address.Rue2);
        record.place(position + 33, 32, address.Rue1);
        record.place(position + 65, 5, insee);
        record.place(position + 71, 26, address.Commune);
        record.place(position + 97, 5, address.CodePostal);
        record.place(position + 103, 26, officeOf(address));
    }

    QString who_; // whom the next anomalies are about
    QString abandoned_;
    FichierDAS result_;
};

} // namespace ravo
