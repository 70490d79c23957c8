/*
 * Puts together the screen of a post's comments: the post, the rows, the writing bar or the reason
 * why it is closed, and the menus. `useThread` supplies the comments and the ways to change them,
 * while this view holds what is open: the reaction bar, a menu, the picker or a photo. Rows report
 * an id, `now` finds the comment for it, and the action runs on what the list holds. A reply goes
 * through the store of `begunAt`, which the view also reads to learn whether an edit is under way.
 * Each sent comment raises a counter that makes the list scroll to its end.
 */
import { use, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { PhotoViewer } from '@/features/photos/entry'
import { ReactionPicker } from '@/features/stickers/entry'
import { useI18n } from '@/i18n/i18n'
import { errorText, isNetworkError } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { photosOf } from '@/lib/media-kinds/photos'
import { type Comment, MOST_COMMENTS } from '@/lib/messenger/areas/comments'
import { isGuarded } from '@/lib/messenger/cache/privacies'
import type { MessageView } from '@/lib/messenger/records/message'
import { isFrozen } from '@/lib/messenger/rights'
import { useStore } from '@/lib/store'
import { ClosedBar } from '@/ui/chat/ClosedBar'
import { ScreenGuard } from '@/ui/chat/Guard'
import { ProtectedTexts } from '@/ui/chat/Protected'
import { usePrivacy } from '@/ui/chat/usePrivacy'
import type { CommentsProps } from '@/ui/chat-list/slots'
import { useConversation } from '@/ui/conversation/useConversation'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { ScrollerContext } from '@/ui/kit/ScrollColumn'
import { Loading } from '@/ui/kit/states'
import { TabStop } from '@/ui/kit/TabStop'
import { useSteady } from '@/ui/kit/useSteady'
import { CommentRow } from './CommentRow'
import css from './CommentsView.module.css'
import { keyOf } from './changes'
import { Menus, type Opened } from './Menus'
import { PostCard } from './PostCard'
import { usePost } from './use-post'
import { useThread } from './use-thread'
import { Writing, type WritingHandle } from './Writing'
import { begunAt } from './writing'

/** Frames. */
const SETTLES = 10
/**
 * Pixels from the end that still count as being there.
 */
const AT_END = 80
const STARTERS = ['🔥', '❤️', '😂', '👏', '🤔', '💯']

/** What is said under a post, live, and where one says something. Another post is another view. */
export const CommentsView = (props: CommentsProps) => <View key={props.id} {...props} />

/**
 * Its state belongs to one post. The key set above throws it away when the id changes, so no open
 * menu or picked comment is carried over to another post.
 */
function View({ id, post: given, conversationId, embedded = false, onClose }: CommentsProps) {
  const { comments: words, about } = useI18n().text
  const { post, gone } = usePost(id, conversationId, given)
  const thread = useThread(id)
  const { comments, loading, error, reload, react } = thread
  const privacy = usePrivacy(conversationId)
  const closed = useClosed(id, post, conversationId)
  // Without a conversation there is no privacy setting to apply, so nothing is guarded.
  const guarded = conversationId !== undefined && isGuarded(privacy)
  const writing = useRef<WritingHandle>(null)
  // At most one row has its reaction bar open, since a single id is kept.
  const [picked, pick] = useState<string | null>(null)
  const [reactingTo, reactTo] = useState<string | null>(null)
  const [opened, open] = useState<Opened | null>(null)
  const [photo, showPhoto] = useState<number | null>(null)
  // A counter and not a flag, so that each comment sent is a change that `End` can see.
  const [sent, noteSent] = useState(0)

  // An empty map while the comments are still null, so lookups need no check.
  const byId = useMemo(() => new Map(comments?.map(comment => [comment.id, comment])), [comments])
  // Each action closes the reaction bar first, even if the comment has gone from the list
  // meanwhile; in that case nothing else happens.
  const now = (commentId: string, run: (comment: Comment) => void) => {
    const comment = byId.get(commentId)
    pick(null)
    if (comment) run(comment)
  }
  // The rows are memoized, and a new object on each draw would redraw them all.
  const on = useSteady({
    hold(commentId: string) {
      haptics.tap()
      // A comment without `reactions` has nothing to put in a bar, so its menu opens instead.
      if (byId.get(commentId)?.reactions) pick(commentId)
      else on.menu(commentId)
    },
    menu: (commentId: string) => now(commentId, comment => open({ comment })),
    reply: (commentId: string) =>
      now(commentId, reply => {
        // A swipe can ask for a reply even where writing is closed. The bar is gone by then, but
        // no reply is begun.
        if (closed) return
        // Begins afresh: an edit under way and an earlier quote are both dropped.
        begunAt(id).set({ reply, quote: null, editing: null })
        writing.current?.focus()
      }),
    react: (commentId: string, emoji: string) => now(commentId, comment => react(comment, emoji)),
    moreReactions: (commentId: string) => now(commentId, () => reactTo(commentId)),
    closeBar: () => pick(null),
  })

  const photos = post ? photosOf(post) : []
  // Null keeps the viewer closed. The viewer itself stays mounted as long as the post has photos,
  // and the memo gives it the same album until the photo or the post changes.
  const album = useMemo(
    () => (photo === null || !post ? null : { photos: photosOf(post), index: photo }),
    [photo, post],
  )
  // The post has a menu only for its words: not for a sticker, a blank body or a guarded chat.
  const hasMenu = post && !post.sticker && Boolean(post.body.trim()) && !guarded
  // The post was read earlier; only where the list is cut does its count know more.
  const whole = comments !== null && comments.length < MOST_COMMENTS
  // With 12 comments loaded and a lower limit not reached, 12 is shown even if the post says 10.
  // While they are null, the post's own count stands in, or 0 without a post.
  const count = whole ? comments.length : Math.max(comments?.length ?? 0, post?.commentsCount ?? 0)
  // Has to stay below all the hooks, as `gone` can change between two draws.
  if (gone)
    return (
      <Screen title={words.title} onClose={onClose}>
        <EmptyState icon="chatbubbles-outline" title={about.missing} copy={about.missingCopy} />
      </Screen>
    )
  return (
    <>
      <Screen
        title={words.title}
        onClose={onClose}
        foot={
          closed ? (
            <ClosedBar icon="lock-closed-outline" words={closed} pad={0} edge={0} />
          ) : (
            <Writing
              ref={writing}
              postId={id}
              post={post}
              thread={thread}
              embedded={embedded}
              picked={picked !== null}
              onUnpick={() => pick(null)}
              onSent={() => noteSent(last => last + 1)}
              onClose={onClose}
            />
          )
        }
      >
        <TabStop className={css.list}>
          <ProtectedTexts on={guarded}>
            {post && (
              <PostCard
                post={post}
                count={count}
                onOpenPhoto={showPhoto}
                onMenu={
                  hasMenu
                    ? () => {
                        // Opens the same `Menus` as the rows do; the key in `opened` tells a post
                        // from a comment.
                        haptics.tap()
                        open({ post })
                      }
                    : undefined
                }
              />
            )}
            {comments?.map(comment => (
              <CommentRow
                key={keyOf(comment)}
                comment={comment}
                answered={byId.get(comment.replyTo ?? '')}
                postMine={post?.mine ?? false}
                postBody={post?.body ?? ''}
                picked={picked === comment.id}
                on={on}
              />
            ))}
          </ProtectedTexts>
          {loading && <Loading />}
          {!comments && error !== null && <Unread error={error} onRetry={reload} />}
          {comments?.length === 0 && (
            <Nobody onPick={closed ? undefined : emoji => writing.current?.add(emoji)} />
          )}
          <End sent={sent} />
        </TabStop>
        <Menus
          opened={opened}
          onClose={() => open(null)}
          thread={thread}
          postId={id}
          conversationId={conversationId}
          guarded={guarded}
          closed={closed !== null}
          onReply={on.reply}
          onFocus={() => writing.current?.focus()}
        />
        {reactingTo && (
          <ReactionPicker
            visible
            onClose={() => reactTo(null)}
            onPick={({ emoji }) => {
              // The picker closes before the reaction is sent. `reactingTo` still holds the id in
              // this closure, because setting the state doesn't change the value of the current
              // draw.
              reactTo(null)
              on.react(reactingTo, emoji)
            }}
          />
        )}
        {photos.length > 0 && <PhotoViewer album={album} locked={guarded} onClose={() => showPhoto(null)} />}
      </Screen>
      <ScreenGuard on={guarded} />
    </>
  )
}

/** Why nobody writes under the post, if so. What is being edited can still be saved. */
function useClosed(postId: string, post: MessageView | undefined, conversationId = ''): string | null {
  const { comments, dbErrors } = useI18n().text
  const { conversation } = useConversation(conversationId)
  // Follows only whether something is being edited, not what is being typed.
  const edits = useStore(begunAt(postId), ({ editing }) => editing !== null)
  // A frozen conversation comes first and closes the bar even during an edit.
  if (isFrozen(conversation)) return dbErrors.cannot_post
  // Either switch is enough, the conversation's or the post's. Null means that one may write.
  return (conversation?.commentsOff || post?.commentsOff) && !edits ? comments.closed : null
}

/** Comes into view when one has sent something, and never by itself. */
function End({ sent }: { sent: number }) {
  // Draws nothing, but has to be placed inside the scroller, since the context is read from there.
  const scroller = use(ScrollerContext)
  // `sent` starts at 0, so opening the view doesn't scroll. The cleanup that `toEnd` may return
  // stops a running scroll when the next comment is sent or the view goes away.
  useLayoutEffect(() => {
    const box = scroller?.current
    if (sent && box) return toEnd(box)
  }, [sent, scroller])

  // A keyboard, or what is answered, would cover the last comments.
  useEffect(() => {
    const box = scroller?.current
    if (!box) return
    // Keeps the height from before a resize, because the observer reports only afterwards. Say
    // 2000 of content, scrolled to 1400 in a box of 600: the distance is 0. Once a keyboard leaves
    // 300, the new height would give 300, more than the 80 allowed, and the list would no longer
    // count as at its end.
    let height = box.clientHeight
    const watch = new ResizeObserver(() => {
      const wasAtEnd = box.scrollHeight - box.scrollTop - height < AT_END
      height = box.clientHeight
      if (wasAtEnd) box.scrollTop = box.scrollHeight
    })
    watch.observe(box)
    return () => watch.disconnect()
  }, [scroller])
  return null
}

/**
 * Glides if the end is near and jumps if it is far. In a box 600 high, 250 away is near, while 400
 * is more than half the height and far.
 */
function toEnd(box: HTMLElement) {
  const { scrollHeight: top, scrollTop, clientHeight } = box
  const near = top - scrollTop - clientHeight < clientHeight / 2
  // With `data-still` on the root element there is no smooth scrolling, even when near.
  if (near && !('still' in document.documentElement.dataset)) {
    box.scrollTo({ top, behavior: 'smooth' })
    return
  }
  // Rows get their true heights only once they are near, and push the end away.
  let frames = SETTLES
  // Holds the latest frame request, so that the cleanup can cancel it.
  let next = 0
  // Reads `scrollHeight` anew on each run. It runs once at once and then in ten more frames, as
  // the count is tested before it is lowered.
  const follow = () => {
    box.scrollTo({ top: box.scrollHeight, behavior: 'instant' })
    if (frames--) next = requestAnimationFrame(follow)
  }
  follow()
  return () => cancelAnimationFrame(next)
}

/**
 * Shown only when no comments are there at all. If a list was loaded before the error, it stays
 * and this is left out.
 */
function Unread({ error, onRetry }: { error: unknown; onRetry: () => void }) {
  const { comments, common, crash } = useI18n().text
  return (
    <EmptyState
      icon={isNetworkError(error) ? 'cloud-offline' : 'alert-circle'}
      title={comments.loadFailed}
      copy={errorText(error, common.retry)}
      action={{ label: crash.again, onPress: onRetry }}
    />
  )
}

function Nobody({ onPick }: { onPick?: (emoji: string) => void }) {
  // Without `onPick`, where writing is closed, only the title remains: the copy and the emoji both
  // invite one to write.
  const { emptyTitle, emptyCopy } = useI18n().text.comments
  return (
    <div className={css.nobody}>
      <EmptyState icon="chatbubbles-outline" title={emptyTitle} copy={onPick && emptyCopy} />
      {onPick && (
        <div className={css.starters}>
          {STARTERS.map(emoji => (
            <Pressable
              key={emoji}
              className={css.starter}
              onPress={() => {
                // The emoji goes into the writing bar through its `add`; the press here doesn't
                // send it as a comment by itself.
                haptics.select()
                onPick(emoji)
              }}
            >
              {emoji}
            </Pressable>
          ))}
        </div>
      )}
    </div>
  )
}
