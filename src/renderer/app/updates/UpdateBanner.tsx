import { ArrowDownToLine, CircleCheck, X } from 'lucide-react';
import { useRef } from 'react';
import { useStore } from 'zustand';
import { cn } from '../../kit/cn';
import { GlassButton } from '../../kit/controls/GlassButton';
import { Hint } from '../../kit/controls/Tooltip';
import { ToolbarIconButton } from '../../kit/controls/toolbar';
import { focusAfter } from '../../kit/focusAfter';
import { FolderStore } from '../folders/FolderStore';
import { LayoutStore } from '../layout/LayoutStore';
import { UpdateStore } from './UpdateStore';
import { type UpdateNotice, updateNotice } from './updateNotice';

export interface UpdateBannerProps {
  /**
   * Location of this banner: at the bottom of the explorer, or at the top of the window when the explorer is
   * closed. Only the matching banner is visible.
   */
  readonly placement: 'top' | 'explorer';
}

export function UpdateBanner({ placement }: UpdateBannerProps) {
  const { status, hiddenFor, setHiddenFor } = useStore(UpdateStore);
  const inWorkbench = useStore(FolderStore, (state) => state.phase === 'workbench');
  const explorerOpen = useStore(LayoutStore, (state) => state.leftOpen);
  const toggle = useRef<HTMLButtonElement>(null);

  const notice = updateNotice(status);
  const place = inWorkbench && explorerOpen ? 'explorer' : 'top';
  if (!notice || placement !== place) return null;
  const hide = (hidden: boolean) => focusAfter(() => setHiddenFor(hidden ? notice.key : null), toggle);

  return (
    <div
      className={cn(
        '[app-region:no-drag]',
        place === 'top' ? 'fixed inset-x-0 top-3 z-110 mx-auto w-[340px] max-w-[calc(100%-2rem)]' : 'mb-1.5',
      )}
    >
      {hiddenFor === notice.key ? (
        <button
          ref={toggle}
          type="button"
          aria-label="Show the update"
          className="mx-auto flex h-6 items-center gap-1.5 rounded-full border bg-raised px-2.5 text-ink-2 text-xs tabular-nums shadow-sm transition-colors hover:text-ink"
          onClick={() => hide(false)}
        >
          <NoticeIcon ready={notice.ready} />
          {notice.shortText}
        </button>
      ) : (
        <div
          className={cn(
            'overflow-hidden rounded-lg border bg-raised',
            place === 'top' ? 'shadow-md' : 'shadow-sm',
          )}
        >
          <div className="flex min-h-9 items-center gap-2 py-1 pr-1 pl-2.5">
            <NoticeIcon ready={notice.ready} />
            <Hint content={notice.tooltip}>
              <span role="status" className="min-w-0 flex-1 text-sm tabular-nums">
                {notice.text}
              </span>
            </Hint>
            {notice.canRestart && (
              <GlassButton size="xs" variant="primary" onClick={UpdateStore.getState().install}>
                Restart
              </GlassButton>
            )}
            <ToolbarIconButton
              ref={toggle}
              aria-label="Hide the update"
              className="size-6"
              onClick={() => hide(true)}
            >
              <X className="size-3.5" />
            </ToolbarIconButton>
          </div>
          {!notice.ready && <Progress percent={notice.percent ?? 0} />}
        </div>
      )}
    </div>
  );
}

function NoticeIcon({ ready }: Pick<UpdateNotice, 'ready'>) {
  const Icon = ready ? CircleCheck : ArrowDownToLine;
  return <Icon aria-hidden="true" className="size-3.5 shrink-0 text-accent-ink" />;
}

function Progress({ percent }: { readonly percent: number }) {
  return (
    <div
      role="progressbar"
      aria-label="Download"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className="h-0.5 bg-hover"
    >
      <div className="h-full bg-accent transition-[width] duration-300" style={{ width: `${percent}%` }} />
    </div>
  );
}
