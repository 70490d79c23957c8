/*
 * Lays out rows, fields and groups in many combinations and names the last thing pressed at the
 * top. Handlers made by say() write to that one log, while the toggle, the size and the two texts
 * have state of their own. The long list at the end keeps its state to itself, so flipping one of
 * its switches does not render the rest of the page again.
 */
import { useState } from 'react'
import { Avatar } from '@/ui/kit/Avatar'
import { AdultBadge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { ListField } from '@/ui/kit/ListField'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { avatarInset, avatarSlot, TILE_COLOR } from '@/ui/kit/list-metrics'
import { NavHeader } from '@/ui/kit/NavHeader'
import css from './panel.module.css'

export const title = 'Lists'

export default function Lists() {
  // Loading and disabled rows would write 'never' here, so that word at the top means that a row
  // took a press while it was loading or disabled.
  const [log, setLog] = useState('nothing yet')
  const [sounds, setSounds] = useState(true)
  // Holds the title of the chosen row, and comparing each title with it leaves one of the three
  // checked. The two rows with circles are fixed: a press on them reaches the log and changes no
  // mark.
  const [size, setSize] = useState('Medium')
  // Typing changes only the text. The footer saying that the name is taken is constant, there to
  // show the danger tone.
  const [name, setName] = useState('Velmo fans')
  const [about, setAbout] = useState('')
  // Returns a handler instead of acting at once: say('back') runs during render, and the function
  // it gives back sets the log when pressed, ignoring whatever arguments it is called with.
  const say = (what: string) => () => setLog(what)
  // The bare false among the rows is what a condition that does not hold leaves behind, so a group
  // has to cope with a child that renders nothing. The row with a button writes a different word
  // from its button, which shows which of the two took the press. In the group of people the
  // number 40 goes to avatarSlot, ListAvatar and Avatar alike; change them together, or the inset
  // no longer fits the picture.
  return (
    <div className={css.column}>
      <NavHeader title="Settings" onBack={say('back')} right={<IconButton icon="search" tone="ghost" />} />
      <p>Last: {log}</p>
      <ListGroup header="Rows" footer="A footnote says what the rows above do.">
        <ListRow icon="notifications" tint={TILE_COLOR.red} title="Notifications" onPress={say('row')} />
        <ListRow
          icon="volume-high"
          tint={TILE_COLOR.pink}
          title="Sounds"
          subtitle="Also while a chat is open"
          toggle={{ value: sounds, onChange: setSounds }}
        />
        <ListRow
          icon="language"
          tint={TILE_COLOR.purple}
          title="Language"
          value="English"
          onPress={say('language')}
        />
        <ListRow icon="cloud-upload" tint={TILE_COLOR.cyan} title="Saving" loading onPress={say('never')} />
        <ListRow title="Without a tile" loading onPress={say('never')} />
        <ListRow
          icon="lock-closed"
          tint={TILE_COLOR.gray}
          title="Not for you"
          disabled
          onPress={say('never')}
        />
        {false}
        <ListRow
          title="Something is wrong here"
          alert="The address has expired"
          value="12"
          onPress={say('alert')}
        />
        <ListRow title="Hold or right-click me" onPress={say('press')} onLongPress={say('menu')} />
        <ListRow
          title="A row with a button of its own"
          subtitle="Two things to press, one beside the other"
          onPress={say('row with button')}
          accessory={
            <IconButton icon="call" size={36} accessibilityLabel="Call" onPress={say('its button')} />
          }
        />
        <ListRow title="Leave the group" danger onPress={say('leave')} />
      </ListGroup>
      <ListGroup header="One of several">
        {['Small', 'Medium', 'Large'].map(each => (
          <ListRow key={each} title={each} checked={each === size} onPress={() => setSize(each)} />
        ))}
        <ListRow title="In a circle" checked checkStyle="circle" onPress={say('circle')} />
        <ListRow title="Empty circle" checked={false} checkStyle="circle" onPress={say('circle')} />
      </ListGroup>
      <ListGroup header="People" inset={avatarInset(avatarSlot(40))} strong>
        {['Anna Berg', 'A person whose name is much too long for one line of this narrow list of people'].map(
          person => (
            <ListRow
              key={person}
              left={
                <ListAvatar size={40}>
                  <Avatar label={person[0]!} color={TILE_COLOR.teal} size={40} online />
                </ListAvatar>
              }
              title={person}
              badge={<AdultBadge label="18+" />}
              subtitle="online"
              onPress={say(person)}
            />
          ),
        )}
      </ListGroup>
      <ListGroup header="Fields" footer="This name is taken" footerTone="danger">
        <ListField
          value={name}
          onChangeText={setName}
          placeholder="Name"
          onSubmitEditing={say('submitted')}
        />
        <ListField prefix="velmo.example/" placeholder="address" accessory={<Icon name="checkmark" />} />
        <ListField
          multiline
          minHeight={80}
          value={about}
          onChangeText={setAbout}
          placeholder="About the group"
        />
      </ListGroup>
      <div className={css.sky}>
        <ListGroup tone="space" header="Over the sky" footer="Light on dark in every theme">
          <ListRow title="A row" subtitle="with a subtitle" onPress={say('space')} />
          <ListRow title="Danger" danger onPress={say('space')} />
          <ListGroup bare>
            <ListRow title="In a bare group inside" value="7" onPress={say('space')} />
          </ListGroup>
        </ListGroup>
      </div>
      <Long />
    </div>
  )
}

/**
 * The 500 rows are created only while the first switch is on. What is switched on is kept here and
 * not in the rows, so it survives hiding and showing them again.
 */
function Long() {
  const [shown, setShown] = useState(false)
  // Holds positions counted from 0, while the titles count from 1: with [0, 4] the rows 'Switch 1'
  // and 'Switch 5' are on.
  const [on, setOn] = useState<readonly number[]>([])
  // Builds a new array both ways, since React would skip an update that hands back the same one.
  // From [3, 7], flip(7, false) gives [3] and flip(9, true) gives [3, 7, 9]. Switching on does not
  // look for a duplicate; the row asks for it only when it was off.
  const flip = (n: number, to: boolean) => setOn(to ? [...on, n] : on.filter(each => each !== n))
  return (
    <ListGroup header="Many">
      <ListRow title="Show 500 switches" toggle={{ value: shown, onChange: setShown }} />
      {shown &&
        Array.from({ length: 500 }, (_, n) => (
          <ListRow
            key={n}
            title={`Switch ${n + 1}`}
            toggle={{ value: on.includes(n), onChange: to => flip(n, to) }}
          />
        ))}
    </ListGroup>
  )
}
