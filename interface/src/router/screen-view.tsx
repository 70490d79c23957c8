import { useEffect, useMemo } from 'react'
import { FocusContext, PlaceContext } from './router'
import { load, loadAgain, screenViews, useScreen } from './screens'
import type { Screen } from './stack'

function Content({ file }: { file: string }) {
  const Screen = useScreen(file) ?? screenViews().Coming
  useEffect(() => void load(file), [file])
  return <Screen />
}

type Props = { place: Screen; focused: boolean; file?: string }

/** One screen with what its hooks read. It draws again when it asks for what changed, not with its frame. */
export function ScreenView({ place, focused, file = place.route }: Props) {
  const { Boundary } = screenViews()
  const content = useMemo(() => <Content file={file} />, [file])
  return (
    <PlaceContext value={place}>
      <FocusContext value={focused}>
        <Boundary beforeRetry={asked => loadAgain(file, asked)}>{content}</Boundary>
      </FocusContext>
    </PlaceContext>
  )
}
