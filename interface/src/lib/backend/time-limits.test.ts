/*
 * Checks which time limit a request gets from its method, address and body, and which wished-for
 * limits are accepted. Nothing is sent.
 */
import { expect, it } from 'vitest'
import { limitOf, ownLimit } from './time-limits'

const host = 'https://velmo.example/sb'

// Signing a storage path also sends a POST, but its body is text, so it isn't an upload and gets
// the default.
it.each([
  ['POST', '/auth/v1/token?grant_type=refresh_token', '{}', 6000],
  ['POST', '/auth/v1/token?grant_type=password', '{}', 15_000],
  ['POST', '/functions/v1/transcribe-voice', '{}', 150_000],
  ['POST', '/functions/v1/link-preview?forceFunctionRegion=x', '{}', 60_000],
  ['POST', '/storage/v1/object/attachments/a.jpg', new Uint8Array(1), 600_000],
  ['POST', '/storage/v1/object/sign/attachments', '{}', 15_000],
  ['GET', '/rest/v1/messages', undefined, 15_000],
  ['POST', '/rest/v1/messages', '{}', 60_000],
  ['POST', '/rest/v1/rpc/list_conversations', '{}', 15_000],
  ['POST', '/rest/v1/rpc/archive_conversation', '{}', 60_000],
])('%s %s', (method, path, body, ms) => {
  expect(limitOf({ address: host + path, method, body })).toBe(ms)
})

// 60000 is still accepted, 60001 is not. 'soon' becomes NaN, which fails both comparisons.
it.each([
  ['/rest/v1/messages', '60000', 60_000],
  ['/rest/v1/messages', '60001', null],
  ['/rest/v1/messages', '500', null],
  ['/rest/v1/messages', 'soon', null],
  ['/functions/v1/link-preview', '5000', null],
])('%s may take %s of its own', (path, wished, ms) => {
  expect(ownLimit(host + path, wished)).toBe(ms)
})
