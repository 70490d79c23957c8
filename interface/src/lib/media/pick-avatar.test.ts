/*
 * Checks which films pickAvatar takes and why it refuses others. Picking, measuring and drawing
 * are mocked, so each row alone sets the name, type, length and size.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pickFiles } from './pick'
import { pickAvatar } from './pick-avatar'
import { measureVideo } from './video'

vi.mock('./pick')
vi.mock('./video', () => ({
  measureVideo: vi.fn(),
  videoPoster: async () => ({ uri: 'blob:poster' }),
}))
vi.mock('./picture', () => ({
  drawPicture: async () => ({ blob: new Blob(['small']), width: 512, height: 512 }),
}))

beforeEach(() => {
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:film', revokeObjectURL: vi.fn() }))
})
afterEach(() => vi.unstubAllGlobals())

/**
 * 20 MiB: this size still passes, one byte more is "tooBig".
 */
const LARGEST = 20_971_520

// 10,400 ms passes and 10,600 ms doesn't; an unmeasured length of 0 is reported as 10,000. Without
// a type, the extension gives it.
it.each([
  ['a.mp4', 'video/mp4', 10_400, 1, { mime: 'video/mp4', durationMs: 10_400 }],
  ['a.mp4', 'video/mp4', 10_600, 1, 'tooLong'],
  ['a.mp4', 'video/mp4', 5000, LARGEST, { durationMs: 5000 }],
  ['a.mp4', 'video/mp4', 5000, LARGEST + 1, 'tooBig'],
  ['a.MOV', '', 5000, 1, { mime: 'video/quicktime' }],
  ['a.webm', 'video/webm', 5000, 1, 'badFormat'],
  ['a.mp4', '', 0, 1, { mime: 'video/mp4', durationMs: 10_000 }],
])(
  'takes a short film for an avatar: %s "%s", %i ms, %i bytes',
  async (name, type, durationMs, size, expected) => {
    // The size is overridden, so that no row has to allocate 20 MiB.
    const file = Object.defineProperty(new File(['film'], name, { type }), 'size', { value: size })
    vi.mocked(pickFiles).mockResolvedValue([file])
    vi.mocked(measureVideo).mockResolvedValue({ width: 1, height: 1, durationMs })
    const picking = pickAvatar()
    // A text as the expected value stands for the reason of a rejection.
    if (typeof expected === 'string') return expect(picking).rejects.toMatchObject({ reason: expected })
    expect(await picking).toMatchObject({ video: { ...expected, file }, photo: { base64: btoa('small') } })
  },
)
