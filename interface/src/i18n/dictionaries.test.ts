/*
 * Holds each language to the Russian texts and to common rules of wording. The modules are found
 * by file name and flattened by textsOf into pairs of path and text, and each test runs once per
 * language.
 */
import { expect, test } from 'vitest'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import type { UiDictionary } from './dictionary'
import { ru } from './ru'

/**
 * Takes names of two letters only: en.ts is in, dates.ts is not. A new language is tested without
 * being listed.
 */
const modules = import.meta.glob<Record<string, UiDictionary>>('./??.ts', { eager: true })
const dictionaries = Object.entries(modules).map(([path, module]) => {
  // "./ru.ts" gives "ru", which must also be the name of the export.
  const code = path.slice(2, 4)
  return [code, module[code]!] as const
})

type Entries = { [key: string]: string | Entries }

/** Every text with its path, in order. */
const textsOf = (entries: object, path = ''): [string, string][] =>
  Object.entries(entries as Entries).flatMap(([key, value]) =>
    typeof value === 'string' ? [[path + key, value]] : textsOf(value, `${path}${key}.`),
  )

/**
 * Sorted, as languages order their words differently. Repeats stay, so their number must match
 * too.
 */
const placeholders = (text: string) => [...(text.match(/\{\w+\}/g) ?? [])].sort()

const russian = textsOf(ru)

test.each(dictionaries)('%s says what Russian says', (_, dictionary) => {
  const texts = textsOf(dictionary)
  expect(texts.map(([key]) => key)).toEqual(russian.map(([key]) => key))
  const named = (all: [string, string][]) => all.map(([key, text]) => [key, ...placeholders(text)])
  expect(named(texts)).toEqual(named(russian))
})

test.each(dictionaries)('%s has no word that is taken for a rude one', (_, dictionary) => {
  expect(textsOf(dictionary).filter(([, text]) => hasObjectionable(text))).toEqual([])
})

test.each(dictionaries)('%s keeps to the signs in use', (_, dictionary) => {
  const wrong = textsOf(dictionary).filter(([, text]) => !text.trim() || /\.\.\.|[\u00a0\u202f]/.test(text))
  expect(wrong).toEqual([])
})

test.each(dictionaries)('%s writes the number in every form of a count', (_, dictionary) => {
  const texts = new Map(textsOf(dictionary))
  const families = [...texts.keys()].filter(key => key.endsWith('Few')).map(key => key.slice(0, -3))
  // Without a fixed number, a filter that finds no family would let the next check pass on an
  // empty list.
  expect(families).toHaveLength(7)
  const forms = families.flatMap(family => ['One', 'Few', 'Many'].map(form => family + form))
  expect(forms.filter(form => !texts.get(form)?.includes('{count}'))).toEqual([])
})
