import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import type { MessengerApi } from '@/lib/messenger/api'
import { MessengerContext } from './context'

type Props<T> = { use: () => T; seen: T[] }

function Screen<T>({ use, seen }: Props<T>) {
  seen.push(use())
  return null
}

/** For tests: what a hook answers on a page with this messenger. */
export async function openHook<T>(api: MessengerApi, first: () => T) {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  await act(loadAllTexts)
  const seen: T[] = []
  const root = createRoot(document.createElement('div'))
  const render = (use: () => T, messenger = api) =>
    act(async () =>
      root.render(
        <I18nProvider>
          <MessengerContext value={messenger}>
            <Screen use={use} seen={seen} />
          </MessengerContext>
        </I18nProvider>,
      ),
    )
  await render(first)
  return {
    now: () => seen.at(-1)!,
    /** The same screen with other arguments, or with another messenger. */
    render,
    close: () => act(async () => root.unmount()),
  }
}
