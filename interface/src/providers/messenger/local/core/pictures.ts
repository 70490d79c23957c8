import arbat from '@/../assets/demo/arbat.jpg'
import bazaar from '@/../assets/demo/bazaar.jpg'
import desk from '@/../assets/demo/desk.jpg'
import medeu from '@/../assets/demo/medeu.jpg'
import tea from '@/../assets/demo/tea.jpg'
import teaVideo from '@/../assets/demo/tea.mp4'

/** Addresses of the pictures that the demo shows, also in the composer's gallery. */
export const demoPictures = { medeu, bazaar, tea, desk, arbat }

export const demoVideo = { url: teaVideo, durationMs: 6000 }
