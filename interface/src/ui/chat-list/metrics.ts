import { spacing } from '@/theme/tokens'
import { avatarInset } from '@/ui/kit/list-metrics'

/** Side of the avatars in the rows. */
export const AVATAR = 56
/** In an orbit. */
export const WORN_AVATAR = 46
/** Where the lines between rows begin. */
export const LINE_INSET = avatarInset(AVATAR)

/** What a tab's label leaves free at both sides. */
export const TAB_PAD = 11
/** How far the line under the chosen tab reaches beyond its label. */
export const UNDERLINE_OUT = 2
/** What the row of tabs leaves free at its ends, so that the first label stands above the rows' text. */
export const TABS_INSET = spacing.md + 4 - TAB_PAD

/** A sheet that follows another one waits until that has gone. */
export const NEXT_SHEET_MS = 350
