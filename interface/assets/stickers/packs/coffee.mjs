/*
 * Builds the captioned coffee cup stickers as SVG text while the module loads. `show` puts a posed
 * `cup`, an optional extra and the words together, in that order. Shared pieces such as `hot` and
 * single props such as `scarf` are kept as constants, some of them nested arrays, and reach the
 * cup through the pose: `top`, `over`, `behind`, `front` or a hand's `hold`. `make.mjs` takes the
 * drawings by id and, as no entry is a function, prints each as a still picture.
 */
import { nightcap } from '../draw/clothes.mjs'
import { cup } from '../draw/cup.mjs'
import { box, bumpy, caption, fill, gleam, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { cookie, heart, laptopBack, phone, sparkle, steam } from '../draw/things.mjs'

/**
 * `flat(9)` opens nested arrays before joining; otherwise an inner array would turn into text with
 * commas between its parts. The words come last and lie over cup and extra.
 */
const show = (words, pose, more = '') => [cup(pose), more, caption(words, 236)].flat(9).join('')
/**
 * One piece for all the steaming cups, so a change here moves the steam in each of them.
 */
const hot = put(0, -136, scaled(1.15, () => steam()))
/**
 * The hanging end comes first, so the band around the cup covers the place where it begins.
 */
const scarf = [solid('M60 100Q110 130 100 200L56 194Q64 150 36 122Z', '#ff6b6b', { on: line('M50 180L106 186M60 154L106 162', 9, '#ffffff') }), solid('M-122 60Q0 130 122 60L116 98Q0 166 -116 98Z', '#ff6b6b', { on: line('M-84 70L-90 130M-36 86L-40 148M14 88V148M62 78L70 140', 11, '#ffffff') })]
const foam = solid(bumpy(0, -124, 112, 24, 11), '#ffffff', { shade: '#e2d5cb', depth: 5 })
const croissant = [solid('M-96 20C-110 -40 -50 -78 0 -78S110 -40 96 20Q70 34 60 6Q30 -20 0 -20T-60 6Q-70 34 -96 20Z', '#efa24b'), line('M-62 -54L-44 -8M-22 -74L-16 -20M22 -74L16 -20M62 -54L44 -8', 7, '#b96a25')]
/**
 * `side` mirrors the plates: 56 - 15 gives 41 to 71 on the right and -71 to -41 on the left. The
 * outer plates start at 71, so they touch the inner ones, and the bar's ends at 60 vanish under
 * the metal.
 */
const dumbbell = [line('M-60 0H60', 24), line('M-60 0H60', 10, '#b9c2d9'), [-1, 1].map(side => [solid(box(side * 56 - 15, -38, 30, 76, 9), '#5f6f9a'), solid(box(side * 82 - 11, -26, 22, 52, 7), '#5f6f9a')])]
/**
 * The caps are 18 high around -56 and 56, so each overlaps the glass, which ends at 52, by 5.
 */
const hourglass = [solid('M-32 -52H32Q32 -18 8 0Q32 18 32 52H-32Q-32 18 -8 0Q-32 -18 -32 -52Z', '#e3f4ff', { on: [fill('M-24 -24H24Q16 -8 0 0Q-16 -8 -24 -24Z', '#ffc93c'), fill('M-32 52Q0 16 32 52Z', '#ffc93c')] }), [-56, 56].map(y => solid(box(-44, y - 9, 88, 18, 8), '#b07c40', { depth: 4 }))]

/**
 * Keys double as file paths, so a change of wording belongs in the caption and not in the key. The
 * puddle of the fallen cup is passed as `more`, outside the pose, so the tilt of 78 does not reach
 * it and it is drawn over the cup. The curved lines in `over`, centred at -52 and 52, reach 22 to
 * either side, which makes 30 to 74 on the right.
 */
export const stickers = {
  'coffee/derzhi-teplo': show('Держи тепло', { eye: 'happy', mouth: 'smile', tilt: -4, low: 36, top: hot, over: scarf, left: { to: [-176, 66] }, right: { to: [190, -6], hold: put(6, -52, heart(6, '#ffffff')) } }),
  'coffee/eto-baza': show('Это база', { eye: 'shades', mouth: 'smirk', tilt: -7, top: hot, left: { to: [-170, 80] }, right: { to: [186, -40], hand: 'ok', size: 1.5 } }),
  // Still empty, and it shows.
  'coffee/ne-trogat-do-kofe': show('Не трогать\nдо кофе', { color: '#dfe0ec', stripe: '#8f8aa6', coffee: '', eye: 'bored', mouth: 'flat', cheek: '', left: { to: [-186, -20], hand: 'open', turn: -14, size: 1.5 }, right: { to: [186, -20], hand: 'open', turn: 14, size: 1.5 }, over: [-52, 52].map(x => line(`M${x - 22} 30Q${x} 42 ${x + 22} 30`, 7, '#8f8aa6')).join('') }),
  'coffee/nu-vsyo-ya-zakipayu': show('Ну всё,\nя закипаю', { color: '#ff8d7a', stripe: '#d9483f', eye: 'angry', mouth: 'teeth', mark: ['vein'], tilt: 3, top: [solid('M-120 -120Q-140 -60 -112 -40Q-96 -40 -98 -76Q-84 -92 -70 -76Q-66 -20 -46 -20T-30 -84Q0 -100 40 -90Q44 -60 62 -60T84 -92L120 -120Z', '#7a4a2e', { depth: 5 }), [[-70, -150, 24], [-14, -166, 32], [46, -148, 26], [84, -176, 15], [-52, -200, 14]].map(([x, y, r]) => [solid(oval(x, y, r), '#94603f', { depth: 5 }), gleam(x - r / 3, y - r / 3, r / 4, r / 5)])], left: { to: [-178, -30], size: 1.15 }, right: { to: [178, -30], size: 1.15 } }),
  'coffee/obnimayu': show('Обнимаю', { eye: 'calm', mouth: 'smile', tilt: 9, top: hot, left: { to: [-60, 84] }, right: { to: [70, 70] }, over: put(0, 88, scaled(0.95, () => [croissant, fill(oval(-16, -46, 5, 6), '#3b2a3f'), fill(oval(16, -46, 5, 6), '#3b2a3f'), line('M-7 -36Q0 -29 7 -36', 5)])) }),
  // Takes a foam bath with a biscuit.
  'coffee/pereryvchik': show('Перерывчик', { eye: 'happy', mouth: 'full', tilt: -5, top: foam, left: { to: [-182, -30], hold: put(-8, -34, scaled(1.3, () => cookie(1))) }, right: { to: [180, 60] }, feet: false, behind: [solid(oval(0, 136, 230, 36), '#ffffff', { shade: '#cfd6ea' }), solid(oval(0, 128, 150, 20), '#e9edf8', { ink: 0 }), put(190, 110, cookie(0.7, false))], on: [[-18, 66], [14, 74], [34, 62]].map(([x, y]) => fill(oval(x, y, 5), '#b97a3c')).join('') }),
  'coffee/po-kofeyku': show('По кофейку', { eye: 'open', wink: true, mouth: 'grin', tilt: -8, top: hot, left: { to: [-178, 40] }, right: { to: [200, -40], hold: put(10, -34, scaled(1.2, () => [solid('M-34 -44H34L26 30H-26Z', '#ffffff', { on: fill('M-40 -16H40V12H-40Z', '#c98f56') }), solid('M-40 -58H40V-40H-40Z', '#7a4a2e', { depth: 3 }), put(0, -2, heart(0.9, '#ffffff'))])) } }),
  'coffee/rabotaem': show('Работаем', { eye: 'glasses', mouth: 'flat', look: [0, 0.3], top: hot, feet: false, left: { to: [-124, 92] }, right: { to: [124, 92] }, front: put(0, 132, laptopBack('#b9c8ea')) }),
  'coffee/seychas-otvechu': show('Сейчас\nотвечу', { eye: 'white', mouth: 'wavy', look: [-0.8, 0.1], mark: ['sweat'], tilt: 5, top: hot, left: { to: [-176, 0], hold: put(-4, -40, scaled(1.3, () => phone('#7ed957'))), turn: -8 }, right: { to: [184, 40], hold: put(10, -50, hourglass), turn: 8 } }),
  'coffee/utro-dobrym-ne-byvaet': show('Утро добрым\nне бывает', { color: '#d8e4ff', stripe: '#7d9bff', eye: 'worn', mouth: 'pout', brow: 'flat', tilt: -8, cheek: '', top: put(0, 4, nightcap('#7d9bff')), left: { to: [-166, 84] }, right: { to: [172, 90] }, over: [-52, 52].map(x => line(`M${x - 22} 28Q${x} 40 ${x + 22} 28`, 7, '#7d8ab8')).join('') }),
  // Has fallen over and runs out.
  'coffee/ya-bez-sil': show('Я без сил', { tilt: 78, eye: 'dizzy', mouth: 'tongue', left: { to: [-160, -70] }, right: { to: [170, -30] } }, solid('M120 120C150 84 196 92 214 120C262 116 270 164 226 170H40C20 150 80 140 120 120Z', '#7a4a2e', { depth: 5 })),
  'coffee/ya-v-resurse': show('Я в ресурсе', { eye: 'star', mouth: 'grin', top: hot, left: { to: [-186, -64], size: 1.15, bend: 70 }, right: { to: [186, -64], hold: put(0, 0, dumbbell), size: 1.15, bend: 70 }, front: put(-214, -170, sparkle(1.1)) }),
}
