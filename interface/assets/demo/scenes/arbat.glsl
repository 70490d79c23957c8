// A street for walking at dusk: strings of lamps between the houses, people, and somebody with a guitar.
#define STEPS 120
#define BOUNCES 3

const int PAVING = 0, HOUSE = 1, LAMP = 2, TRUNK = 3, CROWN = 4, PERSON = 5, PLAYER = 6, GUITAR = 7, CASE = 8;
const float WIDTH = 4.6;

float side(vec3 p) { return p.x < 0.0 ? 3.0 : 11.0; }
vec3 onWall(vec3 p) { return vec3(p.z + (p.x < 0.0 ? 0.0 : 2.3), p.y, WIDTH - abs(p.x)); }
const float FRONT = 5.2;

float heightOf(float number) { return 4.2 + 2.2 * floor(3.0 * hash(vec2(number, 3.0))) * 0.62; }
float houses(vec3 p) {
  vec3 q = onWall(p);
  float number = floor(q.x / FRONT) + side(p) * 10.0;
  float top = heightOf(number);
  float front = q.z;
  // Windows lie deeper, ledges stand out.
  vec2 pane = vec2(mod(q.x, FRONT) - 0.5 * FRONT, q.y);
  vec2 spot = vec2(mod(pane.x + 0.65, 1.3) - 0.65, mod(pane.y - 0.55, 1.6) - 0.85);
  float open = max(abs(spot.x) - 0.36, abs(spot.y) - 0.52);
  float deep = smoothstep(0.02, -0.02, open) * step(abs(pane.x), 1.95) * step(p.y, top - 0.55) * 0.1;
  float ledge = 0.12 * smoothstep(0.05, 0.02, abs(p.y - top + 0.1) - 0.07) + 0.07 * smoothstep(0.03, 0.01, abs(p.y - 2.12) - 0.04);
  float house = max(front + deep - ledge, p.y - top) * 0.6;
  // The next house may be taller.
  return min(house, max(0.5 * FRONT - abs(pane.x), 0.0) + 0.06);
}

/** Where the strings hang: across the street, a little crooked. */
float strings(vec3 p, out float wire) {
  const float APART = 2.6;
  float number = floor(p.z / APART);
  float z = (number + 0.5) * APART + 0.16 * p.x * (mod(number, 2.0) - 0.5);
  float sag = 3.35 + 0.075 * p.x * p.x + 0.2 * hash(vec2(number, 9.0));
  vec2 q = vec2(p.y - sag, p.z - z);
  wire = length(q) * 0.9 - 0.008;
  float x = mod(p.x, 0.56) - 0.28, beyond = abs(p.x) - WIDTH + 0.2;
  wire = max(wire, beyond);
  return max(length(vec3(x, q.x + 0.09, q.y)) * 0.9 - 0.062, beyond);
}

vec3 treeAt(vec3 p) {
  float z = floor(p.z / 4.4);
  return vec3(abs(p.x) - 3.05, p.y, p.z - (z + 0.5) * 4.4);
}
float trunk(vec3 p) { vec3 q = treeAt(p); return max(length(q.xz) - 0.085 - 0.03 * sin(q.y * 3.0) * 0.3, q.y - 2.3); }
float crown(vec3 p) {
  vec3 q = treeAt(p) - vec3(0, 2.75, 0);
  float around = length(q * vec3(1, 0.85, 1)) - 0.98;
  return around > 0.4 ? around : (around + 0.5 * clouds(p * 3.4) + 0.1 * noise(p * 19.0) - 0.12) * 0.55;
}

struct Walker { vec3 q; float chance; };
Walker walkerAt(vec3 p) {
  const float APART = 1.12;
  vec2 cell = floor(p.xz / APART);
  float chance = hash(cell + 5.0);
  vec2 at = (cell + 0.5 + 0.3 * (vec2(fract(chance * 7.0), fract(chance * 19.0)) - 0.5)) * APART;
  if (chance < 0.6 || abs(at.x) > 2.7 || at.y > 1.2 || length(at - vec2(-1.25, 1.0)) < 1.5) chance = 0.0;
  vec3 q = p - vec3(at.x, 0, at.y);
  q.xz *= turned(chance > 0.8 ? 0.3 : 3.3);
  return Walker(q / (0.92 + 0.16 * fract(chance * 41.0)), chance);
}

float figure(vec3 q, float stride) {
  float coat = join(rod(q, vec3(0, 0.82, 0), vec3(0, 1.28, 0), 0.165), rod(q, vec3(0.05, 1.33, 0), vec3(-0.05, 1.33, 0), 0.15), 0.08);
  float legs = min(rod(q, vec3(0.08, 0.8, 0), vec3(0.09, 0.07, stride), 0.075), rod(q, vec3(-0.08, 0.8, 0), vec3(-0.09, 0.07, -stride), 0.075));
  float arms = min(rod(q, vec3(0.2, 1.32, 0), vec3(0.25, 0.85, -0.6 * stride), 0.06), rod(q, vec3(-0.2, 1.32, 0), vec3(-0.25, 0.85, 0.6 * stride), 0.06));
  return min(min(coat, legs), min(arms, min(ball(q - vec3(0, 1.62, 0.01), 0.125), rod(q, vec3(0, 1.4, 0), vec3(0, 1.55, 0), 0.055))));
}
float people(vec3 p) {
  if (p.y > 2.1) return p.y - 1.9;
  Walker one = walkerAt(p);
  return one.chance == 0.0 ? 0.34 : min(figure(one.q, 0.2) * 0.9, 0.34);
}

vec3 onPlayer(vec3 p) {
  p -= vec3(-1.25, 0, 1.0);
  p.xz *= turned(-0.5);
  return p;
}
float player(vec3 p) {
  vec3 q = onPlayer(p);
  float around = length(q - vec3(0, 0.9, 0)) - 1.1;
  if (around > 0.3) return around;
  float body = join(rod(q, vec3(0, 0.82, 0), vec3(0, 1.3, 0), 0.16), rod(q, vec3(0.07, 1.34, 0), vec3(-0.07, 1.34, 0), 0.14), 0.08);
  float legs = min(rod(q, vec3(0.09, 0.8, 0), vec3(0.16, 0.06, 0.08), 0.08), rod(q, vec3(-0.09, 0.8, 0), vec3(-0.13, 0.06, -0.04), 0.08));
  float left = min(rod(q, vec3(0.22, 1.34, 0), vec3(0.42, 1.08, 0.14), 0.058), rod(q, vec3(0.42, 1.08, 0.14), vec3(0.5, 1.3, 0.32), 0.048));
  float right = min(rod(q, vec3(-0.22, 1.34, 0), vec3(-0.36, 1.06, 0.08), 0.058), rod(q, vec3(-0.36, 1.06, 0.08), vec3(-0.1, 1.02, 0.29), 0.048));
  float head = min(ball(q - vec3(0.02, 1.66, 0.03), 0.125), rod(q, vec3(0, 1.42, 0), vec3(0, 1.58, 0), 0.055));
  float hat = min(can(q - vec3(0.02, 1.71, 0.02), 0.21, 0.012, 0.01), can(q - vec3(0.02, 1.77, 0.02), 0.12, 0.07, 0.03));
  return min(min(min(body, legs), min(left, right)), min(head, hat));
}
vec3 onGuitar(vec3 p) {
  vec3 q = onPlayer(p) - vec3(-0.06, 1.02, 0.23);
  q.xy *= turned(-0.42);
  return q;
}
float guitar(vec3 p) {
  vec3 q = onGuitar(p);
  float flat_ = join(length(q.xy + vec2(0.1, 0)) - 0.19, length(q.xy - vec2(0.13, 0)) - 0.145, 0.09);
  float neck = box(q - vec3(0.52, 0, 0.03), vec3(0.32, 0.026, 0.015), 0.008);
  return min(max(flat_, abs(q.z) - 0.045), min(neck, box(q - vec3(0.88, 0, 0.02), vec3(0.07, 0.045, 0.015), 0.01)));
}
float guitarCase(vec3 p) {
  vec3 q = p - vec3(-0.75, 0, 1.95);
  q.xz *= turned(0.35);
  return max(box(q - vec3(0, 0.06, 0), vec3(0.52, 0.07, 0.2), 0.05), 0.035 - length(max(abs(q.xz) - vec2(0.45, 0.13), 0.0)) - 0.13 + max(0.13 - q.y, 0.0) * 2.0);
}

float distanceAt(vec3 p) {
  float wire;
  float lamps = strings(p, wire);
  float all = min(min(p.y + 0.004 * smoothstep(0.02, 0.0, abs(mod(p.z, 0.36) - 0.18)), houses(p)), min(lamps, wire));
  all = min(all, min(trunk(p), crown(p)));
  return min(min(all, people(p)), min(min(player(p), guitar(p)), guitarCase(p)));
}

vec3 cloth(float chance) { return 0.05 + 0.2 * pow(0.5 + 0.5 * cos(6.28 * chance + vec3(0, 1.1, 2.4)), vec3(1.5)); }

Surface surfaceAt(vec3 p, vec3 normal) {
  float wire;
  NEAREST
  OF(p.y, PAVING) OF(houses(p), HOUSE) OF(strings(p, wire), LAMP) OF(wire, TRUNK) OF(trunk(p), TRUNK) OF(crown(p), CROWN)
  OF(people(p), PERSON) OF(player(p), PLAYER) OF(guitar(p), GUITAR) OF(guitarCase(p), CASE)
  const vec3 skin = vec3(0.5, 0.28, 0.18);
  if (thing == LAMP) return Surface(vec3(0.5), vec3(5.5, 3.5, 1.7), 0.0, 1.0);
  if (thing == TRUNK) return Surface(vec3(0.07, 0.05, 0.04), vec3(0), 0.0, 1.0);
  if (thing == CROWN) return Surface(mix(vec3(0.42, 0.13, 0.02), vec3(0.62, 0.36, 0.05), noise(p * 5.0)), vec3(0), 0.0, 1.0);
  if (thing == PERSON) {
    Walker one = walkerAt(p);
    if (one.q.y > 1.48) return Surface(one.q.z < 0.03 || one.q.y > 1.68 ? vec3(0.03, 0.02, 0.015) : skin, vec3(0), 0.0, 1.0);
    return Surface(one.q.y < 0.75 ? vec3(0.02, 0.025, 0.045) : cloth(fract(one.chance * 29.0)), vec3(0), 0.0, 1.0);
  }
  if (thing == PLAYER) {
    vec3 q = onPlayer(p);
    if (q.y > 1.69) return Surface(vec3(0.1, 0.04, 0.02), vec3(0), 0.0, 1.0);
    if (q.y > 1.46 || (q.z > 0.22 && q.y > 0.9)) return Surface(skin, vec3(0), 0.1, 0.4);
    return Surface(q.y < 0.8 ? vec3(0.02, 0.03, 0.07) : vec3(0.5, 0.06, 0.035), vec3(0), 0.0, 1.0);
  }
  if (thing == GUITAR) {
    vec3 q = onGuitar(p);
    float hole = step(length(q.xy - vec2(0.06, 0)), 0.05);
    return Surface(q.x > 0.24 || hole > 0.0 ? vec3(0.04, 0.02, 0.012) : vec3(0.66, 0.31, 0.08), vec3(0), 0.8, 0.08);
  }
  if (thing == CASE) return Surface(p.y > 0.1 ? vec3(0.02) : vec3(0.4, 0.03, 0.06), vec3(0), 0.1, 0.4);
  if (thing == HOUSE) {
    vec3 q = onWall(p);
    float number = floor(q.x / FRONT) + side(p) * 10.0;
    vec2 pane = vec2(mod(q.x, FRONT) - 0.5 * FRONT, q.y);
    vec2 spot = vec2(mod(pane.x + 0.65, 1.3) - 0.65, mod(pane.y - 0.55, 1.6) - 0.85);
    bool window_ = q.z < 0.0 && abs(spot.x) < 0.35 && abs(spot.y) < 0.51 && abs(pane.x) < 1.95 && q.y < heightOf(number) - 0.55;
    if (window_) {
      float lit = hash(vec3(floor((pane.x + 0.65) / 1.3), floor((q.y - 0.55) / 1.6), number));
      float shop = step(q.y, 2.1);
      float bars = step(0.018, abs(spot.x)) * step(0.018, abs(spot.y - 0.12));
      vec3 inside = mix(vec3(1.9, 1.05, 0.42), vec3(1.4, 1.1, 0.75), fract(lit * 9.0)) * (0.65 + 0.5 * noise(vec3(spot * 5.0, lit * 30.0)));
      return Surface(vec3(0.03), inside * bars * max(step(0.52, lit), shop), 1.0, 0.02);
    }
    vec3 paint = mix(vec3(0.62, 0.42, 0.26), vec3(0.5, 0.5, 0.44), hash(vec2(number, 1.0)));
    paint = mix(paint, vec3(0.55, 0.3, 0.22), step(0.66, hash(vec2(number, 2.0))));
    return Surface(paint * (0.75 + 0.3 * clouds(p * 2.0)), vec3(0), 0.0, 1.0);
  }
  vec2 slab = vec2(p.x + 0.3 * mod(floor(p.z / 0.36), 2.0), p.z);
  float stone = hash(floor(slab / vec2(0.6, 0.36)));
  return Surface(mix(vec3(0.13, 0.115, 0.11), vec3(0.25, 0.21, 0.185), stone), vec3(0), 0.7, 0.12 + 0.12 * noise(p * 2.0));
}

vec3 skyAt(vec3 way, bool seen) {
  vec3 dusk = mix(vec3(0.95, 0.42, 0.24), vec3(0.1, 0.15, 0.4), smoothstep(0.0, 0.42, way.y));
  // The lamps light the street from above more than they could by themselves.
  if (!seen) return dusk * 0.8 + vec3(1.1, 0.62, 0.28) * smoothstep(-0.1, 0.6, way.y);
  float peaks = 0.1 + 0.13 * noise(vec3(way.x * 5.0, 1.0, 4.0)) + 0.04 * noise(vec3(way.x * 17.0, 1.0, 4.0));
  return way.y < peaks ? vec3(0.2, 0.17, 0.32) : dusk;
}

View setUp() {
  View view;
  view.from = vec3(0.75, 1.62, 6.4);
  view.to = vec3(0.05, 1.72, 0.0);
  view.zoom = 1.12;
  view.focus = 5.6;
  view.lens = 0.03;
  view.sun = normalize(vec3(-0.45, 0.8, 0.75));
  view.sunColor = vec3(1.5, 0.95, 0.5);
  view.sunSize = 0.3;
  view.reach = 46.0;
  return view;
}
