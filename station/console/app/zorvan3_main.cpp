#include "platform/process.h"
#include "station/console/app/application.h"

int main(int argc, char** argv)
{
    platform::UseUtf8WithoutLocale();
    return CZorvanNApp(argc, argv, Edition::Basic).Run();
}
