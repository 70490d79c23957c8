#version 300 es
// Follows light through a scene of distances. A scene gives `distanceAt`, `surfaceAt`, `skyAt`, and sets up `view`.
precision highp float;
precision highp int;

uniform vec2 size;
uniform int turn;
out vec4 color;

struct Surface {
  vec3 color;
  vec3 glow;
  /** 0: chalk, 1: wet. */
  float coat;
  float rough;
};

struct View {
  vec3 from;
  vec3 to;
  float zoom;
  /** How far away things are sharp, and how wide the lens is open. */
  float focus;
  float lens;
  vec3 sun;
  vec3 sunColor;
  float sunSize;
  float reach;
};

uint seed;
float random() {
  seed = seed * 747796405u + 2891336453u;
  uint word = ((seed >> ((seed >> 28u) + 4u)) ^ seed) * 277803737u;
  return float((word >> 22u) ^ word) / 4294967296.0;
}

vec3 randomWay() {
  float z = 2.0 * random() - 1.0;
  float turned = 6.2831853 * random();
  return vec3(sqrt(1.0 - z * z) * vec2(cos(turned), sin(turned)), z);
}

float hash(vec3 p) {
  p = fract(p * 0.3183099 + 0.1) * 17.0;
  return fract(p.x * p.y * p.z * (p.x + p.y + p.z));
}
float hash(vec2 p) { return hash(vec3(p, 1.7)); }

float noise(vec3 p) {
  vec3 cell = floor(p), f = fract(p);
  f = f * f * (3.0 - 2.0 * f);
  vec2 o = vec2(0, 1);
  return mix(
    mix(mix(hash(cell), hash(cell + o.yxx), f.x), mix(hash(cell + o.xyx), hash(cell + o.yyx), f.x), f.y),
    mix(mix(hash(cell + o.xxy), hash(cell + o.yxy), f.x), mix(hash(cell + o.xyy), hash(cell + o.yyy), f.x), f.y),
    f.z);
}
float clouds(vec3 p) {
  return noise(p) * 0.5 + noise(p * 2.03 + 3.1) * 0.25 + noise(p * 4.1 + 7.7) * 0.15 + noise(p * 8.3 + 1.3) * 0.1;
}

mat2 turned(float angle) { return mat2(cos(angle), sin(angle), -sin(angle), cos(angle)); }

float ball(vec3 p, float r) { return length(p) - r; }
float box(vec3 p, vec3 half_, float r) {
  vec3 q = abs(p) - half_ + r;
  return length(max(q, 0.0)) + min(max(q.x, max(q.y, q.z)), 0.0) - r;
}
float can(vec3 p, float r, float half_, float edge) {
  vec2 q = vec2(length(p.xz) - r, abs(p.y) - half_) + edge;
  return min(max(q.x, q.y), 0.0) + length(max(q, 0.0)) - edge;
}
float rod(vec3 p, vec3 a, vec3 b, float r) {
  vec3 pa = p - a, ba = b - a;
  return length(pa - ba * clamp(dot(pa, ba) / dot(ba, ba), 0.0, 1.0)) - r;
}
float ring(vec3 p, float r, float thick) { return length(vec2(length(p.xz) - r, p.y)) - thick; }
float join(float a, float b, float soft) {
  float h = max(soft - abs(a - b), 0.0) / soft;
  return min(a, b) - h * h * soft * 0.25;
}

/** Which of several things a point belongs to: `OF(thing(p), 1) OF(other(p), 2)`. */
#define NEAREST float nearest = 1e9; int thing = 0;
#define OF(distance_, name) { float each = distance_; if (each < nearest) { nearest = each; thing = name; } }
