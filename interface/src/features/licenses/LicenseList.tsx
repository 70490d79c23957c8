/*
 * Lays out the licence page from one data object: an intro, a row that opens the full page on the
 * web, the licence texts, the links and at last the counted packages. Texts and links are mapped
 * in place, while the packages go through LongGroup, which takes rows with ids and draws each by
 * the function given as its child. Headings of licences, their texts and the packages are marked
 * as English whatever language the app uses, so that screen readers pronounce them properly.
 */
import { useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import { config } from '@/lib/config'
import { openWebLink } from '@/router/open-link'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Txt } from '@/ui/kit/Txt'
import type { LicenseData } from './data'
import css from './licenses.module.css'

/** Licences in full, then each package with its own. */
export function LicenseList({ data: { packages, texts, links } }: { data: LicenseData }) {
  const { settings } = useI18n().text
  const rows = useMemo(
    () => packages.map(each => ({ ...each, id: `${each.name}@${each.version}` })),
    [packages],
  )
  return (
    <>
      <Txt className={css.fixed} tone="muted">
        {settings.licensesIntro}
      </Txt>
      <ListGroup>
        <ListRow
          icon="globe"
          tint={TILE_COLOR.blue}
          title={settings.licensesFull}
          onPress={() => void openWebLink(`https://${config.webHost}/licenses.html`)}
        />
      </ListGroup>
      {Object.entries(texts).map(([name, text]) => (
        <section key={name} lang="en" className={css.part}>
          <Txt variant="bodyStrong" role="heading" aria-level={2}>
            {name}
          </Txt>
          <Txt variant="caption" tone="muted" className={css.licence}>
            {text}
          </Txt>
        </section>
      ))}
      <div lang="en">
        {Object.entries(links).map(([name, link]) => (
          <Txt key={name} variant="caption" tone="muted">
            {`${name}: ${link}`}
          </Txt>
        ))}
      </div>
      <Txt variant="bodyStrong" role="heading" aria-level={2}>
        {`${settings.licensesCount}: ${packages.length}`}
      </Txt>
      <LongGroup bare rows={rows}>
        {({ id, name, version, license, copyright }) => (
          <div key={id} lang="en" className={css.package}>
            <Txt className={css.fixed}>{`${name} ${version}`}</Txt>
            <Txt variant="caption" tone="muted">
              {[license, copyright].filter(Boolean).join(' · ')}
            </Txt>
          </div>
        )}
      </LongGroup>
    </>
  )
}
