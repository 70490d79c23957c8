import { type ComponentType, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { loadAllTexts } from '@/i18n/start'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { lateCode, patiently, whyMissing } from '@/lib/late-code'
import { onNetworkBack } from '@/lib/net-wake'
import { createStore, useStore } from '@/lib/store'
import { whenAnswered } from '@/lib/timers'
import { typeAhead } from '@/lib/type-ahead'
import { useFocused } from '@/router/router'

// Views whose module loads when they are first drawn, and that stand there at once from then on: what waits in a
// `Suspense` shows up to 300 ms late. `warm` loads one before anybody wants it. Only what fills a screen or a pane may
// throw when there is no line, as the boundary around it takes all of it away.

type Load<Props> = () => Promise<ComponentType<Props>>

const failed = new Set<() => Promise<void>>()

/** Asks once more for the views that could not load. Throws what still keeps one. */
export const loadFailedViews = () => Promise.all([...failed].map(start => start()))

function late<Props>(load: Load<Props>, turn?: 'later') {
  const view = createStore<{ View?: ComponentType<Props> }>({})
  let loading: Promise<void> | undefined

  const start = lateCode(() => {
    loading ??= Promise.all([load(), loadAllTexts()])
      .then(([View]) => {
        if (!view.get().View) view.set({ View })
        failed.delete(start)
      })
      .catch(error => {
        failed.add(start)
        throw error
      })
      .finally(() => {
        loading = undefined
      })
    return patiently(loading)
  }, turn)
  return { view, start, warm: () => void start().catch(() => {}) }
}

type Failure = { error: unknown; lineLost: boolean }

/** Null once the view is there. */
async function failureOf(start: () => Promise<void>, again = true): Promise<Failure | null> {
  try {
    await start()
    return null
  } catch (error) {
    const missing = await whyMissing(error)
    if (missing === 'nothing' && again) return failureOf(start, false)
    return { error, lineLost: missing !== 'code' }
  }
}

/** The first letters of whoever types at once are for the view, too, unless they have gone elsewhere meanwhile. */
export function useTypeAhead(comes: boolean) {
  const waits = useFocused() && comes
  useLayoutEffect(() => (waits ? typeAhead() : undefined), [waits])
}

/** What fills a screen or a pane; `Until` stands there meanwhile. Without a line its boundary says so. */
export function lazyScreen<Props extends object>(load: Load<Props>, Until?: ComponentType<Props>) {
  const { view, start, warm } = late(load, 'later')
  function LazyScreen(props: Props) {
    const { View } = useStore(view)
    const [failure, fail] = useState<{ error: unknown }>()
    useTypeAhead(!View)
    useEffect(() => {
      if (!view.get().View)
        return whenAnswered(
          start(),
          () => {},
          error => fail({ error }),
        )
    }, [])
    if (View) return <View {...props} />
    if (failure) throw failure.error
    return Until ? <Until {...props} /> : null
  }
  return Object.assign(LazyScreen, { warm })
}

type Closing = { onClose: () => void }

/**
 * What stands in the page or comes by itself. Without a line `Until` or nothing stands there, and it tries again when
 * the line is back.
 */
export function lazyView<Props extends object>(
  load: Load<Props> & (Props extends Closing ? 'What closes is a lazySheet' : unknown),
  Until?: ComponentType<Props>,
) {
  const { view, start, warm } = late<Props>(load)
  function LazyView(props: Props) {
    const { View } = useStore(view)
    const [failure, fail] = useState<Failure | null>(null)
    const lineLost = failure?.lineLost
    useEffect(() => {
      if (lineLost) return onNetworkBack(() => fail(null))
      if (!view.get().View) return whenAnswered(failureOf(start), fail)
    }, [lineLost])
    if (View) return <View {...props} />
    if (failure && !lineLost) throw failure.error
    return Until ? <Until {...props} /> : null
  }
  return Object.assign(LazyView, { warm })
}

/** How it closes; nothing while it isn't open. */
type Closes<Props> = (props: Props) => (() => void) | false | null | undefined

type Sheet = Closing & { visible: boolean }
const whileVisible = ({ visible, onClose }: Sheet) => visible && onClose

/**
 * What somebody opened. Without a line it closes again and says so: it would otherwise open by itself later, when they
 * do something else.
 */
export function lazySheet<Props extends Sheet>(load: Load<Props>): LazySheet<Props>
export function lazySheet<Props extends object>(load: Load<Props>, closes: Closes<Props>): LazySheet<Props>
export function lazySheet<Props extends Sheet>(load: Load<Props>, closes: Closes<Props> = whileVisible) {
  const { view, start, warm } = late(load)
  // biome-ignore lint/correctness/noComponentHookFactories: one for each module, as above
  function LazySheet(props: Props) {
    const { View } = useStore(view)
    const [failure, fail] = useState<Failure | null>(null)
    const open = Boolean(closes(props))
    useTypeAhead(open && !View)
    const end = useEffectEvent((failure: Failure | null) => {
      fail(failure)
      const close = closes(props)
      if (!failure?.lineLost || !close) return
      close()
      notice(errorText(failure.error))
    })
    // biome-ignore lint/correctness/useExhaustiveDependencies: each opening tries anew
    useEffect(() => {
      if (!view.get().View) return whenAnswered(failureOf(start), end)
    }, [open])
    if (View) return <View {...props} />
    if (open && failure && !failure.lineLost) throw failure.error
    return null
  }
  return Object.assign(LazySheet, { warm })
}

type LazySheet<Props> = ComponentType<Props> & { warm: () => void }
