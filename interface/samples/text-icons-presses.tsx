/*
 * Shows the text, icon and press components side by side, with one line for each variant and one
 * word for each tone. The only state is the name of the last gesture, which the press handlers
 * write and the bottom line reads.
 */
import { useState } from 'react'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt, type TxtTone, type TxtVariant } from '@/ui/kit/Txt'

export const title = 'Text, icons and presses'

/**
 * Typed by hand: the compiler rejects a name that `TxtVariant` lacks, but does not notice one that
 * is absent here. The names are also the React keys, so none may appear twice.
 */
const variants: TxtVariant[] = [
  'display',
  'title',
  'headline',
  'body',
  'bodyStrong',
  'callout',
  'calloutStrong',
  'caption',
  'overline',
]
const tones: TxtTone[] = ['default', 'muted', 'faint', 'accent', 'danger', 'positive']

export default function TextIconsPresses() {
  // Each handler overwrites the last, so if one hold set off both `onLongPress` and `onPress`,
  // only the later would be read here.
  const [last, setLast] = useState('nothing yet')
  return (
    <div style={{ display: 'grid', gap: 12 }}>
      {variants.map(variant => (
        <Txt key={variant} variant={variant}>
          {variant}: six quick foxes
        </Txt>
      ))}
      <div style={{ display: 'flex', gap: 12 }}>
        {tones.map(tone => (
          <Txt key={tone} tone={tone}>
            {tone}
          </Txt>
        ))}
      </div>
      <Txt numberOfLines={1} style={{ maxWidth: 240 }}>
        One line that is too long for its place ends in an ellipsis.
      </Txt>
      <Txt numberOfLines={2} style={{ maxWidth: 240 }}>
        Two lines that are too long for their place end in an ellipsis as well, after the second.
      </Txt>
      <Txt style={{ display: 'flex', gap: 12 }}>
        <Icon name="chatbubbles" />
        <Icon name="compass-outline" />
        <Icon name="alert-circle" color="var(--danger)" accessibilityLabel="Something is wrong" />
      </Txt>
      <Pressable
        onPress={() => setLast('press')}
        onLongPress={() => setLast('long press')}
        onMenu={() => setLast('menu')}
        hitSlop={8}
        style={{ justifySelf: 'start' }}
      >
        <Txt tone="accent">Press, hold or right-click me</Txt>
      </Pressable>
      <Txt tone="muted">Last: {last}</Txt>
    </div>
  )
}
