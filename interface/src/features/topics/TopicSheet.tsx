import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { ListField } from '@/ui/kit/ListField'
import { ListRow } from '@/ui/kit/ListRow'
import { Txt } from '@/ui/kit/Txt'

const TOPIC_TITLE_MAX = 60

type FormProps = {
  /** The sheet's heading. */
  title: string
  /** The name to begin with. */
  initial?: string
  /** On the button. */
  action: string
  offerAdminsOnly?: boolean
  /** The sheet closes after it. */
  onSave: (title: string, adminsOnly: boolean) => unknown
}

type Props = FormProps & { visible: boolean; onClose: () => void }

/** Names a topic, a new one or one that is there. */
export const TopicSheet = ({ visible, onClose, ...form }: Props) => (
  <FormSheet card visible={visible} onClose={onClose}>
    <Form {...form} />
  </FormSheet>
)

function Form({ title, initial = '', action, offerAdminsOnly = false, onSave }: FormProps) {
  const { topics } = useI18n().text
  // Somebody else may rename the topic meanwhile: what was typed here stays.
  const [typed, setTyped] = useState<string | null>(null)
  const [adminsOnly, setAdminsOnly] = useState(false)
  const name = (typed ?? initial).trim()
  return (
    <SheetForm
      title={title}
      saveLabel={action}
      canSave={name !== ''}
      changed={typed !== null && name !== initial}
      failure={{ title: topics.failed }}
      onSave={() => onSave(name, offerAdminsOnly && adminsOnly)}
    >
      <ListField
        value={typed ?? initial}
        onChangeText={setTyped}
        placeholder={topics.titlePlaceholder}
        maxLength={TOPIC_TITLE_MAX}
        enterKeyHint="done"
      />
      <Txt variant="caption" tone="muted">
        {topics.titleHint}
      </Txt>
      {offerAdminsOnly && (
        <ListRow
          title={topics.adminsOnly}
          subtitle={topics.adminsOnlyHint}
          subtitleLines={0}
          toggle={{ value: adminsOnly, onChange: setAdminsOnly }}
        />
      )}
    </SheetForm>
  )
}
