import type * as drawings from 'ionicons/icons'

type Kebab<Name extends string> = Name extends `${infer First}${infer Rest}`
  ? First extends Lowercase<First>
    ? `${First}${Kebab<Rest>}`
    : `-${Lowercase<First>}${Kebab<Rest>}`
  : Name

export type IconName = Kebab<keyof typeof drawings & string>

/** Drawings by icon name. The build fills it: a module brings the icons whose names it writes out. */
export const glyphs: { [name in IconName]?: string } = {}
