// The kitten in motion: what happens at the time `t`, which runs from 0 to 1 and starts over without a jump.
import { figure } from '../draw/figure.mjs'
import { furs, kitten } from '../draw/kitten.mjs'
import { line, put } from '../draw/pen.mjs'
import { drop, flame, heart, rays, sparkle } from '../draw/things.mjs'

/**
 * A sine between -1 and 1 that makes `times` full swings in one loop, with `shift` counted in
 * swings, not radians. `times` has to be a whole number, or the value at t = 1 would differ from
 * that at t = 0 and the loop would jump. wave(0.25) is 1, while wave(0.25, 2) is already back at
 * 0. Two motions with different shifts look less mechanical: the breathing squash peaks at t =
 * 0.25, but the tail, shifted by 0.2, peaks at 0.05.
 */
const wave = (t, times = 1, shift = 0) => Math.sin(2 * Math.PI * (times * t + shift))
/** From 0 to 1 and down again within one part of the loop, else 0. */
const beat = (t, from, to) => (t < from || t > to ? 0 : Math.sin((Math.PI * (t - from)) / (to - from)) ** 2)

/**
 * Turns a pose function into a drawing function of `t`. Sitting, breathing, wagging and one blink
 * per loop are the defaults, and the pose is spread last, so it replaces any of them by name:
 * `blink: 1` holds the eyes steady, and a pose with its own squash loses the breathing. The
 * default blink falls from 1 to 0.1 at t = 0.865, midway between 0.78 and 0.95. Nothing is
 * remembered between calls; each one works from `t` alone.
 */
const moving = (pose, cat = kitten) => t =>
  figure(cat, { sit: true, squash: 0.018 * wave(t), wag: 16 * wave(t, 1, 0.2), blink: 1 - 0.9 * beat(t, 0.78, 0.95), ...pose(t) })
/** Things that rise one after another and are gone before the loop closes. */
const rising = (t, count, draw) => Array.from({ length: count }, (_, i) => draw((t + i / count) % 1, i)).join('')

/**
 * Each value is a function of `t`, so the caller draws a frame by calling it. Copies made by
 * rising() are spread evenly: with three at t = 0.5 their own progress is 0.5, 0.83 and 0.17. Each
 * copy jumps back to its start when its progress wraps, which is why the hearts take a size of
 * sin(pi * way), zero at both ends. The tears follow a parabola instead, from y -150 up to about
 * -159 and down to -10. In the eye-roll, sine and negative cosine carry the gaze once round a
 * circle, starting at the top.
 */
export const stickers = {
  'tumbel-live/like': moving(t => ({ eye: 'happy', mouth: 'grin', tilt: -6 + 5 * wave(t), left: [-62, -52], right: { to: [140, -118 - 34 * beat(t, 0, 0.5)], hand: 'thumb', turn: 10 * wave(t) } })),
  'tumbel-live/dislike': moving(t => ({ eye: 'bored', mouth: 'sad', tilt: 6 * wave(t), look: [0.5, 0.3], left: [-62, -52], right: { to: [146, -112 + 26 * beat(t, 0, 0.5)], hand: 'thumb', turn: 180 + 8 * wave(t) } })),
  'tumbel-live/fire': moving(t => ({ eye: 'shades', mouth: 'smirk', tilt: -7 * wave(t), left: { to: [-146, -120 + 6 * wave(t, 2)], hold: put(0, 12, flame(wave(t, 3), 0.8)), layer: 'front' }, right: { to: [146, -120 - 6 * wave(t, 2)], hold: put(0, 12, flame(-wave(t, 3), 0.8)), layer: 'front' } })),
  'tumbel-live/love': moving(t => ({ eye: 'heart', eyeSize: 1 + 0.14 * wave(t, 2), mouth: 'laugh', hop: 16 * beat(t, 0, 0.5), left: { to: [-34, -62], layer: 'front' }, right: { to: [34, -62], layer: 'front' }, front: rising(t, 3, (way, i) => put([-190, 196, -150][i] + 10 * wave(way), -120 - 240 * way, heart(4, ['#ff4d6d', '#ff7aa8', '#ff4d6d'][i]), { size: Math.sin(Math.PI * way) })) })),
  'tumbel-live/please': moving(t => ({ eye: 'big', mouth: 'wavy', brow: 'sad', tilt: 7 + 3 * wave(t), look: [0, -0.5], left: { to: [-20, -92 + 6 * wave(t, 2)], layer: 'front' }, right: { to: [22, -92 + 6 * wave(t, 2)], layer: 'front' } })),
  'tumbel-live/applause': moving(t => {
    // Half the distance between the paws, swinging from 18 to 86 three times a loop. They are
    // closest at t = 0.25, 0.58 and 0.92, and the first of these claps falls on the peak of the
    // hop.
    const gap = 52 + 34 * wave(t, 3)
    // The rays appear just while the paws are nearly together, about a third of the loop; for the
    // first clap that is from t = 0.20 to 0.30. Otherwise `front` is an empty string.
    return { eye: 'happy', mouth: 'laugh', hop: 8 * beat(t, 0, 0.5), tilt: 3 * wave(t), left: { to: [-gap, -86], layer: 'front' }, right: { to: [gap, -86], layer: 'front' }, front: gap < 34 ? put(0, -42, rays(54, 74, [-115, -90, 90, 115])) : '' }
  }),
  'tumbel-live/kiss': moving(t => ({ eye: 'shut', mouth: 'kiss', tilt: -9 + 6 * beat(t, 0, 0.5), look: [0.7, 0.2], right: { to: [88 + 44 * beat(t, 0.1, 0.7), -112], layer: 'front' }, front: rising(t, 2, way => put(110 + 110 * way, -130 - 170 * way, heart(5.5), { size: Math.sin(Math.PI * way) })) })),
  'tumbel-live/cool': moving(t => ({ eye: 'shades', mouth: 'cat', tilt: -8 + 3 * wave(t), nod: [0, 6 * wave(t, 2)], left: [-62, -52], right: { to: [146, -130], hand: 'peace', turn: 12 + 10 * wave(t) }, front: put(-96, -312, sparkle(0.2 + 0.9 * beat(t, 0, 0.45), '#ffffff')) })),
  'tumbel-live/facepalm': moving(t => ({ eye: 'shut', mouth: 'flat', brow: 'sad', tilt: 8 + 5 * wave(t), nod: [0, 12], look: [0, 0.7], left: [-62, -52], right: { to: [34, -222 + 12 * beat(t, 0, 0.3)], hand: 'open', size: 1.3, turn: -24, layer: 'front', bend: 60 } })),
  'tumbel-live/shocked': moving(t => ({ eye: 'tiny', mouth: 'yell', squash: -0.06 * beat(t, 0, 0.4), ears: -8 * beat(t, 0, 0.5), tilt: 2.5 * wave(t, 3), puffed: 14, blink: 1, left: { to: [-124, -186 + 5 * wave(t, 3)], layer: 'front' }, right: { to: [124, -186 - 5 * wave(t, 3)], layer: 'front' } }), furs.pale),
  'tumbel-live/sick': moving(t => ({ eye: 'dizzy', mouth: 'wavy', tilt: 8 * wave(t), lean: 3 * wave(t, 1, 0.25), ears: 16, blink: 1, left: [-24, -62], right: [26, -58], front: rising(t, 3, (way, i) => put([-150, 160, 150][i], -270 - 70 * way, line('M0 0Q-14 -14 0 -28T0 -56', 11 * Math.sin(Math.PI * way) + 0.01, '#8fae52'))) }), furs.green),
  'tumbel-live/neutral': moving(t => ({ eye: 'open', mouth: 'flat', look: [wave(t), 0], left: [-44, -48], right: [44, -48] })),
  'tumbel-live/eye-roll': moving(t => ({ eye: 'white', mouth: 'slant', blink: 1, look: [Math.sin(2 * Math.PI * t), -Math.cos(2 * Math.PI * t)], tilt: 5 * wave(t), left: { to: [30, -84], bend: 26 }, right: { to: [-28, -70], bend: 26 } })),
  'tumbel-live/hug': moving(t => ({ eye: 'happy', mouth: 'smile', squash: 0.03 * wave(t), tilt: 4 * wave(t), left: { to: [-160 + 26 * beat(t, 0, 0.6), -112], hand: 'open', turn: -40, layer: 'body' }, right: { to: [160 - 26 * beat(t, 0, 0.6), -112], hand: 'open', turn: 40, layer: 'body' }, lap: put(0, -74, heart(5 + 0.7 * wave(t, 2))) })),
  'tumbel-live/laugh': moving(t => ({ eye: 'squeeze', mouth: 'laugh', blink: 1, lean: -7 + 4 * wave(t, 4), nod: [0, 7 * wave(t, 4)], left: { to: [-20, -62], layer: 'body' }, right: { to: [124, -44 + 14 * wave(t, 4)], layer: 'body' }, front: [put(-186, -226 + 14 * wave(t, 2), drop(1.1), { turn: 30 }), put(168, -250 - 14 * wave(t, 2), drop(1.1), { turn: -30 })].join('') })),
  'tumbel-live/cry': moving(t => ({ eye: 'shut', mouth: 'yell', mouthSize: 0.85 + 0.15 * wave(t, 2), brow: 'sad', tilt: 3 * wave(t, 3), ears: 20, mark: ['tears'], blink: 1, left: { to: [-124, -142], layer: 'front' }, right: { to: [124, -142], layer: 'front' }, front: rising(t, 4, (way, i) => put((i % 2 ? 1 : -1) * (110 + 90 * way), -150 + 230 * way * way - 90 * way, drop(0.9 - way * 0.4), { turn: (i % 2 ? -1 : 1) * 30 })) })),
}
