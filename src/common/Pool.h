#pragma once

#include <utility>
#include <vector>

// Lends lists, and whatever else is made of them, so that their memory serves again and again. Each borrower has one
// for itself, however many there are at a time. What the last one left in it is still there.
template <typename T>
class Pool {
  public:
    class Loan {
      public:
        explicit Loan(Pool& pool) : pool(pool), object(pool.Take()) {}
        ~Loan() { pool.idle.push_back(std::move(object)); }
        Loan(const Loan&) = delete;
        Loan& operator=(const Loan&) = delete;

        T& operator*() { return object; }
        T* operator->() { return &object; }

      private:
        Pool& pool;
        T object;
    };

  private:
    T Take() {
        if (idle.empty()) {
            idle.reserve(++count);  // for their return
            return {};
        }
        T object = std::move(idle.back());
        idle.pop_back();
        return object;
    }

    std::vector<T> idle;
    size_t count = 0;
};
