/*
 * Checks the list of licences against the packages installed here, and the reading of repository
 * addresses by a table of spellings.
 */
import { expect, it } from 'vitest'
import { collectLicenses, sourceOf } from './vite-licenses'

it('lists what ships, once each and in order, and nothing that only the server or the tests use', () => {
  const { packages, texts } = collectLicenses()
  const names = packages.map(({ name }) => name)
  expect(names).toEqual(expect.arrayContaining(['react', 'scheduler', 'electron', '@fontsource/onest']))
  for (const name of ['pg', 'ws', 'vitest', 'werift']) expect(names).not.toContain(name)
  const ids = packages.map(({ name, version }) => `${name} ${version}`)
  // A Set drops repeats and keeps the order, so this one comparison fails for a package listed
  // twice as well as for one out of place.
  expect(ids).toEqual([...new Set(ids)].sort())
  expect(packages.find(({ name }) => name === 'react')).toMatchObject({
    license: 'MIT',
    copyright: 'Copyright (c) Meta Platforms, Inc. and affiliates.',
    url: 'https://github.com/react/react',
  })
  expect(Object.keys(texts)).toHaveLength(6)
  expect(texts['SIL Open Font License 1.1']).toContain('Copyright Holder(s)')
})

it.each([
  ['git+https://github.com/somebody/thing.git', 'https://github.com/somebody/thing'],
  ['git+ssh://git@github.com/somebody/thing.git', 'https://github.com/somebody/thing'],
  ['git@gitlab.com:somebody/thing.js.git', 'https://gitlab.com/somebody/thing.js'],
  ['github:somebody/thing', 'https://github.com/somebody/thing'],
  ['somebody/thing', 'https://github.com/somebody/thing'],
  ['', ''],
])('reads where "%s" is', (url, source) => {
  // A manifest gives its repository as plain text or as an object with `url`; both must lead to
  // the same address.
  expect([sourceOf(url), sourceOf({ url })]).toEqual([source, source])
})
