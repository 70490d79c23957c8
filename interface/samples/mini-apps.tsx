/*
 * Offers a button for each of three addresses and opens the chosen one as a mini app of the same
 * bot, with no conversation attached.
 */
import { openMiniApp } from '@/features/mini-app/entry'
import { config } from '@/lib/config'
import css from './panel.module.css'

export const title = 'Pages of bots'

/**
 * The label is also the title handed to the mini app. The origin is read as the module loads,
 * which needs a browser.
 */
const pages = {
  'A page with everything': `${config.appsUrl}/demo/`,
  'A page that misbehaves': `${config.appsUrl}/rude/`,
  'A page on the app’s own address': `${location.origin}/`,
}

export default function MiniApps() {
  return (
    <div className={css.row}>
      {Object.entries(pages).map(([title, url]) => (
        <button
          key={title}
          type="button"
          onClick={() => openMiniApp({ botId: 'c-demobot', title, url, conversationId: null })}
        >
          {title}
        </button>
      ))}
    </div>
  )
}
