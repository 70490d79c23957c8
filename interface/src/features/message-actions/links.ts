/*
 * Answers taps on a person's handle and on the source of a forwarded message by going to the right
 * screen. Both paths ask the messenger first, so before the request they note the account and the
 * place they started from. After it, a changed account ends the matter silently, and a person who
 * has gone elsewhere or covered the chat isn't moved. Failures end in a notice or a toast.
 */
import { fill } from '@/i18n/fill'
import { attempt } from '@/lib/attempt'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import { showToast } from '@/lib/toast'
import { noteHere, router } from '@/router/router'
import type { ChatActions } from '@/ui/chat/chat-actions'
import type { ChatBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'

const toPerson = (id: string) => router.push({ pathname: '/person/[id]', params: { id } })

/** Whoever has gone on when the answer comes stays there. */
function noteChat(body: ChatBody) {
  // Taken before the request: `noteHere` has to remember the place of the tap, not that of the
  // answer.
  const stillHere = noteHere()
  return () => stillHere() && !body.now().covered
}

/** What a person's handle in a text leads to. */
async function openMention(body: ChatBody, handle: string) {
  const api = body.api()
  const stillMine = accountScope(api)
  const stillHere = noteChat(body)
  const same = (other?: string) => other?.toLowerCase() === handle.toLowerCase()
  const me = body.me()
  // One's own handle needs no search.
  if (me && same(me.velmoId)) return toPerson(me.id)
  const { people, common } = body.text()
  try {
    const found = (await api.searchPeople(handle)).find(({ velmoId }) => same(velmoId))
    // The profile is asked for only to choose the route: if that fails, the handle's route
    // `/u/[id]` still works with what the search found.
    const known = found && (await api.getPerson(found.id).catch(() => null))
    if (!stillMine()) return
    // Stands before the check of the place, so that a search without result is told even to
    // somebody who has left the chat.
    if (!found) notice(people.notFoundTitle, fill(people.notFoundCopy, { query: handle }))
    else if (!stillHere()) return
    else if (known) toPerson(found.id)
    else router.push({ pathname: '/u/[id]', params: { id: found.velmoId } })
  } catch (error) {
    if (stillMine()) notice(common.error, errorText(error, common.retry))
  }
}

/** Where a forwarded message comes from: a channel's post, or else its author. */
async function openSource(body: ChatBody, messageId: string) {
  const api = body.api()
  const stillMine = accountScope(api)
  const stillHere = noteChat(body)
  const { chat, common } = body.text()
  const { forwardedFrom: author, forwardedName: name = '' } = messageNow(body, messageId) ?? {}
  // The promise is kept, because `attempt` below waits for the same one: it sees the original
  // error without a second request.
  const asked = api.forwardLink(messageId)
  const source = await asked.catch(() => null)
  if (!stillMine() || !stillHere()) return
  if (source?.post)
    router.push({ pathname: '/c/[handle]/[post]', params: { handle: source.handle, post: source.post } })
  else if (source) router.push({ pathname: '/c/[handle]', params: { handle: source.handle } })
  else if (author) {
    // For one's own forwarded message nothing opens.
    if (author !== body.me()?.id) toPerson(author)
  } else if (await attempt(() => asked, { title: '', otherwise: common.retry }))
    showToast({ text: fill(chat.forwardedNoLink, { name }) })
}

export const linkActions = (body: ChatBody): ChatActions => ({
  onMention(_id, handle) {
    haptics.tap()
    void openMention(body, handle)
  },
  onOpenForward(id) {
    haptics.tap()
    void openSource(body, id)
  },
})
