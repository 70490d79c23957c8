import { memo, type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { sameData } from '@/lib/messenger/same-fields'
import { holdPaneHost, openPaneFile, setPaneFocusHandler, usePaneFile } from '@/lib/pane-host'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'
import { useCloseOnBack } from '@/router/back'
import { BesideContext, FocusContext, useFocused, useStillHere } from '@/router/router'
import { ChatView } from '@/ui/chat/lazy'
import { PaneBoundary } from '@/ui/crash/boundaries'
import { EmptyState } from '@/ui/kit/EmptyState'
import { chatKeyOf, closeChat, type Pane } from './pane'
import css from './RightPane.module.css'
import type { PaneSlots } from './slots'

type Props = {
  pane: Pane
  change: (next: (pane: Pane) => Pane) => void
  slots: PaneSlots
  /** Stands there while nothing is open. */
  invites: Parameters<typeof EmptyState>[0]
  /** Opens a conversation that may not be in the list yet. */
  onOpen: (conversationId: string, focus?: string) => void
  onOpenTrack: (conversationId: string, topic?: string) => void
  /** The person has just joined what was previewed, which opens now. */
  onSubscribed?: (conversationId: string) => void
}

/** Files open here while the person has the chats in front, and profiles can show a message in its chat. */
function usePaneHost({ pane, change, slots, onOpen }: Props) {
  const focused = useFocused()
  const hosts = focused && Boolean(slots.FileView)
  useEffect(() => (hosts ? holdPaneHost() : undefined), [hosts])

  const id = pane.chat?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: another chat closes the file of the last one
  useEffect(() => openPaneFile(null), [id])

  const looking = focused && pane.identity !== null
  useEffect(() => {
    if (!looking) return
    setPaneFocusHandler((conversationId, messageId) => {
      openPaneFile(null)
      change(now => ({ ...now, identity: null }))
      onOpen(conversationId, messageId)
    })
    return () => setPaneFocusHandler(null)
  }, [looking, change, onOpen])
}

/** Lies over the chat: the keyboard is in it from the first picture on, and after it back where it was. */
function Over({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  useCloseOnBack(true, onClose)
  const [before] = useState(() => document.activeElement)
  useLayoutEffect(() => {
    if (before instanceof HTMLElement) before.blur()
  }, [before])
  useEffect(
    () => () => {
      if (before instanceof HTMLElement && document.activeElement === document.body)
        before.focus({ preventScroll: true })
    },
    [before],
  )
  return <div className={css.over}>{children}</div>
}

type LookProps = Pick<Props, 'onOpen' | 'onSubscribed'> & {
  View: NonNullable<PaneSlots['ChannelPreview']>
  handle: string
  onClose: () => void
}

/** A look into a channel. Whoever joins and opens something else before the answer comes stays there. */
function Look({ View, handle, onClose, onOpen, onSubscribed }: LookProps) {
  const { refresh } = useChatListActions()
  const stillHere = useStillHere()
  function open(id: string) {
    onSubscribed?.(id)
    if (stillHere()) onOpen(id)
    else void refresh()
  }
  return <View handle={handle} embedded onClose={onClose} onSubscribed={open} />
}

/** What stands beside the list in a window that has room for both. Each change of the list would draw it again. */
export const RightPane = memo(function RightPane(props: Props) {
  const { pane, change, slots, invites, onOpen, onOpenTrack, onSubscribed } = props
  const { chat, preview, comments, identity } = pane
  const { ChannelPreview, CommentsView, AboutView, PersonView, FileView } = slots
  const file = usePaneFile()
  usePaneHost(props)

  const Profile = identity?.kind === 'about' ? AboutView : PersonView
  const covered = Boolean(comments || identity || file)
  const focused = useFocused()
  const close = () => change(closeChat)
  const closeComments = () => change(now => ({ ...now, comments: null }))
  const closeProfile = () => change(now => ({ ...now, identity: null }))
  const closeFile = () => openPaneFile(null)
  return (
    <BesideContext value>
      <div className={css.pane} data-pane>
        {chat ? (
          <PaneBoundary key={chatKeyOf(pane)}>
            <div className={css.content} inert={covered}>
              {/* As under another screen: what arrives there is not read, and what plays or records ends. */}
              <FocusContext value={focused && !covered}>
                <ChatView
                  id={chat.id}
                  topic={chat.topic}
                  focus={chat.focus}
                  embedded
                  covered={covered}
                  onOpenComments={CommentsView && (post => change(now => ({ ...now, comments: post })))}
                  onOpenIdentity={
                    AboutView && PersonView && (who => change(now => ({ ...now, identity: who })))
                  }
                  onMoved={place => change(now => ({ ...now, place }))}
                  onOpenTrack={onOpenTrack}
                  onClose={close}
                />
              </FocusContext>
            </div>
          </PaneBoundary>
        ) : preview && ChannelPreview ? (
          <PaneBoundary key={preview}>
            <Look
              View={ChannelPreview}
              handle={preview}
              onClose={close}
              onOpen={onOpen}
              onSubscribed={onSubscribed}
            />
          </PaneBoundary>
        ) : (
          <main className={css.pick}>
            <EmptyState {...invites} />
          </main>
        )}
        {chat && comments && CommentsView && (
          <Over onClose={closeComments}>
            <PaneBoundary key={`comments|${comments.id}`} onClose={closeComments}>
              <CommentsView
                id={comments.id}
                post={comments}
                conversationId={chat.id}
                embedded
                onClose={closeComments}
              />
            </PaneBoundary>
          </Over>
        )}
        {chat && identity && Profile && (
          <Over onClose={closeProfile}>
            <PaneBoundary key={`id|${identity.kind}|${identity.id}`} onClose={closeProfile}>
              <Profile paneId={identity.id} onClose={closeProfile} />
            </PaneBoundary>
          </Over>
        )}
        {file && FileView && (
          <Over onClose={closeFile}>
            <PaneBoundary key={`file|${file}`} onClose={closeFile}>
              <FileView paneKey={file} onClose={closeFile} />
            </PaneBoundary>
          </Over>
        )}
      </div>
    </BesideContext>
  )
}, sameData)
