/*
 * Draws the twelve animals of the Chinese zodiac and keeps each finished sticker under a
 * `zodiac-cn/` name. Props such as the lantern or the carrot are drawn around their own 0, 0, so
 * that a pose can move, turn or scale them into place. Most animals are casts that `beast` builds
 * from colours and a few extra shapes; `show` dresses a cast and hands it to `figure` together
 * with a pose. It all runs once, while the module loads, so props and casts must stand above the
 * map that uses them.
 */
import { beast } from '../draw/beast.mjs'
import { dragon } from '../draw/dragon.mjs'
import { face } from '../draw/face.mjs'
import { figure } from '../draw/figure.mjs'
import { box, bumpy, dark, fill, gleam, limb, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { coin, note, rays, star } from '../draw/things.mjs'

/**
 * Waistcoat, props and the rooster's comb share this red, and the lantern's ribs and the
 * envelope's flap derive their shade from it with `dark`. A change here therefore recolours them
 * together.
 */
const RED = '#e9384a'
const GOLD = '#ffc93c'
/** All wear the same festive waistcoat. */
const festive = [solid('M-56 -156C-86 -130 -92 -70 -74 -34L-16 -26V-140ZM56 -156C86 -130 92 -70 74 -34L16 -26V-140Z', RED, { depth: 7 }), [-110, -78, -48].map(y => [line(`M-16 ${y}H16`, 15), line(`M-16 ${y}H16`, 6, GOLD)])].flat(9).join('')
/**
 * `wear` and `sleeve` come after the spread, so the waistcoat wins over anything that the cast
 * brings for `wear`. A cast without a `sleeve` gets the colour of its limbs: the rooster's sleeves
 * become `#fff6e6`.
 */
const show = (cast, pose) => figure({ ...cast, wear: () => festive, sleeve: cast.sleeve ?? cast.limb }, pose)

/**
 * The ribs end at y -50 and 50, beyond the body's radius of 46. The two gold caps hide those ends:
 * for y = -46 the box starts at -54 and is 16 high, so it reaches to -38. They must come after the
 * body for that.
 */
const lantern = [line('M0 -84V-50M0 50V92', 9), solid(oval(0, 0, 56, 46), RED, { on: line('M-26 -50Q-40 0 -26 50M0 -50V50M26 -50Q40 0 26 50', 6, dark(RED, 0.25)) }), [-46, 46].map(y => solid(box(-26, y - 8, 52, 16, 5), GOLD, { ink: 7, depth: 3 })), line('M-10 62V90M10 62V90', 6, GOLD)]
/**
 * The flap runs from -50 to 50 while the box spans only -40 to 40. It relies on `on` being cut to
 * the shape; otherwise it would stick out by 10 on both sides.
 */
const envelope = [solid(box(-40, -54, 80, 108, 8), RED, { on: fill('M-50 -60H50V-30Q0 0 -50 -30Z', dark(RED, 0.18)) }), solid(oval(0, -14, 17), GOLD, { ink: 7, depth: 3 })]
/**
 * The skin is centred on y -30, where the body has its flat top edge, and is 64 wide to each side
 * against the body's 62. Drawn last, it covers that edge and its corners.
 */
const drum = [solid('M-62 -30H62L54 40Q0 56 -54 40Z', RED, { on: line('M-62 -10L-30 34L0 -8L30 34L62 -10', 7, GOLD) }), solid(oval(0, -30, 64, 19), '#fff3d0', { depth: 4 })]
const peach = [solid('M0 52C-50 40 -66 -10 -44 -36C-26 -54 -8 -44 0 -34C8 -44 26 -54 44 -36C66 -10 50 40 0 52Z', '#ffab94'), line('M0 -34Q-8 6 2 30', 6, '#e0705c'), solid('M0 -36Q30 -70 58 -54Q40 -26 0 -36Z', '#57b35a', { ink: 7, depth: 3 })]
const ingot = solid('M-74 -22Q-50 -4 -34 -14Q-26 -48 0 -48T34 -14Q50 -4 74 -22Q70 36 40 36H-40Q-70 36 -74 -22Z', GOLD)
const bone = solid('M-44 -12C-50 -36 -84 -30 -76 -6C-90 12 -66 34 -50 14H50C66 34 90 12 76 -6C84 -30 50 -36 44 -12Z', '#ffffff', { shade: '#d9d6ea', depth: 5 })
/**
 * One leaf shape is drawn three times, turned by -26, 0 and 26 degrees about the same point. Its
 * foot lies at y 6 of its own, which is -28 after the move, so the leaves overlap the top of the
 * root and leave no gap.
 */
const carrot = [solid('M0 74C-26 30 -40 -10 -24 -30Q0 -46 24 -30C40 -10 26 30 0 74Z', '#ff9330', { on: line('M-30 -6H-8M10 14H30M-20 30H-2', 5, '#d96f1a') }), [-26, 0, 26].map(turn => put(0, -34, solid('M-9 6Q-14 -34 0 -46Q14 -34 9 6Z', '#57b35a', { ink: 7, depth: 3 }), { turn }))]
/**
 * Each hole is x, y and a single radius. The strings are joined because `map` would otherwise
 * leave an array in `on`.
 */
const cheese = [solid('M-70 20L50 -40Q74 -20 74 20V48H-70Z', GOLD, { on: [[-30, 32, 11], [20, 20, 14], [52, -2, 9], [54, 38, 8]].map(([x, y, r]) => fill(oval(x, y, r), '#e39a1c')).join('') })]
/**
 * A coloured stroke over a wider one in the pen's default colour makes an outlined stick: 20 under
 * 9 leaves a rim of 5.5 on each side. The wide stroke has to come first or it would hide the
 * colour. Buttons, whiskers of the dragon, the flagpole and the drumsticks are made the same way.
 */
const brush = [line('M0 60V-30', 20), line('M0 60V-30', 9, '#b07c40'), solid('M-14 -28Q0 -84 14 -28Q0 -16 -14 -28Z', '#4a3f5e', { ink: 7, depth: 3 })]

const dog = beast({ main: '#e8b06c', ear: 'floppy', light: '#fff3e0', muzzle: [70, 50], tail: limb('M50 -46Q150 -30 132 -104Q120 -130 100 -112', 24, '#e8b06c'), patch: fill(oval(64, -14, 56, 62), '#c98a47') })
const rat = beast({ main: '#a9adc9', ear: 'big', light: '#f1f0fa', nose: solid(oval(0, 34, 15, 12), '#ff8fa6', { ink: 6, depth: 3 }), tail: limb('M50 -36Q190 0 176 -90Q166 -140 206 -150', 8, '#ffb3bf'), over: line('M-120 46L-180 36M-118 66L-176 76M120 46L180 36M118 66L176 76', 6) })
/**
 * The ring through the nose is one curve stroked twice, 17 wide and then 7 in gold, which leaves a
 * rim of 5. Both paths must stay the same, or the rim becomes uneven.
 */
const ox = beast({ main: '#9a6a4f', ear: 'side', horn: 'bull', light: '#f3dcc6', muzzle: [92, 46], muzzleColor: '#f3c9b0', nostrils: true, low: 84, paws: '#5f4238', patch: fill('M-40 -130Q0 -40 40 -130Z', '#f3dcc6'), over: [line('M-18 74Q0 120 18 74', 17), line('M-18 74Q0 120 18 74', 7, GOLD)] })
/**
 * The three stripes on the tail are placed by hand along the curve of the limb before them.
 * Whoever bends the tail has to move them too. The stripes of the head go into `patch` as one
 * string, those of the tail stay in an array.
 */
const tiger = beast({ main: '#ffa63f', ear: 'round', light: '#fff6e6', muzzle: [80, 52], nose: solid('M-18 28H18Q12 46 0 46T-18 28Z', '#ff7a93', { ink: 6, depth: 3 }), patch: [line('M0 -126V-84M-36 -122L-28 -88M36 -122L28 -88M-150 -10L-112 -2M-150 30L-114 30M150 -10L112 -2M150 30L114 30', 17, '#5b4050')].join(''), tail: [limb('M50 -46Q140 -30 150 -120', 28, '#ffa63f'), line('M112 -66L132 -48M128 -92L156 -84M136 -116L164 -118', 12)] })
/**
 * The teeth are a white block from -12 to 12, then a line around its sides and foot and another
 * down the middle at x 0. The fill comes first so that it does not cover the lines.
 */
const rabbit = beast({ main: '#ffffff', ear: 'long', light: '#ffffff', muzzle: [60, 40], muzzleColor: '#f3eaff', nose: solid('M-13 28H13Q9 42 0 42T-13 28Z', '#ff8fa6', { ink: 6, depth: 3 }), tail: solid(oval(88, -52, 30), '#ffffff', { shade: '#d9d6ea' }), over: [fill('M-12 74H12V94H-12Z', '#ffffff'), line('M-12 74V92H12V74M0 72V92', 6)] })
const horse = beast({ main: '#c98a5c', ear: 'pointed', light: '#f6dfc6', muzzle: [80, 50], muzzleColor: '#f6dfc6', nostrils: true, low: 84, paws: '#6b4a3a', patch: fill('M-24 -130Q0 20 24 -130Z', '#fff6e6'), crest: solid('M-40 -110Q-30 -170 20 -166Q60 -160 54 -120Q70 -90 40 -60Q30 -86 6 -70Q10 -100 -14 -84Q-10 -108 -40 -110Z', '#6b4a3a', { depth: 6 }), tail: solid('M50 -56C120 -110 190 -70 180 0C160 -20 150 10 130 20C120 -10 90 -20 50 -30Z', '#6b4a3a') })
const goat = beast({ main: '#f7f0e6', ear: 'side', horn: 'goat', hornColor: '#c9a27a', light: '#ffffff', muzzle: [70, 44], muzzleColor: '#ffe3d3', nostrils: true, low: 82, paws: '#6b5a5a', over: solid('M-26 116Q0 190 26 116Q0 128 -26 116Z', '#ffffff', { shade: '#d9d0dc', depth: 5 }), tail: solid(bumpy(96, -62, 28, 22, 7), '#ffffff', { shade: '#d9d0dc' }) })
/**
 * A muzzle of 1 by 1 is as good as none. The pale face comes from `patch` instead: two ovals
 * around the eyes and a wide one below, in the same colour as `light`, so that they merge into one
 * shape. The nose is just two dots, 8 to either side of the middle.
 */
const monkey = beast({ main: '#9c6b4a', ear: 'round', inner: '#ffd0a8', light: '#ffdcb8', muzzle: [1, 1], nose: [fill(oval(-8, 34, 4), '#5b4050'), fill(oval(8, 34, 4), '#5b4050')].join(''), low: 62, gap: 46, patch: [fill(oval(-46, -4, 62, 62), '#ffdcb8'), fill(oval(46, -4, 62, 62), '#ffdcb8'), fill(oval(0, 62, 104, 62), '#ffdcb8')].join(''), tail: limb('M50 -46Q190 -10 180 -110Q170 -160 136 -140Q120 -120 144 -112', 17, '#9c6b4a') })
const pig = beast({ main: '#ffb0c4', ear: 'pointed', inner: '#ff8fab', light: '#ffd9e3', muzzle: [50, 36], muzzleColor: '#ff9ab4', nostrils: true, low: 116, paws: '#e87f9c', tail: limb('M60 -50Q120 -70 110 -30Q100 -4 128 -20Q156 -50 146 -80', 10, '#ff9ab4') })

/**
 * Written out by hand instead of made by `beast`, since it brings a head and tail feathers of its
 * own. It still goes through `show`, so it needs `limb` for the colour of the sleeves.
 */
const rooster = {
  main: '#fff6e6', limb: '#fff6e6', hand: '#ff9f4a', foot: '#ffb443', trousers: '#ffb443', belly: '', headSize: 0.94,
  // Shapes are painted in the order of the list: the comb comes before the head, which covers its
  // lower half, and the beak comes after the face. The middle lobe of the comb stands 20 higher,
  // at y -148. `look` is spread last, so a `mouth` in it would replace `none` and be drawn along
  // with the beak.
  head: look => [
    [-44, 0, 46].map((x, i) => solid(oval(x, -128 - (i === 1 ? 20 : 0), 36, 42), RED)), solid('M0 -122C92 -122 140 -70 142 0C144 76 92 122 0 122S-144 76 -142 0C-140 -70 -92 -122 0 -122Z', '#fff6e6', { depth: 14 }), gleam(-70, -80, 28, 11),
    [-1, 1].map(side => solid(`M${side * 4} 66C${side * 44} 70 ${side * 40} 126 ${side * 20} 126S${side * -4} 100 ${side * 4} 66Z`, RED, { depth: 5 })), put(0, -4, face({ gap: 62, mouth: 'none', ...look })), solid('M-40 30Q0 6 40 30Q24 78 0 82T-40 30Z', '#ffb443'), line('M-36 38Q0 52 36 38', 7),
  ].flat(9).join(''),
  // One feather in four colours, fanned out about the point 56, -66. The 6 taken off each turn
  // tips the whole fan: -40, -14, 14 and 42 become -46, -20, 8 and 36. A later feather lies over
  // the one before it.
  behind: () => [[-40, RED], [-14, '#3fae9a'], [14, '#4f6fb8'], [42, RED]].map(([turn, color]) => put(56, -66, solid('M-14 10C20 -60 80 -120 130 -110C160 -90 120 -60 100 -30C70 0 30 20 0 30Z', color, { depth: 6 }), { turn: turn - 6 })).join(''),
}
/**
 * Coil, neck and tip of the tail are separate limbs in one green, so that they read as one body.
 * The gold diamonds sit at points picked by hand on those curves and do not follow when a curve
 * changes.
 */
const snakeBody = [limb('M-150 0Q-160 -60 0 -56T160 0Q150 46 0 46T-150 0Z', 56, '#7fcf6e'), limb('M100 -40Q20 -90 -40 -70Q-110 -50 -20 -150', 60, '#7fcf6e'), limb('M150 -10Q210 -20 214 -80', 20, '#7fcf6e'), [[-130, -8], [-70, 36], [10, 42], [90, 30], [150, -6], [60, -52]].map(([x, y]) => put(x, y, solid('M-17 0L0 -14L17 0L0 14Z', GOLD, { ink: 6, depth: 3 })))]

/**
 * `to` is the point that a hand or foot reaches for, and `hold` is what the hand carries there.
 * Two animals bypass `show`: the dragon passes the waistcoat and its sleeve colour to `figure`
 * itself, and the snake, which has no limbs to pose, is put together from body, head and lantern.
 * Its shapes are nested arrays, so they are flattened and joined into one string here.
 */
export const stickers = {
  'zodiac-cn/dog': show(dog, { eye: 'happy', mouth: 'tongue', tilt: 9, left: { to: [-104, -72] }, right: { to: [146, -160], layer: 'front', hold: put(6, -10, bone, { turn: -30 }) }, rightLeg: { to: [62, -26], turn: -16 } }),
  'zodiac-cn/dragon': figure({ ...dragon('#e9584a', '#ffe6b0', GOLD, GOLD), wear: () => festive, sleeve: '#e9584a' }, { eye: 'open', mouth: 'fangs', wings: true, tilt: -6, left: { to: [-150, -150], layer: 'front', hold: put(0, -22, solid(oval(0, 0, 38), '#bfe9ff', { on: fill(oval(-8, -8, 14), '#ffffff') })) }, right: { to: [146, -140], hand: 'open', turn: 20 }, fume: [-1, 1].map(side => [line(`M${side * 92} 70Q${side * 170} 60 ${side * 196} 110`, 17), line(`M${side * 92} 70Q${side * 170} 60 ${side * 196} 110`, 7, GOLD)]).flat().join('') }),
  'zodiac-cn/goat': show(goat, { eye: 'calm', mouth: 'smile', tilt: -9, left: { to: [-96, -70] }, right: { to: [136, -130], layer: 'front', hold: put(4, -34, brush), turn: 12 }, front: put(212, -220, [line('M-20 -50L-10 -34M20 -50L10 -34M-30 -24H30M-24 0H24M-38 26H38M0 -24V56', 11, RED)]) }),
  'zodiac-cn/horse': show(horse, { lean: 9, hop: 22, eye: 'open', mouth: 'grin', look: [0.4, 0], left: { to: [-130, -130], layer: 'front' }, right: { to: [150, -170], layer: 'front', hold: put(0, -84, [line('M0 90V-60', 18), line('M0 90V-60', 7, '#b07c40'), solid('M4 -60H92L66 -32L92 -4H4Z', RED, { on: put(34, -32, star(14)) })]) }, leftLeg: { to: [-106, -30], turn: 50 }, rightLeg: { to: [84, -26], turn: -24 } }),
  'zodiac-cn/monkey': show(monkey, { eye: 'open', wink: true, mouth: 'grin', tilt: 11, hop: 10, left: { to: [-150, -206], hand: 'open', turn: -20, layer: 'front' }, right: { to: [140, -110], layer: 'front', hold: put(6, -34, peach) }, leftLeg: { to: [-76, -34], turn: 30 } }),
  'zodiac-cn/ox': show(ox, { eye: 'happy', mouth: 'smile', tilt: 5, left: { to: [-92, -62], layer: 'front' }, right: { to: [92, -62], layer: 'front' }, nod: [0, -12], lap: put(0, -56, scaled(1.25, () => ingot)) }),
  'zodiac-cn/pig': show(pig, { sit: true, eye: 'happy', mouth: 'small', tilt: -6, left: { to: [-78, -64], layer: 'front' }, right: { to: [130, -120], layer: 'front', hold: put(10, -30, envelope), turn: 10 }, front: [put(-160, 6, coin()), put(-136, -22, coin(0.9)), put(170, 8, coin(0.9))] }),
  'zodiac-cn/rabbit': show(rabbit, { eye: 'big', mouth: 'cat', tilt: 7, left: { to: [-90, -76] }, right: { to: [128, -120], layer: 'front', hold: put(10, -20, scaled(1.1, () => carrot), { turn: 20 }) }, rightLeg: { to: [60, -24], turn: -16 } }),
  'zodiac-cn/rat': show(rat, { sit: true, eye: 'star', mouth: 'grin', tilt: -5, left: { to: [-84, -58], layer: 'front' }, right: { to: [84, -58], layer: 'front' }, front: put(0, -28, scaled(1.05, () => cheese)) }),
  'zodiac-cn/rooster': show(rooster, { eye: 'squeeze', tilt: -14, nod: [0, -6], left: { to: [-120, -84], hand: 'open', turn: -60 }, right: { to: [116, -90], hand: 'open', turn: 60 }, front: [put(-196, -290, rays(0, 40, [-80, -50, -20])), put(-190, -170, note(RED))] }),
  'zodiac-cn/snake': [snakeBody, put(-20, -206, [line('M0 60V96L-12 112M0 96L12 112', 8, RED), solid('M0 -96C80 -96 124 -50 124 4C124 64 70 84 0 84S-124 64 -124 4C-124 -50 -80 -96 0 -96Z', '#7fcf6e', { depth: 14, on: [fill(oval(0, 70, 76, 34), '#eaf7c4', 0.9), put(0, -74, fill('M-20 0L0 -16L20 0L0 16Z', GOLD))].join('') }), gleam(-60, -58, 24, 10), put(0, -6, face({ eye: 'open', mouth: 'smile', gap: 50, low: 42, cheek: '#3f8f4a' }))], { turn: -8 }), put(206, -160, lantern)].flat(9).join(''),
  'zodiac-cn/tiger': show(tiger, { eye: 'angry', mouth: 'fangs', tilt: -5, left: { to: [-56, -96], layer: 'front', hold: [line('M0 0L30 40', 17), line('M0 0L30 40', 7, '#b07c40')] }, right: { to: [70, -120], layer: 'front', hold: [line('M0 0L-26 50', 17), line('M0 0L-26 50', 7, '#b07c40')] }, front: put(4, -6, scaled(1.15, () => drum)) }),
}
