/*
 * Draws what stands above a message's content: sender, stickers, comment, origin and quote, each
 * only if the message has it. hasHeader answers beforehand whether there is any of it; Content
 * uses that to leave Header out and to tell Media that it is at the top. The two must agree: a
 * part added to Header needs its condition in hasHeader as well, or it won't appear by itself.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isForwarded } from '@/lib/media-kinds/origin'
import type { MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { usePalette } from '@/theme/provider'
import { nameTone } from '@/theme/tokens'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { RichText } from '@/ui/text/RichText'
import type { BubbleProps } from './bubble-props'
import css from './Header.module.css'
import { ReplyQuote } from './ReplyQuote'
import { StickerBubble } from './StickerBubble'

/**
 * Fields that call for a header by being there; null and undefined both count as absent.
 */
const PROVENANCE: (keyof MessageView)[] = ['stickers', 'forwardComment', 'imported', 'viaBot', 'replyToId']

/** Whether anything stands above a message's photo or words. */
export const hasHeader = ({ headed, message }: BubbleProps) =>
  headed || isForwarded(message) || PROVENANCE.some(field => message[field] != null)

/** Who wrote a message, where it came from and what it answers. `filled`: in one's own bubble. */
export function Header({ filled, ...props }: BubbleProps & { filled: boolean }) {
  // `props` keeps everything but `filled`, which is why ReplyQuote is given it again. A missing
  // handler doesn't hide a part, it only makes it impossible to press.
  const { message, headed, onOpenAuthor, onOpenForward, onLink, onTag, onMention } = props
  const { text, fill } = useI18n()
  // The length of `stickers` is tested with a ternary because React would print the 0 of an empty
  // list after `&&`.
  const { stickers, forwardComment, imported, viaBot, replyToId } = message
  return (
    <>
      {headed && <SenderName message={message} onPress={onOpenAuthor} />}
      {stickers?.length ? <StickerSet ids={stickers} onPress={props.onOpenStickers} /> : null}
      {forwardComment && (
        <div className={css.comment}>
          <RichText
            className={css.words}
            body={shownText(forwardComment, message.mine)}
            onFill={filled}
            {...{ onLink, onTag, onMention }}
          />
        </div>
      )}
      {isForwarded(message) && <ForwardedFrom message={message} filled={filled} onPress={onOpenForward} />}
      {imported && (
        <Note>
          {fill(text.chatImport.note, { name: imported.source === 'telegram' ? 'Telegram' : 'WhatsApp' })}
        </Note>
      )}
      {viaBot && <Note upright>{fill(text.bots.via, { handle: viaBot })}</Note>}
      {replyToId && <ReplyQuote {...props} filled={filled} />}
    </>
  )
}

/** A small line about the message. */
export const Note = ({ upright, children }: { upright?: boolean; children: ReactNode }) => (
  <Txt className={upright ? css.note : `${css.note} ${css.italic}`} variant="caption" tone="muted">
    {children}
  </Txt>
)

function SenderName({ message, onPress }: { message: MessageView; onPress?: () => void }) {
  const { scheme } = usePalette()
  const { senderNameColor, senderColor, senderName } = message
  // The chosen name colour is fitted to the light or dark scheme; if that yields none,
  // `senderColor` is used as it is.
  const color = nameTone(senderNameColor, scheme) ?? senderColor
  return (
    <Pressable className={css.sender} style={{ color }} disabled={!onPress} onPress={onPress}>
      {senderName}
    </Pressable>
  )
}

/**
 * Shows the first sticker and how many more there are: three ids give '+2', one gives no number.
 * `ids` mustn't be empty, which Header checks before.
 */
function StickerSet({ ids, onPress }: { ids: string[]; onPress?: () => void }) {
  const { chat } = useI18n().text
  return (
    <Pressable
      className={css.stickers}
      accessibilityLabel={chat.stickers}
      disabled={!onPress}
      onPress={onPress}
    >
      <StickerBubble id={ids[0]!} size={34} />
      {ids.length > 1 && `+${ids.length - 1}`}
      <Icon name="expand-outline" size={16} />
    </Pressable>
  )
}

type ForwardProps = { message: MessageView; filled: boolean; onPress?: () => void }

function ForwardedFrom({ message, filled, onPress }: ForwardProps) {
  const { text, fill } = useI18n()
  const { scheme } = usePalette()
  const { forwardedName, forwardedNameColor } = message
  // `filled` goes along because the name may stand on one's own filled bubble. There is no second
  // colour to fall back on: without a tone the line is plain text.
  const color = nameTone(forwardedNameColor, scheme, filled)
  // Cut at the placeholder so that the name can be an element of its own wherever a language puts
  // it: 'From {name}' gives 'From ' and ''. Only the first two pieces are used, so the text may
  // hold the placeholder once.
  const [before, after] = text.chat.forwardedFrom.split('{name}')
  // `bdi` keeps a name written in the other direction from reordering the words around it. An
  // empty or missing name takes the second branch, where the text for a vanished author fills the
  // gap.
  const line =
    color && forwardedName ? (
      <>
        {before}
        <bdi className={css.forwardedName} style={{ color }}>
          {forwardedName}
        </bdi>
        {after}
      </>
    ) : (
      fill(text.chat.forwardedFrom, { name: forwardedName || text.chat.forwardedGone })
    )
  // Without a handler it is a bare note and not a disabled link, so no link is announced that
  // leads nowhere.
  if (!onPress) return <Note>{line}</Note>
  return (
    <Pressable className={css.forward} accessibilityRole="link" onPress={onPress}>
      <Note>{line}</Note>
    </Pressable>
  )
}
