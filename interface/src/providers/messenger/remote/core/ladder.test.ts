/*
 * Checks which selects a ladder sends when columns, rights or the backend itself fail, and which
 * flags that switches off.
 */
import { afterEach, expect, it } from 'vitest'
import { flags, restoreFlags } from './flags'
import { climbDown, type Extra, type Rung } from './ladder'

// Flags are shared by the whole module, so one test's refusals would change the next one's
// selects.
afterEach(restoreFlags)

const rungs: Rung[] = [
  { select: 'id, quote', needs: ['quoteColumn'], blames: ['quoteColumn', /^42703|quote/] },
  { select: 'id, plain', without: 'quoteColumn' },
  { select: 'id' },
]
const effect: Extra = {
  flag: 'colorEffects',
  add: select => `${select}, effect`,
  unknown: error => Boolean(error?.message.includes('effect')),
}

/** A backend that lacks these columns; answers what it was asked. */
function backend(code: string, ...lacking: string[]) {
  const asked: string[] = []
  const send = async (select: string) => {
    asked.push(select)
    const column = lacking.find(name => select.includes(name))
    return { error: column ? { code, message: `column ${column} does not exist` } : null }
  }
  return { asked, send }
}

// The first climb sends three selects: `quote` is refused, then `effect`, then all is known. The
// second sends only the last of them.
it('pays for a missing column once', async () => {
  const { asked, send } = backend('PGRST204', 'quote', 'effect')
  await climbDown(rungs, send, [effect])
  await climbDown(rungs, send, [effect])
  expect(asked).toEqual(['id, quote, effect', 'id, plain, effect', 'id, plain', 'id, plain'])
})

// 42501 goes down the ladder but leaves the flag on, so the `without` rung is skipped. 57014 stops
// at the first select.
it('switches nothing off for a missing right, and ends at any other failure', async () => {
  const closed = backend('42501', 'quote')
  await climbDown(rungs, closed.send)
  expect([closed.asked, flags.quoteColumn]).toEqual([['id, quote', 'id'], true])
  const broken = backend('57014', 'id')
  expect(await climbDown(rungs, broken.send)).toMatchObject({ error: { code: '57014' } })
  expect(broken.asked).toHaveLength(1)
})
