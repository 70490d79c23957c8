/**
 * Finds a file icon's colour by extension; the extensions stand here in lower case, as the lookup
 * lowers what it is given.
 */
const TINTS: [colour: string, extensions: string][] = [
  ['#FF3B30', 'pdf'],
  ['#007AFF', 'doc docx rtf odt pages'],
  ['#34C759', 'xls xlsx csv ods numbers'],
  ['#FF9500', 'ppt pptx key odp'],
  ['#8E8E93', 'zip rar 7z tar gz'],
  ['#AF52DE', 'mp3 wav m4a ogg flac'],
  ['#5856D6', 'mp4 mov mkv webm'],
]

/**
 * One entry per extension: 'doc' and 'docx' both lead to '#007AFF'.
 */
const tints = new Map(
  TINTS.flatMap(([colour, extensions]) => extensions.split(' ').map(extension => [extension, colour])),
)

/** The colour of a file's icon. */
export const fileTint = (extension: string, fallback: string): string =>
  tints.get(extension.toLowerCase()) ?? fallback
