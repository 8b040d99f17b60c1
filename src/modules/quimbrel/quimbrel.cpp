// The loadable module that fills the work base of the DADS-U declarations.
#include "core/database/company/bases.h"
#include "core/workstation/modules.h"
#include "features/dadsu/rules/generation/generator.h"

using namespace ravo;

extern "C" std::int16_t GenerationDADSU(TParamGenerationDADSU* parametres, void*, const char*)
{
    return moduleEntry([&]() -> int {
        SessionLibrairie session;
        if (const int code = session.connecte(parametres->entete))
            return code | CodeLibrairie::Connexion;
        if (const int code = session.openBase(parametres->entete))
            return code | CodeLibrairie::Ouverture;
        int result = CodeGeneration::BaseDeTravailFermee;
        if (const BaseDADSU base(GSOC_CheminBase()); base)
            result = Generateur(*parametres, base).generate();
        session.closeBase();
        session.deconnecte();
        return result ? result | CodeGeneration::Generation : 0;
    });
}

extern "C" std::int16_t GetNoVersionDLLImport()
{
    return std::int16_t(GetNoVersionLibrairie());
}
