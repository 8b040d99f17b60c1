#include "hr/training/registration.h"

#include "hr/training/training.h"

namespace ravo {

void registerTraining()
{
    registerTrainingProviders();
    registerTrainingPeriods();
    registerCourses();
    registerCourseCatalogue();
    registerTrainingSessions();
    registerParticipants();
    registerTrainingWishes();
    registerTrainingPrints();
}

} // namespace ravo
