/*
 * Shows the shared sky and lets somebody light, move or put out their own star. A press on the
 * picture only sets a local pick, drawn faint; the button sends it through useMyStar, which queues
 * the requests and changes the loaded map once one succeeds. Consent is needed for a first star
 * and counts as given while one is lit, so switching it off then means putting the star out.
 */
import { useMemo, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorCode, isNetworkError } from '@/lib/errors/errors'
import { skyLink, starLink } from '@/lib/links/invite'
import { accountScope } from '@/lib/messenger/account-scope'
import type { SkyMap, SkyPoint } from '@/lib/messenger/areas/sky'
import { shareLink } from '@/lib/share-sheet'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { openWebLink } from '@/router/open-link'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import css from './Sky.module.css'
import { SkyPicture } from './SkyPicture'
import { isAt, skySpotProblem } from './spots'

const followed = createFollowed<SkyMap>({ ask: api => api.loadSky() })
/**
 * One shared object, so that the map keeps its identity between renders while nothing is known,
 * and the memo over it holds.
 */
const empty: SkyMap = { stars: [], mine: null }

/** The sky with my star there, or without it. */
const withMine = ({ stars, mine }: SkyMap, spot: SkyPoint | null): SkyMap => ({
  stars: stars.flatMap(star => (isAt(star, mine) ? (spot ? { ...star, ...spot } : []) : star)),
  mine: spot,
})

/** Lights, moves and puts out my star, one after the other, and says what went wrong. */
function useMyStar() {
  const { sky, common } = useI18n().text
  const { value, error, loading, reload, change } = useFollowed(followed)
  const api = useMessenger()
  const [busy, setBusy] = useState(false)
  // The tail of the queue. It lives in a ref because a new request must find the last one whatever
  // render it was made in.
  const line = useRef(Promise.resolve())
  // Two codes share one text. A failure with another code, or with none, is told as sky.failed.
  const reasons: Record<string, string> = { SK001: sky.tooClose, SK002: sky.tooClose, SK003: sky.tooMany }

  // A null spot removes the star. `done` runs only after success, and only while stillMine holds;
  // a failure is told under the same condition.
  async function run(spot: SkyPoint | null, done: () => void, stillMine: () => boolean) {
    if (!stillMine()) return
    setBusy(true)
    try {
      const request = () => (spot ? api.lightStar(spot) : api.removeStar())
      // If there was a star, withMine moves its entry to the new spot, or drops it when the spot
      // is null. With none before, no entry matches, so only `mine` is set.
      await change({ request, accept: now => withMine(now, spot) })
      if (stillMine()) done()
    } catch (failure) {
      if (stillMine()) notice(common.error, reasons[errorCode(failure) ?? ''] ?? sky.failed)
    }
    setBusy(false)
  }
  /** Whoever puts the star out while it still moves means it. */
  function put(spot: SkyPoint | null, done: () => void) {
    // Made at the press and not when its turn comes, so that the time spent waiting in the queue
    // is covered too.
    const stillMine = accountScope(api)
    // A request starts when the one before it has settled. Since run catches a refusal, those
    // queued behind it still get their turn.
    line.current = line.current.then(() => run(spot, done, stillMine))
  }
  return { map: value ?? empty, known: value !== null, error, loading, reload, busy, put }
}

/** The sky that all of Velmo shares, and one's own star in it. */
export function SkyScreen() {
  const { sky, common } = useI18n().text
  const { map, known, error, loading, reload, busy, put } = useMyStar()
  const { mine } = map
  const [picked, pick] = useState<SkyPoint | null>(null)
  const [crowded, setCrowded] = useState(false)
  const [agreed, agree] = useState(false)
  // SkyPicture draws one's own star by itself, so it is taken out here. The memo keeps the array
  // the same while only the pick changes, which spares the canvas a redraw.
  const stars = useMemo(() => map.stars.filter(star => !isAt(star, map.mine)), [map])
  const offline = isNetworkError(error)
  const lit = mine !== null

  // A sky that is already known stays on screen when the network fails, with a small notice above
  // it; without one the failure takes the whole screen.
  if (loading || (offline && !known))
    return (
      <Screen title={sky.title} narrow>
        {loading ? <Loading /> : <Failed error={error} onRetry={reload} />}
      </Screen>
    )

  function choose(spot: SkyPoint) {
    // A refused spot leaves the earlier pick as it was and only changes the hint. One's own star
    // doesn't count as a neighbour, so it can be moved by a little.
    const isFree = skySpotProblem(spot, map) === null
    setCrowded(!isFree)
    if (isFree) pick(spot)
  }
  // Consent is cleared too. That doesn't show while a star is lit, but after it is put out the
  // next one needs a new yes.
  function begin() {
    pick(null)
    setCrowded(false)
    agree(false)
  }
  // With no pick this would send null and remove the star, so the button has to stay disabled
  // until there is one.
  const light = () =>
    put(picked, () => {
      begin()
      notice(sky.litTitle, sky.litCopy)
    })
  // Both the switch and the remove row come here. The switch takes its value from `lit`, so it
  // stays on until the removal has gone through.
  function putOut() {
    const yes = { label: sky.remove, danger: true, onPress: () => put(null, begin) }
    askConfirm(sky.removeQuestion, sky.removeCopy, yes, common.cancel)
  }
  return (
    <Screen title={sky.title} narrow>
      {offline && <Failed small error={error} onRetry={reload} />}
      <Txt tone="muted" className={css.intro}>
        {sky.intro}
      </Txt>
      <SkyPicture stars={stars} mine={picked ?? mine} faint={picked !== null} onPick={choose} />
      <Txt variant="caption" tone={crowded ? 'danger' : 'muted'} className={css.hint} role="status">
        {crowded ? sky.tooClose : lit ? sky.moveHint : sky.pickHint}
      </Txt>
      <ListGroup footer={sky.consentFooter}>
        <ListRow
          title={sky.consent}
          titleLines={0}
          toggle={{ value: lit || agreed, onChange: on => (lit && !on ? putOut() : agree(on)) }}
        />
      </ListGroup>
      <PrimaryButton
        icon="star"
        label={lit ? sky.move : sky.light}
        loading={busy}
        disabled={!picked || !(lit || agreed)}
        onPress={light}
      />
      <Links lit={lit} onPutOut={putOut} />
    </Screen>
  )
}

function Links({ lit, onPutOut }: { lit: boolean; onPutOut: () => void }) {
  const { text, fill } = useI18n()
  const { sky, invite } = text
  const velmoId = useAuth().profile?.velmoId
  // Null without a star or an id: then the first row opens the general sky page, and there is no
  // share row.
  const link = lit && velmoId ? starLink(velmoId) : null
  return (
    <ListGroup>
      <ListRow
        icon="planet"
        tint={TILE_COLOR.indigo}
        title={sky.openSite}
        titleLines={2}
        accessibilityRole="link"
        onPress={() => void openWebLink(link ?? skyLink)}
      />
      {link && (
        <ListRow
          icon="share-outline"
          tint={TILE_COLOR.orange}
          title={sky.share}
          onPress={() => void shareLink(link, invite.copied, fill(sky.shareText, { url: link }))}
        />
      )}
      {lit && <ListRow title={sky.remove} danger chevron={false} onPress={onPutOut} />}
    </ListGroup>
  )
}
