/*
 * Shows the recovery words as a numbered list and offers to copy them or, where a share sheet
 * exists, to share them. Both use the same joined phrase. Copying reports success below the row,
 * while sharing asks for confirmation first. `onSaved` is called on the word of the person alone;
 * nothing here tests whether the words were kept.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { copySecret } from '@/lib/clipboard-guard'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { hasShareSheet } from '@/lib/share-sheet'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './RecoveryScreen.module.css'

/**
 * The order of `words` matters: it gives the numbers in the list and the order in the phrase.
 */
type Props = { words: string[]; othersSignedOut: boolean; onSaved: () => void }

/** The twelve words, to be written down. */
export function Words({ words, othersSignedOut, onSaved }: Props) {
  const { auth, reauth } = useI18n().text
  const [copied, setCopied] = useState(false)
  const phrase = words.join(' ')
  // Whoever comes back from the check had the focus in what is gone.
  const list = useRef<HTMLOListElement>(null)
  // Runs once after mounting, when the ref is set. A list takes focus from code only because of
  // its `tabIndex` of -1, which keeps it out of the tab order.
  useEffect(() => list.current?.focus(), [])
  const copy = async () => {
    // If copying fails, neither the tap nor the note claims that it worked.
    if (!(await copySecret(phrase))) return
    haptics.tap()
    setCopied(true)
  }
  // Sharing hands the words to another app, so the warning copy is shown before the sheet opens.
  const share = () =>
    askConfirm(auth.recoveryShare, auth.recoveryCopy, {
      label: auth.recoveryShare,
      // `share` rejects when the sheet is closed without a choice, which is no error here. It
      // needs a user's press to be allowed, so it is called straight from the handler.
      onPress: () => void navigator.share({ text: phrase }).catch(() => {}),
    })
  // The position is the key of each item, as the same word could occur twice.
  return (
    <div className={css.part}>
      {othersSignedOut && <Txt variant="bodyStrong">{reauth.othersSignedOut}</Txt>}
      <Txt tone="muted">{auth.recoveryCopy}</Txt>
      <ListGroup footer={auth.recoveryWarning} footerTone="danger">
        {/* A page that is translated would show other words. */}
        <ol
          ref={list}
          className={`${css.words} notranslate`}
          translate="no"
          lang="en"
          dir="ltr"
          tabIndex={-1}
        >
          {words.map((word, at) => (
            <li key={at}>
              <span className={css.number}>{at + 1}</span>
              {word}
            </li>
          ))}
        </ol>
      </ListGroup>
      <ListGroup footer={copied && auth.recoveryCopied}>
        <ListRow
          icon="copy-outline"
          tint={TILE_COLOR.teal}
          title={auth.recoveryCopyPhrase}
          chevron={false}
          onPress={copy}
        />
        {hasShareSheet() && (
          <ListRow
            icon="share-outline"
            tint={TILE_COLOR.teal}
            title={auth.recoveryShare}
            chevron={false}
            onPress={share}
          />
        )}
      </ListGroup>
      <PrimaryButton label={auth.recoverySaved} onPress={onSaved} />
    </div>
  )
}
