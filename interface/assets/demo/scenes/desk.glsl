// A desk by the window in the morning: a laptop with a chat on it, coffee, a notebook and a plant.
#define STEPS 90
#define BOUNCES 4

const int WOOD = 0, SHELL = 1, SCREEN = 2, KEYS = 3, MUG = 4, COFFEE = 5, BOOK = 6, PEN = 7, POT = 8, LEAF = 9, WALL = 10, FRAME = 11;

const float LEAN = 0.33;
vec3 onLid(vec3 p) {
  p -= vec3(-0.15, 0.08, -1.12);
  p.yz *= turned(LEAN);
  return p - vec3(0, 1.02, 0);
}
float lid(vec3 p) { return box(onLid(p), vec3(1.62, 1.04, 0.028), 0.03); }
float base(vec3 p) { return box(p - vec3(-0.15, 0.05, -0.05), vec3(1.62, 0.045, 1.08), 0.04); }
vec2 keyCell(vec3 p) { return (p.xz - vec2(-0.15, -0.42)) / vec2(0.215, 0.2); }
float keys(vec3 p) {
  vec2 spot = keyCell(p);
  vec2 cell = clamp(round(spot), vec2(-6, -2), vec2(6, 2));
  vec3 q = vec3((spot.x - cell.x) * 0.215, p.y - 0.1, (spot.y - cell.y) * 0.2);
  return box(q, vec3(0.092, 0.012, 0.085), 0.012);
}
const vec3 MUG_AT = vec3(1.75, 0, 0.75);
float mug(vec3 p) {
  p -= MUG_AT;
  float wall = max(abs(length(p.xz) - 0.36) - 0.022, abs(p.y - 0.4) - 0.38) - 0.014;
  float floor_ = can(p - vec3(0, 0.05, 0), 0.36, 0.035, 0.02);
  vec3 h = p - vec3(0.42, 0.4, 0.12);
  h.xz *= turned(-0.28);
  float handle = max(length(vec2(length(h.xy) - 0.2, h.z)) - 0.042, 0.36 - length(p.xz));
  return join(min(wall, floor_), handle, 0.03);
}
float coffee(vec3 p) { return can(p - MUG_AT - vec3(0, 0.34, 0), 0.345, 0.31, 0.005); }
vec3 onBook(vec3 p) {
  p -= vec3(-0.75, 0, 1.95);
  p.xz *= turned(0.2);
  return p;
}
float book(vec3 p) { return box(onBook(p) - vec3(0, 0.05, 0), vec3(0.82, 0.05, 0.58), 0.02); }
float pen(vec3 p) { return rod(onBook(p), vec3(0.12, 0.14, 0.4), vec3(0.72, 0.14, -0.32), 0.034); }
const vec3 PLANT = vec3(1.95, 0, -1.35);
float pot(vec3 p) {
  p -= PLANT;
  return max(length(p.xz) - 0.36 - 0.12 * p.y, abs(p.y - 0.32) - 0.32) * 0.95 - 0.015;
}
float leaves(vec3 p) {
  p -= PLANT + vec3(0, 0.62, 0);
  float around = length(p - vec3(0, 0.75, 0)) - 1.35;
  if (around > 0.3) return around;
  float all = 9.0;
  for (int i = 0; i < 15; i++) {
    vec3 q = p;
    q.xz *= turned(float(i) * 2.4);
    float tall = 0.62 + 0.5 * fract(float(i) * 0.618), bend = 0.18 + 0.5 * fract(float(i) * 0.37);
    float up = clamp(q.y / tall, 0.0, 1.0);
    q.x -= bend * up * up;
    float wide = 0.13 * sin(3.1416 * clamp(0.12 + 0.88 * up, 0.0, 1.0)) + 0.006;
    vec2 flat_ = vec2(abs(q.x) - 0.006, abs(q.z) - wide);
    float leaf = max(length(max(flat_, 0.0)), max(q.y - tall, -q.y));
    all = min(all, leaf * 0.6 - 0.006);
  }
  return all;
}
/** Its shadow falls across the desk. */
float frame(vec3 p) {
  p -= vec3(-4.2, 3.0, -0.6);
  if (abs(p.x) > 0.5) return abs(p.x) - 0.4;
  vec2 bar = abs(mod(p.zy + 0.8, 1.6) - 0.8);
  return max(min(bar.x, bar.y) - 0.075, abs(p.x) - 0.05);
}

float distanceAt(vec3 p) {
  float all = min(min(p.y, p.z + 3.1), min(lid(p), base(p)));
  all = min(all, min(min(keys(p), mug(p)), min(coffee(p), book(p))));
  return min(all, min(min(pen(p), pot(p)), min(leaves(p), frame(p))));
}

float bubble(vec2 p, vec2 at, vec2 half_) { return smoothstep(0.012, 0.0, length(max(abs(p - at) - half_ + 0.05, 0.0)) - 0.05); }

vec3 chat(vec2 p) {
  vec3 page = vec3(0.72, 0.79, 0.93);
  page = mix(page, vec3(0.9, 0.93, 1.0), step(p.x, -0.72));
  for (int i = 0; i < 6; i++) {
    vec2 row = vec2(-1.33, 0.72 - 0.27 * float(i));
    vec3 face = vec3(0.5 + 0.45 * sin(float(i) * 2.1), 0.4 + 0.3 * sin(float(i) * 1.3 + 2.0), 0.5 + 0.4 * cos(float(i) * 1.7));
    page = mix(page, face, smoothstep(0.01, 0.0, length(p - row) - 0.075));
    page = mix(page, vec3(0.25, 0.32, 0.45), bubble(p, row + vec2(0.28, 0.03), vec2(0.14, 0.055)) * 0.7);
    page = mix(page, vec3(0.5, 0.57, 0.68), bubble(p, row + vec2(0.34, -0.05), vec2(0.2, 0.052)) * 0.4);
  }
  const vec3 mine = vec3(0.03, 0.1, 0.95), theirs = vec3(0.97, 0.98, 1.0);
  page = mix(page, theirs, bubble(p, vec2(-0.25, 0.62), vec2(0.36, 0.1)));
  page = mix(page, theirs, bubble(p, vec2(-0.33, 0.35), vec2(0.28, 0.1)));
  page = mix(page, mine, bubble(p, vec2(0.95, 0.08), vec2(0.42, 0.1)));
  page = mix(page, theirs, bubble(p, vec2(-0.15, -0.2), vec2(0.46, 0.1)));
  page = mix(page, mine, bubble(p, vec2(1.08, -0.47), vec2(0.29, 0.1)));
  return mix(page, vec3(1), bubble(p, vec2(0.36, -0.8), vec2(0.95, 0.075)));
}

Surface surfaceAt(vec3 p, vec3 normal) {
  NEAREST
  OF(p.y, WOOD) OF(p.z + 3.1, WALL) OF(lid(p), SHELL) OF(base(p), SHELL) OF(keys(p), KEYS) OF(mug(p), MUG)
  OF(coffee(p), COFFEE) OF(book(p), BOOK) OF(pen(p), PEN) OF(pot(p), POT) OF(leaves(p), LEAF) OF(frame(p), FRAME)
  if (thing == SHELL) {
    vec3 q = onLid(p);
    bool glass = lid(p) < base(p) && q.z > 0.02 && abs(q.x) < 1.54 && abs(q.y) < 0.96;
    if (glass) return Surface(vec3(0.01), chat(q.xy) * 0.85, 0.6, 0.02);
    return Surface(vec3(0.52, 0.54, 0.57), vec3(0), 0.7, 0.25);
  }
  if (thing == KEYS) return Surface(vec3(0.045, 0.05, 0.06), vec3(0), 0.4, 0.3);
  if (thing == MUG) return Surface(vec3(0.72, 0.2, 0.07), vec3(0), 1.0, 0.04);
  if (thing == COFFEE) return Surface(mix(vec3(0.1, 0.035, 0.012), vec3(0.42, 0.22, 0.09), smoothstep(0.5, 0.75, clouds(p * 5.0))), vec3(0), 1.0, 0.01);
  if (thing == BOOK) {
    vec3 q = onBook(p);
    float line = step(abs(mod(q.z, 0.11) - 0.055), 0.005) * step(0.08, p.y);
    float fold = smoothstep(0.05, 0.0, abs(q.x));
    float words = step(0.45, noise(vec3(q.x * 18.0, floor(q.z / 0.11) * 7.0, 1.0))) * step(abs(mod(q.z, 0.11) - 0.085), 0.012) * step(q.x, -0.12) * step(-0.7, q.x) * step(q.z, 0.2);
    vec3 paper = vec3(0.82, 0.79, 0.72) * (1.0 - 0.25 * fold);
    return Surface(mix(mix(paper, vec3(0.45, 0.58, 0.75), line * 0.6), vec3(0.05, 0.08, 0.2), words), vec3(0), 0.0, 1.0);
  }
  if (thing == PEN) return Surface(vec3(0.02, 0.06, 0.3), vec3(0), 1.0, 0.05);
  if (thing == POT) return Surface(vec3(0.78, 0.75, 0.7), vec3(0), 0.3, 0.3);
  if (thing == LEAF) return Surface(mix(vec3(0.05, 0.2, 0.045), vec3(0.22, 0.42, 0.09), noise(p * 6.0)), vec3(0), 0.5, 0.25);
  if (thing == WALL) return Surface(vec3(0.62, 0.6, 0.55), vec3(0), 0.0, 1.0);
  if (thing == FRAME) return Surface(vec3(0.8), vec3(0), 0.0, 1.0);
  float plank = floor(p.z / 0.62);
  float grain = clouds(vec3(p.x * 0.9 + plank * 9.0, p.z * 15.0, plank)) ;
  float seam = smoothstep(0.012, 0.0, abs(mod(p.z, 0.62) - 0.31) - 0.3);
  vec3 oak = mix(vec3(0.29, 0.14, 0.055), vec3(0.56, 0.33, 0.16), grain);
  return Surface(oak * mix(0.55, 1.0, seam), vec3(0), 0.45, 0.16);
}

vec3 skyAt(vec3 way, bool seen) { return mix(vec3(0.24, 0.22, 0.2), vec3(0.5, 0.56, 0.66), smoothstep(0.6, -0.8, way.x)); }

View setUp() {
  View view;
  view.from = vec3(1.0, 4.5, 5.9);
  view.to = vec3(0.48, 0.5, -0.1);
  view.zoom = 1.55;
  view.focus = 7.0;
  view.lens = 0.06;
  view.sun = normalize(vec3(-0.95, 0.72, 0.05));
  view.sunColor = vec3(3.1, 2.45, 1.6);
  view.sunSize = 0.025;
  view.reach = 16.0;
  return view;
}
