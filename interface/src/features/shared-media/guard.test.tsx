// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { keepPrivacy } from '@/lib/messenger/cache/privacies'
import { notReady } from '@/lib/messenger/not-ready'
import { openHook } from '@/providers/messenger/testing'
import { SharedMediaSection } from './SharedMediaSection'

// The two runs differ just in the kept protection, so a menu blocked for some other reason would
// fail the second.
it.each([true, false])('the browser’s own menu saves no picture of a protected chat: %s', async on => {
  // Must be kept before the section mounts, because useKnownProtected reads it once, when its
  // state is created.
  keepPrivacy('c1', { protected: on, autoDeleteSeconds: null })
  const api = { ...notReady, listMessages: async () => [] }
  const hook = await openHook(api, () => SharedMediaSection({ conversationId: 'c1' }))
  const picture = document.body.appendChild(new Image())
  // dispatchEvent returns false when a listener cancelled the event, hence the negation below.
  const opens = picture.dispatchEvent(new Event('contextmenu', { bubbles: true, cancelable: true }))
  expect(opens).toBe(!on)
  await hook.close()
})
