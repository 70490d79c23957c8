import { noteInChat } from './playing'

// All notes play in one element, for the page's life. It plays on when it is put elsewhere within one task: whoever
// shows it gives it back in its layout clean-up, before its own place leaves the page.

let film: HTMLVideoElement | undefined
let rest: HTMLElement | undefined

export function filmElement(): HTMLVideoElement {
  if (!film) {
    film = Object.assign(document.createElement('video'), {
      playsInline: true,
      disablePictureInPicture: true,
    })
    film.style.cssText = 'display: block; width: 100%; height: 100%; object-fit: cover; pointer-events: none'
  }
  return film
}

const places: { bubble?: HTMLElement; tile?: HTMLElement } = {}

function settle() {
  if (!rest) {
    rest = document.createElement('div')
    rest.hidden = true
    document.body.append(rest)
  }
  const place = places.bubble ?? places.tile ?? rest
  if (filmElement().parentElement !== place) place.append(filmElement())
  noteInChat.set(places.bubble !== undefined)
}

/** Shows the playing note here; its bubble comes before the tile. */
export function showFilm(by: keyof typeof places, place: HTMLElement): () => void {
  places[by] = place
  settle()
  return () => {
    if (places[by] !== place) return
    delete places[by]
    settle()
  }
}
