/** Of blanks and marks alone it would be an empty row in everybody's lists: the server refuses that, too. */
const SEEN = /[^\s\p{Default_Ignorable_Code_Point}\u2800]/u

export const isPersonName = (name: string) => name.trim().length >= 2 && SEEN.test(name)
