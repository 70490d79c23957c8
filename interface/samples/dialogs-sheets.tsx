/*
 * Opens dialogs, sheets, modals and toasts from the rows of a list and logs what was answered.
 * Sheets and modals hang on one state, shown, so two of them can't be open at once. Dialogs and
 * toasts are opened by plain function calls instead. Answers come back through callbacks made by
 * say, which add to the log in the order they are called.
 */
import { useState } from 'react'
import { askConfirm, choose, notice } from '@/lib/dialogs'
import { showToast } from '@/lib/toast'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { AppModal } from '@/ui/kit/AppModal'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import css from './panel.module.css'

export const title = 'Dialogs, sheets and toasts'

/**
 * null means that no sheet or modal is open; each other value is matched by one visible check
 * below.
 */
type Shown = 'sheet' | 'long sheet' | 'editor' | 'viewer' | null

export default function DialogsSheets() {
  const [log, setLog] = useState<readonly string[]>([])
  const [shown, setShown] = useState<Shown>(null)
  const [work, setWork] = useState('')
  // Takes the text first and returns the handler, so say('kept') logs nothing until that handler
  // is called. The updater form adds to the latest log, so two answers in one batch are both kept.
  const say = (what: string) => () => setLog(all => [...all, what])
  // Used by its own row, by the choice inside "One after another" and by Delete in the first
  // sheet, so the question also gets asked straight from another dialog or from a sheet.
  const confirm = () =>
    askConfirm(
      'Delete the chat?',
      'It goes for you and for Anna.',
      { label: 'Delete', danger: true, onPress: say('deleted') },
      'Cancel',
      say('kept'),
    )
  // With no text the editor closes at once; any text, even a single space, leads to the question
  // first. drop is declared further down, which works because leave runs only after the render has
  // set it.
  const leave = () =>
    work ? askConfirm('Leave without saving?', '', { label: 'Leave', danger: true, onPress: drop }) : drop()
  // Save and a confirmed leave both end here. The text lives in this component and not in the
  // modal, so without clearing it the next opening would show the old work.
  const drop = () => {
    setWork('')
    setShown(null)
  }
  // After "an hour" and "kept", data-log reads an hour,kept and the line says 2 answers, last:
  // kept. The progress toast and the one that ends it share the id "file", and the progress text
  // holds the current second, so a later press can bring a new text under the same id. No action
  // of the sheets clears shown, so they close only when ActionSheet calls onClose. In the long
  // sheet labels run one ahead of the log: Action 1 logs 0, Action 40 logs 39.
  return (
    <div className={css.column}>
      <p data-log={log.join()}>
        {log.length} answers, last: {log.at(-1) ?? 'none'}
      </p>
      <ListGroup header="Dialogs">
        <ListRow
          title="Notice"
          onPress={() => notice('Copied', 'The address is on the clipboard.', say('read'))}
        />
        <ListRow title="Confirm" onPress={confirm} />
        <ListRow
          title="Choose"
          onPress={() =>
            choose('Mute Anna', '', [
              { label: 'For an hour', onPress: say('an hour') },
              { label: 'For a day', onPress: say('a day') },
              { label: 'For ever', danger: true, onPress: say('for ever') },
            ])
          }
        />
        <ListRow
          title="One after another"
          onPress={() => choose('More', '', [{ label: 'Delete the chat', danger: true, onPress: confirm }])}
        />
      </ListGroup>
      <ListGroup header="Sheets">
        <ListRow title="Actions" onPress={() => setShown('sheet')} />
        <ListRow title="More actions than fit" onPress={() => setShown('long sheet')} />
        <ListRow title="An editor that keeps its work" onPress={() => setShown('editor')} />
        <ListRow title="A viewer" onPress={() => setShown('viewer')} />
      </ListGroup>
      <ListGroup header="Toasts">
        <ListRow title="A toast" onPress={() => showToast({ text: 'Message copied' })} />
        <ListRow
          title="With an action"
          onPress={() =>
            showToast({ text: 'Chat archived', action: { label: 'Undo', onPress: say('undone') } })
          }
        />
        <ListRow
          title="A sticky one that tells its progress"
          onPress={() =>
            showToast({ id: 'file', sticky: true, text: `Downloading at ${new Date().getSeconds()}` })
          }
        />
        <ListRow title="It is done" onPress={() => showToast({ id: 'file', text: 'Downloaded' })} />
      </ListGroup>

      <ActionSheet
        visible={shown === 'sheet'}
        title="Anna Berg"
        copy="Last seen recently"
        onClose={() => setShown(null)}
        actions={[
          { key: 'pin', label: 'Pin', icon: 'pin-outline', selected: true, onPress: say('pin') },
          {
            key: 'mute',
            label: 'Mute',
            hint: 'No sound, no notice',
            icon: 'volume-mute-outline',
            onPress: say('mute'),
          },
          { key: 'block', label: 'Block', icon: 'ban-outline', danger: true, onPress: say('block') },
          { key: 'delete', label: 'Delete', icon: 'trash-outline', danger: true, onPress: confirm },
        ]}
      />
      <ActionSheet
        visible={shown === 'long sheet'}
        onClose={() => setShown(null)}
        actions={Array.from({ length: 40 }, (_, i) => ({
          key: `${i}`,
          label: `Action ${i + 1}`,
          onPress: say(`${i}`),
        }))}
      />
      <AppModal
        visible={shown === 'editor'}
        animationType="slide"
        lock="keep"
        accessibilityLabel="Editor"
        onRequestClose={leave}
      >
        <div className={css.inside}>
          <ListGroup header="Type something, then press Escape">
            <ListField
              autoFocus
              multiline
              minHeight={120}
              placeholder="Text"
              value={work}
              onChangeText={setWork}
            />
          </ListGroup>
          <PrimaryButton label="Save" onPress={drop} />
        </div>
      </AppModal>
      <AppModal
        visible={shown === 'viewer'}
        animationType="fade"
        accessibilityLabel="Viewer"
        onRequestClose={() => setShown(null)}
      >
        <div className={css.inside}>
          <PrimaryButton label="Close" onPress={() => setShown(null)} />
        </div>
      </AppModal>
    </div>
  )
}
