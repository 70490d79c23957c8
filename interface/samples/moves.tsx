/*
 * Pushes any route, or a run of chats, onto the router at a press, and can break itself on
 * purpose.
 */
import { useState } from 'react'
import { pause } from '@/lib/timers'
import { router } from '@/router/router'
import { type Href, type RouteName, routeNames } from '@/router/routes'
import { warmRoute } from '@/router/screens'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import css from './panel.module.css'

export const title = 'Every screen, and the ways between them'

/**
 * Shared by all routes; one with a placeholder of another name needs an entry here.
 */
const params = { id: '1', author: '1', handle: 'a', post: '1', token: '1', game: 'pong' }

/**
 * The placeholders stay in the path and their values travel beside it: 'chat/[id]' gives
 * '/chat/[id]' with id '1'. '+not-found' has no address of its own, so a path meant to match
 * nothing stands for it. The cast leaves it unchecked whether params fit the route.
 */
function hrefOf(route: RouteName): Href {
  const pathname = route === '+not-found' ? '/no/such/place' : `/${route}`
  return { pathname, params } as Href
}

async function openInTurn(hrefs: Href[]) {
  // Or each would take the place of the one before it.
  await warmRoute('chat/[id]')
  for (const href of hrefs) {
    router.push(href)
    // Lets each push go through before the next, so the screens stack up in the order given.
    await pause(20)
  }
}

/**
 * Ids may repeat: chats(1, 2, 1) comes back to a chat that is already in the stack.
 */
const chats = (...ids: number[]) => ids.map((id): Href => `/chat/${id}`)

export default function Moves() {
  const [broken, setBroken] = useState(false)
  // Thrown while rendering because a React error boundary does not catch what an event handler
  // throws; hence the flag that the button sets.
  if (broken) throw new Error('This sample was asked to break')
  return (
    <div className={css.column}>
      <div className={css.row}>
        {routeNames.map(route => (
          <Pressable key={route} data-open={route} onPress={() => router.push(hrefOf(route))}>
            {route}
          </Pressable>
        ))}
      </div>
      <PrimaryButton label="Chats 1, 2 and 1 again" onPress={() => openInTurn(chats(1, 2, 1))} />
      <PrimaryButton
        label="Fifty chats"
        onPress={() => openInTurn(chats(...Array.from({ length: 50 }, (_, i) => i + 1)))}
      />
      <PrimaryButton label="Break this screen" tone="danger" onPress={() => setBroken(true)} />
    </div>
  )
}
