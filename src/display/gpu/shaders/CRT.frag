#version 450
// The look of a cathode-ray tube: dark lines between the rows of the world, an aperture grille, darker corners. It
// multiplies the frame.

layout(set = 3, binding = 0) uniform Screen {
    vec4 area;
    vec4 strengths;  // the height of a row in pixels; of the lines, the grille and the corners
};

layout(location = 0) out vec4 result;

void main() {
    vec2 pixel = gl_FragCoord.xy;
    float row = (pixel.y - area.y) / strengths.x;
    float fromMiddle = abs(fract(row) - 0.5) * 2.0;
    float light = 1.0 - strengths.y * fromMiddle * fromMiddle;

    vec2 fromCentre = (pixel - area.xy) / area.zw * 2.0 - 1.0;
    float corner = clamp(dot(fromCentre, fromCentre) * 0.5, 0.0, 1.0);
    light *= 1.0 - strengths.w * corner * corner;

    int column = int(floor(pixel.x)) % 3;
    vec3 grille = vec3(1.0 - strengths.z);
    grille[column] = 1.0;
    result = vec4(grille * light, 1.0);
}
