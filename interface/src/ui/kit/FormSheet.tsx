import {
  createContext,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { useI18n } from '@/i18n/i18n'
import { titleBarInset } from '@/lib/desktop/desktop'
import { isComposing } from '@/lib/keys'
import { worksWithoutFinger } from '@/lib/last-press'
import { Glass } from '@/ui/backdrop/Glass'
import { AppModal } from './AppModal'
import css from './FormSheet.module.css'
import { Pressable } from './Pressable'
import { PrimaryButton } from './PrimaryButton'
import { ScrollColumn } from './ScrollColumn'
import { Spinner } from './Spinner'
import { SheetBackdrop, SheetCancel, SheetColumn } from './sheet'
import { Txt } from './Txt'
import { useAttempt, type Words } from './useAttempt'
import { useUnsaved } from './useUnsaved'

type Sheet = {
  card: boolean
  busy: boolean
  /** Runs what ends the work here, then closes the sheet. It stays open when that fails, and the person is told. */
  finish: (work: () => unknown, words?: Words) => void
  close: () => void
  /** What the ways out do; the form may have to ask first. */
  way: RefObject<() => void>
}

const SheetContext = createContext<Sheet | null>(null)

export function useFormSheet(): Sheet {
  const sheet = use(SheetContext)
  if (!sheet) throw new Error('Only what stands in a FormSheet can close it')
  return sheet
}

type SheetProps = {
  visible: boolean
  onClose: () => void
  /** A card over the page, for a field or two. */
  card?: boolean
  accessibilityLabel?: string
  /** A `SheetForm`, perhaps in a view that holds what is typed: it begins anew each time the sheet opens. */
  children: ReactNode
}

/** Something to fill in, over the page. */
export function FormSheet({ visible, onClose, card = false, accessibilityLabel, children }: SheetProps) {
  const way = useRef(onClose)
  const leave = () => way.current()
  return (
    <AppModal
      visible={visible}
      transparent={card}
      animationType={card ? 'fade' : 'slide'}
      lock="keep"
      accessibilityLabel={accessibilityLabel}
      onRequestClose={leave}
    >
      {card && <SheetBackdrop onPress={leave} />}
      <Opened card={card} way={way} onClose={onClose}>
        {children}
      </Opened>
    </AppModal>
  )
}

type OpenedProps = Pick<Sheet, 'card' | 'way'> & { onClose: () => void; children: ReactNode }

function Opened({ card, way, onClose, children }: OpenedProps) {
  const { attempt, busy } = useAttempt()
  // Null once the sheet has gone: a late answer must not close the next one.
  const close = useRef<(() => void) | null>(null)
  useLayoutEffect(() => {
    close.current = onClose
    return () => {
      close.current = null
    }
  }, [onClose])

  const sheet: Sheet = {
    card,
    way,
    busy: busy !== null,
    close: onClose,
    async finish(work, words) {
      if (await attempt(work, { title: '', ...words, mark: 'sheet' })) close.current?.()
    },
  }
  return <SheetContext value={sheet}>{children}</SheetContext>
}

type FormProps = {
  title: string
  /** "Save" unless given. */
  saveLabel?: string
  danger?: boolean
  canSave?: boolean
  /** Leaving would lose something. */
  changed?: boolean
  /** The sheet closes after it. */
  onSave: () => unknown
  /** How a failure is told; its own text, unless given. */
  failure?: Words
  /** On the button of a card while it saves. */
  progress?: string
  /** Under the button of a card. */
  below?: ReactNode
  children: ReactNode
}

/** The fields of a `FormSheet` and the ways out. Enter in a field saves, Ctrl or Cmd with Enter does anywhere. */
export function SheetForm(props: FormProps) {
  const { title, saveLabel, danger, canSave = true, changed = false, onSave, failure } = props
  const { common } = useI18n().text
  const { card, busy, finish, close, way } = useFormSheet()
  const leave = useUnsaved(changed && !busy)
  // What is on its way can't be taken back: the sheet waits for the answer.
  const out = () => (busy ? undefined : leave(close))
  useEffect(() => {
    way.current = out
  })

  const save = () => canSave && finish(onSave, failure)
  const key = (event: KeyboardEvent) => {
    const { target } = event
    if (event.key !== 'Enter' || event.repeat || event.defaultPrevented || isComposing(event.nativeEvent))
      return
    const ends = target instanceof HTMLInputElement && target.enterKeyHint !== 'search'
    if (!ends && !event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    save()
  }
  const label = saveLabel ?? common.save

  const form = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (worksWithoutFinger()) form.current!.querySelector<HTMLElement>('input, textarea')?.focus()
  }, [])

  if (card)
    return (
      <SheetColumn>
        <Glass ref={form} strong className={css.glass} contentClassName={css.fields} onKeyDown={key}>
          <Txt variant="headline" role="heading" aria-level={1}>
            {title}
          </Txt>
          {props.children}
          <div className={css.save}>
            <PrimaryButton
              label={label}
              tone={danger ? 'danger' : 'brand'}
              disabled={!canSave}
              loading={busy}
              progress={props.progress}
              onPress={save}
            />
          </div>
          {props.below}
        </Glass>
        <SheetCancel hidden={busy} onPress={out} />
      </SheetColumn>
    )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears what its fields leave
    <div ref={form} className={css.page} onKeyDown={key}>
      <header
        className={css.bar}
        style={{ marginTop: `calc(env(safe-area-inset-top, 0px) + ${titleBarInset() + 8}px)` }}
      >
        <Pressable className={css.act} hitSlop={8} disabled={busy} onPress={out}>
          {common.cancel}
        </Pressable>
        <Txt className={css.title} variant="headline" role="heading" aria-level={1} numberOfLines={1}>
          {title}
        </Txt>
        <Pressable
          className={css.act}
          hitSlop={8}
          disabled={busy || !canSave}
          accessibilityLabel={label}
          aria-busy={busy || undefined}
          onPress={save}
        >
          {busy ? <Spinner /> : label}
        </Pressable>
      </header>
      <ScrollColumn>{props.children}</ScrollColumn>
    </div>
  )
}
