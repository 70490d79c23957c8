import type { ComponentProps } from 'react'

/** Where a keyboard covers the screen, a press beside a field closes it; here none does. */
export const KeyboardDismiss = (props: ComponentProps<'div'>) => <div {...props} />
