import { RetryButton } from '../../kit/controls/RetryButton';
import { Spinner } from '../../kit/loading/Spinner';
import { ErrorState } from '../../kit/loading/states';
import { OpenInAppButton } from '../files/OpenInAppButton';
import { EditorTabsStore } from './EditorTabsStore';
import { isHttpUrl } from './tabKinds';
import { useViewerContext } from './viewer';

export interface ViewerStatePanelProps {
  readonly loading?: boolean;
  readonly error?: string | null;
  /** Text that tells the user what is being loaded. */
  readonly message?: string;
  readonly hint?: string;
  /** Source to open in another program. Defaults to the source of the tab. */
  readonly src?: string;
}

/** Replaces a document that is loading or can't be shown. */
export function ViewerStatePanel({ loading, error, message, hint, src }: ViewerStatePanelProps) {
  const source = useViewerContext()?.src;
  const shown = src ?? source;
  if (error) {
    const action = shown && !isHttpUrl(shown) && (
      <div className="flex gap-2">
        <OpenInAppButton src={shown} />
        <RetryButton onRetry={() => EditorTabsStore.getState().bump(shown)} />
      </div>
    );
    return <ErrorState title={error} action={action} />;
  }
  if (!loading) return null;
  return (
    <div className="flex h-full min-h-0 flex-col items-center justify-center gap-3 p-6 text-center">
      <Spinner />
      {message && <p className="break-words text-ink-2">{message}</p>}
      {hint && <p className="selectable max-w-100 text-ink-3 text-sm">{hint}</p>}
    </div>
  );
}
