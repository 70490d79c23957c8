import { useEffect } from 'react'
import { moveAlbumDraft } from '@/lib/drafts/album-photos'
import { albumDraftKeys, onAlbumDraftsChange } from '@/lib/drafts/albums'
import { begunEverywhere, moveLeft } from '@/lib/drafts/begun'
import { chatBegunWith, noteChatBegun } from '@/lib/drafts/people'
import { onTextDraftsChange, readDraft, textDraftKeys, writeDraft } from '@/lib/drafts/texts'
import { readChatKey } from '@/lib/messenger/ids'
import { UNSENT, unsentChanges } from '@/lib/messenger/send-queue'
import { moveUnsent } from '@/providers/messenger/chat/outbox'
import type { ChatBody } from './chat-body'
import { chatInFront, moveBegun, writeBehind } from './writing'

/**
 * Moves all that was begun under one `chatKey` behind what there is under another: text, photos and videos, answer and
 * edit, and messages that aren't sent yet.
 */
export function moveKept(from: string, to: string) {
  moveBegun(from, to)
  void moveLeft(from, to)
  moveWritten(from, to)
  moveUnsent(from, to)
}

/** Its text, photos and videos alone. */
function moveWritten(from: string, to: string) {
  const words = readDraft(from)
  if (words) {
    writeBehind(to, words)
    writeDraft(from, '')
  }
  void moveAlbumDraft(from, to)
}

/** What one was writing to somebody who has deleted the chat meanwhile goes on in the next chat with them. */
export function useKeptForPerson(body: ChatBody) {
  const personId = body.use(({ conversation }) => conversation?.kind === 'dm' && conversation.peerId)
  useEffect(() => {
    if (!personId) return
    const before = chatBegunWith(personId)
    if (before && before !== body.id) moveWritten(before, body.id)
    const note = () => {
      const isBegun = Boolean(readDraft(body.id)) || albumDraftKeys().includes(body.id)
      noteChatBegun(personId, body.id, isBegun)
    }
    const stops = [onTextDraftsChange(note), onAlbumDraftsChange(note)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [body, personId])
}

/** The `chatKey`s under which something was begun, of a chat as a whole and of its topics. */
function keptKeys(chatId: string): string[] {
  const unsent = [...UNSENT.values()].map(({ chatKey }) => chatKey)
  const begun = begunEverywhere().map(({ place }) => place)
  const all = new Set([...textDraftKeys(), ...albumDraftKeys(), ...begun, ...unsent])
  return [...all].filter(key => readChatKey(key).conversationId === chatId)
}

/** Each move is a change, which is heard by whoever moves: two screens that know different things would never end. */
let moving = false

/**
 * Moves all that a chat keeps to where `placeOf` says, but for what the person has before them. It goes on until the
 * answer is called: what could not be sent comes back late, and to where it was written.
 */
export function keepInPlace(chatId: string, placeOf: (chatKey: string) => string): () => void {
  function move() {
    if (moving) return
    moving = true
    for (const key of keptKeys(chatId)) {
      const place = placeOf(key)
      if (place !== key && !chatInFront(key)) moveKept(key, place)
    }
    moving = false
  }
  move()
  const stops = [onTextDraftsChange, onAlbumDraftsChange, unsentChanges.subscribe].map(follow => follow(move))
  return () => {
    for (const stop of stops) stop()
  }
}
