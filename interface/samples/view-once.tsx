/*
 * Opens the viewer on made-up looks, chosen from a list or through the first tile. One nullable
 * look is the whole state: null means nothing is being watched, and failing or closing leads back
 * to it.
 */
import { useState } from 'react'
import medeu from '@/../assets/demo/medeu.jpg'
import tea from '@/../assets/demo/tea.mp4'
import type { Look } from '@/features/view-once/looking'
import { ViewOnceTile } from '@/features/view-once/ViewOnceTile'
import { ViewOnceViewer } from '@/features/view-once/ViewOnceViewer'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'What can be seen once'

const blank: Look = {
  messageId: '',
  kind: 'image',
  address: null,
  lastsMs: 10_000,
  endsAt: null,
  leaving: new AbortController(),
}

/**
 * A look without an address is one whose content has not arrived, which is how 'Still loading' is
 * made.
 */
const looks: Record<string, Look> = {
  'A photo for ten seconds': { ...blank, address: medeu },
  'A photo until it is closed': { ...blank, address: medeu, lastsMs: 300_000 },
  'A film': { ...blank, kind: 'video', address: tea, lastsMs: 30_000 },
  'Still loading': blank,
}

export default function ViewOnce() {
  // `endsAt` is set once the viewer reports the content as shown: with 10,000 ms, shown at 2,000,
  // it ends at 12,000. A second report keeps the first deadline, and one after closing leaves
  // null.
  const [look, open] = useState<Look | null>(null)
  return (
    <div className={css.column}>
      <ListGroup>
        {Object.entries(looks).map(([name, each]) => (
          <ListRow key={name} title={name} onPress={() => open(each)} />
        ))}
      </ListGroup>
      <ViewOnceTile kind="image" mine={false} width={220} onOpen={() => open(blank)} />
      <ViewOnceTile kind="video" mine width={220} />
      <ViewOnceViewer
        look={look}
        onShown={() => open(now => now && { ...now, endsAt: now.endsAt ?? performance.now() + now.lastsMs })}
        onFailed={() => open(null)}
        onClose={() => open(null)}
      />
    </div>
  )
}
