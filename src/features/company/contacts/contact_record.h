// One contact: an employee, whose record and establishment fill everything, or somebody outside.
#pragma once

#include "core/datamodel/records/F_CONTACT.h"
#include "toolkit/common/coded_record.h"

namespace ravo {

class ContactEdite : public FicheCodee<F_CONTACT> {
public:
    explicit ContactEdite(const OptionsFiche& options, const QString& code = {});

private:
    void recordLoaded() override;
    void showRecord() override;
    void beforeWrite() override;
    bool complete() override;

    bool isEmployee() const;
    Answer takeType(FieldCall& call);
    Answer takeEmployee(FieldCall& call);
    QString siret() const { return fiche.CNT_SIREN.text() + fiche.CNT_NIC.text(); }

    F_CONTACT avant_;
    F_CONTACT autreType_; // what was typed before the kind of contact was changed
    QString siret_;
    QString etablissement_;
    QString pays_;
};

} // namespace ravo
