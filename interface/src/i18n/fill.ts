export type Values = Record<string, string | number | null | undefined>

/** Puts values in place of `{name}`, in one pass: a person called "{count}" keeps that name. */
export const fill = (template: string, values: Values): string =>
  template.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(values, name) ? String(values[name] ?? placeholder) : placeholder,
  )
