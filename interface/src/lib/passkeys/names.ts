export const PASSKEY_NAME_MAX = 120

/** No name that tells one key from another. */
export const genericPasskeyName = (name?: string | null) => /^(passkey)?$/i.test((name ?? '').trim())

type Marks = readonly [mark: RegExp, name: string][]

// Most browsers also name those that they descend from.
const browsers: Marks = [
  [/YaBrowser\//, 'Yandex Browser'],
  [/Edg(A|iOS)?\//, 'Edge'],
  [/OPR\/|Opera/, 'Opera'],
  [/SamsungBrowser\//, 'Samsung Internet'],
  [/Firefox\/|FxiOS\//, 'Firefox'],
  [/Chrome\/|CriOS\//, 'Chrome'],
  [/Version\/.*Safari\/|Safari\/.*Version\//, 'Safari'],
]

const systems: Marks = [
  [/iPhone/, 'iPhone'],
  [/iPad/, 'iPad'],
  [/Android/, 'Android'],
  [/Windows/, 'Windows'],
  [/CrOS/, 'ChromeOS'],
  [/Macintosh|Mac OS X/, 'Mac'],
  [/Linux/, 'Linux'],
]

const first = (marks: Marks, agent: string) => marks.find(([mark]) => mark.test(agent))?.[1]

/** Such as "Chrome · Windows"; empty when neither can be told. */
export const passkeyDeviceLabel = (agent: string) =>
  [first(browsers, agent), first(systems, agent)].filter(Boolean).join(' · ')
