import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { Picture } from '@/ui/kit/Picture'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { Markdown } from './Markdown'
import type { ShownArchive, ShownFile, ShownText } from './shown-file'
import css from './viewer.module.css'

type Props = {
  name: string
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
function PdfContent({ uri, name, onFail }: Props & { uri: string }) {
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
  // The list of pages would take half of a pane.
  return <iframe className={css.pdf} src={`${uri}#navpanes=0`} title={name} />
}

function TextContent({ kind, text, cut }: ShownText) {
  const { fileView } = useI18n().text
  return (
    <>
      {kind === 'markdown' ? (
        <Markdown source={text} />
      ) : (
        <pre className={css.text} dir="auto">
          {text}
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
