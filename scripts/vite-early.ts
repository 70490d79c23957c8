import type { HtmlTagDescriptor, Plugin } from 'vite'

/**
 * What the first picture needs, in one file: a dozen small ones cost more than their content. The page's first
 * script only asks for it, so that a start that fails can still be told; the page names it too, so that both load
 * at once.
 */
export function startFile(...modules: string[]) {
  let backend: string | undefined
  const early = new Set<string>()
  const shortly = (id: string) => id.replace(/^.*\/(?=app\/|src\/)/, '')

  const plugin: Plugin = {
    name: 'velmo-start-file',
    configResolved({ env }) {
      backend = env.VELMO_BACKEND_URL
    },
    buildEnd() {
      const add = (id: string, way: readonly string[] = []) => {
        if (early.has(id)) return
        if (id.endsWith('/i18n/i18n.tsx'))
          this.error(
            `${way.at(-1)} asks for texts that aren’t there at the start. Take useStartI18n, or load it later (lazyView). It came in by ${way.join(' > ')}`,
          )
        early.add(id)
        for (const next of this.getModuleInfo(id)?.importedIds ?? []) add(next, [...way, shortly(id)])
      }
      for (const id of this.getModuleIds()) if (modules.some(module => id.endsWith(module))) add(id)
    },
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {} }) {
        const link = (attrs: HtmlTagDescriptor['attrs']): HtmlTagDescriptor => ({
          tag: 'link',
          attrs: { ...attrs, crossorigin: true },
          injectTo: 'head',
        })
        const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
        const wanted = chunks.filter(
          ({ isEntry, moduleIds }) => !isEntry && moduleIds.some(id => early.has(id)),
        )
        const styles = wanted.flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
        return [
          ...(backend?.includes('://') ? [link({ rel: 'preconnect', href: backend })] : []),
          ...wanted.map(({ fileName }) => link({ rel: 'modulepreload', href: `/${fileName}` })),
          // As style sheets they would hold up the first script, which waits for them anyway before it starts the rest.
          ...styles.map(file => link({ rel: 'preload', as: 'style', href: `/${file}` })),
        ]
      },
    },
  }
  return { plugin, group: { name: 'start', test: (id: string) => early.has(id), priority: 2 } }
}
