import type { BrowserWindowConstructorOptions } from 'electron'
import { command, onBrowser, order } from './chromium'

type Target = { targetId: string; type: string }

/** Pages that a window of ours asked for; any other one is a pop-up that got past the handler. */
const ownTargets = new Set<string>()
let creating: Promise<unknown> = Promise.resolve()

/** The window that the browser itself opened at its start, if it did and nobody has it yet. */
async function findStartWindow(): Promise<string | undefined> {
  if (!process.env.DISPLAY || ownTargets.size > 0) return
  const { targetInfos } = await command('Target.getTargets')
  return targetInfos.find(({ type }: Target) => type === 'page')?.targetId
}

async function askForTarget({ width = 800, height = 600 }: BrowserWindowConstructorOptions): Promise<string> {
  const found = await findStartWindow()
  if (found) return found
  const wanted = { url: 'about:blank', newWindow: true, width, height }
  return (await command('Target.createTarget', wanted)).targetId
}

async function closePopUp(target: string) {
  await creating
  // Before there is a page of ours, it is the browser's own first window.
  if (ownTargets.size > 0 && !ownTargets.has(target)) order('Target.closeTarget', { targetId: target })
}

onBrowser((method, { targetInfo }) => {
  if (method === 'Target.targetCreated' && targetInfo.type === 'page') closePopUp(targetInfo.targetId)
})

/** Opens a page for a window and answers its number. */
export function openTarget(options: BrowserWindowConstructorOptions): Promise<string> {
  const opened = askForTarget(options)
  creating = opened.then(target => ownTargets.add(target)).catch(() => {})
  return opened
}
