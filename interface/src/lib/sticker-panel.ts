/** The stickers under a chat's text field. */
export type StickerPanel = {
  open: boolean
  /** The pack to open at. */
  pack: string | null
  /** Id of the sticker to offer. */
  offer: string | null
}

export type StickerPanelAction =
  { type: 'open' | 'close' } | { type: 'pack'; pack: string } | { type: 'offer'; sticker: string }

export const PANEL_CLOSED: StickerPanel = { open: false, pack: null, offer: null }

export function stickerPanel(panel: StickerPanel, action: StickerPanelAction): StickerPanel {
  const opened = { ...PANEL_CLOSED, open: true }
  switch (action.type) {
    case 'open':
      return opened
    case 'pack':
      return { ...opened, pack: action.pack }
    case 'offer':
      return { ...opened, offer: action.sticker }
    case 'close':
      // The same object while it is closed: nobody draws for it.
      return panel.open || panel.pack || panel.offer ? PANEL_CLOSED : panel
  }
}

/** Whether one of those that take the panel's place is there. */
export const panelYields = (others: Readonly<Record<string, boolean>>) => Object.values(others).includes(true)
