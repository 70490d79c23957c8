/** A photo on its way into the editor or out of it. */
export type PhotoDraft = {
  /** An address whose bytes the page may read. Whoever made it revokes it. */
  uri: string
  /** 0: nobody has looked yet. */
  width: number
  height: number
  /** An earlier edit that hasn't arrived: the editor gives it back also as it is. */
  unsent?: boolean
}

export type Mode = 'crop' | 'draw'
