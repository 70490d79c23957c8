/*
 * Lays out the small parts of the kit side by side, in the variants that are easy to break: tones,
 * sizes, loading, disabled and empty. Two pieces of state tie them together. One counter takes the
 * presses of the buttons, and one query feeds both search fields. The rest is fixed props, so a
 * difference between neighbours comes from the props alone.
 */
import { useState } from 'react'
import { Avatar } from '@/ui/kit/Avatar'
import { AdultBadge, Badge } from '@/ui/kit/Badge'
import { Card, Divider, SectionLabel } from '@/ui/kit/Blocks'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton, type IconButtonTone } from '@/ui/kit/IconButton'
import { Notice } from '@/ui/kit/Notice'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { ScreenHeader } from '@/ui/kit/ScreenHeader'
import { SearchField } from '@/ui/kit/SearchField'
import { ComingRows, RowSkeleton, Skeleton } from '@/ui/kit/Skeleton'
import css from './panel.module.css'

export const title = 'Avatars, buttons, fields and placeholders'

/**
 * The type rejects a tone that IconButton doesn't know, but it won't notice one that is missing
 * from this list.
 */
const tones: IconButtonTone[] = ['surface', 'brand', 'accent', 'danger', 'ghost', 'ink', 'plain', 'glass']
/**
 * A picture that needs no request. The SVG must be encoded because a bare # in its colours would
 * start the fragment of the address and cut the image off there.
 */
const picture =
  'data:image/svg+xml,' +
  encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><rect width="2" height="2" fill="#fb4"/><circle cx="1" cy="1" r=".6" fill="#b3f"/></svg>',
  )

export default function AvatarsButtons() {
  // Shared by both search fields, so typing in one changes the other, and the flat variant can be
  // compared with the same text.
  const [query, setQuery] = useState('Anna')
  const [presses, setPresses] = useState(0)
  // The loading and the disabled button get this handler too, so the count on the page gives away
  // a press that they let through.
  const press = () => setPresses(presses + 1)
  // Neighbours are chosen to differ in little: the first two avatars share label, colour and dot,
  // and only the second has a picture. One avatar is both saved and group, which shows how the two
  // flags combine. The badges include 0 and the step from 99 to 100, where a count gains a digit.
  // One icon button has no onPress at all.
  return (
    <div className={css.column}>
      <ScreenHeader
        title="Chats"
        right={<IconButton icon="add" accessibilityLabel="Add" onPress={press} />}
      />
      <div className={css.row}>
        <Avatar label="AK" color="#1B6EF3" online />
        <Avatar label="AK" color="#1B6EF3" url={picture} online />
        <Avatar label="G" color="#12B0A0" group />
        <Avatar label="C" color="#E0603C" channel />
        <Avatar label="S" color="#8B5CF6" saved group />
        <Avatar label="R" color="#E5397C" size={34} online ring />
      </div>
      <div className={css.row}>
        {tones.map(tone => (
          <IconButton key={tone} icon="call" tone={tone} accessibilityLabel={tone} onPress={press} />
        ))}
        <IconButton icon="call" accessibilityLabel="nothing to press" />
      </div>
      <div className={css.row}>
        <Badge count={0} />
        <Badge count={7} />
        <Badge count={99} tone="muted" />
        <Badge count={100} tone="accent" />
        <AdultBadge label="18+" />
        <span>Presses: {presses}</span>
      </div>
      <PrimaryButton label="Start a chat" icon="chatbubbles" onPress={press} />
      <PrimaryButton label="Delete everything" tone="danger" onPress={press} />
      <PrimaryButton label="Loading" loading onPress={press} />
      <PrimaryButton label="Not yet" disabled onPress={press} />
      <SearchField value={query} onChangeText={setQuery} placeholder="Search" />
      <SearchField value={query} onChangeText={setQuery} placeholder="Search" flat />
      <Notice icon="cloud-offline-outline">Waiting for the network</Notice>
      <Notice icon="alert-circle" tone="danger">
        Nobody can write here
      </Notice>
      <SectionLabel>A caption over a block</SectionLabel>
      <Card>
        A card
        <Divider inset={20} />
        with a hairline
      </Card>
      <Skeleton width={200} />
      <RowSkeleton />
      <RowSkeleton size={40} slot={52} />
      <ComingRows />
      <EmptyState
        icon="compass-outline"
        title="Nothing here yet"
        copy="Channels that you follow will show their posts here."
        action={{ label: 'Find channels', onPress: press }}
        secondary={{ label: 'Not now', onPress: press }}
      />
    </div>
  )
}
