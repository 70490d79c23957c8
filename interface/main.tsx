import { showStartupFailure } from '@/lib/crash/startup-failure'

// Loaded apart, so that whatever breaks in there still has a page to tell it on.
import('./app/start').then(({ start }) => start()).catch(showStartupFailure)
