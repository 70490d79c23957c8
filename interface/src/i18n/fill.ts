import { readsFromRight } from './from-right'

export type Values = Record<string, string | number | null | undefined>

/** Puts values in place of `{name}`, in one pass: a person called "{count}" keeps that name. */
export function fill(template: string, values: Values): string {
  // There "@anna" would become "anna@".
  const isolated = readsFromRight(template)
  return template.replace(/(@?)\{(\w+)\}/g, (placeholder, at, name) => {
    const value = Object.hasOwn(values, name) ? values[name] : null
    if (value === null || value === undefined) return placeholder
    return isolated && typeof value === 'string' ? `\u2068${at}${value}\u2069` : `${at}${value}`
  })
}
