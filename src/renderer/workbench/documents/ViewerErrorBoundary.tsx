import { Component, type ErrorInfo, type ReactNode } from 'react';
import { ErrorState } from '../../kit/loading/states';

interface BoundaryState {
  readonly error: Error | null;
}

/**
 * Keeps an error in a viewer from affecting the rest of the app. The viewer starts again when its tab is
 * shown the next time.
 */
export class ViewerErrorBoundary extends Component<{ readonly children: ReactNode }, BoundaryState> {
  override state: BoundaryState = { error: null };

  static getDerivedStateFromError(error: unknown): BoundaryState {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error('Panel viewer crashed:', error, componentStack);
  }

  override render(): ReactNode {
    const { error } = this.state;
    return error ? (
      <ErrorState title="Could not display this file.">{error.message}</ErrorState>
    ) : (
      this.props.children
    );
  }
}
