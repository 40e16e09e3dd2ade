#include "platform/process.h"
#include "platform/time/time_zone.h"
#include "station/console/app/application.h"

int main(int argc, char** argv)
{
    platform::UseUtf8WithoutLocale();
    platform::FixTimeZone();
    return CZorvanNApp(argc, argv, Edition::Plus).Run();
}
