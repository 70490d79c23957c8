/*
 * Turns a press on a button under a bot's message into one action. `pressButton` finds the button
 * by row and column and takes the first branch that fits: a page, a link, a text to copy, a
 * question for the field, or a callback. The branches that wait for the bot or for a search run
 * inside `whileBusy`, which marks the button in the chat's shared `busy` state and shows a failure
 * as a toast. They start only while `busy` is null.
 */
import { miniAppUrl, openMiniApp } from '@/features/mini-app/entry'
import { copyPressed } from '@/lib/clipboard'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { CallbackAnswer } from '@/lib/messenger/areas/bots'
import type { InlineButton, MessageView } from '@/lib/messenger/records/message'
import { safeButtonUrl } from '@/lib/messenger/reply-markup'
import { waitForBot } from '@/lib/messenger/wait-for-bot'
import { showToast } from '@/lib/toast'
import { openLink } from '@/router/open-link'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { chatBotsOf } from './chat-bots'

/**
 * Goes from what is at hand to what costs a request: the message itself, the person of a direct
 * chat, the commands already loaded, and last `getPerson`. When that fails too the result is
 * undefined, and the press does nothing.
 */
async function handleOf(body: ChatBody, { senderId: botId, viaBot }: MessageView) {
  if (viaBot) return viaBot
  const { conversation } = body.now()
  if (conversation?.kind === 'dm' && conversation.peerId === botId) return conversation.peerKivId
  const known = chatBotsOf(body)
    .state.get()
    .commands.find(command => command.botId === botId)
  if (known) return known.handle
  const person = await body
    .api()
    .getPerson(botId)
    .catch(() => null)
  return person?.velmoId
}

/** More than a toast shows. */
const LONG_ANSWER = 90

/**
 * An answer may carry an address, a text, both or neither, and each part is handled by itself. A
 * text of 90 characters still fits a toast; 91, or `showAlert`, makes it a notice.
 */
function tell({ text, showAlert, url }: CallbackAnswer, from: string) {
  const address = safeButtonUrl(url)
  if (address) openLink(address)
  if (!text) return
  if (showAlert || text.length > LONG_ANSWER) notice(from, text)
  else showToast({ text })
}

/** The button turns until `work` is done; `alive`: somebody still waits for that. */
async function whileBusy(
  body: ChatBody,
  messageId: string,
  key: string,
  work: (api: MessengerApi, alive: () => boolean) => Promise<void>,
) {
  const bots = chatBotsOf(body)
  const api = body.api()
  const stillMine = accountScope(api)
  // Compared by identity, not by content: a second press on the same button makes another object,
  // so an earlier press that ends late can neither show its error nor clear the newer mark.
  const waiting = { messageId, key }
  const alive = () => stillMine() && bots.state.get().busy === waiting
  haptics.tap()
  bots.change({ busy: waiting })
  try {
    await work(api, alive)
  } catch (error) {
    // Once `stopWaiting` or another press has replaced the mark, or the account scope has ended, a
    // failure passes silently.
    if (alive()) showToast({ text: errorText(error, body.text().bots.buttonNoAnswer) })
  }
  if (bots.state.get().busy === waiting) bots.change({ busy: null })
}

const askBot = (body: ChatBody, { id, senderName, viaBot }: MessageView, key: string, data: string) =>
  whileBusy(body, id, key, async (api, alive) => {
    const pressed = await api.pressBotButton(id, data)
    // `alive` goes along so that the asking can end as soon as the mark is gone. Without an answer
    // nothing is shown.
    const answer = await waitForBot(() => api.botCallbackAnswer(pressed), { alive })
    if (answer) tell(answer, viaBot ? `@${viaBot}` : (senderName ?? ''))
  })

/** Under what a person has found with a bot stands the person's name, and the page is the bot's. */
const openFound = (body: ChatBody, id: string, key: string, viaBot: string, url: string) =>
  whileBusy(body, id, key, async (api, alive) => {
    const bot = (await api.searchPeople(viaBot)).find(({ velmoId }) => velmoId === viaBot)
    // The search may come back after the wait was called off; a page must not open over whatever
    // the person does by then.
    if (!alive()) return
    // Caught in `whileBusy`, where `errorText` makes the toast of it.
    if (!bot) throw new Error('BT012')
    openMiniApp({ botId: bot.id, title: bot.displayName, url, conversationId: body.id })
  })

/**
 * Only the first address that is defined gets checked, in the order `url`, `web_app`, `login_url`.
 * If `safeButtonUrl` gives nothing for it, the later ones aren't tried.
 */
const firstUrl = ({ url, web_app, login_url }: InlineButton) =>
  safeButtonUrl([url, web_app?.url, login_url?.url].find(address => address !== undefined))

/** A button under a bot's message: the first thing that it can do is done. */
export async function pressButton(body: ChatBody, messageId: string, row: number, column: number) {
  const message = messageNow(body, messageId)
  const button = message?.replyMarkup?.inline_keyboard?.[row]?.[column]
  if (!message || !button) return
  const page = miniAppUrl(button.web_app?.url)
  const address = firstUrl(button)
  // An empty query counts as well, hence `??` here and the comparison with undefined below: it
  // puts the bot's handle alone into the field.
  const query = button.switch_inline_query_current_chat ?? button.switch_inline_query
  const key = `${row}:${column}`
  // Holds back only the two branches that use `whileBusy`. Links, copying and questions work while
  // another button is still turning.
  const isFree = !chatBotsOf(body).state.get().busy
  if (page && message.viaBot) {
    if (isFree) await openFound(body, messageId, key, message.viaBot, page)
  } else if (page && message.senderId) {
    haptics.tap()
    const title = message.senderName || body.now().conversation?.title || ''
    openMiniApp({ botId: message.senderId, title, url: page, conversationId: body.id })
  } else if (address) {
    haptics.tap()
    openLink(address)
  } else if (button.copy_text) {
    const { chat, vanish } = body.text()
    if (body.now().guarded) showToast({ text: vanish.lockOnSomeone })
    else await copyPressed(button.copy_text.text, chat.copied)
  } else if (query !== undefined) {
    const handle = await handleOf(body, message)
    // `handleOf` may have waited for a request, so whether somebody still attends the chat is
    // asked after it, not before.
    if (handle && chatBotsOf(body).isAttended()) chatBotsOf(body).askInField(handle, query)
  } else if (button.callback_data !== undefined && isFree) {
    await askBot(body, message, key, button.callback_data)
  }
}
