/*
 * Draws the choice of screens and windows and reports what the person does with it. `show` runs
 * once the payload has come over the bridge: it sets the texts, builds a tile for each item and
 * wires the buttons. A single click only marks a tile; the share button, a double click or Enter
 * on a tile sends it.
 */
import type { PickerBridge, PickerItem, PickerPayload } from './payload'

/**
 * The `!` is a promise to the compiler alone: an element missing from the HTML fails at its first
 * use.
 */
const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!

/** Names come from other programs, so every text is set as text, never as markup. */
function make(tag: string, className = '', text = '') {
  const element = document.createElement(tag)
  element.className = className
  element.textContent = text
  return element
}

function image(address: string, size?: number) {
  const element = document.createElement('img')
  element.src = address
  element.alt = ''
  if (size) element.width = element.height = size
  return element
}

function makeTile({ name, thumbnail, icon }: PickerItem, noPreview: string) {
  const tile = make('button', 'tile') as HTMLButtonElement
  tile.type = 'button'
  tile.title = name
  tile.ariaPressed = 'false'
  const picture = make('div', 'picture', thumbnail ? '' : noPreview)
  if (thumbnail) picture.append(image(thumbnail))
  const caption = make('div', 'name')
  if (icon) caption.append(image(icon, 16))
  caption.append(make('span', '', name))
  tile.append(picture, caption)
  return tile
}

function show(bridge: PickerBridge, { text, dark, allowAudio, items }: PickerPayload) {
  const share = find<HTMLButtonElement>('#share')
  const cancel = find<HTMLButtonElement>('#cancel')
  // Always made but only put on the page when sound is allowed. Otherwise it stays unchecked, and
  // `send` reports `false`.
  const soundBox = document.createElement('input')
  const list = find('main')
  let chosen: string | null = null

  document.documentElement.classList.toggle('dark', dark)
  document.documentElement.lang = navigator.language
  document.title = text.title
  find('h1').textContent = text.title
  cancel.textContent = text.cancel
  share.textContent = text.share
  if (allowAudio) {
    soundBox.type = 'checkbox'
    const sound = make('label')
    sound.id = 'sound'
    sound.append(soundBox, make('span', '', text.audio), make('small', '', text.audioHint))
    find('footer').prepend(sound)
  }

  const send = () => chosen !== null && bridge.choose(chosen, soundBox.checked)
  const choose = (tile: HTMLElement, id: string) => {
    // Goes over the tiles of both groups, so that one at most is pressed.
    for (const other of list.querySelectorAll('.tile')) other.ariaPressed = String(other === tile)
    chosen = id
    share.disabled = false
  }

  const groups = [
    { kind: 'screen', title: text.screens },
    { kind: 'window', title: text.windows },
  ]
  for (const { kind, title } of groups) {
    const group = items.filter(item => item.kind === kind)
    // A group without items gets no heading either.
    if (group.length === 0) continue
    const grid = make('div', 'grid')
    for (const item of group) {
      const tile = makeTile(item, text.noPreview)
      const shareIt = () => {
        choose(tile, item.id)
        send()
      }
      tile.addEventListener('click', () => choose(tile, item.id))
      tile.addEventListener('dblclick', shareIt)
      tile.addEventListener('keydown', event => {
        if (event.key !== 'Enter') return
        // Enter on a button also causes a click. `shareIt` has already chosen the tile, so that
        // click is held back.
        event.preventDefault()
        shareIt()
      })
      grid.append(tile)
    }
    list.append(make('h2', '', title), grid)
  }
  if (items.length === 0) list.append(make('p', '', text.empty))

  share.addEventListener('click', send)
  // Handed over without its object, so `cancel` must not rely on `this`; it also receives the
  // click event, which the preload's version ignores.
  cancel.addEventListener('click', bridge.cancel)
  document.addEventListener('keydown', event => {
    if (event.key === 'Escape') bridge.cancel()
  })
  // An Enter pressed out of habit right after the call's share button must share nothing.
  cancel.focus()
}

const bridge = window.velmoPicker
// Without the preload there is no bridge, and with a null payload no picker is open for this
// window: in both cases nothing is drawn.
bridge?.load().then(payload => payload && show(bridge, payload))
