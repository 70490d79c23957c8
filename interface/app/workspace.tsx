import { type ComponentType, lazy, Suspense, useState } from 'react'
import css from './workspace.module.css'

type Sample = { default: ComponentType; title: string }

const loaders = import.meta.glob<Sample>('../samples/*.tsx')
const panels = new Map(
  Object.entries(loaders).map(([path, load]) => [path.slice(path.lastIndexOf('/') + 1, -4), lazy(load)]),
)
const names = [...panels.keys()].sort()

const chosen = () => new URLSearchParams(window.location.search).get('panel') ?? names[0]

/** The page of samples: every view in every state, a panel a file of `interface/samples`. */
export default function Workspace() {
  const [name, setName] = useState(chosen)
  const Panel = panels.get(name ?? '')
  const show = (next: string) => {
    setName(next)
    // The address names the panel, so that a reload comes back to it.
    window.history.replaceState(window.history.state, '', `?panel=${next}`)
  }
  return (
    <main className={css.page}>
      <nav className={css.names}>
        {names.map(each => (
          <button key={each} type="button" aria-current={each === name} onClick={() => show(each)}>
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
