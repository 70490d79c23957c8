import { type KeyboardEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isComposing } from '@/lib/keys'
import type { PollDraft } from '@/lib/messenger/areas/polls'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_INSET, ROW_PAD } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import {
  blank,
  draftOf,
  markRight,
  optionsLeft,
  removeOption,
  setQuiz,
  type Writing,
  writeOption,
} from './draft'
import css from './PollComposer.module.css'

const LONGEST_QUESTION = 255
const LONGEST_OPTION = 100

type Props = {
  visible: boolean
  /** Fails when the poll wasn't created. */
  onCreate: (draft: PollDraft) => Promise<void>
  onClose: () => void
}

export const PollComposer = ({ visible, onCreate, onClose }: Props) => (
  <FormSheet visible={visible} onClose={onClose}>
    <Editor onCreate={onCreate} />
  </FormSheet>
)

function Editor({ onCreate }: Pick<Props, 'onCreate'>) {
  const { polls } = useI18n().text
  const [writing, setWriting] = useState(blank)
  const change = (part: Partial<Writing>) => setWriting({ ...writing, ...part })
  const { question, options, anonymous, multiple, quiz } = writing
  const draft = draftOf(writing)
  return (
    <SheetForm
      title={polls.newTitle}
      saveLabel={polls.create}
      canSave={draft !== null}
      changed={[question, ...options].some(text => text.trim())}
      onSave={() => onCreate(draft!)}
      failure={{ title: '', otherwise: polls.failed }}
    >
      <ListGroup header={polls.question}>
        <ListField
          multiline
          value={question}
          onChangeText={question => change({ question })}
          maxLength={LONGEST_QUESTION}
          placeholder={polls.questionPlaceholder}
          accessibilityLabel={polls.question}
        />
      </ListGroup>
      <Options writing={writing} change={change} />
      <ListGroup inset={ROW_PAD} header={polls.settings} footer={anonymous && polls.anonymousHint}>
        <ListRow
          title={polls.anonymous}
          toggle={{ value: anonymous, onChange: anonymous => change({ anonymous }) }}
        />
        <ListRow
          title={polls.multiple}
          disabled={quiz}
          toggle={{ value: multiple, onChange: multiple => change({ multiple }) }}
        />
        <ListRow
          title={polls.quiz}
          toggle={{ value: quiz, onChange: quiz => change(setQuiz(writing, quiz)) }}
        />
      </ListGroup>
    </SheetForm>
  )
}

type OptionsProps = { writing: Writing; change: (part: Partial<Writing>) => void }

function Options({ writing, change }: OptionsProps) {
  const { text, fill } = useI18n()
  const { polls } = text
  const { options, right, quiz } = writing
  const fields = useRef<(HTMLElement | null)[]>([])
  const left = optionsLeft(writing)
  const last = options.length - 1

  function goOn(event: KeyboardEvent, field: number) {
    const { key, ctrlKey, metaKey, nativeEvent } = event
    if (key !== 'Enter' || ctrlKey || metaKey || isComposing(nativeEvent)) return
    event.preventDefault()
    if (field < last) fields.current[field + 1]?.focus()
    else fields.current[field]?.blur()
  }
  const hint = left > 0 ? fill(polls.optionsLeft, { count: left }) : polls.optionsFull
  return (
    <ListGroup
      inset={quiz ? ROW_INSET : ROW_PAD}
      header={polls.options}
      footer={quiz ? polls.quizHint : hint}
    >
      {options.map((option, field) => (
        <div key={field} className={css.option}>
          {quiz && (
            <Pressable
              className={css.mark}
              hitSlop={8}
              accessibilityRole="radio"
              accessibilityLabel={`${polls.quizPick}: ${option.trim() || field + 1}`}
              aria-checked={right === field}
              disabled={!option.trim()}
              onPress={() => change(markRight(writing, field))}
            >
              <Icon name={right === field ? 'checkmark-circle' : 'ellipse-outline'} size={24} />
            </Pressable>
          )}
          <ListField
            ref={input => {
              fields.current[field] = input
            }}
            value={option}
            onChangeText={text => change(writeOption(writing, field, text))}
            onKeyDown={event => goOn(event, field)}
            enterKeyHint={field < last ? 'next' : 'done'}
            maxLength={LONGEST_OPTION}
            placeholder={field === last && left <= 8 ? polls.addOption : polls.optionPlaceholder}
            accessibilityLabel={`${polls.optionPlaceholder} ${field + 1}`}
            accessory={
              option.trim() &&
              (field < last || options.length > 2) && (
                <Pressable
                  className={css.remove}
                  hitSlop={8}
                  accessibilityLabel={polls.removeOption}
                  onPress={() => change(removeOption(writing, field))}
                >
                  <Icon name="close-circle" size={20} />
                </Pressable>
              )
            }
          />
        </div>
      ))}
    </ListGroup>
  )
}
