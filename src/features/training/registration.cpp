#include "features/training/registration.h"

#include "core/runtime/interaction.h"
#include "features/training/training.h"

namespace ravo {

bool refuseFormation(int message, const QString& detail)
{
    MAIN_AfficheMessage(Boite::Information, message, detail);
    return false;
}

void registerTraining()
{
    registerTrainingProviders();
    registerTrainingPeriods();
    registerTrainingParameters();
    registerCourses();
    registerCourseCatalogue();
    registerTrainingSessions();
    registerParticipants();
    registerTrainingWishes();
    registerTrainingPrints();
}

} // namespace ravo
