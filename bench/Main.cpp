#include <benchmark/benchmark.h>

#include "common/ConfigFile.h"
#include "common/FlightRecorder.h"

// The folder that it is started from stays as it is: without a log, and without the settings of the games that were
// measured.
int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    FlightRecorder::SetMask(0);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
    MachineConfig().DropChanges();
    UserConfig().DropChanges();
    return 0;
}
