/*
 * Sends a note or a sheet to a channel, with a preview of the post above the choice of channel and
 * of what that choice is remembered for. The post is built once for both the preview and the
 * sending, from the stored body of the document. Picks stay in local state until the button is
 * pressed; then the binding is written, the items are handed to `keepShared`, and the route
 * changes to the chat, which gets the result of `armShare` as a parameter.
 */
import { useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { armShare, keepShared } from '@/lib/hand-off/shared'
import { haptics } from '@/lib/haptics'
import { stripBidi } from '@/lib/text/safety'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { Card, SectionLabel } from '@/ui/kit/Blocks'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { avatarInset, ROW_PAD } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useFirstOrder } from '@/ui/kit/useFirstOrder'
import { RichText } from '@/ui/text/RichText'
import { readDoc } from '../docs/bodies'
import { useSpaceSnapshot } from '../docs/store'
import { useSpaceOwner } from '../owner'
import { bindChannel, boundChannel, type Scope } from './channels'
import css from './PublishScreen.module.css'
import { postItems, postOf, type SpacePost } from './posts'

const AVATAR = 36

export function PublishScreen() {
  const owner = useSpaceOwner()
  const { id, sheet } = useParams()
  // A missing or unreadable page counts as 0; one beyond the last is dealt with in `sheetAsPost`.
  const props = { owner, id: textOf(id), page: Number(textOf(sheet)) || 0 }
  // The key makes another owner or document start with fresh state. Otherwise the channel picked
  // for one would still be chosen for the next.
  return <Publish key={`${owner} ${props.id}`} {...props} />
}

type Props = { owner: string; id: string /** The one of a sheet that is shown. */; page: number }

function Publish({ owner, id, page }: Props) {
  const { text, fill, locale } = useI18n()
  const { space } = text
  const { docs, folders } = useSpaceSnapshot(owner)
  const doc = docs.find(each => each.id === id)
  const folder = folders.find(each => each.id === doc?.folderId)
  // The folder's id comes from the folder found, not from the document. If the folder is no longer
  // in the list, neither its binding nor its row is used.
  const place = { id, folderId: folder?.id }
  const { items, loading, error, refresh } = useConversations()
  // A channel that doesn't say whether one can post in it is offered too; an explicit false takes
  // it out.
  const channels = useFirstOrder(items.filter(({ kind, canPost }) => kind === 'channel' && canPost !== false))
  // Read once, on opening. `publish` needs to know which binding was in force then, whatever has
  // been tapped since.
  const [bound] = useState(() => boundChannel(owner, place))
  const [picked, pick] = useState<string | null>(null)
  // Starts at the level where the channel was found, so publishing again without a change writes
  // the same binding once more.
  const [scope, setScope] = useState<Scope | 'none'>(bound?.scope ?? 'doc')
  const title = doc?.title ?? ''
  // Tapping a channel or a scope leaves these inputs alone, so neither the body is read nor the
  // table evaluated again for it.
  const post = useMemo(() => {
    const more = (n: number) => stripBidi(fill(space.publishMoreRows, { n }))
    return postOf(readDoc(owner, id), { title, page, locale, more })
  }, [owner, id, title, page, locale, fill, space])

  const byId = (chat?: string | null) => channels.find(channel => channel.id === chat)
  const remembered = byId(bound?.chat)
  // A tap goes first, then the remembered channel if it is still among those listed, then a
  // channel that is the only one. With several and none of them known, nothing is chosen and the
  // button stays disabled.
  const chosen = byId(picked) ?? remembered ?? (channels.length === 1 ? channels[0] : undefined)

  function publish() {
    if (!chosen || !post) return
    // Choosing to remember nothing removes just the binding that was found on opening. If that was
    // the folder's and there is one for the whole space too, the space's channel is suggested next
    // time.
    if (scope !== 'none') bindChannel(owner, scope, place, chosen.id)
    else if (bound) bindChannel(owner, bound.scope, place, null)
    // Kept before the route changes, so the items are there when the chat opens. Only here are the
    // photos' addresses and the workbook made.
    keepShared(postItems(post))
    router.replace({ pathname: '/chat/[id]', params: { id: chosen.id, share: armShare() } })
  }

  // The folder's row appears only for a document in a folder. `boundChannel` gives that scope only
  // when it gets a folder's id, so on opening the checked scope has a row.
  const scopes: [scope: Scope | 'none', title: string][] = [
    ['doc', doc?.kind === 'sheet' ? space.rememberSheet : space.rememberNote],
    ...(folder ? [['folder', fill(space.rememberFolder, { folder: folder.name })] as [Scope, string]] : []),
    ['space', space.rememberSpace],
    ['none', space.rememberNone],
  ]
  return (
    <Screen
      title={space.publish}
      foot={
        channels.length > 0 && (
          <PrimaryButton
            icon="megaphone"
            label={chosen ? fill(space.publishTo, { channel: chosen.title }) : space.publishPick}
            disabled={!chosen || !post}
            onPress={publish}
          />
        )
      }
    >
      <Preview post={post} />
      {channels.length ? (
        <>
          <ListGroup header={space.publishWhere} inset={avatarInset(AVATAR)}>
            {channels.map(channel => (
              <ListRow
                key={channel.id}
                left={
                  <ListAvatar size={AVATAR}>
                    <ChatAvatar chat={channel} size={AVATAR} />
                  </ListAvatar>
                }
                title={channel.title}
                subtitle={channel === remembered && space.publishRemembered}
                checked={channel === chosen}
                accessibilityRole="radio"
                onPress={() => {
                  haptics.select()
                  // Nothing is stored yet: leaving the screen now keeps the old binding.
                  pick(channel.id)
                }}
              />
            ))}
          </ListGroup>
          <ListGroup header={space.publishRemember} footer={space.publishRememberFooter} inset={ROW_PAD}>
            {scopes.map(([each, title]) => (
              <ListRow
                key={each}
                title={title}
                checked={scope === each}
                accessibilityRole="radio"
                onPress={() => setScope(each)}
              />
            ))}
          </ListGroup>
        </>
      ) : loading ? (
        <Loading />
      ) : error ? (
        <Failed error={error} onRetry={() => void refresh()} />
      ) : (
        <EmptyState
          icon="megaphone-outline"
          title={space.publishNoChannels}
          copy={space.publishNoChannelsCopy}
          action={{ label: space.publishNewChannel, onPress: () => router.push('/new-channel') }}
        />
      )}
    </Screen>
  )
}

/**
 * Shows the first message in full and merely counts the rest: with 3 texts, 2 more are announced.
 * The file is shown by name, without being made.
 */
function Preview({ post }: { post: SpacePost | null }) {
  const { text, fill } = useI18n()
  const { space } = text
  // With no post both lists are empty, so of the card only the line for an empty document is left.
  const { photos = [], texts = [] } = post ?? {}
  return (
    <div>
      <SectionLabel>{space.publishPreview}</SectionLabel>
      <div className={css.preview}>
        <Card>
          {photos.length > 0 && (
            <Txt variant="calloutStrong" tone="muted">
              {fill(space.publishPhotos, { n: photos.length })}
            </Txt>
          )}
          {texts[0] && <RichText body={texts[0]} tagColor="var(--brand)" />}
          {texts.length > 1 && (
            <Txt variant="callout" tone="muted">
              {fill(space.publishMoreMessages, { n: texts.length - 1 })}
            </Txt>
          )}
          {post?.file && (
            <Txt className={css.file} variant="calloutStrong" tone="muted" numberOfLines={1}>
              {post.file.name}
            </Txt>
          )}
          {!post && <Txt tone="muted">{space.publishEmpty}</Txt>}
        </Card>
      </div>
    </div>
  )
}
