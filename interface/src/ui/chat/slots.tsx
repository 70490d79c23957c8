import type { ComponentType } from 'react'
import { type ChatNow, useBody } from './chat-body'
import type { ChatPart } from './parts'

type Place = 'Head' | 'Strip' | 'Middle' | 'Foot' | 'Bar' | 'Panel'
type NameIn<In extends Place> = keyof NonNullable<ChatPart[In]>
type Slot = { when?: (now: ChatNow) => boolean; View: ComponentType }

/** What the features show in a place of the chat right now, in the order of the names. */
export function useSlots<In extends Place>(place: In, names: readonly NameIn<In>[]) {
  const body = useBody()
  const slots = names.flatMap(name =>
    body.parts.flatMap(part => {
      const all = part[place] as { [Name in NameIn<In>]?: Slot } | undefined
      return all?.[name] ? [{ name, ...all[name] }] : []
    }),
  )
  const shown = body.use(now => Object.fromEntries(slots.map(({ when }, n) => [n, when?.(now) ?? true])))
  return slots.filter((_, n) => shown[n])
}

export function Slots<In extends Place>(props: { place: In; names: readonly NameIn<In>[] }) {
  return useSlots(props.place, props.names).map(({ name, View }) => <View key={String(name)} />)
}
