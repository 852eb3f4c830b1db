import { Component, type ErrorInfo, type ReactNode } from 'react'

interface BoundaryProps {
  /** A new value gives the children another try. */
  resetKey?: unknown
  fallback(retry: () => void): ReactNode
  onError?(error: unknown, info: ErrorInfo): void
  children: ReactNode
}

interface BoundaryState {
  failed: boolean
  resetKey?: unknown
}

/** Stops a failed draw from taking the rest of the page with it. */
export class Boundary extends Component<BoundaryProps, BoundaryState> {
  override state: BoundaryState = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  static getDerivedStateFromProps = ({ resetKey }: BoundaryProps, state: BoundaryState) =>
    Object.is(resetKey, state.resetKey) ? null : { failed: false, resetKey }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    this.props.onError?.(error, info)
  }

  override render() {
    return this.state.failed ? this.props.fallback(() => this.setState({ failed: false })) : this.props.children
  }
}
