#include "features/training/registration.h"

#include "features/training/training.h"

namespace ravo {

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
