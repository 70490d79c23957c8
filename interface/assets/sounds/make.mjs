// Makes the app's sounds: `node interface/assets/sounds/make.mjs`. Needs ffmpeg.
import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

const RATE = 44_100
/** All sounds are equally loud: the level of their loudest twentieth of a second. */
const LEVEL = 0.09

const sine = turns => Math.sin(2 * Math.PI * turns)

/**
 * Each instrument is a list of partials: how many times the note's own pitch, how loud, and how many seconds
 * until it has all but died away.
 */
const instruments = {
  glass: [
    [1, 1, 0.5],
    [2, 0.25, 0.3],
    [3, 0.08, 0.15],
  ],
  warm: [
    [0.5, 0.6, 0.6],
    [1, 1, 0.6],
    [1.5, 0.2, 0.4],
  ],
  bell: [
    [1, 1, 1.1],
    [2.76, 0.45, 0.6],
    [5.4, 0.2, 0.25],
    [0.5, 0.2, 0.9],
  ],
  wood: [
    [1, 1, 0.28],
    [3.93, 0.3, 0.07],
    [9.2, 0.1, 0.03],
  ],
  drum: [
    [1, 1, 0.16],
    [1.6, 0.4, 0.08],
  ],
  bubble: [
    [1, 1, 0.2],
    [2, 0.1, 0.1],
  ],
  // What one hears in a telephone while it rings elsewhere.
  tone: [[1, 1, 1]],
  rest: [[1, 0, 2.2]],
  // The odd partials of a square wave, without the highest, which would hurt.
  chip: [1, 3, 5, 7].map(part => [part, 1 / part, 0.14]),
}

/** Notes as [instrument, start in seconds, pitch in Hz, loudness, pitch at the end if it glides]. */
const sounds = {
  sent: [['bubble', 0, 430, 1, 860]],
  'in-signal': [
    ['glass', 0, 659.3, 0.8],
    ['glass', 0.11, 987.8, 1],
  ],
  'in-velmo': [
    ['warm', 0, 587.3, 0.9],
    ['warm', 0.13, 440, 0.8],
    ['warm', 0.26, 880, 1],
  ],
  'in-chime': [['bell', 0, 1046.5, 1]],
  'in-african': [
    ['drum', 0, 130, 1],
    ['wood', 0, 523.3, 0.8],
    ['wood', 0.12, 392, 0.8],
    ['wood', 0.2, 466.2, 0.7],
    ['drum', 0.32, 98, 1],
    ['wood', 0.32, 587.3, 1],
  ],
  'in-modern': [
    ['bubble', 0, 300, 1, 620],
    ['bubble', 0.13, 420, 0.8, 1100],
  ],
  'in-retro': [
    ['chip', 0, 523.3, 0.8],
    ['chip', 0.07, 784, 0.8],
    ['chip', 0.14, 659.3, 0.8],
    ['chip', 0.21, 1046.5, 0.9],
  ],
  // Loops: each ends with the pause before it begins again.
  ringtone: [
    ...[0, 0.9].flatMap(start => [
      ['warm', start, 587.3, 0.9],
      ['glass', start + 0.15, 880, 0.8],
      ['glass', start + 0.3, 1174.7, 1],
      ['warm', start + 0.45, 880, 0.8],
    ]),
    ['rest', 1.8, 0, 0],
  ],
  ringback: [
    ['tone', 0, 425, 1],
    ['rest', 1, 0, 0],
  ],
}

/** Kept as they are: the others are packed. */
const plain = new Set(['ringback'])

const ATTACK_S = 0.006
const lengthOf = ([instrument, start]) =>
  start + Math.max(...instruments[instrument].map(([, , seconds]) => seconds))

function play([instrument, start, pitch, loudness, endPitch = pitch], samples) {
  for (const [part, weight, seconds] of instruments[instrument]) {
    let turns = 0
    for (let i = 0; i < seconds * RATE; i++) {
      const at = i / RATE
      const way = at / seconds
      turns += (part * (pitch + (endPitch - pitch) * Math.min(1, 2 * way))) / RATE
      // Exponential, but down to nothing at its end: a sound cut off clicks.
      const falls = instrument === 'tone' ? Math.min(1, 40 * (1 - way)) : Math.exp(-5 * way) * (1 - way)
      const fade = Math.min(1, at / ATTACK_S) * falls
      samples[Math.round(start * RATE) + i] += weight * loudness * fade * sine(turns)
    }
  }
}

function levelOf(samples) {
  const piece = RATE / 20
  const levels = []
  for (let i = 0; i < samples.length; i += piece) {
    const part = samples.subarray(i, i + piece)
    levels.push(Math.sqrt(part.reduce((sum, sample) => sum + sample ** 2, 0) / part.length))
  }
  return Math.max(...levels)
}

for (const [name, notes] of Object.entries(sounds)) {
  const samples = new Float32Array(Math.ceil(Math.max(...notes.map(lengthOf)) * RATE) + 1)
  for (const note of notes) play(note, samples)
  const gain = LEVEL / levelOf(samples)
  const file = fileURLToPath(new URL(`${name}.${plain.has(name) ? 'wav' : 'mp3'}`, import.meta.url))
  const packing = plain.has(name) ? '-ar 8000' : '-b:a 96k'
  const format = `-f f32le -ar ${RATE} -ac 1 -i - ${packing} -map_metadata -1 -fflags +bitexact -y`
  const { status, stderr } = spawnSync('ffmpeg', [...format.split(' '), file], {
    input: Buffer.from(samples.map(sample => sample * gain).buffer),
  })
  if (status !== 0) throw new Error(`ffmpeg could not write ${file}: ${stderr}`)
}
