import { cleanAddresses, messageOf, stackOf } from './crash-text'

const KEY = 'kiv.fatal'
const LIMIT = 8000

const titleOf = (error: unknown) =>
  cleanAddresses(error instanceof Error ? `${error.name}: ${error.message}` : messageOf(error))

/** Notes an error that kept the interface from starting; newest first. */
export function captureFatal(error: unknown, fatal: boolean) {
  try {
    const head = `${new Date().toISOString()} fatal=${fatal}\n${titleOf(error)}\n${cleanAddresses(stackOf(error))}\n\n`
    // Past the storage wrapper: making room would call caches that may be what broke.
    const page = window.localStorage
    page.setItem(KEY, (head + (page.getItem(KEY) ?? '')).slice(0, LIMIT))
  } catch {
    // Without storage the screen below still tells what happened.
  }
}

function line(text: string, style: Partial<CSSStyleDeclaration>) {
  const element = document.createElement('div')
  element.textContent = text
  Object.assign(element.style, {
    userSelect: 'text',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
    ...style,
  })
  return element
}

/** Built by hand, without views, theme or dictionary: any of them may be what broke. */
export function showStartupFailure(error: unknown) {
  captureFatal(error, true)
  const screen = document.createElement('main')
  Object.assign(screen.style, {
    position: 'fixed',
    inset: '0',
    zIndex: '2147483647',
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    padding: '72px 20px 32px',
    background: '#0E1A2B',
    fontFamily: 'Onest_400Regular, system-ui, sans-serif',
  })
  const body = document.createElement('div')
  Object.assign(body.style, { overflowY: 'auto', paddingBottom: '40px' })
  body.append(
    line(titleOf(error), { color: '#fff', fontSize: '14px', lineHeight: '20px', marginBottom: '16px' }),
  )
  const stack = cleanAddresses(stackOf(error)).slice(0, 4000)
  if (stack) body.append(line(stack, { color: '#93A1B6', fontSize: '11px', lineHeight: '15px' }))
  screen.append(
    line('Velmo не смог запуститься', {
      color: '#FF6274',
      fontSize: '18px',
      fontWeight: '700',
      marginBottom: '14px',
    }),
    body,
  )
  document.body.replaceChildren(screen)
}
