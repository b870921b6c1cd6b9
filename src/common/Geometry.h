#pragma once

#include <cstdint>

// Places and areas in whole pixels, of the world, of a view or of an image. All records here lie in archives as they
// lie in memory.

struct Point {
    int32_t x = 0;
    int32_t y = 0;
    bool operator==(const Point&) const = default;
};

struct Size {
    int32_t width = 0;
    int32_t height = 0;
    bool operator==(const Size&) const = default;
};

struct Rect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;
    bool operator==(const Rect&) const = default;
};

inline bool IsEmpty(const Rect& area) {
    return area.left >= area.right || area.top >= area.bottom;
}

// The same in fractions of a pixel: places, distances and velocities in the world.

struct Vector2 {
    float x = 0;
    float y = 0;
    bool operator==(const Vector2&) const = default;
};

inline Vector2 operator+(Vector2 a, Vector2 b) {
    return {a.x + b.x, a.y + b.y};
}
inline Vector2 operator-(Vector2 a, Vector2 b) {
    return {a.x - b.x, a.y - b.y};
}
inline Vector2 operator-(Vector2 a) {
    return {-a.x, -a.y};
}
inline Vector2 operator*(Vector2 a, float factor) {
    return {a.x * factor, a.y * factor};
}
inline float Dot(Vector2 a, Vector2 b) {
    return a.x * b.x + a.y * b.y;
}

struct FloatRect {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;
    bool operator==(const FloatRect&) const = default;
};

// The area of something of that size.
inline FloatRect GetWhole(Size size) {
    return {0, 0, float(size.width), float(size.height)};
}

// Edges that touch count.
inline bool Meet(const FloatRect& a, const FloatRect& b) {
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}
