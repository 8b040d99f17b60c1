#include "features/reports/hr/training/session_steps.h"

#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/sheets.h"

namespace ravo {

void EtapesChoisies::read()
{
    for (std::size_t i = 0; i < nombre; ++i) {
        F_PARFOR_ETA etape;
        Get_PARFOR(int(i), etape);
        codes_[i] = etape.FE_.FORM_.CodeEtape;
        libelles_[i] = etape.FE_.FORM_.IntituleEtape;
        choisies_[i] = !codes_[i].isEmpty();
    }
}

void EtapesChoisies::declare(TObjetEditionGA& edition)
{
    constexpr int premierChamp = 811;
    for (std::size_t i = 0; i < nombre; ++i) {
        const QString rang = QString::number(i + 1);
        edition.bind("etape" + rang, choisies_[i]);
        edition.bind("libelleEtape" + rang, libelles_[i]);
        edition.onField(premierChamp + int(i), {.display =
                                                    [this, i](FieldCall&) {
                                                        return codes_[i].isEmpty() ? Answer::Hidden
                                                                                   : Answer::Yes;
                                                    },
                                                .validate =
                                                    [&edition](FieldCall& call) {
                                                        if (call.changed())
                                                            edition.selectionModifiee();
                                                        return Answer::Yes;
                                                    }});
    }
}

bool EtapesChoisies::toutes() const
{
    for (std::size_t i = 0; i < nombre; ++i) {
        if (!codes_[i].isEmpty() && !choisies_[i])
            return false;
    }
    return true;
}

std::size_t EtapesChoisies::rangDe(const F_FORMATION& session) const
{
    return session.FO_Statut.isBlank()
               ? nombre
               : std::size_t(std::ranges::find(codes_, session.FO_Statut.text()) - codes_.begin());
}

bool EtapesChoisies::keep(const F_FORMATION& session) const
{
    const std::size_t rang = rangDe(session);
    return rang < nombre && choisies_[rang];
}

QString EtapesChoisies::libelleDe(const F_FORMATION& session) const
{
    const std::size_t rang = rangDe(session);
    return rang < nombre ? libelles_[rang] : QString();
}

} // namespace ravo
