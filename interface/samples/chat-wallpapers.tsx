/*
 * Previews bubbles, a day separator and an unread divider over whichever wallpaper is chosen. The
 * buttons pass the choice to the useWallpaper hook; ChatBackground gets no props here, so the
 * choice does not reach it through this component.
 */
import { WALLPAPERS, type Wallpaper } from '@/lib/wallpaper/wallpaper'
import { ChatBackground } from '@/ui/chat/ChatBackground'
import { DaySeparator, UnreadDivider } from '@/ui/chat/notices'
import { useWallpaper } from '@/ui/chat/wallpaper'
import { Bubble } from '@/ui/message/Bubble'
import { Lane } from './parts/Lane'
import { messageOf } from './parts/messages'

export const title = 'Messages on each wallpaper'

/**
 * Keyed by button label: the theme's default comes first, then each preset under its id. A preset
 * with the id "theme" would replace the default.
 */
const choices: Record<string, Wallpaper> = {
  theme: { kind: 'default' },
  ...Object.fromEntries(WALLPAPERS.map(preset => [preset.id, { kind: 'preset', preset }])),
}

const nothing = () => {}
const actions = { conversationId: 'sample', onReact: nothing, onLink: nothing, tailed: true }

export default function Wallpapers() {
  const { choose } = useWallpaper()
  // The relative position and isolation make this box a stacking context of its own, so z-index
  // values used inside are compared within the box and not with the rest of the page.
  return (
    <>
      <p>
        {Object.entries(choices).map(([name, wallpaper]) => (
          <button key={name} type="button" onClick={() => choose(wallpaper)}>
            {name}
          </button>
        ))}
      </p>
      <div style={{ position: 'relative', isolation: 'isolate', maxWidth: 420, padding: 16 }}>
        <ChatBackground />
        <DaySeparator label="Yesterday" />
        <Lane>
          <Bubble {...actions} message={messageOf('a', { body: 'See you at seven, by the old bridge' })} />
          <Bubble {...actions} message={messageOf('b', { body: 'I will bring the map', mine: true })} />
        </Lane>
        <UnreadDivider label="Unread" />
      </div>
    </>
  )
}
