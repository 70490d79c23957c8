import type { Params } from '@/router/params'
import { router } from '@/router/router'
import type { ChatPlace } from './chat-props'

/** The chat that last left the pane, until its screen is there. */
let moved: string | undefined

/** The window is too narrow for the pane beside the list: its chat goes on as a screen, and leaves the list's address. */
export function moveToScreen(id: string, place: ChatPlace, address: Params) {
  moved = id
  router.moveOut({ pathname: '/chat/[id]', params: { id, ...place } }, address)
}

export const lastMoved = () => moved
export const forgetMoved = () => {
  moved = undefined
}
