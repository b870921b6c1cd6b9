#version 450
// Dark wavy tongues that reach in from the left and right edges, thinner and fainter towards their ends.

layout(set = 3, binding = 0) uniform Screen {
    vec4 area;
    vec4 unused;
};

layout(location = 0) out vec4 result;

// From 0 to 1, always the same for a number.
float getNoise(uint number) {
    number = (number ^ number >> 16) * 2146121005u;
    number = (number ^ number >> 15) * 2221713035u;
    number ^= number >> 16;
    return float(number & 0xFFFFFFu) / 16777216.0;
}

void main() {
    vec2 pixel = floor(gl_FragCoord.xy);
    float covered = 0.0;
    for (uint side = 0u; side < 2u; ++side) {
        uint sideSeed = side * 2654435769u + 19088743u;
        uint count = 3u + uint(getNoise(sideSeed) * 4.0);
        float band = area.w / float(count);
        for (uint i = 0u; i < count; ++i) {
            uint seed = (sideSeed + i * 2654435761u) ^ ((i + 1u) * 40503u);
            float reachNoise = getNoise(seed);
            float sizeNoise = getNoise(seed ^ 2654435769u);
            float reach = area.z * 0.18 * (0.45 + 0.55 * reachNoise);
            if (getNoise(seed * 5u + 11u) < 0.12) reach *= 0.4;
            float inward = side == 0u ? pixel.x - area.x : area.x + area.z - 1.0 - pixel.x;
            float t = inward / reach;
            if (reach < 4.0 || t < 0.0 || t > 1.0) continue;

            float halfThickness = area.w * (0.01 + 0.008 * sizeNoise) * sqrt(1.0 - t);
            float wave = sin(t * (4.0 + 6.0 * reachNoise) + getNoise(seed * 3u + 7u) * 6.2831855);
            float centre = area.y + (float(i) + 0.15 + 0.7 * getNoise(seed * 7u + 13u)) * band +
                           area.w * (0.02 + 0.05 * sizeNoise) * wave;
            float strength = 0.5 * (1.0 - clamp((t - 0.6) / 0.4, 0.0, 1.0));
            float alpha = strength * clamp(halfThickness - abs(pixel.y - centre) + 0.5, 0.0, 1.0);
            covered += alpha * (1.0 - covered);
        }
    }
    result = vec4(vec3(10.0, 3.0, 16.0) / 255.0, covered);
}
