import type { HtmlTagDescriptor, Plugin } from 'vite'

/**
 * The page's first script only asks for the interface, so that a start that fails can still be told, and the
 * interface asks for its first screen. Named here, these modules load at once and not one after the other.
 */
export function loadEarly(...modules: string[]): Plugin {
  let backend: string | undefined
  return {
    name: 'velmo-load-early',
    configResolved({ env }) {
      backend = env.VELMO_BACKEND_URL
    },
    transformIndexHtml: {
      order: 'post',
      handler(_html, { bundle = {} }) {
        const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
        const early = chunks.filter(chunk => modules.some(module => chunk.facadeModuleId?.endsWith(module)))
        const names = new Set(early.flatMap(({ fileName, imports }) => [fileName, ...imports]))
        const wanted = chunks.filter(({ fileName, isEntry }) => names.has(fileName) && !isEntry)
        const styles = wanted.flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
        const link = (rel: string, href: string): HtmlTagDescriptor => ({
          tag: 'link',
          attrs: { rel, crossorigin: true, href },
          injectTo: 'head',
        })
        return [
          ...(backend?.includes('://') ? [link('preconnect', backend)] : []),
          ...wanted.map(({ fileName }) => link('modulepreload', `/${fileName}`)),
          ...[...new Set(styles)].map(file => link('stylesheet', `/${file}`)),
        ]
      },
    },
  }
}
