import { Component, type ComponentType, type ReactNode } from 'react'
import { recordCrash } from '@/lib/crash/crash-log'

type Props = {
  where: string
  View: ComponentType<{ error: unknown; retry: () => void }>
  children: ReactNode
}

/** Shows `View` in place of children that threw, until its retry. */
export class Catcher extends Component<Props, { failure: { error: unknown } | null }> {
  override state: { failure: { error: unknown } | null } = { failure: null }

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } }
  }

  override componentDidCatch(error: unknown) {
    recordCrash(error, this.props.where)
  }

  retry = () => this.setState({ failure: null })

  override render() {
    const { failure } = this.state
    const { View, children } = this.props
    return failure ? <View error={failure.error} retry={this.retry} /> : children
  }
}
