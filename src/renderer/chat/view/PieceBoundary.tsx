import { Component, type ReactNode } from 'react';
import { ErrorNote } from './ErrorNote';

interface Props {
  /** The content that is rendered. A new value makes the boundary try again. */
  readonly of: unknown;
  /** Shown instead of content that can't be rendered. */
  readonly fallback?: ReactNode;
  readonly children: ReactNode;
}

interface State {
  readonly of: unknown;
  readonly failed: boolean;
}

/** Limits an error to the part of the chat in which it occurs. */
export class PieceBoundary extends Component<Props, State> {
  override state: State = { of: this.props.of, failed: false };

  static getDerivedStateFromError(): Partial<State> {
    return { failed: true };
  }

  static getDerivedStateFromProps({ of }: Props, state: State): Partial<State> | null {
    return of === state.of ? null : { of, failed: false };
  }

  override componentDidCatch(error: unknown): void {
    console.error('A piece of the chat could not be drawn:', error);
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return this.props.fallback ?? <ErrorNote>This part of the chat can’t be shown.</ErrorNote>;
  }
}
