/*
 * Asks for how long to ban somebody, why, and whether to wipe, then hands the answers to `onBan`
 * as one `Ban`. It sends nothing itself. The outer component deals with the sheet and its
 * visibility, and the inner form holds the three choices until saving turns them into a value.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { serverNow } from '@/lib/server-time'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { ListField } from '@/ui/kit/ListField'
import { ListRow } from '@/ui/kit/ListRow'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import css from './BanSheet.module.css'

/** In hours. */
const BAN_TERMS = [
  { key: 'banHour', hours: 1 },
  { key: 'banDay', hours: 24 },
  { key: 'banWeek', hours: 168 },
  { key: 'banMonth', hours: 720 },
  { key: 'banForever', hours: null },
] as const

/**
 * The limit applies to the raw input; trimming on save can only make the reason shorter.
 */
const REASON_LENGTH = 300

/**
 * `until` is an ISO time in UTC, or null for a ban without an end. `reason` may be an empty
 * string, as the form doesn't insist on one.
 */
export type Ban = { until: string | null; reason: string; wipe: boolean }

type FormProps = {
  name: string
  /** The sheet closes after it, and stays as it was when it fails. */
  onBan: (ban: Ban) => unknown
}

/**
 * All but the two sheet props is passed on to the form untouched.
 */
type Props = FormProps & { visible: boolean; onClose: () => void }

export function BanSheet({ visible, onClose, ...form }: Props) {
  const { members } = useI18n().text
  return (
    <FormSheet card visible={visible} accessibilityLabel={members.block} onClose={onClose}>
      <Form {...form} />
    </FormSheet>
  )
}

/**
 * Only a reason that isn't blank counts as `changed`. Picking another term or switching the wipe
 * on doesn't.
 */
function Form({ name, onBan }: FormProps) {
  const { text, fill } = useI18n()
  const { members } = text
  // Starts at one day. The state holds the very object from `BAN_TERMS`, which is why the radio
  // buttons can compare with `===`; a copy would leave none of them checked.
  const [term, setTerm] = useState<(typeof BAN_TERMS)[number]>(BAN_TERMS[1])
  const [reason, setReason] = useState('')
  // Off at first, so wiping has to be chosen expressly.
  const [wipe, setWipe] = useState(false)
  // A function, so the term counts from the moment of saving and not from when it was picked. It
  // starts from the server's time, as the device's clock may be off. A week is 168 × 3,600,000 =
  // 604,800,000 ms later; `hours: null` gives null, a ban without an end.
  const end = () => (term.hours ? new Date(serverNow() + term.hours * 3_600_000).toISOString() : null)
  return (
    <SheetForm
      title={fill(members.banTitle, { name })}
      saveLabel={members.block}
      danger
      changed={reason.trim() !== ''}
      onSave={() => onBan({ until: end(), reason: reason.trim(), wipe })}
    >
      <Txt variant="callout" tone="muted">
        {members.blockAsk}
      </Txt>
      <Txt variant="caption" tone="muted">
        {members.banTerm}
      </Txt>
      <TabStop role="radiogroup" aria-label={members.banTerm} className={css.terms}>
        {BAN_TERMS.map(each => (
          <Pressable
            key={each.key}
            className={css.term}
            accessibilityRole="radio"
            aria-checked={each === term}
            onPress={() => {
              // Runs at each press, also on the term that is already checked.
              haptics.select()
              setTerm(each)
            }}
          >
            {members[each.key]}
          </Pressable>
        ))}
      </TabStop>
      <ListField
        multiline
        value={reason}
        onChangeText={setReason}
        placeholder={members.banReason}
        maxLength={REASON_LENGTH}
      />
      <Txt variant="caption" tone="faint">
        {members.banReasonHint}
      </Txt>
      <ListRow title={members.banWipe} titleLines={2} toggle={{ value: wipe, onChange: setWipe }} />
    </SheetForm>
  )
}
