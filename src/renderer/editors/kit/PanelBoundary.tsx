import { Component, type ErrorInfo, type ReactNode } from 'react';
import { GlassButton } from '../../kit/controls/GlassButton';

interface Props {
  /** Name of the panel, such as "Properties". */
  readonly panel: string;
  readonly children: ReactNode;
}

interface State {
  readonly failed: boolean;
}

/** Catches errors in a side panel, so that the rest of the editor keeps working. */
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
      // The layout works in narrow bars and in palettes.
      <div role="alert" className="flex flex-wrap items-center gap-2 p-2 text-ink-2 text-sm">
        {panel} can’t be shown.
        <GlassButton size="xs" onClick={() => this.setState({ failed: false })}>
          Try again
        </GlassButton>
      </div>
    );
  }
}
