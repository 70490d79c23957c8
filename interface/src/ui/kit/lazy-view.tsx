import { type ComponentType, useEffect, useState } from 'react'
import { loadAllTexts } from '@/i18n/start'

const failed = new Set<() => Promise<void>>()

/** Asks once more for the views that could not load. False when one still can't. */
export const loadFailedViews = () =>
  Promise.all([...failed].map(start => start())).then(
    () => true,
    () => false,
  )

/**
 * A view whose module loads when it is first drawn, and stands there at once from then on: what waits in a
 * `Suspense` shows up to 300 ms late. `Until` stands in its place meanwhile. After a failed load the next view
 * of it tries again. `warm` loads it before anybody wants it.
 */
export function lazyView<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Until?: ComponentType<Props>,
): ComponentType<Props> & { warm: () => void } {
  let View: ComponentType<Props> | undefined
  let loading: Promise<void> | undefined

  function start() {
    loading ??= Promise.all([load(), loadAllTexts()])
      .then(([loaded]) => {
        View = loaded
        failed.delete(start)
      })
      .catch(error => {
        failed.add(start)
        throw error
      })
      .finally(() => {
        loading = undefined
      })
    return loading
  }

  function LazyView(props: Props) {
    const [end, tell] = useState<{ error?: unknown }>()
    useEffect(() => {
      if (!View)
        start().then(
          () => tell({}),
          error => tell({ error }),
        )
    }, [])
    if (View) return <View {...props} />
    if (end && 'error' in end) throw end.error
    return Until ? <Until {...props} /> : null
  }
  return Object.assign(LazyView, { warm: () => void start().catch(() => {}) })
}
