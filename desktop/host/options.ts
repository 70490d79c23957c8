/** What a test may set of the machine that the stand-in plays. */
export type Options = {
  platform?: NodeJS.Platform
  /** Runs as an installed application would. */
  packaged?: boolean
  /** The folder of the installed application, with its resources. */
  program?: string
  language?: string
  /** Makes the shell's clock run so many times faster. */
  speed?: number
  /** A secret in place of the system's key store, which this machine hasn't got; one is made where none is named. */
  keystore?: string
  /** Host names that are asked at another address, such as a server of the test. */
  hosts?: Record<string, string>
  /** Answers messages of the process that started this one. */
  controlled?: boolean
}

export const options: Options = JSON.parse(process.env.VELMO_STAND_IN || '{}')

/** The address to really ask. */
export function route(address: string): URL {
  const url = new URL(address)
  const other = options.hosts?.[url.host]
  return other ? new URL(url.pathname + url.search, other) : url
}
