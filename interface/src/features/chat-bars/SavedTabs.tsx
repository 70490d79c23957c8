/*
 * Draws a row of three tabs for the saved chat. The first stands for the messages already on
 * screen, and the other two push the list route with their `kind` as its parameter.
 */
import { useI18n } from '@/i18n/i18n'
import { router } from '@/router/router'
import { Glass } from '@/ui/backdrop/Glass'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import css from './bars.module.css'

/** The chat with oneself stands beside one's notes and sheets. */
export function SavedTabs() {
  const { space } = useI18n().text
  // The entry without a `kind` is the current tab: it is selected and disabled, so the route isn't
  // pushed without a kind. Further entries need one, or two tabs would look selected.
  const tabs = [
    { label: space.messages },
    { kind: 'note', label: space.notes },
    { kind: 'sheet', label: space.sheets },
  ]
  return (
    <Glass className={`${measures.savedShell} ${css.saved}`}>
      <TabStop className={measures.savedTabs} role="tablist">
        {tabs.map(({ kind, label }) => (
          <Pressable
            key={label}
            className={`${measures.savedTab} ${css.tab}`}
            accessibilityRole="tab"
            aria-selected={!kind}
            disabled={!kind}
            onPress={() => router.push({ pathname: '/space-list', params: { kind } })}
          >
            {label}
          </Pressable>
        ))}
      </TabStop>
    </Glass>
  )
}
