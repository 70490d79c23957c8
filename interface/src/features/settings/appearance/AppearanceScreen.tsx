/*
 * Puts a sample chat above the controls that change how the app looks. Controls write through
 * setAppearance, which is given just the field that changed, and read their value back with
 * useLook, one field at a time. The parts share no state through the screen, so a new value needs
 * no passing down. The wallpaper and the tab order have screens of their own and are only linked
 * from here.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { useTabs } from '@/lib/tabs'
import { BUBBLE_RADII, resetAppearance, setAppearance, TEXT_SIZES, useLook } from '@/theme/appearance'
import { ChatBackground } from '@/ui/chat/ChatBackground'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD, TILE_COLOR } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { LinkRow } from '../LinkRow'
import { SampleBubble } from '../SampleBubble'
import css from './appearance.module.css'
import { Colors } from './Colors'
import { NightMode } from './NightMode'
import { StepSlider } from './StepSlider'

/** How everything looks. Each part hears only of what it shows, so that dragging a slider draws the slider alone. */
export function AppearanceScreen() {
  const { appearance, wallpaper } = useI18n().text
  return (
    <Screen title={appearance.title} narrow>
      <SampleChat />
      <NightMode />
      <Colors />
      <TextSize />
      <Corners />
      <NightTheme />
      <TabsRow />
      <Moving />
      <ListGroup>
        <LinkRow icon="image" tint={TILE_COLOR.cyan} title={wallpaper.title} to="/wallpaper" />
      </ListGroup>
      <ListGroup>
        <ListRow
          danger
          title={appearance.reset}
          chevron={false}
          onPress={() => {
            // Resets at once, with no question asked first.
            haptics.tap()
            resetAppearance()
          }}
        />
      </ListGroup>
    </Screen>
  )
}

const SAMPLE_TIME = '9:41'

/**
 * Passes neither text size nor corner radius to the bubbles. It is hidden from screen readers,
 * since its messages are just an illustration.
 */
function SampleChat() {
  const { preview } = useI18n().text.appearance
  return (
    <div className={css.sample} aria-hidden data-sample>
      <ChatBackground scale={0.6} />
      <SampleBubble time={SAMPLE_TIME}>{preview.theirs}</SampleBubble>
      <SampleBubble mine time={SAMPLE_TIME}>
        {preview.mine}
      </SampleBubble>
      <SampleBubble time={SAMPLE_TIME}>{preview.reply}</SampleBubble>
    </div>
  )
}

function TextSize() {
  const { appearance } = useI18n().text
  // The slider moves along TEXT_SIZES, and each change is written straight to the appearance
  // store, with no button to confirm it. The small and the large letter at its ends have fixed
  // sizes, so they don't grow with the setting.
  const size = useLook('textSize')
  return (
    <ListGroup header={appearance.textSize}>
      <div className={css.slider}>
        <span style={{ fontSize: 13 }}>A</span>
        <StepSlider
          steps={TEXT_SIZES}
          value={size}
          label={appearance.textSize}
          describe={String}
          onChange={textSize => setAppearance({ textSize })}
        />
        <span style={{ fontSize: 22 }}>A</span>
      </div>
    </ListGroup>
  )
}

function Corners() {
  const { appearance } = useI18n().text
  // Works as the text size does, with BUBBLE_RADII as the steps. The end marks are drawn with
  // fixed radii of 2 and 10 to hint at the direction, and don't set the range.
  const radius = useLook('bubbleRadius')
  return (
    <ListGroup header={appearance.corners}>
      <div className={css.slider}>
        <span className={css.corner} style={{ borderStartStartRadius: 2 }} />
        <StepSlider
          steps={BUBBLE_RADII}
          value={radius}
          label={appearance.corners}
          describe={String}
          onChange={bubbleRadius => setAppearance({ bubbleRadius })}
        />
        <span className={css.corner} style={{ borderStartStartRadius: 10 }} />
      </div>
    </ListGroup>
  )
}

function NightTheme() {
  const { appearance } = useI18n().text
  const night = useLook('night')
  // The keys are the values that get stored, and the list below repeats them, so a further theme
  // has to be added in both places.
  const names = { navy: appearance.nightNavy, black: appearance.nightBlack }
  return (
    <ListGroup inset={ROW_PAD} header={appearance.nightTheme} footer={appearance.nightThemeLead}>
      {(['navy', 'black'] as const).map(each => (
        <ListRow
          key={each}
          title={names[each]}
          checked={each === night}
          onPress={() => setAppearance({ night: each })}
        />
      ))}
    </ListGroup>
  )
}

function TabsRow() {
  const { tabs, tabsEdit, space } = useI18n().text
  // Read here to show the present order in the subtitle, with the tabs' names joined by dots.
  // Changes are made on the screen the row leads to.
  const order = useTabs()
  return (
    <ListGroup header={space.tabsHeader} footer={tabsEdit.entryFooter}>
      <LinkRow
        title={tabsEdit.entry}
        subtitle={order.map(tab => tabs[tab]).join(' · ')}
        subtitleLines={0}
        to="/tabs-edit"
      />
    </ListGroup>
  )
}

/**
 * The first two switches have a group each because each needs its own footer; the last two share
 * one.
 */
function Moving() {
  const { appearance } = useI18n().text
  return (
    <>
      <ListGroup footer={appearance.gifAutoplayLead}>
        <Switch name="gifAutoplay" />
      </ListGroup>
      <ListGroup footer={appearance.stickerSoundLead}>
        <Switch name="stickerSound" />
      </ListGroup>
      <ListGroup inset={ROW_PAD} footer={appearance.tapFlipLead}>
        <Switch name="animations" />
        <Switch name="tapFlip" />
      </ListGroup>
    </>
  )
}

/**
 * One name serves three times: as the key of the label, of the value read and of the field
 * written. A new switch therefore needs the same key in the texts and in the appearance store.
 * Turning tapFlip off passes { tapFlip: false } and names no other field.
 */
function Switch({ name }: { name: 'gifAutoplay' | 'stickerSound' | 'animations' | 'tapFlip' }) {
  const { appearance } = useI18n().text
  const value = useLook(name)
  return (
    <ListRow title={appearance[name]} toggle={{ value, onChange: on => setAppearance({ [name]: on }) }} />
  )
}
