import { expect, it } from 'vitest'
import { StickerToolsError } from '@/lib/backend/sticker-tools'
import { makeBatch } from './batch'
import { StickerFileError, sniffSticker } from './files'
import { gridHeight } from './grid-height'
import { stopsBatch } from './unedited'

/**
 * One byte a letter, so that \x89 stays a single byte; UTF-8 would make two of it.
 */
const bytes = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0))

it.each([
  ['GIF8', 'image/gif'],
  ['GIF7', null],
  ['\x89PNG', 'image/png'],
  ['RIFF....WEBP', 'image/webp'],
  ['RIFF....WEB', null],
  ['<svg', null],
])('%j begins %s', (head, kind) => expect(sniffSticker(bytes(head))).toBe(kind))

// What concerns the account or the service ends a batch; what concerns one picture, such as bad
// media or its size, doesn't.
it.each([
  [new Error('VE054'), true],
  [Object.assign(new Error('full'), { code: 'VE058' }), true],
  [new Error('not_ready'), true],
  [new Error('new row violates Row-Level Security'), true],
  [Object.assign(new Error('no'), { statusCode: '403' }), true],
  [new StickerToolsError('too_many', 429), true],
  [new StickerToolsError('network', 0), true],
  [new StickerToolsError('bad_media', 422), false],
  [new StickerFileError('too_big'), false],
])('%o ends a batch: %s', (error, ends) => expect(stopsBatch(error)).toBe(ends))

const source = (fileSize = 1) => ({ uri: 'blob:none', mime: null, video: false, animated: false, fileSize })
const file = { bytes: bytes('x'), mime: 'image/webp', uri: 'blob:none', animated: false }

it('a batch goes on after one bad picture, ends where all would fail, and never reaches another account', async () => {
  const run = async (answers: (string | null)[], leftAfter = Number.POSITIVE_INFINITY) => {
    let made = 0
    const stored: number[] = []
    const ended = await makeBatch(
      answers.map(() => source()),
      {
        stillMine: () => made < leftAfter,
        onProgress() {},
        async make() {
          made++
          return file
        },
        async store() {
          // `made` tells which picture this is, which holds as long as each is stored before the
          // next is made.
          const answer = answers[made - 1]
          if (answer) throw new Error(answer)
          stored.push(made)
        },
      },
    )
    return [ended && ended.saved, stored]
  }
  expect(await run([null, 'odd', null])).toEqual([2, [1, 3]])
  expect(await run([null, null, 'VE054', null])).toEqual([2, [1, 2]])
  // The second picture is made, but the account has gone by then: it isn't stored, and the answer
  // is null.
  expect(await run([null, null, null], 2)).toEqual([null, [1]])
})

// At 650 with sound, 650 - 476 - 46 leaves 128; with naming too it would be 76, so the least
// height of 96 holds. Under 600 the least is 64.
it.each([
  [650, false, false, 156],
  [650, false, true, 128],
  [650, true, true, 96],
  [550, false, false, 74],
  [550, false, true, 64],
])('in a window %i high the emoji have their room', (height, naming, sound, room) =>
  expect(gridHeight(height, { naming, sound })).toBe(room),
)
