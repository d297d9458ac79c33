import { Component, type ErrorInfo, type ReactNode } from 'react';
import { GlassButton } from '../kit/controls/GlassButton';
import { DolvaMark } from '../kit/logo/logo';

interface Props {
  readonly children: ReactNode;
}

interface State {
  readonly failure: { readonly message: string } | null;
}

/** Replaces a page that can't be rendered with the reason and a button to reload it. */
export class PageErrorBoundary extends Component<Props, State> {
  override state: State = { failure: null };

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { message: error instanceof Error ? error.message : String(error) } };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo): void {
    console.error('Renderer crashed:', error, info.componentStack);
  }

  override render(): ReactNode {
    const { failure } = this.state;
    return failure ? <CrashScreen message={failure.message} /> : this.props.children;
  }
}

function CrashScreen({ message }: { readonly message: string }) {
  return (
    <main className="flex h-full flex-col items-center justify-center gap-5 bg-canvas p-10 text-center">
      <DolvaMark size={36} />
      <div className="flex max-w-120 flex-col gap-2">
        <h1 className="font-semibold text-xl">Dolva ran into a problem</h1>
        <p className="selectable wrap-anywhere max-h-60 overflow-y-auto whitespace-pre-wrap text-ink-2">
          {message}
        </p>
      </div>
      <GlassButton variant="primary" onClick={() => location.reload()}>
        Reload
      </GlassButton>
    </main>
  );
}
