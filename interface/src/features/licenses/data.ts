export type LicensePackage = {
  name: string
  version: string
  /** An SPDX identifier or expression. */
  license: string
  /** Empty where the package states none, as the next one. */
  copyright: string
  /** Of its source. */
  url: string
}

export type LicenseData = {
  /** By name, then by version. */
  packages: readonly LicensePackage[]
  /** Licences in full, by their names. */
  texts: Readonly<Record<string, string>>
  links: Readonly<Record<string, string>>
}
