import './fonts.css'

const FAMILIES = [
  'Onest_400Regular',
  'Onest_500Medium',
  'Onest_600SemiBold',
  'Onest_700Bold',
  'Onest_800ExtraBold',
]

/** Done once every weight has loaded or one has failed: a missing font must not keep the app shut. */
export async function fontsSettled(): Promise<void> {
  await Promise.all(FAMILIES.map(family => document.fonts.load(`16px ${family}`))).catch(() => {})
}
