import { createRoot } from 'react-dom/client'
import { loadStartLanguage } from '@/i18n/start'
import { showStartupFailure } from '@/lib/crash/startup-failure'
import { fontsSettled } from '@/lib/fonts'
import { palettes } from '@/theme/tokens'
import { RootLayout } from './_layout'

/** Until the fonts and the words are there, the person sees an empty light window, whatever the theme. */
export async function start() {
  const root = document.getElementById('root')!
  root.style.background = palettes.light.bg
  await Promise.all([fontsSettled(), loadStartLanguage()])
  createRoot(root, { onUncaughtError: showStartupFailure }).render(<RootLayout />)
}
