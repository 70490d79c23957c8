/*
 * Draws the in-app browser: a heading with the host, a progress bar, the web view and a row of
 * tools. State and decisions come from useBrowser, whose event handlers are spread onto the view,
 * while the buttons act either on the view's handle or through the hook's functions. A failure is
 * drawn over the view and switches off going back and forward in its history.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { isSecure, shownHost } from '@/lib/links/links'
import { WEB_VIEW_SETTINGS, type WebView } from '@/lib/web-view'
import { goBack, useBackSteps } from '@/router/back'
import { Glass } from '@/ui/backdrop/Glass'
import { EmptyState } from '@/ui/kit/EmptyState'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './browser.module.css'
import { useBrowser } from './useBrowser'

/**
 * The web view component is passed in, so this page depends only on its props and handle, and a
 * test can put a plain function in its place.
 */
export function BrowserPage({ url, View }: { url: string; View: WebView }) {
  const { text } = useI18n()
  const words = text.browser
  const browser = useBrowser(url)
  const { view, page, bar, failed, copied } = browser
  useBackSteps([
    () => {
      // With no history, or with the failure on show, the step declines by returning false and the
      // view isn't touched; true is returned only after the view was told to go back.
      if (!page.canGoBack || failed) return false
      view.current?.goBack()
      return true
    },
  ])

  // The generation is the view's key: a new number unmounts the old view and mounts another with
  // the current source. The failure lies beside the view and doesn't replace it, because a retry
  // may run a script in that same view. The stop button gives way to reload once loading ends or
  // fails. The status element stays mounted and only its text changes, which lets a screen reader
  // announce a finished copy.
  return (
    <main className={css.screen} aria-label={shownHost(browser.address)}>
      <header className={css.header}>
        <IconButton tone="glass" size={38} icon="close" accessibilityLabel={words.close} onPress={goBack} />
        <Heading address={browser.address} title={failed ? '' : page.title} onCopy={browser.copy} />
        {page.loading && !failed ? (
          <IconButton
            tone="glass"
            size={38}
            icon="close-circle-outline"
            accessibilityLabel={words.stop}
            onPress={() => view.current?.stopLoading()}
          />
        ) : (
          <IconButton
            tone="glass"
            size={38}
            icon="refresh"
            accessibilityLabel={words.reload}
            onPress={browser.reload}
          />
        )}
      </header>
      <div className={css.rule}>
        <div className={css.bar} data-state={bar.state} style={{ width: `${100 * bar.length}%` }} />
      </div>
      <div className={css.page}>
        <View
          key={browser.generation}
          ref={view}
          source={browser.source}
          background={browser.painted ? '#FFFFFF' : 'var(--bg)'}
          settings={WEB_VIEW_SETTINGS}
          {...browser.events}
        />
        {failed && (
          <div className={css.failure}>
            <EmptyState
              icon="cloud-offline"
              title={words.failedTitle}
              copy={words.failedCopy}
              action={{ label: words.retry, onPress: browser.retry }}
              secondary={{ label: words.openOutside, onPress: browser.openOutside }}
            />
          </div>
        )}
      </div>
      <div className={css.foot}>
        <Glass className={css.capsule} contentClassName={css.tools} radius={26}>
          <BrowserTool
            icon="chevron-back"
            label={words.back}
            disabled={!page.canGoBack || failed}
            onPress={() => view.current?.goBack()}
          />
          <BrowserTool
            icon="chevron-forward"
            label={words.forward}
            disabled={!page.canGoForward || failed}
            onPress={() => view.current?.goForward()}
          />
          <BrowserTool icon="share-outline" label={words.share} onPress={browser.share} />
          <BrowserTool
            icon={copied ? 'checkmark' : 'copy-outline'}
            label={copied ? words.copied : words.copy}
            onPress={() => void browser.copy()}
          />
          <BrowserTool icon="open-outline" label={words.openOutside} onPress={browser.openOutside} />
        </Glass>
        <span className={css.heard} role="status">
          {copied && words.copied}
        </span>
      </div>
    </main>
  )
}

/**
 * The title may be empty, as it is during a failure; the host then stands alone.
 */
type HeadingProps = { address: string; title: string; onCopy: () => void }

/** Whose page it is stands there always, what it calls itself only beside that. */
function Heading({ address, title, onCopy }: HeadingProps) {
  const words = useI18n().text.browser
  const host = shownHost(address)
  const secure = isSecure(address)
  const named = title.trim() !== '' && !/^https?:\/\//i.test(title.trim()) && title.trim() !== host
  const heading = named ? title.trim() : host
  // Without a secure address the warning comes before the host, as in "Not secure · example.org",
  // and so isn't the part cut off at the end of the single line.
  const line = secure ? host : `${words.notSecure} · ${host}`
  return (
    <Pressable className={css.heading} accessibilityRole="none" onLongPress={onCopy}>
      {named && (
        <Txt variant="calloutStrong" numberOfLines={1}>
          {heading}
        </Txt>
      )}
      <span className={css.host} data-alone={!named || undefined} data-unsafe={!secure || undefined}>
        {secure && <span className={css.heard}>{`${words.secure}: `}</span>}
        <Icon name={secure ? 'lock-closed' : 'warning'} size={named ? 11 : 13} />
        <Txt className={css.line} variant={named ? 'caption' : 'calloutStrong'} numberOfLines={1}>
          {line}
        </Txt>
      </span>
    </Pressable>
  )
}

type ToolProps = { icon: IconName; label: string; disabled?: boolean; onPress: () => void }

/**
 * A tool of the bottom row; the label is its only name, as nothing but the icon is visible.
 */
const BrowserTool = ({ icon, label, disabled, onPress }: ToolProps) => (
  <Pressable
    className={css.tool}
    disabled={disabled}
    accessibilityLabel={label}
    onPress={() => {
      // Comes before the action, so the press is felt even if the action takes a while.
      haptics.select()
      onPress()
    }}
  >
    <Icon name={icon} size={22} />
  </Pressable>
)
