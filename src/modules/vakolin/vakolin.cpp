// The loadable module that imports data into a company.
#include "core/workstation/modules.h"
#include "features/import/rules/import_run.h"

using namespace ravo;

namespace {

// From its connection to its disconnection.
std::optional<SessionLibrairie> session;

std::int16_t step(const std::function<int()>& body)
{
    return moduleEntry(body, [] { session.reset(); });
}

int connect(const TParamImportation& parametres)
{
    const int code = session.emplace().connecte(parametres.entete);
    if (code != CodeLibrairie::Succes)
        session.reset();
    return code;
}

int open(const TParamImportation& parametres)
{
    const int code =
        session ? session->openBase(parametres.entete) : int(CodeLibrairie::BaseNonOuverte);
    if (code != CodeLibrairie::Succes)
        session.reset();
    return code;
}

} // namespace

extern "C" std::int16_t ConnexionPAIE(TParamImportation* parametres)
{
    return step([&] { return connect(*parametres); });
}

extern "C" std::int16_t OuvertureBase(TParamImportation* parametres)
{
    return step([&] { return open(*parametres); });
}

extern "C" std::int16_t ImporteLesDonneesPAIE(TParamImportation* parametres)
{
    return step(
        [&] { return session ? importeDonnees(*parametres) : int(CodeLibrairie::BaseNonOuverte); });
}

extern "C" std::int16_t FermetureBase(TParamImportation*)
{
    return step([] {
        if (session)
            session->closeBase();
        return 0;
    });
}

extern "C" std::int16_t DeconnexionPAIE(TParamImportation*)
{
    return step([] {
        session.reset();
        return 0;
    });
}

extern "C" std::int16_t ImportationDeDonneesPAIE(TParamImportation* parametres)
{
    return step([&] {
        if (const int code = connect(*parametres))
            return code | CodeLibrairie::Connexion;
        if (const int code = open(*parametres))
            return code | CodeLibrairie::Ouverture;
        const int code = importeDonnees(*parametres);
        session->closeBase();
        session.reset();
        return code ? code | CodeImportation::Importation : 0;
    });
}

extern "C" std::int16_t GetNoVersionDLLImport()
{
    return std::int16_t(GetNoVersionLibrairie());
}
