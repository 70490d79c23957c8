// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { typeAhead } from './type-ahead'

it('a grid that has come takes what was typed before it, and every further key by itself', async () => {
  const insert = vi.fn()
  // jsdom has no execCommand of its own, so the stub is also what records the inserted text.
  document.execCommand = insert
  document.body.innerHTML = '<div role="application" tabindex="0"></div><input>'
  const grid = document.querySelector('div')!
  const field = document.querySelector('input')!
  const heard: string[] = []
  const press = (target: Element, key: string) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  grid.addEventListener('keydown', ({ key }) => {
    heard.push(key)
    if (key.length === 1) field.focus()
  })

  const hasCome = typeAhead()
  press(document.body, '1')
  press(document.body, '2')
  hasCome()
  // The focus makes the grid hear "1", which moves the focus to the field; the field then receives
  // the whole "12". That is why "2" is missing from the heard keys.
  grid.focus()
  await expect.poll(() => insert).toHaveBeenCalledWith('insertText', false, '12')
  grid.focus()
  expect(['Enter', '3', 'Enter'].map(key => press(grid, key))).toEqual([true, true, true])
  expect(heard).toEqual(['1', 'Enter', '3', 'Enter'])
})
