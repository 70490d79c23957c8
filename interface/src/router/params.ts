/** What an address carries; a name that stands twice in the query gives a list. */
export type Params = { [name: string]: string | string[] | undefined }

/** A parameter as one text; empty when it is missing. */
export const textOf = (value: Params[string]): string => (Array.isArray(value) ? value[0] : value) ?? ''
