/*
 * Tests translations and transcripts against a fake function call that hands out prepared answers
 * in order. The first tests cover how ids are chosen and how answers and refusals become error
 * words; the last covers when a transcript is asked for again.
 */
import { FunctionsFetchError, FunctionsHttpError } from '@supabase/supabase-js'
import { expect, it, vi } from 'vitest'
import { messageTranslate } from './messageTranslate'
import { transcripts } from './transcripts'

/**
 * Each call uses up one answer, and whichever of `data` and `error` an answer leaves out is null.
 */
const remote = (...answers: object[]) => {
  const invoke = vi.fn()
  for (const answer of answers) invoke.mockResolvedValueOnce({ data: null, error: null, ...answer })
  return { invoke, remote: { db: { functions: { invoke } } } as never }
}
/**
 * Without a code the body isn't JSON, so only the status is left to judge by.
 */
const refused = (status: number, code?: string) => ({
  error: new FunctionsHttpError(new Response(code ? JSON.stringify({ code }) : 'Oh no', { status })),
})

it('asks for twenty at a time and understands each answer', async () => {
  const ids = ['draft-1', 'a', 'a', ...Array.from({ length: 22 }, (_, n) => `${n}`)]
  const items = {
    a: { text: 'Hi', source: 'ru' },
    0: { same: true },
    1: { error: 'quota' },
    2: { error: 'not_found' },
    3: { text: '  ' },
  }
  const { invoke, remote: it } = remote({ data: { items } })
  const answers = await messageTranslate(it).translateMessages('message', ids, 'en')
  // The draft and the second `a` are dropped; `a` and the 19 ids from `0` to `18` make twenty.
  expect(invoke.mock.calls[0]![1].body.ids).toEqual(['a', ...ids.slice(3, 22)])
  // `4` was asked for but has no item, and `3` has only blanks: both count as failed.
  expect(answers).toMatchObject({
    a: { text: 'Hi', source: 'ru' },
    0: { same: true, source: '' },
    1: { error: 'mt_failed' },
    2: { error: 'not_found' },
    3: { error: 'mt_failed' },
    4: { error: 'mt_failed' },
  })
})

it.each([
  [503, undefined, 'mt_unavailable'],
  [404, 'not_found', 'mt_unavailable'],
  [400, 'mt_unsupported', 'mt_unsupported'],
  [401, 'auth_required', 'mt_failed'],
])('a refused translation (%s, %s) fails with %s', async (status, code, word) => {
  const { remote: it } = remote(refused(status, code))
  await expect(messageTranslate(it).translateMessages('message', ['a'], 'en')).rejects.toThrow(word)
})

it('asks again for a transcript when nobody answered, and tells why there is none', async () => {
  const lost = { error: new FunctionsFetchError(new TypeError('Failed to fetch')) }
  // The first call takes two answers, the lost one and its repeat. The second and third take one
  // each, as a refusal or an empty answer isn't asked again. The fourth loses both tries and
  // passes on the error itself.
  const { remote: it } = remote(
    lost,
    { data: { text: 'Hi' } },
    refused(429, 'stt_busy'),
    { data: {} },
    lost,
    lost,
  )
  const { transcribeVoice } = transcripts(it)
  expect(await transcribeVoice('a')).toEqual({ text: 'Hi', language: null })
  await expect(transcribeVoice('a')).rejects.toThrow('stt_busy')
  await expect(transcribeVoice('a')).rejects.toThrow('stt_failed')
  await expect(transcribeVoice('a')).rejects.toBe(lost.error)
})
