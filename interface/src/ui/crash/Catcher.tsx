import { Component, type ComponentType, type ReactNode } from 'react'
import { recordCrash } from '@/lib/crash/crash-log'

/** `asked`: a person wants it, and didn't just get the network back. */
export type Crash = { error: unknown; retry: (asked: boolean) => void }

type Props = {
  /** Noted in the crash log; a view that keeps its own record leaves it out. */
  where?: string
  View: ComponentType<Crash>
  beforeRetry?: (asked: boolean) => Promise<void>
  children: ReactNode
}

/** Shows `View` in place of children that threw, until its retry. */
export class Catcher extends Component<Props, { failure: { error: unknown } | null }> {
  override state: { failure: { error: unknown } | null } = { failure: null }

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } }
  }

  override componentDidCatch(error: unknown) {
    if (this.props.where) recordCrash(error, this.props.where)
  }

  retry = async (asked: boolean) => {
    await this.props.beforeRetry?.(asked)
    this.setState({ failure: null })
  }

  override render() {
    const { failure } = this.state
    const { View, children } = this.props
    return failure ? <View error={failure.error} retry={this.retry} /> : children
  }
}
