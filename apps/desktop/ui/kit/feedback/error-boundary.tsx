import { Component, type ReactNode } from 'react'

interface Props {
  children: ReactNode
  /** What stands in place of children that can't be drawn. `retry` draws them anew. */
  fallback: (error: unknown, retry: () => void) => ReactNode
  /** When it changes, what failed is drawn anew: the same place may show something else now. */
  subject?: string
}

interface State {
  failure: { error: unknown } | null
  subject: string | undefined
}

/** Keeps an error that occurs while its children are drawn from emptying what is around them. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { failure: null, subject: this.props.subject }

  static getDerivedStateFromError = (error: unknown): Partial<State> => ({ failure: { error } })

  static getDerivedStateFromProps = ({ subject }: Props, state: State): State | null =>
    subject === state.subject ? null : { failure: null, subject }

  override render(): ReactNode {
    const { failure } = this.state
    return failure ? this.props.fallback(failure.error, () => this.setState({ failure: null })) : this.props.children
  }
}
