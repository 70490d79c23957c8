import { askForStartLanguage } from '@/i18n/choice'
import { showStartupFailure } from '@/lib/crash/startup-failure'
import { gateDesktopFrames } from '@/lib/desktop/frame-gate'

async function open() {
  gateDesktopFrames()
  askForStartLanguage()
  // Loaded apart, so that whatever breaks in there still has a page to tell it on.
  const { start } = await import('./app/start')
  await start()
}

open().catch(showStartupFailure)
