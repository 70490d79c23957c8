/*
 * Switches tabs on and off and shows what follows from it: the layout measures, and the signals
 * that arrive on the desk bus. The tab list lives outside in '@/lib/tabs', so toggling writes
 * there and the hook brings the new list back. The signals are gathered in local state and printed
 * in the order they came.
 */
import { useEffect, useState } from 'react'
import { onDeskSignal } from '@/lib/desk-bus'
import { useSplitChats, useSplitListWidth, useTabBarSpace } from '@/lib/layout'
import { ALL_TABS, getTabs, setTabs, useTabs } from '@/lib/tabs'
import { router } from '@/router/router'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Tabs, and what the bar over them tells the chats'

/** What the chats tab hears from the top bar; this panel goes on listening under the tabs. */
function useHeard() {
  const [heard, setHeard] = useState<string[]>([])
  // Subscribes once per mount, and the function that onDeskSignal returns serves as the cleanup.
  // The updater form matters: with empty dependencies, a plain read of heard would stay at the
  // first, empty list.
  useEffect(() => onDeskSignal(signal => setHeard(before => [...before, signal])), [])
  return heard
}

function Layout() {
  // The hooks run in the order of the array, the same on every draw.
  const [split, list, space] = [useSplitChats(), useSplitListWidth(), useTabBarSpace()]
  return (
    <Txt tone="muted" data-split={split}>
      {split ? `A chat beside a list ${list} wide` : 'One at a time'}, {space} free at the bottom
    </Txt>
  )
}

export default function Bars() {
  const tabs = useTabs()
  const heard = useHeard()
  // Whether to add or remove follows from what the button showed, but the new list is built from
  // getTabs(), the list at the moment of the press. With A and B on, pressing A passes B alone;
  // pressing it again passes B, A, since an added tab goes to the end.
  const toggle = (tab: (typeof ALL_TABS)[number]) =>
    setTabs(tabs.includes(tab) ? getTabs().filter(each => each !== tab) : [...getTabs(), tab])
  return (
    <div className={css.column}>
      <div className={css.row}>
        {ALL_TABS.map(tab => (
          <Pressable key={tab} aria-pressed={tabs.includes(tab)} onPress={() => toggle(tab)}>
            {tabs.includes(tab) ? `✓ ${tab}` : tab}
          </Pressable>
        ))}
      </div>
      <Layout />
      <PrimaryButton label="Open the calls" onPress={() => router.push('/(tabs)/calls')} />
      <Txt data-heard>{heard.join(' ')}</Txt>
    </div>
  )
}
