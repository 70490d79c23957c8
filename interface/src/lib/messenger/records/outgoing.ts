export type PhotoPreview = { base64: string; width: number; height: number }

export type PhotoToSend = {
  uri: string
  /** Taken instead of reading `uri`. */
  base64?: string
  mime: string
  width?: number
  height?: number
  preview?: PhotoPreview | null
  viewOnce?: boolean
  /** 0: gone when the viewer is closed. */
  viewOnceSeconds?: number
}

/** A photo after shrinking: always a JPEG. */
export type ShrunkPhoto = {
  uri: string
  /** Empty when the picture could not be turned into text. */
  base64: string
  mime: 'image/jpeg'
  width: number
  height: number
}

export type VoiceToSend = { uri: string; mime: string; durationMs: number }

export type VideoToSend = {
  uri: string
  mime: string
  width: number
  height: number
  durationMs: number
  size: number
  /** The backend can't take the video without it. */
  file?: Blob
  poster?: { uri: string; width: number; height: number; size?: number; file?: Blob }
  /** A picture of it that the page has shown already. */
  previewUrl?: string
  /** A round video note. */
  note?: boolean
  gif?: boolean
  /** Names the same media over several sends, so that it is uploaded once. */
  reuseKey?: string
  viewOnce?: boolean
  viewOnceSeconds?: number
}

export type FileToSend = { uri: string; mime: string; name: string; size: number; file?: Blob }

export type UploadHooks = {
  /** From 0 to 1. */
  onProgress?: (fraction: number) => void
  signal?: AbortSignal
  /** From now on the server may have a message with this stored file. */
  onMaking?: (file: string) => void
}
