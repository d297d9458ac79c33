import { Component, type ErrorInfo, type ReactNode } from 'react';
import { GlassButton } from '../../kit/GlassButton';

interface Props {
  /** Such as "Properties". */
  readonly panel: string;
  readonly children: ReactNode;
}

interface State {
  readonly failed: boolean;
}

/** Keeps a fault to the side panel in which it happens: the drawing goes on. */
export class PanelBoundary extends Component<Props, State> {
  override state: State = { failed: false };

  static getDerivedStateFromError(): State {
    return { failed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error(`The panel ${this.props.panel} could not be drawn:`, error, componentStack);
  }

  override render(): ReactNode {
    const { panel, children } = this.props;
    if (!this.state.failed) return children;
    return (
      // As fit for a bar as for a palette.
      <div role="alert" className="flex flex-wrap items-center gap-2 p-2 text-ink-2 text-sm">
        {panel} can’t be shown.
        <GlassButton size="xs" onClick={() => this.setState({ failed: false })}>
          Try again
        </GlassButton>
      </div>
    );
  }
}
