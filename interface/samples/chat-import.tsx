/*
 * Shows each step of importing a chat with fixed data, picked by tab. The handlers given to
 * StepView do nothing, so pressing inside a step never moves the flow; the tabs are what changes
 * it.
 */
import { useState } from 'react'
import type { ImportStep } from '@/features/chat-import/import-flow'
import { type On, StepView } from '@/features/chat-import/steps'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
import css from './panel.module.css'

export const title = 'Bringing in a chat'

const summary = { count: 4210, from: 1.4e12, to: 1.7e12, photos: 212, photosMissing: 14, otherMedia: 96 }
const authors = [
  { name: 'Anna', count: 2300 },
  { name: 'Борис', count: 1900 },
  { name: '', count: 10 },
]
/**
 * The numbers agree with one another and with the summary: 3980 inserted and 230 existing make
 * 4210, and 120 photos with 92 left make 212.
 */
const progress = { done: 4210, total: 4210, inserted: 3980, existed: 230, photos: 120, photosLeft: 92 }

/**
 * Tabs are keyed by position because "done" occurs twice, once complete and once stopped. The long
 * list of 800 chats starts with a nameless one, and its counts run from 1 to 5594.
 */
const steps: ImportStep[] = [
  { at: 'pick' },
  { at: 'reading' },
  {
    at: 'choose',
    chats: Array.from({ length: 800 }, (_, n) => ({ name: n ? `Chat ${n}` : '', count: 7 * n + 1 })),
  },
  {
    at: 'preview',
    preview: { source: 'whatsapp', title: 'Anna', summary, authors, me: 'Борис' },
    me: 'Борис',
  },
  { at: 'running', done: 1640, total: 4210 },
  { at: 'done', progress, stopped: false },
  { at: 'done', progress: { ...progress, done: 900, photosLeft: 0 }, stopped: true },
  { at: 'error', message: 'The chat file is too large', canResume: true },
]

const nothing = () => undefined
const on: On = {
  pick: async () => {},
  choose: async () => {},
  setMe: nothing,
  start: nothing,
  resume: nothing,
  cancel: nothing,
  another: nothing,
}

export default function ChatImport() {
  // An index into steps. It is set from tab keys that were made from those same indices, so the
  // lookup below finds a step.
  const [place, setPlace] = useState(0)
  return (
    <div className={css.column}>
      <SegmentTabs
        tabs={steps.map(({ at }, n) => ({ key: `${n}`, label: at }))}
        chosen={`${place}`}
        onChoose={key => setPlace(Number(key))}
      />
      <StepView step={steps[place]!} title="Anna" on={on} onOpenChat={nothing} />
    </div>
  )
}
