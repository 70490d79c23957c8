/*
 * Shows the moderation console behind a gate. The desk holds the gate and the report cards;
 * opening it moves the gate on, and the screen follows its state: a spinner while checking, an
 * entry view while access is not ready, then the tabs. The desk is handed down through context, so
 * the entry views and tabs work on the same one.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { Badge } from '@/ui/kit/Badge'
import { EmptyState } from '@/ui/kit/EmptyState'
import type { IconName } from '@/ui/kit/glyphs'
import { IconButton } from '@/ui/kit/IconButton'
import { Screen } from '@/ui/kit/Screen'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { Channels } from './Channels'
import { createDesk, DeskContext, type Gate } from './desk'
import css from './ModerationScreen.module.css'
import { People } from './People'
import { Pill } from './parts'
import { RemovalsTab } from './RemovalsTab'
import { Reports } from './reports/Reports'
import { Enroll, EnterCode } from './SecondFactor'

/**
 * The order written here is the order of the tabs on screen, since the list below is taken from
 * the keys. A new tab also needs a label in Console, which the Record type there enforces.
 */
const tabs = { reports: Reports, people: People, channels: Channels, removals: RemovalsTab }
type Tab = keyof typeof tabs
const order = Object.keys(tabs) as Tab[]

/** Another account begins at the entry, with nothing of the last one. */
export function ModerationScreen() {
  const { profile } = useAuth()
  // A changed key makes React mount a new Console, and with it a new desk and the first tab.
  // Without a profile the key is the empty string.
  return <Console key={profile?.id ?? ''} />
}

function Console() {
  // createDesk is passed, not called, so React runs it for the first render and not on later ones.
  const [desk] = useState(createDesk)
  const { gate, cards } = useStore(desk.state)
  const [tab, setTab] = useState<Tab>('reports')
  const { mod, common } = useI18n().text
  // void drops the promise: an effect may return nothing but a cleanup function.
  useEffect(() => void desk.open(), [desk])

  // This return must stay below all the hooks above, which have to run in the same order on every
  // render.
  if (gate === 'checking')
    return (
      <main className={css.checking} aria-label={mod.title} aria-busy>
        <Spinner size={28} />
      </main>
    )

  const labels: Record<Tab, string> = {
    reports: mod.tabReports,
    people: mod.tabPeople,
    channels: mod.tabChannels,
    removals: mod.tabRemovals,
  }
  // Just the chosen tab is mounted, so switching away discards what the last one held in its own
  // state.
  const Content = tabs[tab]
  // Decides the width, the count of open cards and the tabs together. Refresh is also offered
  // after a failure, as the way to try again.
  const ready = gate === 'ready'
  return (
    <DeskContext value={desk}>
      <Screen
        title={mod.title}
        narrow={!ready}
        right={
          <>
            {ready && <Badge count={cards.filter(({ closed }) => !closed).length} />}
            {(ready || gate === 'failed') && (
              <IconButton
                icon="refresh"
                tone="plain"
                accessibilityLabel={common.retry}
                onPress={() => void desk.load({ byHand: true })}
              />
            )}
          </>
        }
        top={
          ready && (
            <TabStop role="tablist" className={css.tabs}>
              {order.map(key => (
                <Pill
                  key={key}
                  label={labels[key]}
                  accessibilityRole="tab"
                  aria-selected={key === tab}
                  onPress={() => setTab(key)}
                />
              ))}
            </TabStop>
          )
        }
      >
        {ready ? <Content /> : <Entry gate={gate} />}
      </Screen>
    </DeskContext>
  )
}

function Entry({ gate }: { gate: Gate }) {
  const { mod } = useI18n().text
  if (gate === 'enroll') return <Enroll />
  if (gate === 'code') return <EnterCode />
  const words: Partial<Record<Gate, [icon: IconName, title: string]>> = {
    offline: ['cloud-offline', mod.offline],
    denied: ['lock-closed', mod.denied],
    failed: ['alert-circle', mod.loadFailed],
  }
  // The assertion relies on the other gates being handled earlier: checking and ready in Console,
  // enroll and code just above. A new gate needs an entry in words or a branch of its own, or this
  // destructuring throws.
  const [icon, title] = words[gate]!
  return <EmptyState icon={icon} title={title} />
}
