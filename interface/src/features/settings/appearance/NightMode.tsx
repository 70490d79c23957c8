/*
 * Lists the four ways to decide between light and dark, and adds two rows for the hours while the
 * schedule is chosen. The mode comes from the theme provider, whereas the hours are read from and
 * written to the appearance settings, so they outlast a change to another mode.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { setAppearance, useLook } from '@/theme/appearance'
import { useTheme } from '@/theme/provider'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { ChoiceRow } from '../ChoiceRow'

/**
 * Hours of the day in the order they are offered; midnight is 0, not 24, and ends the evening.
 */
const EVENING = [18, 19, 20, 21, 22, 23, 0]
const MORNING = [5, 6, 7, 8, 9, 10]

/**
 * Pads to two digits: 5 becomes `05:00` and 0 becomes `00:00`.
 */
const hourText = (hour: number) => `${String(hour).padStart(2, '0')}:00`
const options = (hours: readonly number[]) => hours.map(value => ({ value, label: hourText(value) }))

/** When it is dark. */
export function NightMode() {
  const { appearance, settings } = useI18n().text
  const { mode, setMode } = useTheme()
  const from = useLook('nightFrom')
  const to = useLook('nightTo')
  const modes = {
    system: settings.themeSystem,
    light: settings.themeLight,
    dark: settings.themeDark,
    schedule: appearance.nightSchedule,
  }
  // Decides on the footer and both hour rows together.
  const scheduled = mode === 'schedule'
  return (
    <ListGroup inset={ROW_PAD} header={appearance.night} footer={scheduled && appearance.nightScheduleLead}>
      {(['system', 'light', 'dark', 'schedule'] as const).map(each => (
        <ListRow
          key={each}
          title={modes[each]}
          checked={each === mode}
          onPress={() => {
            haptics.select()
            setMode(each)
          }}
        />
      ))}
      {scheduled && (
        <ChoiceRow
          title={appearance.nightFrom}
          value={hourText(from)}
          options={options(EVENING)}
          chosen={from}
          onChoose={nightFrom => setAppearance({ nightFrom })}
        />
      )}
      {scheduled && (
        <ChoiceRow
          title={appearance.nightTo}
          value={hourText(to)}
          options={options(MORNING)}
          chosen={to}
          onChoose={nightTo => setAppearance({ nightTo })}
        />
      )}
    </ListGroup>
  )
}
