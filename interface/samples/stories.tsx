import { useState } from 'react'
import { StoriesDrawer } from '@/features/stories/StoriesDrawer'
import { StoriesRow } from '@/features/stories/StoriesRow'
import { StoriesStack } from '@/features/stories/StoriesStack'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import css from './panel.module.css'

export const title = 'Stories above the list of chats'

const names = ['Night Owl', 'Айгерим Омарова', '🦊 Fox', '', 'Bartholomew-Maximilian', 'Dina']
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
const own = { ...authorOf('Ann', 9), mine: true }

const states = [
  { authors: [], busy: false },
  { authors: crowd, busy: false },
  { authors: [own, ...seen], busy: false },
  { authors: [own, ...crowd], busy: true },
]

export default function Stories() {
  const [open, setOpen] = useState(true)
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
    </div>
  )
}
