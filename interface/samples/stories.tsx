/*
 * Renders the story components against fixed data: the stack, drawer and row once for each entry
 * of `states`, then the composer and the player on demand. One `open` flag is shared by all the
 * stacks and drawers, so a press on one stack folds or unfolds them all. The two list rows paint
 * their pictures first and then fill the `photo` or `stories` state; setting that state back to
 * null puts the composer or the player away.
 */
import { useState } from 'react'
import type { StoryPhoto } from '@/features/stories/draft'
import { StoriesDrawer } from '@/features/stories/StoriesDrawer'
import { StoriesRow } from '@/features/stories/StoriesRow'
import { StoriesStack } from '@/features/stories/StoriesStack'
import { StoryComposer } from '@/features/stories/StoryComposer'
import { StoryPlayer } from '@/features/stories/StoryPlayer'
import type { StoryAuthor, StoryItem } from '@/lib/messenger/areas/stories'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'
import { paint } from './parts/paint'

export const title = 'Stories: above the chats, while they are made, and watched'

const names = ['Night Owl', 'Айгерим Омарова', '🦊 Fox', '', 'Bartholomew-Maximilian', 'Dina']
/**
 * The index makes the authors differ: index 0 gets hue 0 and 1 unseen, index 4 hue 228 and 5
 * unseen, index 5 hue 285 and none.
 */
const authorOf = (displayName: string, n: number): StoryAuthor => ({
  authorId: `${n}`,
  velmoId: `person${n}`,
  displayName,
  avatarColor: `hsl(${n * 57} 60% 50%)`,
  decoration: null,
  total: 2,
  unseen: n < 5 ? n + 1 : 0,
  lastAt: '2026-01-31T12:00:00Z',
  mine: false,
})
const crowd = names.map(authorOf)
const seen = crowd.map(author => ({ ...author, unseen: 0 }))
/**
 * Index 9 lies outside the crowd's 0 to 5, so the id stays unique, and it leaves nothing unseen.
 */
const own = { ...authorOf('Ann', 9), mine: true }

const states = [
  { authors: [], busy: false },
  { authors: crowd, busy: false },
  { authors: [own, ...seen], busy: false },
  { authors: [own, ...crowd], busy: true },
]

/** A tall one, a wide one and one that is gone. */
async function film(): Promise<StoryItem[]> {
  const urls = [await paint(900, 1600), await paint(1600, 1200), 'https://gone.example/1.jpg']
  // Each story is 8 hours older than the one before, so they are 0, 8 and 16 hours old, and only
  // the first has a caption.
  return urls.map((url, n) => ({
    id: `${n}`,
    kind: 'photo',
    url,
    caption: n ? undefined : 'On the ridge, with a long look back at the lake we came from',
    createdAt: new Date(Date.now() - n * 8 * 3_600_000).toISOString(),
    seen: false,
    views: n,
  }))
}

export default function Stories() {
  const [open, setOpen] = useState(true)
  const [photo, edit] = useState<StoryPhoto | null>(null)
  const [stories, watch] = useState<StoryItem[] | null>(null)
  return (
    <div className={css.column}>
      {states.map((state, n) => (
        <div key={n}>
          <StoriesStack {...state} open={open} onPress={() => setOpen(!open)} />
          <StoriesDrawer open={open}>
            <StoriesRow {...state} onOpen={() => {}} onAdd={() => {}} />
          </StoriesDrawer>
        </div>
      ))}
      <ListGroup>
        <ListRow
          title="Make one"
          onPress={async () => edit({ uri: await paint(4000, 3000), width: 0, height: 0 })}
        />
        <ListRow title="Watch three" onPress={async () => watch(await film())} />
      </ListGroup>
      {stories && (
        <div style={{ position: 'relative', height: 560, background: '#000', color: '#fff' }}>
          <StoryPlayer stories={stories} mine onLeave={() => watch(null)} />
        </div>
      )}
      <StoryComposer asset={photo} onCancel={() => edit(null)} onPublish={async () => edit(null)} />
    </div>
  )
}
