/*
 * Draws one still picture for each reaction and exports them in a table of names and finished
 * drawings. Poses go through a small wrapper that fixes the character, except where another fur is
 * needed and figure() is called directly. Larger props are kept as lists of pieces above the
 * table, which must come after them because it is evaluated on import. An entry then decides
 * whether a prop lies behind the cat, in its lap, in a paw or in front of it.
 */
import { figure } from '../draw/figure.mjs'
import { furs, kitten } from '../draw/kitten.mjs'
import { box, fill, gleam, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { bang, cloud, confetti, drop, flame, heart, phone, rays } from '../draw/things.mjs'

/**
 * Adds no defaults of its own: the pose reaches figure() unchanged, so each entry names its own
 * eyes and mouth. The pale and the green cat bypass it, since the fur is fixed here.
 */
const show = pose => figure(kitten, pose)
/**
 * The wheels follow the deck and overlap it: their tops are at y 26 and the deck's underside is at
 * 32, so no gap shows. The board goes behind the cat, which is lifted by a hop.
 */
const skateboard = [solid('M-150 -6Q-132 14 -106 14H106Q132 14 150 -6Q160 30 116 32H-116Q-160 30 -150 -6Z', '#7a5cff'), [-82, 82].map(x => solid(oval(x, 44, 18), '#ffffff', { ink: 8, depth: 5 }))]
/**
 * The dark oval has the same half-width as the rim, 66, and is centred on it at y -24, which turns
 * a flat outline into an open bowl. The pleading paws also aim at x -66 and 66, so they hold it by
 * its edges; a wider bowl needs new paw positions.
 */
const bowl = [solid('M-66 -24H66Q64 34 30 36H-30Q-64 34 -66 -24Z', '#4fb3ff'), solid(oval(0, -24, 66, 14), '#2c6fb0', { ink: 8, depth: 4 }), put(0, 6, heart(1.4, '#ffffff'))]
/**
 * The front wall alone, to be painted over the cat. It tapers from 150 to 136 on each side, and
 * its top edge at y -84 is also where the neutral pose puts its paws.
 */
const carton = [solid('M-150 -84H150L136 26H-136Z', '#d9a566', { on: fill('M-20 -84H20V-50H-20Z', '#f2d9a8') }), line('M-120 -40H-70M-120 -20H-88', 6, '#a5743c')]
/**
 * Flaps and rear wall, kept apart from the front so that the cat can be painted between the two
 * and seem to sit inside. Both halves meet at y -84 and x -150 and 150, so a change of size has to
 * be made in both.
 */
const cartonBack = [solid('M-150 -84L-206 -128L-90 -134L-66 -84ZM150 -84L206 -128L90 -134L66 -84Z', '#c58f50'), solid('M-150 -84L-126 -120H126L150 -84Z', '#b07c40')]
/**
 * Three strokes leave the same point: a 22 wide outline, a white tube and a red column that stops
 * at x 34 of 60, a little over half way. That shared point is the end in the mouth, so placing the
 * drawing places the tip.
 */
const thermometer = [line('M0 0L60 -26', 22), line('M0 0L60 -26', 9, '#ffffff'), line('M0 0L34 -15', 6, '#ff4d5e')]

/**
 * The keys after the slash match those of the moving kitten's pack. Coordinates are tuned by hand
 * to one another, so a prop and the paws that hold it should be moved together. In the laughing
 * entry the rays are added to the result of figure(), outside the pose, and so do not take part in
 * its turn of 66. The marshmallow's brown begins at y 2 of a box that runs from -21 to 21, so just
 * its lower part is toasted. The rain alternates between y -346 and -328 to avoid a straight row.
 */
export const stickers = {
  // A foam hand larger than itself.
  'velmi-cloud/like': show({ eye: 'happy', mouth: 'laugh', tilt: -8, left: { to: [-132, -190], layer: 'body' }, right: { to: [160, -132], layer: 'front', hold: put(14, -66, scaled(1.5, () => [solid('M-22 -8C-28 -50 -22 -84 0 -86C24 -88 24 -54 18 -26Z', '#4f8dff'), solid(box(-44, -34, 90, 84, 22), '#4f8dff'), line('M12 -12H44M12 10H44M12 30H40', 7)])) }, leftLeg: { to: [-70, -34], turn: 24 } }),
  // Both paws crossed: no.
  'velmi-cloud/dislike': show({ eye: 'squeeze', mouth: 'pout', tilt: 7, ears: 8, left: { to: [70, -206], layer: 'front', bend: 10 }, right: { to: [-70, -206], layer: 'front', bend: 10 }, nod: [0, -8] }),
  // Toasts a marshmallow.
  'velmi-cloud/fire': show({ sit: true, eye: 'star', mouth: 'grin', tilt: 6, look: [0.5, 0.2], left: { to: [-62, -46] }, right: { to: [112, -100], layer: 'front', hold: [line('M-36 26L104 -42', 20), line('M-36 26L104 -42', 7, '#b07c40'), put(98, -40, solid(box(-25, -21, 50, 42, 12), '#fff7ea', { on: fill('M-30 2H30V30H-30Z', '#e5a760') }), { turn: -26 })] }, front: put(216, 24, [flame(0, 0.92), line('M-56 4L56 -10M-56 -10L56 4', 30), line('M-56 4L56 -10M-56 -10L56 4', 13, '#9a6236')]) }),
  'velmi-cloud/love': show({ eye: 'calm', mouth: 'smile', tilt: -14, nod: [-12, 0], left: { to: [-6, -156], layer: 'front', bend: 40 }, right: { to: [126, -64], layer: 'front', bend: 30 }, lap: put(82, -110, heart(13.5), { turn: 14 }) }),
  'velmi-cloud/please': show({ sit: true, eye: 'big', eyeSize: 1.2, mouth: 'small', brow: 'sad', ears: 18, look: [0, -0.6], left: { to: [-66, -56], layer: 'front' }, right: { to: [66, -56], layer: 'front' }, lap: put(0, -46, bowl) }),
  'velmi-cloud/applause': show({ eye: 'happy', mouth: 'laugh', hop: 26, left: { to: [-36, -400], layer: 'body', bend: 90, size: 1.1 }, right: { to: [36, -400], layer: 'body', bend: 90, size: 1.1 }, leftLeg: { to: [-58, -18], turn: 20 }, rightLeg: { to: [58, -18], turn: -20 }, behind: [put(0, -410, rays(54, 86, [-75, -38, 0, 38, 75])), put(0, -230, confetti(220, 12, 188, 352))] }),
  'velmi-cloud/kiss': show({ eye: 'shut', mouth: 'kiss', lean: 10, tilt: 6, look: [0.9, 0], left: { to: [-110, -64] }, right: { to: [-84, -92], layer: 'back' }, leftLeg: { to: [-74, -56], turn: 50 }, front: [put(196, -204, heart(6.5)), put(232, -306, heart(3.4, '#ff7aa8'))] }),
  'velmi-cloud/cool': show({ eye: 'shades', mouth: 'smirk', lean: -12, hop: 46, left: { to: [-158, -112], hand: 'open', turn: -70 }, right: { to: [148, -168], hand: 'horns', turn: 16 }, leftLeg: { to: [-72, -16] }, rightLeg: { to: [64, -16] }, behind: [skateboard, line('M-214 -30H-176M-226 4H-180M-206 38H-174', 9, '#8fa6c9')] }),
  // The head has gone down on the table.
  'velmi-cloud/facepalm': show({ eye: 'shut', mouth: 'wavy', brow: 'sad', mark: ['gloom'], tilt: 14, nod: [0, 34], ears: 20, left: { to: [-150, -64], layer: 'front' }, right: { to: [36, -212], hand: 'open', size: 1.35, turn: -20, layer: 'front', bend: 50 }, front: [solid(box(-230, -50, 460, 40, 12), '#c98f56'), solid(box(-190, -14, 34, 50, 6), '#a9713c'), solid(box(156, -14, 34, 50, 6), '#a9713c')] }),
  // Shoots up with its fur on end.
  'velmi-cloud/shocked': figure(furs.pale, { hop: 60, eye: 'tiny', eyeSize: 1.2, mouth: 'yell', squash: -0.1, ears: -14, puffed: 22, cheek: '', left: { to: [-140, -190], hand: 'open', turn: -40 }, right: { to: [140, -190], hand: 'open', turn: 40 }, leftLeg: { to: [-60, 10], turn: 24 }, rightLeg: { to: [60, 10], turn: -24 }, front: [line('M-70 58V30M0 66V34M70 58V30', 10, '#8fa6c9'), put(-170, -330, bang(undefined, 1.05), { turn: -16 }), put(182, -330, bang(undefined, 1.05), { turn: 16 })] }),
  // In bed with a temperature.
  'velmi-cloud/sick': figure(furs.green, { sit: true, eye: 'worn', mouth: 'wavy', brow: 'sad', ears: 22, tilt: -6, hat: [solid('M-72 -104Q0 -140 72 -104L62 -66Q0 -92 -62 -66Z', '#8fd3ff'), gleam(-26, -104, 18, 6, -10)], left: { to: [-40, -70], layer: 'back' }, right: { to: [40, -70], layer: 'back' }, front: [solid('M-120 -96Q0 -58 120 -96Q164 -30 150 26H-150Q-164 -30 -120 -96Z', '#ff8a7a', { on: line('M-170 -34H170M-170 6H170M-60 -110V40M30 -110V40M110 -110V40M-130 -110V40', 7, '#ffb9ab') }), put(20, -140, thermometer)] }),
  // A loaf in a box.
  'velmi-cloud/neutral': show({ eye: 'dot', mouth: 'flat', nod: [0, 26], cheek: '', left: { to: [-84, -88], layer: 'front' }, right: { to: [84, -88], layer: 'front' }, behind: cartonBack, wag: 30, front: [carton, [-84, 84].map(x => solid(oval(x, -84, 30, 24), '#fff0da', { depth: 6 }))] }),
  'velmi-cloud/eye-roll': show({ eye: 'white', eyeSize: 1.1, mouth: 'flat', look: [-0.8, -0.9], tilt: 10, lean: -4, left: { to: [-108, -66], bend: 44 }, right: { to: [136, -150], layer: 'front', hold: put(0, -26, phone()), turn: 12 }, rightLeg: { to: [58, -14], turn: -8 } }),
  'velmi-cloud/hug': show({ sit: true, eye: 'happy', mouth: 'cat', tilt: 10, nod: [12, 0], left: { to: [-20, -84], layer: 'front' }, right: { to: [44, -42], layer: 'front' }, lap: put(-74, -78, [solid(oval(-34, -96, 20), '#c9a17a'), solid(oval(38, -96, 20), '#c9a17a'), solid(oval(0, -4, 54, 56), '#c9a17a', { on: fill(oval(0, 4, 32, 34), '#f3e2cb') }), solid(oval(0, -66, 58, 50), '#c9a17a', { on: fill(oval(0, -50, 26, 20), '#f3e2cb') }), fill(oval(-20, -72, 6), '#3b2a3f'), fill(oval(20, -72, 6), '#3b2a3f'), fill(oval(0, -58, 8, 6), '#3b2a3f')]), front: put(170, -300, heart(3.2)) }),
  // Beats the ground with laughter.
  'velmi-cloud/laugh': show({ turn: 66, eye: 'squeeze', mouth: 'laugh', mark: ['tear'], tilt: -26, left: { to: [-36, -78], layer: 'front' }, right: { to: [30, -66], layer: 'front' }, leftLeg: { to: [-100, -50], turn: 40 }, rightLeg: { to: [90, -20], turn: -36 } }) + [put(236, -190, rays(0, 40, [50, 85, 120])), put(-150, -280, rays(0, 36, [-80, -40]))].join(''),
  'velmi-cloud/cry': show({ sit: true, eye: 'big', mouth: 'sad', brow: 'sad', ears: 24, mark: ['tears'], look: [0, 0.4], left: { to: [-30, -66], layer: 'front' }, right: { to: [30, -66], layer: 'front' }, behind: [put(0, -412, scaled(1.9, () => cloud('#9fb0d0'))), [-150, -70, 60, 146].map((x, i) => put(x, -346 + 18 * (i % 2), drop(0.6)))], front: solid('M-190 18Q-180 0 -120 8Q0 -6 120 8Q184 0 190 20Q180 40 0 40T-190 18Z', '#7fd0ff', { depth: 5 }) }),
}
