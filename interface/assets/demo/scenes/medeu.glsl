// A skating rink high in the mountains on a clear winter morning.
#define STEPS 170
#define BOUNCES 2

const vec2 RINK = vec2(5.2, 2.7);

float flatNoise(vec2 p) {
  vec2 cell = floor(p), f = fract(p);
  f = f * f * (3.0 - 2.0 * f);
  vec2 o = vec2(1, 0);
  return mix(mix(hash(cell), hash(cell + o.xy), f.x), mix(hash(cell + o.yx), hash(cell + o.xx), f.x), f.y);
}

/** Distance from the edge of the ice, which is a long oval. */
float rink(vec2 p) {
  p.x = max(abs(p.x) - (RINK.x - RINK.y), 0.0);
  return length(p) - RINK.y;
}

float ridges(vec2 p) {
  float high = 0.0, part = 1.0;
  for (int i = 0; i < 5; i++) {
    float n = 1.0 - abs(2.0 * flatNoise(p) - 1.0);
    high += n * n * part;
    part *= 0.47;
    p = p * turned(0.63) * 2.07 + 3.7;
  }
  return high;
}

float ground(vec2 p) {
  float away = max(rink(p) - 1.1, 0.0);
  // A valley that leads up to the peaks behind.
  float side = smoothstep(0.0, 20.0, abs(p.x + 0.12 * p.y) - 4.0) * 5.5;
  float back = smoothstep(2.0, 44.0, -p.y) * 10.5;
  float rough = smoothstep(0.0, 9.0, away);
  return (side + back) * (0.42 + 0.62 * ridges(p * 0.075 + 1.9)) * rough + 0.16 * rough * flatNoise(p * 1.7);
}

struct Tree { vec3 q; float tall; };
Tree treeAt(vec3 p) {
  const float APART = 0.82;
  vec2 cell = floor(p.xz / APART);
  float chance = hash(cell + 40.0);
  vec2 at = (cell + 0.5 + 0.36 * (vec2(chance, fract(chance * 13.0)) - 0.5)) * APART;
  float foot = ground(at);
  float grove = flatNoise(at * 0.22 + 5.0);
  float tall = 0.55 + 0.75 * fract(chance * 5.0);
  if (rink(at) < 2.2 || foot < 0.15 || foot > 6.6 || grove + 0.28 * fract(chance * 3.0) < 0.62) tall = 0.0;
  return Tree(vec3(p.x - at.x, p.y - foot, p.z - at.y), tall);
}
float trees(vec3 p) {
  Tree tree = treeAt(p);
  if (tree.tall == 0.0) return 0.45;
  vec3 q = tree.q;
  float up = clamp(q.y / tree.tall, 0.0, 1.0);
  float boughs = 0.19 * (1.0 - up) * (0.72 + 0.28 * fract(-up * 7.0)) + 0.006;
  return min(max(length(q.xz) - boughs, q.y - tree.tall) * 0.62, 0.45);
}

/** Steps for those who watch, along the far side. */
float stands(vec3 p) {
  float away = rink(p.xz) - 0.75;
  float high = clamp(floor(away / 0.16) * 0.11 + 0.14, 0.0, 0.8);
  float along = max(abs(p.x) - 2.7, p.z);
  return max(max(max(p.y - high, -away), away - 1.1), along) * 0.7;
}
float board(vec3 p) { return max(abs(rink(p.xz) - 0.05) - 0.02, p.y - 0.15); }
float masts(vec3 p) {
  vec3 q = vec3(abs(p.x) - 4.1, p.y, p.z + 3.45);
  float pole = can(q - vec3(0, 1.05, 0), 0.03, 1.05, 0.01);
  return min(pole, box(q - vec3(0, 2.15, 0), vec3(0.24, 0.1, 0.035), 0.01));
}

struct Skater { vec3 q; float chance; };
Skater skaterAt(vec3 p) {
  const float APART = 0.8;
  vec2 cell = floor(p.xz / APART);
  float chance = hash(cell + 11.0);
  vec2 at = (cell + 0.5 + 0.4 * (vec2(fract(chance * 7.0), fract(chance * 19.0)) - 0.5)) * APART;
  if (chance < 0.62 || rink(at) > -0.35) chance = 0.0;
  vec3 q = p - vec3(at.x, 0, at.y);
  q.xz *= turned(chance * 50.0);
  return Skater(q, chance);
}
float skaters(vec3 p) {
  if (p.y > 0.5) return p.y - 0.38;
  Skater one = skaterAt(p);
  if (one.chance == 0.0) return 0.3;
  vec3 q = one.q;
  float body = rod(q, vec3(0, 0.15, 0), vec3(0.035, 0.255, 0), 0.036);
  body = min(body, ball(q - vec3(0.055, 0.33, 0), 0.029));
  body = min(body, rod(q, vec3(0, 0.15, 0.015), vec3(0.03, 0.012, 0.03), 0.016));
  body = min(body, rod(q, vec3(0, 0.15, -0.015), vec3(-0.09, 0.03, -0.04), 0.016));
  body = min(body, rod(q, vec3(0.03, 0.24, 0.03), vec3(-0.02, 0.17, 0.1), 0.013));
  body = min(body, rod(q, vec3(0.03, 0.24, -0.03), vec3(0.08, 0.18, -0.09), 0.013));
  return min(body, 0.3);
}

float distanceAt(vec3 p) {
  float all = (p.y - ground(p.xz)) * 0.4;
  if (p.y < 9.0) all = min(all, trees(p));
  if (length(p.xz) < 9.0) all = min(min(all, skaters(p)), min(min(stands(p), board(p)), masts(p)));
  return all;
}

const int SNOW = 0, TREE = 1, SKATER = 2, STAND = 3, BOARD = 4, MAST = 5;

Surface paintAt(vec3 p, vec3 normal) {
  NEAREST
  OF((p.y - ground(p.xz)) * 0.4, SNOW) OF(trees(p), TREE)
  if (length(p.xz) < 9.0) { OF(skaters(p), SKATER) OF(stands(p), STAND) OF(board(p), BOARD) OF(masts(p), MAST) }
  if (thing == TREE) {
    float snow = smoothstep(0.3, 0.75, normal.y + 0.5 * noise(p * 14.0) - 0.12);
    return Surface(mix(vec3(0.022, 0.06, 0.045), vec3(0.78, 0.82, 0.88), snow * 0.75), vec3(0), 0.0, 1.0);
  }
  if (thing == SKATER) {
    Skater one = skaterAt(p);
    float turn_ = fract(one.chance * 23.0) * 6.28;
    vec3 coat = 0.08 + 0.36 * pow(0.5 + 0.5 * cos(turn_ + vec3(0, 1.2, 2.5)), vec3(1.5));
    if (one.q.y > 0.3) return Surface(mix(vec3(0.7, 0.1, 0.08), coat.zxy, fract(one.chance * 71.0)), vec3(0), 0.0, 1.0);
    return Surface(one.q.y < 0.14 ? vec3(0.03, 0.035, 0.06) : coat, vec3(0), 0.0, 1.0);
  }
  if (thing == STAND) {
    float seat = hash(floor(p * vec3(9.0, 1.0, 9.0)));
    return Surface(seat > 0.86 ? vec3(0.5, 0.12, 0.08) : seat > 0.78 ? vec3(0.6) : vec3(0.05, 0.15, 0.38), vec3(0), 0.0, 1.0);
  }
  if (thing == BOARD) return Surface(mix(vec3(0.85), vec3(0.7, 0.06, 0.05), step(p.y, 0.045)), vec3(0), 0.2, 0.3);
  if (thing == MAST) return Surface(vec3(0.5, 0.52, 0.55), vec3(0), 0.4, 0.2);

  float edge = rink(p.xz);
  if (edge < 0.05) {
    float lanes = step(abs(edge + 0.55), 0.014) + step(abs(edge + 1.05), 0.014);
    float scratched = clouds(vec3(p.xz * vec2(3.0, 9.0), 1.0));
    vec3 ice = mix(vec3(0.42, 0.62, 0.78), vec3(0.68, 0.8, 0.88), scratched);
    return Surface(mix(ice, edge < -0.8 ? vec3(0.75, 0.1, 0.1) : vec3(0.08, 0.2, 0.65), min(lanes, 1.0)), vec3(0), 1.0, 0.035);
  }
  float rock = smoothstep(0.74, 0.5, normal.y + 0.22 * (flatNoise(p.xz * 2.3) - 0.5)) * smoothstep(2.0, 5.0, p.y);
  return Surface(mix(vec3(0.82, 0.85, 0.9), vec3(0.13, 0.125, 0.13), rock), vec3(0), 0.0, 1.0);
}

/** Far things fade into the air. */
Surface surfaceAt(vec3 p, vec3 normal) {
  Surface surface = paintAt(p, normal);
  float air = 1.0 - exp(-max(length(p) - 9.0, 0.0) / 150.0);
  surface.color *= 1.0 - air;
  surface.glow = vec3(0.62, 0.76, 0.98) * air;
  return surface;
}

vec3 skyAt(vec3 way, bool seen) {
  vec3 blue = mix(vec3(0.62, 0.78, 0.98), vec3(0.1, 0.26, 0.66), smoothstep(0.0, 0.55, way.y));
  if (!seen) return blue * 0.8;
  vec2 high = way.xz / max(way.y + 0.1, 0.05);
  float veil = smoothstep(0.5, 0.85, clouds(vec3(high * vec2(0.9, 2.2) + 4.0, 2.0)));
  return mix(blue, vec3(1.3), 0.6 * veil) * 1.25;
}

View setUp() {
  View view;
  view.from = vec3(2.6, 3.7, 10.4);
  view.to = vec3(0.1, 2.75, -2.0);
  view.zoom = 1.25;
  view.focus = 11.0;
  view.lens = 0.004;
  view.sun = normalize(vec3(0.72, 0.5, 0.22));
  view.sunColor = vec3(1.95, 1.6, 1.2);
  view.sunSize = 0.012;
  view.reach = 90.0;
  return view;
}
