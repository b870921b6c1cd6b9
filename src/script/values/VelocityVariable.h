#pragma once

#include "script/values/ZELKVar.h"

// One component of an agent's velocity as a variable of the script language. It counts as an integer, but keeps the
// fraction of a float that is stored in it. Storing wakes an agent that lies still. Only numbers can be stored; others
// throw a TypeErr.
class VelocityVariable : public ZELKVar {
  public:
    VelocityVariable(float& component, bool& resting) : ZELKVar(&component), component(component), resting(resting) {}
    VelocityVariable(const VelocityVariable&) = delete;
    VelocityVariable& operator=(const VelocityVariable&) = delete;

  private:
    friend class ZELKVar;
    void Store(float velocity) {
        component = velocity;
        resting = false;
    }

    float& component;
    bool& resting;
};
