/*
 * Fills the licence list, inside a narrow screen, with 500 generated packages.
 */
import type { LicenseData } from '@/features/licenses/data'
import { LicenseList } from '@/features/licenses/LicenseList'
import { Screen } from '@/ui/kit/Screen'
import css from './frames.module.css'

export const title = 'Licences: 500 made-up packages'

const many: LicenseData = {
  packages: Array.from({ length: 500 }, (_, at) => ({
    name: `package-${Math.floor(at / 2)}`,
    version: `1.${at % 2}.0`,
    license: 'MIT',
    copyright: at % 5 ? `Copyright (c) ${2000 + (at % 25)} Somebody` : '',
    url: '',
  })),
  texts: { 'Short License': 'Do with it as you like.' },
  links: {},
}

export default function Licenses() {
  return (
    <div className={css.frame}>
      <Screen title="Licences" narrow>
        <LicenseList data={many} />
      </Screen>
    </div>
  )
}
