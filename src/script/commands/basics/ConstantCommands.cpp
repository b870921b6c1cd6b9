#include "script/language/HandlerRegistry.h"

namespace {

template <int32_t value>
int32_t IntegerRV_Constant(ZELKMachine&) {
    return value;
}

const RegisterHandlers registration = {
    // The directions that other words take and return.
    {"LEFT", IntegerRV_Constant<0>},
    {"RGHT", IntegerRV_Constant<1>},
    {"_UP_", IntegerRV_Constant<2>},
    {"DOWN", IntegerRV_Constant<3>},
    // The version of the engine. Scripts ask it for what the engine can do.
    {"VMJR", IntegerRV_Constant<2>},
    {"VMNR", IntegerRV_Constant<296>},
};

}  // namespace
