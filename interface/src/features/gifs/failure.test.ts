/*
 * Checks that the storage's refusals are read alike for stickers and GIFs, though they share one
 * status and differ only in the message.
 */
import { expect, test } from 'vitest'
import { loadDictionary } from '@/i18n/languages'
import { setDbErrors } from '@/lib/errors/errors'
import { stickerFailure } from '@/ui/stickers/failure'
import { myGifFailure } from './failure'

test('a full storage isn’t taken for too many stickers or GIFs', async () => {
  const text = await loadDictionary('en')
  setDbErrors({ VE002: 'No room', VE007: 'The server is full' })
  const read = (message: string) => {
    // The buckets refuse everything so.
    const error = { message, status: 403, statusCode: '403' }
    // One error goes through both readers, so each expectation covers the two.
    return [stickerFailure(error, text), myGifFailure(error, text)]
  }
  expect(read('VE002')).toEqual(['No room', 'No room'])
  expect(read('VE007')).toEqual(['The server is full', 'The server is full'])
  // This message is no known code, so the 403 alone decides.
  expect(read('no_access')).toEqual([text.myStickers.tooMany, text.myGifs.tooMany])
})
