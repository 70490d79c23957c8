import { askForStartLanguage } from '@/i18n/choice'
import { showStartupFailure } from '@/lib/crash/startup-failure'
import { gateDesktopFrames } from '@/lib/desktop/frame-gate'

gateDesktopFrames()

askForStartLanguage()

// Loaded apart, so that whatever breaks in there still has a page to tell it on.
import('./app/start').then(({ start }) => start()).catch(showStartupFailure)
