#include "station/console/app/application.h"

int main(int argc, char** argv)
{
    return CZorvanNApp::Main(argc, argv, Edition::Plus);
}
