// The steps of the training sessions that a report takes: the boxes of training/etapes.xml.
#pragma once

#include "core/datamodel/records/F_FORMATION.h"
#include "core/report-objects/employee_report.h"

namespace ravo {

class EtapesChoisies {
public:
    // Those of the company, all ticked.
    void read();
    void declare(TObjetEditionGA& edition);

    bool toutes() const;
    bool keep(const F_FORMATION& session) const;
    QString libelleDe(const F_FORMATION& session) const;

private:
    static constexpr std::size_t nombre = 7;
    std::size_t rangDe(const F_FORMATION& session) const; // `nombre` for none

    std::array<QString, nombre> codes_;
    std::array<QString, nombre> libelles_;
    std::array<bool, nombre> choisies_{};
};

} // namespace ravo
