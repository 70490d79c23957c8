// Before the first press the device has to tell.
let finger = globalThis.matchMedia?.('(hover: none)').matches ?? false

const note = (event: Event) => {
  finger = 'pointerType' in event && event.pointerType === 'touch'
}
for (const type of ['pointerdown', 'keydown']) globalThis.addEventListener?.(type, note, true)

/** A field that takes the focus now brings up no keyboard over half the screen. */
export const worksWithoutFinger = () => !finger
