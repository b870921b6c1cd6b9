#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct Vertex {
    double x = 0;
    double y = 0;
};

// A colour with its opacity, both 0 to 255.
struct Colour {
    int red = 0;
    int green = 0;
    int blue = 0;
    int alpha = 255;
    bool operator==(const Colour&) const = default;
};

// A picture that shapes are painted on, each pixel sampled at 4 x 4 points. It uses no function of the C library's
// mathematics but the square root, so that it comes out the same on every machine.
class Canvas {
  public:
    Canvas(int width, int height);

    // The shape that Paint will fill. Several outlines together are one shape, without darker places where they
    // overlap.
    void AddPolygon(std::span<const Vertex> outline);
    void AddEllipse(Vertex centre, double radiusX, double radiusY);
    // A line of that thickness with round ends and corners.
    void AddStroke(std::span<const Vertex> points, double thickness);
    void Paint(const Colour& colour);
    // From the first colour at the top row to the second at the bottom row of the shape.
    void PaintGradient(const Colour& top, const Colour& bottom);

    int GetWidth() const { return width; }
    int GetHeight() const { return height; }
    bool IsPainted(int x, int y) const;
    // 32-bit pixels as sprite files hold them.
    std::vector<uint32_t> GetPixels() const;

  private:
    void AddSpan(int subRow, double left, double right);
    template <typename ColourOfRow>
    void Composite(ColourOfRow colourOfRow);

    struct Pixel {
        float red = 0;  // multiplied by the opacity
        float green = 0;
        float blue = 0;
        float alpha = 0;
    };

    int width;
    int height;
    std::vector<Pixel> pixels;
    std::vector<uint16_t> mask;  // a bit for each of the 16 points
    int firstRow = 0;            // the rows that the mask covers
    int lastRow = -1;
};
