/** What an export's text, an entry of an archive or its directory may hold at most. */
export const EXPORT_MAX_BYTES = 64 * 1024 * 1024

/** Its message is a key of the dictionary's error texts. */
export class ImportFileError extends Error {
  constructor(code: 'import_no_file' | 'import_unknown_file' | 'import_too_big') {
    super(code)
  }
}
