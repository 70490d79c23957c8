/*
 * Asks the device for its position as soon as `Search` mounts, shows it on a map and passes it to
 * `onSend` at a press. One `Finding` value drives what is drawn: a string goes to `NotFound`,
 * which shows progress or offers another try, and an object goes to `Found`. Both the first look
 * and each retry run through `look`, where a counter decides whose answer still counts.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { Icon } from '@/ui/kit/Icon'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Spinner } from '@/ui/kit/Spinner'
import { SheetCancel } from '@/ui/kit/sheet'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { MapView } from './MapView'
import css from './places.module.css'
import { currentPlace, type Place } from './position'

/**
 * `Search` tells a `Place` from the rest by `typeof`, so the other outcomes have to stay strings.
 * Each of them is also a key of the `location` texts.
 */
type Finding = 'finding' | 'denied' | 'failed' | Place

type Props = { visible: boolean; onSend: (place: Place) => void; onClose: () => void }

/** Finds where the person is, and sends it when they say so. */
export function LocationSheet({ visible, onSend, onClose }: Props) {
  const { title } = useI18n().text.location
  return (
    <CardSheet visible={visible} label={title} onClose={onClose} className={css.sheet}>
      <Glass strong contentClassName={css.content}>
        <Txt variant="headline" role="heading" aria-level={1}>
          {title}
        </Txt>
        <Search onSend={onSend} />
      </Glass>
      <SheetCancel onPress={onClose} />
    </CardSheet>
  )
}

/** Stands here for as long as the sheet is open: what is found later changes nothing. */
function Search({ onSend }: Pick<Props, 'onSend'>) {
  const [found, setFound] = useState<Finding>('finding')
  // The number of the newest look. It is a ref because a look that is still waiting must read the
  // present number, not the one from the render it began in.
  const latest = useRef(0)

  async function look() {
    latest.current += 1
    const turn = latest.current
    // On a retry this puts the spinner back and takes the button away until the answer comes.
    setFound('finding')
    // A refusal arrives as the plain answer `denied`; only a rejection turns into `failed`. So
    // `look` itself doesn't reject for want of a position, and its callers may leave the promise
    // alone.
    const next = await currentPlace().catch(() => 'failed' as const)
    // The look at mount has turn 1. If `Search` unmounts meanwhile, the cleanup makes the count 2,
    // and the late answer is dropped.
    if (turn === latest.current) setFound(next)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: it looks once by itself
  useEffect(() => {
    void look()
    return () => {
      latest.current += 1
    }
  }, [])
  return (
    // Keeps the keyboard in its place while the buttons change.
    <TabStop className={css.found}>
      {typeof found === 'object' ? (
        <Found place={found} onSend={onSend} />
      ) : (
        <NotFound why={found} onRetry={() => void look()} />
      )}
    </TabStop>
  )
}

/**
 * `finding` has no entry, since a spinner stands in its place.
 */
const icons = { denied: 'lock-closed', failed: 'location' } as const

function NotFound({ why, onRetry }: { why: Exclude<Finding, Place>; onRetry: () => void }) {
  const { location } = useI18n().text
  return (
    <>
      <div className={css.state} role="status">
        {why === 'finding' ? <Spinner /> : <Icon name={icons[why]} size={32} />}
        <Txt variant={why === 'denied' ? 'bodyStrong' : 'body'}>{location[why]}</Txt>
        {why === 'denied' && (
          <Txt variant="callout" tone="muted">
            {location.deniedCopy}
          </Txt>
        )}
      </div>
      {why !== 'finding' && <PrimaryButton label={location.retry} onPress={onRetry} />}
    </>
  )
}

function Found({ place, onSend }: Pick<Props, 'onSend'> & { place: Place }) {
  const { text, fill } = useI18n()
  // Null or 0 shows no line at all. Otherwise it is rounded to whole metres but never below 1:
  // 12.6 reads 13, and 0.4 reads 1 instead of 0.
  const { accuracy } = place
  return (
    <>
      <MapView place={place} width={300} height={174} />
      {accuracy !== null && accuracy > 0 && (
        <Txt variant="callout" tone="muted">
          {fill(text.location.accuracy, { meters: Math.max(1, Math.round(accuracy)) })}
        </Txt>
      )}
      <PrimaryButton label={text.location.send} onPress={() => onSend(place)} />
    </>
  )
}
