import { Copy, Minus, Square, X } from 'lucide-react';
import { cn } from '../cn';
import { useMaximized } from './windowState';

const BUTTON =
  'focus-inset flex h-full w-[46px] items-center justify-center text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-pressed';

/** The three buttons of a window whose frame is drawn by the page. */
export function WindowControls() {
  const maximized = useMaximized();
  return (
    <div className="flex h-full shrink-0 [app-region:no-drag]">
      <button type="button" aria-label="Minimize" className={BUTTON} onClick={() => dolva.window.minimize()}>
        <Minus className="size-4" strokeWidth={1.5} />
      </button>
      <button
        type="button"
        aria-label={maximized ? 'Restore' : 'Maximize'}
        className={BUTTON}
        onClick={() => dolva.window.maximize()}
      >
        {maximized ? (
          <Copy className="size-3.5 -scale-x-100" strokeWidth={1.5} />
        ) : (
          <Square className="size-3" strokeWidth={2} />
        )}
      </button>
      <button
        type="button"
        aria-label="Close"
        className={cn(BUTTON, 'hover:bg-[#ef3e3e] hover:text-white active:bg-[#ef3e3e]/85')}
        onClick={() => dolva.window.close()}
      >
        <X className="size-4" strokeWidth={1.5} />
      </button>
    </div>
  );
}
