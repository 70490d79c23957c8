/*
 * Makes the button objects that a page gets, and tells the messenger about each change to them.
 * The main and back buttons keep their state in a closure, and every change, by method or by
 * assignment, goes through their `set`, which stores it and then sends it. Presses come back the
 * other way, as named events that `onClick` and `offClick` subscribe to.
 */
import { type Events, type Handler, send } from './host'
import type { Fields } from './reading'

/**
 * Returns `this`, the button that the methods are spread into, so that calls can be chained.
 */
const clicks = (events: Events, name: string) => ({
  onClick(this: unknown, handler: Handler) {
    events.on(name, handler)
    return this
  },
  offClick(this: unknown, handler: Handler) {
    events.off(name, handler)
    return this
  },
})

export function createMainButton(events: Events, theme: Fields) {
  const state = {
    text: 'Continue',
    color: String(theme.button_color ?? '#2B4EFF'),
    textColor: String(theme.button_text_color ?? '#FFFFFF'),
    isVisible: false,
    isActive: true,
    isProgressVisible: false,
  }
  // Sends the whole state, not just the change, so hiding the button also repeats its text and
  // colors.
  function set(change: Partial<typeof state>) {
    Object.assign(state, change)
    send('web_app_setup_main_button', {
      is_visible: state.isVisible,
      is_active: state.isActive,
      is_progress_visible: state.isProgressVisible,
      text: state.text,
      color: state.color,
      text_color: state.textColor,
    })
    return button
  }
  const button = {
    ...clicks(events, 'mainButtonClicked'),
    setText: (text: unknown) => set({ text: String(text) }),
    show: () => set({ isVisible: true }),
    hide: () => set({ isVisible: false }),
    enable: () => set({ isActive: true }),
    disable: () => set({ isActive: false }),
    showProgress: () => set({ isProgressVisible: true }),
    hideProgress: () => set({ isProgressVisible: false }),
    // An empty color keeps the old one, while an empty text or a false flag counts as given: {
    // text: '', color: '' } clears the text alone.
    setParams: ({ text, color, text_color, is_visible, is_active }: Fields = {}) =>
      set({
        ...(text !== undefined && { text: String(text) }),
        ...(color ? { color: String(color) } : {}),
        ...(text_color ? { textColor: String(text_color) } : {}),
        ...(is_visible !== undefined && { isVisible: Boolean(is_visible) }),
        ...(is_active !== undefined && { isActive: Boolean(is_active) }),
      }),
  }
  // Makes the state readable and assignable on the button itself: `button.text = 'Pay'` sends a
  // message just as `setText` does.
  for (const name of Object.keys(state) as (keyof typeof state)[])
    Object.defineProperty(button, name, {
      enumerable: true,
      get: () => state[name],
      set: value => set({ [name]: value }),
    })
  return button
}

export function createBackButton(events: Events) {
  let visible = false
  function set(next: boolean) {
    visible = next
    send('web_app_setup_back_button', { is_visible: next })
    return button
  }
  const button = {
    ...clicks(events, 'backButtonClicked'),
    show: () => set(true),
    hide: () => set(false),
    get isVisible() {
      return visible
    },
    set isVisible(next) {
      set(Boolean(next))
    },
  }
  return button
}

/** The messenger has no place for it. */
export const createSettingsButton = (events: Events) => ({
  ...clicks(events, 'settingsButtonClicked'),
  isVisible: false,
  show() {},
  hide() {},
})

function touch(data: Fields) {
  send('web_app_trigger_haptic_feedback', data)
  return hapticFeedback
}

export const hapticFeedback = {
  impactOccurred: (style = 'light') => touch({ type: 'impact', impact_style: style }),
  notificationOccurred: (kind = 'success') => touch({ type: 'notification', notification_type: kind }),
  selectionChanged: () => touch({ type: 'selection_change' }),
}
