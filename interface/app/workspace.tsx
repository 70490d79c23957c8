/*
 * Lists the sample files by name and shows the chosen one, which the `panel` parameter keeps.
 */
import { type ComponentType, lazy, Suspense } from 'react'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import './chat-parts'
import css from './workspace.module.css'

type Sample = { default: ComponentType; title: string }

const loaders = import.meta.glob<Sample>('../samples/*.tsx')
/**
 * `../samples/Button.tsx` would become `Button`. The lazy components are made once, here, since
 * one made anew on each render would lose its state.
 */
const panels = new Map(
  Object.entries(loaders).map(([path, load]) => [path.slice(path.lastIndexOf('/') + 1, -4), lazy(load)]),
)
const names = [...panels.keys()].sort()

/** The page of samples: every view in every state, a panel a file of `interface/samples`. */
export default function Workspace() {
  // Without a `panel` the first name in sorted order opens; an unknown name leaves the section
  // empty.
  const name = textOf(useParams().panel) || names[0]!
  const Panel = panels.get(name)
  return (
    <main className={css.page}>
      <nav className={css.names}>
        {names.map(each => (
          <button
            key={each}
            type="button"
            aria-current={each === name}
            onClick={() => router.setParams({ panel: each })}
          >
            {each}
          </button>
        ))}
      </nav>
      <section className={css.panel} key={name}>
        <Suspense>{Panel && <Panel />}</Suspense>
      </section>
    </main>
  )
}
