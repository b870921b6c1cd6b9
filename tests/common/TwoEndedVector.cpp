/*
 * Compares the container with a std::deque through a long series of random insertions and
 * erasures, and then checks that an insertion that throws leaves the elements as they were. The
 * random numbers have a fixed seed, so a failure comes back at the same step.
 */
#include "common/TwoEndedVector.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <new>
#include <random>
#include <string>

// Whatever is done to it, and wherever, it holds what a plain container does.
TEST(TwoEndedVector, ChangesAtBothEndsAndBetween) {
    std::mt19937 random(1);
    TwoEndedVector<std::string> tested;
    std::deque<std::string> expected;
    for (int step = 0; step < 20'000; ++step) {
        // It grows for a while, then shrinks.
        const bool grows = random() % 8 < (step / 1000 % 2 == 0 ? 5 : 3);
        // Both ends are picked as often as a random place; while the container is empty all three
        // are 0.
        const size_t places[] = {0, expected.size(), random() % (expected.size() + 1)};
        const size_t place = places[random() % 3];
        if (grows) {
            const std::string value = std::to_string(step);
            tested.insert(tested.begin() + place, value);
            expected.insert(expected.begin() + ptrdiff_t(place), value);
        } else if (place < expected.size()) {
            // The end position holds no element, so a step that would erase there changes nothing.
            tested.erase(tested.begin() + place);
            expected.erase(expected.begin() + ptrdiff_t(place));
        }
        if (step % 100 != 0) continue;
        TwoEndedVector<std::string> copy = tested;
        ASSERT_TRUE(std::ranges::equal(copy, expected)) << step;
        // The following steps go on with copied and moved contents, and the moved-from list must
        // be empty.
        tested = std::move(copy);
        ASSERT_TRUE(copy.empty());
    }
}

namespace {

// Cannot be copied while the memory is full.
struct Element {
    explicit Element(int number = 0) : number(number) {}
    Element(const Element& other) : number(other.number) {
        if (isMemoryFull) throw std::bad_alloc();
    }
    Element(Element&&) noexcept = default;
    Element& operator=(const Element&) = default;
    Element& operator=(Element&&) noexcept = default;

    int number;
    static inline bool isMemoryFull = false;
};

}  // namespace

TEST(TwoEndedVector, KeepsItsElementsWhenItCannotGrow) {
    TwoEndedVector<Element> list;
    for (const int number : {1, 2, 3, 4}) list.push_back(Element(number));
    Element::isMemoryFull = true;
    // Only the copy constructor of Element throws, so the insertion must have been copying an
    // element.
    EXPECT_THROW(list.insert(list.begin(), Element(0)), std::bad_alloc);
    // The flag is shared by all elements; left set, it would break later copies.
    Element::isMemoryFull = false;
    EXPECT_TRUE(std::ranges::equal(list, std::initializer_list<int>{1, 2, 3, 4}, {}, &Element::number));
}
