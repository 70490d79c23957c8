import { Component, type ReactNode, useMemo } from 'react'
import { FocusContext, PlaceContext } from './router'
import { crashView, loadAgain, screenOf } from './screens'
import type { Screen } from './stack'

type Failure = { error: unknown }
type BoundaryProps = { file: string; children: ReactNode }

/** Keeps one broken screen from taking the others with it. */
class ScreenBoundary extends Component<BoundaryProps, { failure: Failure | null }> {
  override state: { failure: Failure | null } = { failure: null }

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } }
  }

  retry = async () => {
    await loadAgain(this.props.file)
    this.setState({ failure: null })
  }

  override render() {
    const { failure } = this.state
    if (!failure) return this.props.children
    const Crash = crashView()
    return <Crash error={failure.error} retry={this.retry} />
  }
}

function Content({ file }: { file: string }) {
  const Screen = screenOf(file)
  return <Screen />
}

type Props = { place: Screen; focused: boolean; file?: string }

/** One screen with what its hooks read. It draws again when it asks for what changed, not with its frame. */
export function ScreenView({ place, focused, file = place.route }: Props) {
  const content = useMemo(() => <Content file={file} />, [file])
  return (
    <PlaceContext value={place}>
      <FocusContext value={focused}>
        <ScreenBoundary file={file}>{content}</ScreenBoundary>
      </FocusContext>
    </PlaceContext>
  )
}
