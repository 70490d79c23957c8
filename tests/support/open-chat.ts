import type { Page } from 'playwright-core'
import type { ChatBody } from '../../interface/src/ui/chat/chat-body'

declare global {
  interface Window {
    /** The state that the views of the chat in front share. */
    openChat: ChatBody
  }
}

type Fiber = { return: Fiber | null; memoizedProps: { value?: Partial<ChatBody> } | null }

/** The text field of the chat in front. */
export const writingIn = (page: Page) => page.getByRole('main').getByPlaceholder('Message')

/** Gives a test what so far no control of the page can do: `page.evaluate(() => window.openChat.set(…))`. */
export async function reachIntoChat(page: Page) {
  await writingIn(page).evaluate(field => {
    const key = Object.keys(field).find(name => name.startsWith('__reactFiber'))!
    let fiber: Fiber | null = (field as unknown as Record<string, Fiber>)[key]!
    while (fiber && !fiber.memoizedProps?.value?.takeReply) fiber = fiber.return
    window.openChat = fiber!.memoizedProps!.value as ChatBody
  })
}
