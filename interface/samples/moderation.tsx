/*
 * Shows the moderation forms, the reports and a staff card on data made up here. A desk is created
 * once, filled with cards and handed down through the context, while the staff card gets its place
 * as a prop.
 */
import { useState } from 'react'
import { type Card, createDesk, DeskContext } from '@/features/moderation/desk'
import { StaffCard, StateMarks, Summary } from '@/features/moderation/parts'
import { Reports } from '@/features/moderation/reports/Reports'
import { Enroll, EnterCode } from '@/features/moderation/SecondFactor'
import panel from './panel.module.css'

export const title = 'Keeping order'

/**
 * Spread first into each card, so that a card's own fields win: the first has same_subject 3 and
 * not 1. With as const, 'group' keeps its literal type instead of widening to string.
 */
const about = {
  created_at: '2026-03-02T09:12:00Z',
  reported_user_id: 'bob',
  reported_name: 'Bob Hart',
  reported_velmo_id: 'bobby',
  conversation_id: 'allotments',
  conversation_kind: 'group',
  conversation_title: 'Allotments',
  same_subject: 1,
} as const

/**
 * Three cases: a message that was removed and its sender banned, a report with neither message nor
 * conversation, and one already closed.
 */
const cards: Card[] = [
  {
    ...about,
    id: '0ff5262a-1',
    reason: 'spam',
    message_id: '1',
    message_body: 'Earn 5,000 a week from home, write to me!',
    details: 'He sends this to everybody.',
    same_subject: 3,
    removed: true,
    banned_until: '2026-03-09T09:12:00Z',
  },
  { ...about, id: 'c0caef15-2', reason: 'harassment', conversation_id: null, conversation_title: null },
  {
    ...about,
    id: '9a85e67d-3',
    reason: 'other',
    message_id: '3',
    message_body: 'Good morning!',
    closed: true,
  },
]

const place = {
  kind: 'channel',
  title: 'Loud news',
  handle: 'loudnews',
  is_public: true,
  members: 1200,
  adult: true,
  adult_locked: true,
  feed_blocked: true,
  frozen: true,
}

export default function Moderation() {
  // Made in the initialiser so that the same desk, with whatever was done on it, lasts through
  // later renders. The state is set before the children first render, so they start with the gate
  // ready and the cards in place.
  const [desk] = useState(() => {
    const made = createDesk()
    made.state.set({ gate: 'ready', cards })
    return made
  })
  return (
    <DeskContext value={desk}>
      <div className={panel.column}>
        <Enroll />
        <EnterCode />
        <Reports />
        <StaffCard name={place.title}>
          <Summary place={place} />
          <StateMarks place={place} />
        </StaffCard>
      </div>
    </DeskContext>
  )
}
