import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askBeforeClosing } from '@/lib/page-guard'
import { Picture } from '@/ui/kit/Picture'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { Markdown } from './Markdown'
import type { ShownArchive, ShownFile, ShownText } from './shown-file'
import css from './viewer.module.css'
import { Words } from './Words'

type Props = {
  name: string
  /** Nothing of it may be saved or copied. */
  locked?: boolean
  /** What can't be drawn, with the reason. */
  onFail: (why: string) => void
}

function PictureContent({ uri, name, onFail }: Props & { uri: string }) {
  const { loadFailed } = useI18n().text.fileView
  const [drawn, setDrawn] = useState(false)
  return (
    <>
      {!drawn && <Loading />}
      <Picture
        src={uri}
        alt={name}
        className={css.picture}
        hidden={!drawn}
        onLoad={() => setDrawn(true)}
        onError={() => onFail(loadFailed)}
      />
    </>
  )
}

/** Chromium draws no document in a frame with a `sandbox`. */
function PdfContent({ uri, name, locked, onFail }: Props & { uri: string }) {
  const { pdfBlocked } = useI18n().text.fileView
  const onBlocked = useEffectEvent((event: SecurityPolicyViolationEvent) => {
    if (event.disposition !== 'enforce') return
    if (event.blockedURI.startsWith('blob') || /^(frame|child)-src/.test(event.effectiveDirective))
      onFail(pdfBlocked)
  })
  useEffect(() => {
    const listen = (event: SecurityPolicyViolationEvent) => onBlocked(event)
    document.addEventListener('securitypolicyviolation', listen)
    return () => document.removeEventListener('securitypolicyviolation', listen)
  }, [])
  // A link in a document takes the whole tab with it: a stranger's page could stand there as the app.
  const frame = useRef<HTMLIFrameElement>(null)
  useEffect(() => {
    // On a busy machine the page learns late that the pointer is over the document.
    const isUsed = () => document.activeElement === frame.current || frame.current!.matches(':hover')
    return askBeforeClosing(isUsed)
  }, [])
  // The list of pages would take half of a pane, and the toolbar saves and prints.
  const view = locked ? 'navpanes=0&toolbar=0' : 'navpanes=0'
  return <iframe ref={frame} key={view} className={css.pdf} src={`${uri}#${view}`} title={name} />
}

function TextContent({ kind, text, cut }: ShownText) {
  const { fileView } = useI18n().text
  return (
    <>
      {kind === 'markdown' ? (
        <Markdown source={text} />
      ) : (
        <pre className={css.text} dir="auto">
          <Words text={text} />
        </pre>
      )}
      {cut && (
        <Txt variant="caption" tone="muted">
          {fileView.cut}
        </Txt>
      )}
    </>
  )
}

/** A file, or an entry of an archive. */
export function FileContent({ shown, ...rest }: Props & { shown: Exclude<ShownFile, ShownArchive> }) {
  if ('text' in shown) return <TextContent {...shown} />
  const View = shown.kind === 'pdf' ? PdfContent : PictureContent
  return <View uri={shown.uri} {...rest} />
}
