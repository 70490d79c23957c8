/*
 * Takes files dropped on or pasted into a chat and passes them to addFiles, and shows a hint while
 * files hover. It listens only as long as this place is in front, uncovered and able to take a
 * message. The hint is placed once, over the chat area or the window.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { filesHover, receiveFiles } from '@/lib/media/drops'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { useBody } from '@/ui/chat/chat-body'
import { useUncovered } from '@/ui/kit/modal-stack'
import { addFiles } from './adding'
import css from './DropHint.module.css'
import { typeOf } from './picked'
import { useStaged } from './staged'

/** Files that are dropped or pasted. One stands in the chat and one in its album: what lies over them takes none. */
export function Drops() {
  const body = useBody()
  const focused = useFocused()
  const uncovered = useUncovered()
  const free = body.use(
    ({ canCompose, covered, view, layers }) =>
      canCompose && !covered && !['missing', 'topics', 'join'].includes(view) && !layers.has('recording'),
  )
  const on = focused && uncovered && free
  // Files that come beside text are taken only if they are images; on their own any type will do.
  // Empty files are left out in both cases.
  const take = useEffectEvent((files: File[], how: 'files' | 'besideText') => {
    const isMeant = (file: File) => file.size > 0 && (how === 'files' || typeOf(file).startsWith('image/'))
    addFiles(body, files.filter(isMeant))
  })
  // Subscribes when the place becomes free and lets go when it no longer is. The effect event
  // supplies the current chat in between.
  useEffect(() => (on ? receiveFiles((files, how) => take(files, how)) : undefined), [on])
  const hover = useStore(filesHover)
  return on && hover && <DropHint />
}

const MARGIN = 8
/**
 * The chat must exceed this in both directions; at exactly 120 pixels the window is used.
 */
const SMALLEST = 120

/** Over the chat, or over the window where the chat has no room for it. */
function DropHint() {
  const { chat } = useI18n().text
  const body = useBody()
  // Files already waiting in this chat change the wording from sending to adding.
  const adding = useStaged(body.chatKey).length > 0
  const hint = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = hint.current!
    const chatArea = element.closest('main')?.getBoundingClientRect()
    const fits = chatArea && chatArea.width > SMALLEST && chatArea.height > SMALLEST
    // The window is inset by 4 on each side and then by the margin: 800 pixels become 792, and the
    // hint is 776 wide, starting at 12.
    const { x, y, width, height } = fits ? chatArea : new DOMRect(4, 4, innerWidth - 8, innerHeight - 8)
    Object.assign(element.style, {
      left: `${x + MARGIN}px`,
      top: `${y + MARGIN}px`,
      width: `${width - 2 * MARGIN}px`,
      height: `${height - 2 * MARGIN}px`,
    })
    // Above an open sheet.
    element.showPopover?.()
  }, [])
  return (
    <div ref={hint} className={css.hint} popover="manual" aria-hidden>
      {adding ? chat.dropAddHint : chat.dropHint}
    </div>
  )
}
