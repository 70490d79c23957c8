/*
 * Renders a language chooser and, below it, a table of what the formatter gives for fixed ages,
 * counts and sizes. The formatter from useFormat goes into samples(), which returns rows of a name
 * and its texts, worked out afresh at each render. Choosing a language goes through setLanguage,
 * whose result decides whether the failure notice is shown.
 */
import { useState } from 'react'
import type { LanguageSetting } from '@/i18n/choice'
import { type Formatter, useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { languageCodes, languageNames } from '@/i18n/languages'
import { errorText } from '@/lib/errors/errors'
import { Card, SectionLabel } from '@/ui/kit/Blocks'
import { Notice } from '@/ui/kit/Notice'
import { Pressable } from '@/ui/kit/Pressable'
import { TextInput } from '@/ui/kit/TextInput'
import css from './languages.module.css'
import panel from './panel.module.css'

export const title = 'Languages, dates, counts and sizes'

/**
 * In milliseconds, the unit of Date.now(), from which the ages are subtracted.
 */
const [minute, hour, day] = [60_000, 3_600_000, 86_400_000]
const spans = { now: 0, '5 min': 5 * minute, '3 h': 3 * hour, '1 d': day, '3 d': 3 * day, '40 d': 40 * day }
/**
 * 400 days is more than the 366 of a leap year, so this moment falls in an earlier calendar year
 * whatever the date is today.
 */
const lastYear = { ...spans, '400 d': 400 * day }
/**
 * Chosen for plural forms: in Russian 1 and 21 share one form, 2 takes another, 0 and 5 a third.
 */
const counts = [0, 1, 2, 5, 21]
/**
 * These tell decimal units from binary ones: 1,572,864 is exactly 1.5 × 1,048,576, and 157,286,400
 * is 150 × 1,048,576, while 1,000,000 is round only in decimal.
 */
const sizes = [0, 1, 1_000_000, 1_572_864, 157_286_400]

/** Every format at the values where languages part ways. */
function samples(format: Formatter): [name: string, texts: string[]][] {
  // Read once, so that the ages in all rows are counted from the same instant.
  const now = Date.now()
  // Turns ages into timestamps: '5 min' becomes now - 300,000. The formatters below are handed to
  // map as they are, so they must work without their object as this, and they also receive the
  // index and the array; an optional second parameter added to one of them would be filled with
  // the index.
  const moments = (of: Record<string, number>) => Object.values(of).map(span => now - span)
  return [
    ['clock', [format.clock(now)]],
    ['listTime', moments(spans).map(format.listTime)],
    ['dayLabel', moments(lastYear).map(format.dayLabel)],
    ['presence', [null, ...moments(spans)].map(format.presence)],
    ['members', counts.map(format.members)],
    ['subscribers', counts.map(format.subscribers)],
    ['chats', counts.map(format.chats)],
    ['photos', counts.map(format.photos)],
    ['votes', counts.map(format.votes)],
    ['newStories', counts.map(format.newStories)],
    ['unreadNew', counts.map(format.unreadNew)],
    ['bytes', sizes.map(format.bytes)],
    ['callDuration', [7, 75, 4503].map(format.callDuration)],
  ]
}

export default function Languages() {
  const { text, setting, setLanguage, locale, rtl } = useI18n()
  const format = useFormat()
  const [draft, setDraft] = useState('')
  const [failed, setFailed] = useState(false)
  // A falsy result raises the notice and a truthy one takes it down, so it stays up until a later
  // choice succeeds.
  const choose = async (next: LanguageSetting) => setFailed(!(await setLanguage(next)))
  return (
    <div className={panel.column}>
      <SectionLabel>{text.settings.language}</SectionLabel>
      <div className={panel.row}>
        {(['system', ...languageCodes] as const).map(code => (
          <Pressable
            key={code}
            accessibilityRole="radio"
            aria-checked={code === setting}
            className={css.language}
            onPress={() => choose(code)}
          >
            {code === 'system' ? text.settings.themeSystem : languageNames[code]}
          </Pressable>
        ))}
      </div>
      {failed && (
        <Notice icon="cloud-offline-outline" tone="danger">
          {text.dbErrors.network_failed}
        </Notice>
      )}
      <Card>
        <TextInput value={draft} onChangeText={setDraft} placeholder={text.chat.placeholder} />
      </Card>
      <dl className={css.formats}>
        {samples(format).map(([name, texts]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{texts.join(' · ')}</dd>
          </div>
        ))}
        <div>
          <dt>errorText</dt>
          <dd>
            {['handle_taken', 'Failed to fetch', 'some_code'].map(error => errorText(error)).join(' · ')}
          </dd>
        </div>
        <div>
          <dt>locale</dt>
          <dd>{`${locale}${rtl ? ' · rtl' : ''}`}</dd>
        </div>
      </dl>
    </div>
  )
}
