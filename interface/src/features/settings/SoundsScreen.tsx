/*
 * Switches message sounds on or off and picks the one for incoming messages. Pressing a row stores
 * that sound and plays it, while the play button on the same row lets one hear it without choosing
 * it.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { refreshPushToken } from '@/lib/push/push'
import {
  INCOMING_SOUNDS,
  playReceived,
  preview,
  setIncomingChoice,
  setSoundsEnabled,
  useIncomingChoice,
  useSoundsEnabled,
} from '@/lib/sounds'
import { IconButton } from '@/ui/kit/IconButton'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'

/** Whether messages are heard, and how. */
export function SoundsScreen() {
  const { text, fill } = useI18n()
  const { settings } = text
  // Widened to plain string keys so that a sound's id can look up its name. Each entry of
  // INCOMING_SOUNDS needs a name in the texts: the ! below hides a missing one from the type
  // checker.
  const names: Record<string, string> = settings.soundNames
  const on = useSoundsEnabled()
  const chosen = useIncomingChoice()
  function choose(id: string) {
    haptics.tap()
    // Stored before playing, because playReceived isn't told which sound to play.
    setIncomingChoice(id)
    playReceived(true)
    // Not awaited, so the choice takes hold on the screen without waiting for the push token.
    void refreshPushToken()
  }
  return (
    <Screen title={settings.sounds}>
      <ListGroup footer={settings.soundsToggleCopy}>
        <ListRow title={settings.soundsToggle} toggle={{ value: on, onChange: setSoundsEnabled }} />
      </ListGroup>
      <ListGroup inset={ROW_PAD} header={settings.soundsIncoming}>
        {INCOMING_SOUNDS.map(({ id, source }) => (
          <ListRow
            key={id}
            title={names[id]!}
            checked={id === chosen}
            accessoryPressable
            accessory={
              <IconButton
                icon="play-circle"
                tone="plain"
                size={40}
                accessibilityLabel={fill(settings.soundPlay, { name: names[id]! })}
                onPress={() => preview(source)}
              />
            }
            onPress={() => choose(id)}
          />
        ))}
      </ListGroup>
    </Screen>
  )
}
