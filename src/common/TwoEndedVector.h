#pragma once

#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

// A vector that gains and loses elements at its front as quickly as at its back: there is room before the first one.
// Elements have to be movable, and empty when they are new.
template <typename T>
class TwoEndedVector {
  public:
    TwoEndedVector() = default;
    explicit TwoEndedVector(size_t count, const T& value = T()) : items(count, value) {}
    TwoEndedVector(std::initializer_list<T> elements) : items(elements) {}
    template <typename Iterator>
    TwoEndedVector(Iterator from, Iterator to) : items(from, to) {}
    TwoEndedVector(const TwoEndedVector& other) : items(other.begin(), other.end()) {}
    TwoEndedVector(TwoEndedVector&& other) noexcept
        : items(std::exchange(other.items, {})), room(std::exchange(other.room, 0)) {}
    TwoEndedVector& operator=(TwoEndedVector other) noexcept {
        std::swap(items, other.items);
        std::swap(room, other.room);
        return *this;
    }

    size_t size() const { return items.size() - room; }
    bool empty() const { return size() == 0; }
    T* begin() { return items.data() + room; }
    T* end() { return items.data() + items.size(); }
    const T* begin() const { return items.data() + room; }
    const T* end() const { return items.data() + items.size(); }
    T& operator[](size_t index) { return items[room + index]; }
    const T& operator[](size_t index) const { return items[room + index]; }
    T& back() { return items.back(); }

    void reserve(size_t count) { items.reserve(room + count); }
    void push_back(T value) { items.push_back(std::move(value)); }
    template <typename... Arguments>
    T& emplace_back(Arguments&&... arguments) {
        return items.emplace_back(std::forward<Arguments>(arguments)...);
    }

    void insert(T* place, T value) {
        if (place != begin()) {
            items.insert(items.begin() + (place - items.data()), std::move(value));
            return;
        }
        if (room == 0) {
            const size_t added = size() / 2 + 1;
            items.insert(items.begin(), added, T());
            // Not before: there may be no memory for it.
            room = added;
        }
        items[--room] = std::move(value);
    }

    void erase(T* place) {
        if (place != begin()) {
            items.erase(items.begin() + (place - items.data()));
            return;
        }
        // It goes last: what its end sets off finds the list in order.
        const T erased = std::exchange(*place, T());
        // So that the room does not grow for ever in a queue.
        if (++room <= size()) return;
        items.erase(items.begin(), items.begin() + ptrdiff_t(room));
        room = 0;
    }

  private:
    std::vector<T> items;  // those of the room are empty
    size_t room = 0;
};
