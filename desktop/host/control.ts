import type { DesktopCapturerSource, MessageBoxOptions, Rectangle } from 'electron'

type Menu = { popup(): void }
type Device = 'microphone' | 'camera'

/** What the shell did to the system, and what a person or the system would answer. For tests alone. */
export const control = {
  /** Addresses and files handed to other programs. */
  opened: [] as string[],
  /** Files shown in the file manager. */
  revealed: [] as string[],
  dialogs: [] as MessageBoxOptions[],
  /** The number of the button that the person presses; at first the one that Escape stands for. */
  answer: (options: MessageBoxOptions): number | Promise<number> => options.cancelId ?? 0,
  menus: [] as Menu[],
  badge: '',
  idleSeconds: 0,
  online: true,
  inApplicationsFolder: true,
  resets: 0,
  /** How often the page's storage was sent to the disk. */
  flushes: 0,
  /** Restarts into a new version. */
  installs: 0,
  sources: [] as DesktopCapturerSource[],
  /** The devices that macOS has asked the person about. */
  askedFor: [] as Device[],
  /** What the person answers. */
  allows: (_: Device): boolean | Promise<boolean> => true,
  /** What macOS keeps of that. */
  access: {} as Partial<Record<Device, 'granted' | 'denied'>>,
  workAreas: [{ x: 0, y: 0, width: 1920, height: 1040 }] as Rectangle[],
}
