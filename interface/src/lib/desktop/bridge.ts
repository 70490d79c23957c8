/** `shown`: on screen. `background`: minimised, covered or on another desktop. `hidden`: closed into the tray. */
export type WindowState = 'shown' | 'background' | 'hidden'

export type DownloadEvent = { name: string } & (
  | { state: 'progressing'; received: number /** 0 while the server names no size. */; total: number }
  | { state: 'completed'; path: string }
  | { state: 'failed' }
)

type Cancel = () => void

/** What the desktop shell puts into the page as `velmoDesktop`. */
export type VelmoDesktop = {
  secretKey: {
    get(name: string): Promise<string | null>
    set(name: string, value: string): Promise<boolean>
    remove(name: string): Promise<void>
  }
  setZoom(factor: number): Promise<boolean>
  setUnread(count: number): void
  setInCall(on: boolean): void
  /** Brings the window to the front. */
  show(): void
  setContentProtection(on: boolean): void
  windowState(): WindowState
  resetNetwork(why: string): void
  onNetworkReset(callback: (reason: string) => void): Cancel
  onWindowState(callback: (state: WindowState) => void): Cancel
  onOpenPath(callback: (path: string) => void): Cancel
  onDownload(callback: (event: DownloadEvent) => void): Cancel
  /** Takes only the `path` of a completed download. */
  revealDownload(path: string): void
  onZoomChanged(callback: (factor: number) => void): Cancel
}

declare global {
  interface Window {
    /** Missing in a browser; an older shell may lack members. */
    velmoDesktop?: Partial<VelmoDesktop>
  }
}
