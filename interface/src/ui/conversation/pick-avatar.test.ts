/*
 * Checks which clips are turned down as avatars, and for what reason, at the edges of length, size
 * and format.
 */
import { expect, it } from 'vitest'
import { AVATAR_VIDEO_MAX_BYTES, troubleWith } from './pick-avatar'

/**
 * The size is set by hand, so that a clip at the limit needs no 20 MiB of content.
 */
const clip = (name: string, type: string, size = 1000) =>
  Object.defineProperty(new File([], name, { type }), 'size', { value: size })

it.each([
  ['a clip a bit over the limit', clip('a.mp4', 'video/mp4'), 10_400, null],
  ['a longer one', clip('a.mp4', 'video/mp4'), 10_600, 'tooLong'],
  ['one of unknown length', clip('a.mp4', 'video/mp4'), 0, null],
  ['the largest', clip('a.mp4', 'video/mp4', AVATAR_VIDEO_MAX_BYTES), 5000, null],
  ['a larger one', clip('a.mp4', 'video/mp4', AVATAR_VIDEO_MAX_BYTES + 1), 5000, 'tooBig'],
  ['one without a type', clip('A.MOV', ''), 5000, null],
  ['another format', clip('a.webm', 'video/webm'), 5000, 'badFormat'],
])('%s', (_, file, durationMs, trouble) => expect(troubleWith(file, durationMs)).toBe(trouble))
