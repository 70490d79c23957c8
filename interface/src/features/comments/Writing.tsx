/*
 * Holds the field for writing under a post, with a bar above it for the edit, reply or quote in
 * progress, and the sticker panel below. What has been begun lives in a store per post, so the
 * menus can start something here and it survives leaving the screen. useField swaps the field's
 * text when an edit begins or ends. Submitting saves the edit if there is one and otherwise sends
 * a new comment through the thread. Effects watch the list of comments and clear away what has
 * come through or whose target is gone.
 */
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { StickerPanel } from '@/features/stickers/entry'
import { useI18n } from '@/i18n/i18n'
import { onTextDraftsChange, readDraft } from '@/lib/drafts/texts'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { useStore } from '@/lib/store'
import { plainText, quotePlain } from '@/lib/text/rich'
import { useMessenger } from '@/providers/messenger/context'
import { useEscapeSteps } from '@/router/back'
import { useCaret } from '@/ui/chat/useCaret'
import { ComposerContext } from '@/ui/composer/bars'
import { Composer } from '@/ui/composer/Composer'
import type { ComposerHandle } from '@/ui/composer/composer-props'
import css from './CommentsView.module.css'
import type { Thread } from './use-thread'
import {
  begunAt,
  cameThrough,
  editCameThrough,
  emptyField,
  fieldKey,
  latestOf,
  noteNewWords,
  quoteOf,
  takeUpLeft,
} from './writing'

export type WritingHandle = { focus(): void; add(emoji: string): void }

const ANYWHERE = { pack: null }

/**
 * Without a source the words are treated as somebody else's.
 */
const inQuotes = (words: string, source?: Pick<MessageView, 'body' | 'mine'>) =>
  `“${shownText(quotePlain(words, source?.body ?? ''), source?.mine ?? false)}”`

/** The field shows the edited comment's words, and afterwards again what had been typed before. */
function useField(postId: string) {
  const api = useMessenger()
  const field = useRef<ComposerHandle>(null)
  const begun = begunAt(postId)
  const { editing } = useStore(begun)
  // The effect below depends on the id alone. Depending on the whole object would run it again,
  // and reset the text, whenever the stored body changes.
  const editingId = editing?.id

  useEffect(() => void takeUpLeft(postId, () => field.current?.getText()), [postId])

  useLayoutEffect(() => {
    const restore = () => field.current?.setText(readDraft(fieldKey(postId)))
    // With no edit under way the field follows the stored draft, for instance when words are given
    // back after a failed send.
    if (!editingId) return onTextDraftsChange(restore)
    // Taken when the edit starts, so the cleanup can tell whether the same account is still in use
    // before it stores anything.
    const stillMine = accountScope(api)
    // Read from the store, as the value from the render isn't a dependency. An edit that was left
    // earlier brings its changed words along here.
    const { body } = begun.get().editing!
    field.current?.setText(body)
    field.current?.focus()
    noteNewWords(postId, body)
    return () => {
      // The state is read anew: after saving or cancelling, its edit is null or another one, and
      // the typed text is not put back into it.
      const { editing, ...rest } = begun.get()
      const body = field.current?.getText()
      // The screen is left: the edit goes on when somebody comes back.
      if (editing?.id === editingId && body !== undefined && stillMine())
        begun.set({ ...rest, editing: { ...editing, body } })
      // Comes after the field has been read, since it overwrites the edited words with the draft.
      restore()
    }
  }, [api, begun, postId, editingId])
  return field
}

type Props = {
  ref: Ref<WritingHandle>
  postId: string
  post?: MessageView
  thread: Thread
  embedded: boolean
  /** The reactions of a comment are open, and go first when Escape is pressed. */
  picked: boolean
  onUnpick: () => void
  onSent: () => void
  onClose?: () => void
}

/** Where one writes under a post, and what stands over it. */
export function Writing({ ref, postId, post, thread, embedded, picked, onUnpick, onSent, onClose }: Props) {
  const { text } = useI18n()
  const { comments: words } = text
  const { comments, send, edit } = thread
  const begun = begunAt(postId)
  const { editing, reply: taken, quote } = useStore(begun)
  const reply = taken && latestOf(taken, comments)
  const field = useField(postId)
  const box = useRef<HTMLDivElement>(null)
  useCaret({ composer: field })
  const [stickers, showStickers] = useState(false)
  const [saving, setSaving] = useState(false)
  // Derived from both, so an edit hides the panel in the same render.
  const stickersOpen = stickers && !editing
  const quoted = quoteOf({ editing, reply, quote }, postId)
  useImperativeHandle(
    ref,
    () => ({
      focus: () => field.current?.focus(),
      add(emoji) {
        const typed = field.current?.getText()
        // A space goes between a word and the emoji: “Hi” becomes “Hi 👍”. An empty field, or one
        // that ends in white space, gets the emoji alone.
        field.current?.insertEmoji(typed && !/\s$/.test(typed) ? ` ${emoji}` : emoji)
      },
    }),
    [field],
  )

  useEffect(() => {
    // Checked with each new list, since a comment may turn up there although its sending seemed to
    // fail. While no list is loaded there is nothing to compare with.
    if (comments && cameThrough(postId, comments)) emptyField(postId)
  }, [comments, postId])

  // Only the edit is dropped, so a reply or quote kept beside it stays.
  const endEdit = () => begun.set({ ...begun.get(), editing: null })
  useEffect(() => {
    if (comments && editing && editCameThrough(postId, comments)) begun.set({ ...begun.get(), editing: null })
  }, [begun, comments, editing, postId])
  const endReply = () => begun.set({ ...begun.get(), reply: null, quote: null })
  // Something was being answered, but the current list no longer yields it. The effect below then
  // clears the quote too, as it belonged to that comment.
  const isGone = taken !== null && reply === null
  useEffect(() => {
    if (isGone) begun.set({ ...begun.get(), reply: null, quote: null })
  }, [isGone, begun])
  // Each step tells whether it had something to undo.
  const step = (open: boolean, undo: () => void) => () => {
    if (open) undo()
    return open
  }
  // Innermost first: open reactions, the stickers, the edit, the reply or quote, and last the view
  // itself. Putting the view earlier would close it over unfinished work.
  useEscapeSteps(
    [
      step(picked, onUnpick),
      step(stickersOpen, () => showStickers(false)),
      step(editing !== null, endEdit),
      step(reply !== null || quoted !== null, endReply),
      step(onClose !== undefined, () => onClose?.()),
    ],
    picked || (embedded && onClose !== undefined),
    box,
  )

  async function save(typed: string) {
    // A second press while saving is ignored, and so is an edit with nothing but white space.
    if (!editing || saving || !typed.trim()) return
    setSaving(true)
    const saved = await edit(editing, typed)
    setSaving(false)
    // During the wait the person may have cancelled or begun to edit another comment. Only the
    // edit that was saved is ended, and a failed one stays open with its words.
    if (saved && begun.get().editing?.id === editing.id) endEdit()
  }
  function submit(typed: string) {
    if (editing) return void save(typed)
    if (!typed.trim()) return
    // Not awaited, but it runs up to its first await at once. The reply and quote are thus taken
    // from the store before the field is emptied.
    void send(typed)
    field.current?.setText('')
    onSent()
  }

  return (
    <div ref={box} className={css.writing}>
      {editing ? (
        <Context title={words.editingTitle} body={plainText(editing.body)} icon="pencil" onCancel={endEdit} />
      ) : reply ? (
        <Context
          title={words.replyTo.replace('{name}', () => reply.authorName)}
          body={quoted ? inQuotes(quoted, reply) : shownText(plainText(reply.body), reply.mine)}
          icon="arrow-undo"
          onCancel={endReply}
        />
      ) : (
        quoted && (
          <Context
            title={words.quotePost}
            body={inQuotes(quoted, post)}
            icon="arrow-undo"
            onCancel={endReply}
          />
        )
      )}
      <Composer
        ref={field}
        chatId={fieldKey(postId)}
        pad={0}
        edge={0}
        placeholder={words.placeholder}
        sendLabel={editing ? words.save : words.send}
        editing={editing !== null}
        sending={saving}
        onSubmit={submit}
        onText={editing ? words => noteNewWords(postId, words) : undefined}
        stickersOpen={stickersOpen}
        onInputFocus={() => showStickers(false)}
        onStickers={
          editing
            ? undefined
            : () => {
                haptics.select()
                // An on-screen keyboard would take the panel's place.
                if (field.current?.has(document.activeElement)) (document.activeElement as HTMLElement).blur()
                showStickers(!stickers)
              }
        }
      />
      {stickersOpen && (
        <StickerPanel
          bottom={0}
          open={ANYWHERE}
          onClose={() => showStickers(false)}
          onEmoji={emoji => field.current?.insertEmoji(emoji)}
          onPick={sticker => {
            showStickers(false)
            // The text is empty because the sticker's id says it all. Words already typed stay in
            // the field.
            void send('', sticker)
            onSent()
          }}
        />
      )}
    </div>
  )
}

type ContextProps = { title: string; body: string; icon: 'pencil' | 'arrow-undo'; onCancel: () => void }

/**
 * A press on the bar does the same as its cancel button, so both carry one label, such as “Cancel:
 * Editing”.
 */
function Context(props: ContextProps) {
  const { cancel } = useI18n().text.common
  const label = `${cancel}: ${props.title}`
  return (
    <ComposerContext {...props} edge={0} cancelLabel={label} onPress={props.onCancel} pressLabel={label} />
  )
}
