/*
 * Shows two rows over a chat's composer: the stickers pinned to the text, and suggestions for the
 * emoji in it. That emoji is kept in a store for each chat, which starts from the saved draft and
 * then follows the texts given to `noteText`. `Above` listens to this store and not to the text
 * itself.
 */
import { readDraft } from '@/lib/drafts/texts'
import { useComposerInsets } from '@/lib/layout'
import { isEmojiOnly, trailingEmoji } from '@/lib/stickers/emoji-text'
import { createStore, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { PinnedStickers } from './PinnedStickers'
import { attachSticker, pickSticker } from './panel'
import { Suggestions } from './Suggestions'

/** The emoji that a text is, or ends with. */
function emojiIn(text: string) {
  // With "hi 😀" the trailing emoji is taken and a suggestion can be attached; with "😀" alone the
  // trimmed text is the emoji and `attaches` is false.
  const attaches = !isEmojiOnly(text)
  return { attaches, emoji: attaches ? trailingEmoji(text) : text.trim() }
}

const typedIn = perChat(body => createStore(emojiIn(readDraft(body.chatKey))))

export function noteText(body: Parameters<typeof typedIn>[0], text: string) {
  const typed = typedIn(body)
  const next = emojiIn(text)
  const { emoji, attaches } = typed.get()
  // `emojiIn` makes a new object for each text, so the fields are compared: letters that change
  // neither of them don't touch the store.
  if (next.emoji !== emoji || next.attaches !== attaches) typed.set(next)
}

/** Stickers over the composer: those that go with the text, and those that fit it. */
export function Above() {
  const body = useBody()
  const { emoji, attaches } = useStore(typedIn(body))
  const pinned = body.use(now => now.pinned)
  const { composerEdge: edge } = useComposerInsets(body.embedded)
  return (
    <>
      {pinned.length > 0 && (
        <PinnedStickers
          ids={pinned}
          edge={edge}
          onRemove={at => body.set({ pinned: pinned.filter((_, n) => n !== at) })}
        />
      )}
      {emoji && (
        <Suggestions
          {...{ emoji, attaches, edge }}
          onSend={id => pickSticker(body, id)}
          onAttach={id => attachSticker(body, id)}
        />
      )}
    </>
  )
}
