export type PickerItem = {
  id: string
  kind: 'screen' | 'window'
  name: string
  /** `data:` addresses, null where the system gave an empty picture. */
  thumbnail: string | null
  icon: string | null
}

export type PickerPayload = {
  text: Record<
    | 'title'
    | 'screens'
    | 'windows'
    | 'screen'
    | 'audio'
    | 'audioHint'
    | 'share'
    | 'cancel'
    | 'empty'
    | 'noPreview',
    string
  >
  dark: boolean
  allowAudio: boolean
  items: PickerItem[]
}

/** What the picker's page gets as `velmoPicker`. */
export type PickerBridge = {
  load(): Promise<PickerPayload | null>
  choose(id: string, audio: boolean): void
  cancel(): void
}

declare global {
  interface Window {
    velmoPicker?: PickerBridge
  }
}
