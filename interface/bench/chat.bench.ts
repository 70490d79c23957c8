/*
 * Times how messages are merged into an open chat that already holds 3,000 of them. The three
 * cases use neighbouring numbers: 1000 to 3999 are shown, 900 to 999 are older and 4000 is new.
 */
import { performance } from 'node:perf_hooks'
import { addMessages, applyPage } from '@/lib/messenger/chat-merge'
import type { MessageView } from '@/lib/messenger/records/message'

/**
 * Times lie a second apart and follow the number. The `Z` gives way to three more digits and an
 * offset, so `.000Z` becomes `.000123+00:00`.
 */
const message = (i: number): MessageView => ({
  id: `m${i}`,
  body: `Message ${i}`,
  senderId: 'p',
  senderName: 'Anna',
  createdAt: new Date(Date.UTC(2026, 0, 1) + i * 1000).toISOString().replace('Z', '123+00:00'),
  mine: i % 2 > 0,
  status: 'sent',
  reactions: [{ emoji: '👍', sticker: null, count: 1, mine: false }],
})

/** The median of many runs. */
function time(run: () => void): number {
  const runs = Array.from({ length: 101 }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  // Index 50 is the middle of 101 sorted runs.
  return runs.sort((a, b) => a - b)[50]!
}

export default async function measure() {
  const shown = Array.from({ length: 3000 }, (_, i) => message(i + 1000))
  // Clones are equal to the shown messages but not the same objects, so comparing by identity
  // cannot find them unchanged.
  const newest = structuredClone(shown.slice(-60))
  const older = Array.from({ length: 100 }, (_, i) => message(i + 900))
  const rows: [string, () => void][] = [
    ['the newest page again, with nothing new', () => applyPage(shown, newest, { asked: shown })],
    ['an older page', () => addMessages(shown, older, { asked: shown })],
    ['one message that arrives', () => addMessages(shown, [message(4000)])],
  ]
  return rows.map(([name, run]) => ({ name: `${name}, into 3,000 messages`, value: time(run), unit: 'ms' }))
}
