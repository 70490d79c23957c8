/*
 * Runs the translation cache, the voice transcripts and the choice of a recording's file extension
 * against a messenger API in which single methods are replaced by stubs. Much of it counts calls,
 * since what matters is that a repeated or overlapping request doesn't reach the server again. The
 * translation cache and its availability flag live in module state that outlasts a single test, so
 * they are emptied before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { voiceExt } from '@/lib/media/voices'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import { forgetTranscripts, toggleTranscript, toggleTranscriptTranslation } from './transcripts'
import {
  forgetMessageTranslations,
  isAutoTranslate,
  mtAvailable,
  mtEntry,
  mtKey,
  setAutoTranslate,
  toggleShown,
  translateItems,
} from './translations'

const answerWith = (translateMessages: MessengerApi['translateMessages']) => ({
  ...notReady,
  translateMessages,
})

// Without this, a row below that ends with translation unavailable would make the next row that
// expects true fail.
beforeEach(forgetMessageTranslations)

it('asks once for a message, and again when it was edited', async () => {
  // The spaces around the text show that it is trimmed before it is kept.
  const ask = vi.fn(async (_kind: string, ids: string[]) =>
    Object.fromEntries(ids.map(id => [id, { text: ` ${id}! `, source: 'de' }])),
  )
  const api = answerWith(ask)
  const item = { id: 'm1' }
  // Both calls start before either is answered: the second finds the message loading and has
  // nothing left to ask, and the draft is never sent.
  await Promise.all([1, 2].map(() => translateItems(api, 'message', 'en', [item, { id: 'draft-1' }])))
  const key = mtKey('message', 'en', item)
  expect(mtEntry(key)).toEqual({ phase: 'done', text: 'm1!', source: 'de', shown: true })
  toggleShown(key)
  expect(mtEntry(key)).toMatchObject({ shown: false })
  // The edit time is part of the key, so "message:en:m1:later" misses the entry stored under
  // "message:en:m1:".
  await translateItems(api, 'message', 'en', [{ ...item, editedAt: 'later' }])
  expect(ask.mock.calls.map(([, ids]) => ids)).toEqual([['m1'], ['m1']])
})

it.each([
  ['a whole answer', 'mt_unavailable', false],
  ['a whole answer', 'mt_unsupported', false],
  ['a whole answer', 'Failed to fetch', true],
  ['one message', 'mt_unavailable', false],
  ['one message', 'not_found', true],
])('after the failure of %s with "%s" translation is there: %s', async (what, code, available) => {
  const api = answerWith(async () => {
    if (what === 'one message') return { m1: { error: code } }
    throw new Error(code)
  })
  // A whole failure is stored and then thrown again, while the failure of one message resolves
  // normally; the stored entry must look the same for both.
  await translateItems(api, 'message', 'en', [{ id: 'm1' }]).catch(() => {})
  expect(mtEntry(mtKey('message', 'en', { id: 'm1' }))).toEqual({
    phase: 'error',
    code: code.includes('_') ? code : 'mt_failed',
  })
  expect(mtAvailable()).toBe(available)
})

it('translates the last 200 chosen chats by itself', () => {
  // Ids c0 to c200 are 201 choices, one over the limit, so the oldest, c0, falls out.
  for (let i = 0; i < 201; i++) setAutoTranslate(`c${i}`, true)
  expect([isAutoTranslate('c0'), isAutoTranslate('c1')]).toEqual([false, true])
  setAutoTranslate('c1', false)
  expect(isAutoTranslate('c1')).toBe(false)
})

it('asks once for the words of a voice message, and for their translation', async () => {
  const transcribeVoice = vi.fn(async () => ({ text: 'Hallo', language: 'de' }))
  const translateMessages = vi.fn(async () => ({ v: { text: 'Hello', source: 'de' } }))
  const api = { ...notReady, transcribeVoice, translateMessages }
  await toggleTranscriptTranslation(api, 'v', 'en', 'Failed')
  await Promise.all([toggleTranscript(api, 'v', ''), toggleTranscript(api, 'v', '')])
  for (let i = 0; i < 3; i++) await toggleTranscript(api, 'v', '')
  for (let i = 0; i < 3; i++) await toggleTranscriptTranslation(api, 'v', 'en', 'Failed')
  expect([transcribeVoice.mock.calls.length, translateMessages.mock.calls.length]).toEqual([1, 1])
  // Once the transcripts are forgotten, the same voice message has to be asked for a second time.
  forgetTranscripts()
  await toggleTranscript(api, 'v', '')
  expect(transcribeVoice).toHaveBeenCalledTimes(2)
})

it.each([
  ['audio/mp4', '', 'm4a'],
  ['audio/aac', '', 'aac'],
  ['audio/mp4; codecs=aac', '', 'm4a'],
  ['audio/webm;codecs=opus', '', 'webm'],
  [undefined, 'https://velmo.example/a.opus?x=1', 'm4a'],
  ['audio/x-caf', 'https://velmo.example/a.CAF', 'caf'],
])('a recording of type %s at "%s" is a file of type %s', (mime, address, extension) => {
  expect(voiceExt(mime, address)).toBe(extension)
})
