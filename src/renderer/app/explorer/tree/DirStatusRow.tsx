import { CircleAlert } from 'lucide-react';
import { ExplorerStore } from '../state/ExplorerStore';
import { placeOfRow } from './TreeIndent';
import type { CreateRow, EntryRow, TreeRow } from './treeRows';

type StatusRow = Exclude<TreeRow, EntryRow | CreateRow>;

/** Shows the status of a folder instead of its entries or below them. */
export function DirStatusRow({ status, row }: { readonly status: StatusRow; readonly row: number }) {
  return (
    <div
      role="presentation"
      style={placeOfRow(row, status.depth, 22)}
      className="absolute inset-x-1 flex items-center gap-1.5 pr-2 text-ink-3 text-sm"
    >
      <StatusText status={status} />
    </div>
  );
}

function StatusText({ status }: { readonly status: StatusRow }) {
  switch (status.kind) {
    case 'loading':
      return <span className="animate-pulse">Loading…</span>;
    case 'empty':
      return <i>{status.depth === 0 ? 'This folder is empty' : 'Empty folder'}</i>;
    case 'truncated':
      return (
        <span className="truncate" title="The folder holds more items than the tree can list.">
          Showing the first {status.shown.toLocaleString()} items
        </span>
      );
    case 'error':
      return (
        <>
          <CircleAlert aria-hidden="true" className="size-3.5 shrink-0 text-danger" />
          <span className="truncate" title={status.message}>
            {status.code === 'permission' ? 'Permission denied' : status.message}
          </span>
          <button
            type="button"
            className="shrink-0 rounded-xs px-1 font-medium text-ink-2 hover:text-ink hover:underline"
            onClick={() => void ExplorerStore.getState().loadDir(status.dir)}
          >
            Retry
          </button>
        </>
      );
    default:
      return status satisfies never;
  }
}
