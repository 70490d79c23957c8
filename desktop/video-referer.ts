import { config } from '@/lib/config'
import type { Shell } from './shell'

const hosts = [config.videoHost, `www.${config.videoHost}`, config.videoEmbedHost]

/** Pages of a private scheme send no Referer, and the embedded player then refuses to play. */
export function youtubeReferer({ host }: Shell) {
  const urls = hosts.map(name => `https://${name}/*`)
  host.session.defaultSession.webRequest.onBeforeSendHeaders({ urls }, ({ requestHeaders }, send) => {
    const sent = Object.keys(requestHeaders).some(name => name.toLowerCase() === 'referer')
    send({
      requestHeaders: sent ? requestHeaders : { ...requestHeaders, Referer: `https://${config.webHost}/` },
    })
  })
}
