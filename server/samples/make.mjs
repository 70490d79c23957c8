// Makes the recordings that the seeded people have sent: `node server/samples/make.mjs`. Needs ffmpeg and espeak-ng.
import { execFileSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/**
 * Paths start from this script's folder, wherever node was started.
 */
const here = name => fileURLToPath(new URL(name, import.meta.url))
/**
 * Overwrites what is there, so the script can run again; a failing ffmpeg throws and stops it.
 */
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args])
const speak = (words, file) =>
  execFileSync('espeak-ng', ['-v', 'en-gb', '-s', '150', '-p', '38', '-w', file, words])

const speech = ['-ac', '1', '-ar', '24000', '-c:a', 'aac', '-b:a', '40k']
const spoken = {
  'voice-1': 'Hi! I have just got off the train, and guess what: it is snowing.',
  'voice-2': 'The bakery on the corner is still open. Shall I bring something?',
  'voice-3': 'Never mind, I have bought the last two cinnamon rolls. See you in ten minutes.',
}
const raw = here('raw.wav')
for (const [name, words] of Object.entries(spoken)) {
  speak(words, raw)
  ffmpeg('-i', raw, ...speech, here(`${name}.m4a`))
}

speak('Look at that. Tea is ready.', raw)
const tea = here('../../interface/assets/demo/tea.mp4')
// The film plays three times, once and two repeats, with its picture copied as it is. apad adds
// silence after the words without end, so -t is what ends the file.
ffmpeg(
  '-stream_loop',
  '2',
  '-i',
  tea,
  '-i',
  raw,
  '-af',
  'apad',
  '-t',
  '18',
  '-c:v',
  'copy',
  ...speech,
  here('note.mp4'),
)
ffmpeg('-i', tea, '-frames:v', '1', '-q:v', '5', here('note.jpg'))
rmSync(raw)

// A slow tune on two voices, as [pitch in Hz, beats].
const tune = [
  [392, 1],
  [440, 1],
  [523.3, 2],
  [440, 1],
  [392, 1],
  [329.6, 2],
  [349.2, 1],
  [392, 1],
  [440, 1],
  [349.2, 1],
  [392, 4],
]
const BEAT = 0.5
const notes = []
let at = 0
for (let round = 0; round < 3; round++)
  for (const [pitch, beats] of tune) {
    // Each note starts loud, fades, and rings 0.4 s into the next.
    const fade = `exp(-3*(t-${at}))*between(t,${at},${at + beats * BEAT + 0.4})`
    // The second voice lies an octave lower at half the strength.
    notes.push(`0.3*sin(2*PI*${pitch}*t)*${fade}`, `0.15*sin(PI*${pitch}*t)*${fade}`)
    at += beats * BEAT
  }
/**
 * Commas would separate filters, so they are escaped. A round has 16 beats, or 8 s; three rounds
 * and a last second make 25.
 */
const song = `aevalsrc=${notes.join('+').replaceAll(',', '\\,')}:s=44100:d=${at + 1}`
ffmpeg('-f', 'lavfi', '-i', song, '-b:a', '64k', here('song.mp3'))
