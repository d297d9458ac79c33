import { CircleAlert } from 'lucide-react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { DialogRequest } from '../../shared/pageWire';
import { baseName } from '../app/files/paths';
import { GlassButton } from '../kit/controls/GlassButton';
import { FileIcon } from '../kit/fileIcons/FileIcon';
import { contentLanguage } from '../kit/text/contentLanguage';
import { type FileDialog, pickedItems } from './fileDialog';

export interface DialogFootProps {
  readonly dialog: StoreApi<FileDialog>;
  readonly request: DialogRequest;
}

/** Shows what the main button will choose, or why the last step failed. */
function Choice({ dialog, request }: DialogFootProps) {
  const state = useStore(dialog);
  if (state.problem) {
    // In the footer the message doesn't move the list, so a second click still lands on the same row.
    return (
      <>
        <CircleAlert aria-hidden="true" className="size-4 shrink-0 text-danger" />
        <span className="selectable line-clamp-2 text-danger text-sm" title={state.problem}>
          {state.problem}
        </span>
      </>
    );
  }
  if (state.replaces) return `“${state.replaces}” already exists here.`;
  if (state.typed !== null || request.kind === 'save' || !state.folder) return null;
  const { size } = state.selection.picked;
  if (size > 1) return `${size.toLocaleString()} items`;
  const [item] = size === 1 ? pickedItems(state) : [];
  if (!item && !request.folders) return null;
  const { name, kind } = item ?? { name: baseName(state.folder.path), kind: 'folder' };
  return (
    <>
      <FileIcon filename={name} attachmentKind={kind} />
      <span {...contentLanguage} className="truncate">
        {name}
      </span>
    </>
  );
}

function canConfirm(state: FileDialog, request: DialogRequest): boolean {
  if (state.typed !== null) return true;
  if (request.kind === 'save') return state.name.trim() !== '';
  return state.folder !== null && (request.folders || state.selection.picked.size > 0);
}

export function DialogFoot({ dialog, request }: DialogFootProps) {
  const ready = useStore(dialog, (state) => canConfirm(state, request));
  const replaces = useStore(dialog, (state) => state.replaces);
  const filter = useStore(dialog, (state) => state.filter);
  const { confirm, cancel, setFilter } = dialog.getState();

  return (
    <div className="flex items-center gap-2 border-line border-t px-4 py-3">
      {request.filters.length > 0 && (
        <select
          aria-label="Kinds of files"
          className="field h-8 max-w-48 shrink-0 px-2"
          value={filter}
          onChange={(event) => setFilter(Number(event.target.value))}
        >
          {request.filters.map(({ name }, index) => (
            <option key={name} value={index}>
              {name}
            </option>
          ))}
        </select>
      )}
      <p role="status" className="flex min-w-0 flex-1 items-center gap-2 text-ink-2">
        <Choice dialog={dialog} request={request} />
      </p>
      <GlassButton size="sm" onClick={cancel}>
        Cancel
      </GlassButton>
      <GlassButton
        size="sm"
        variant={replaces ? 'destructive' : 'primary'}
        className="min-w-24"
        disabled={!ready}
        // The second click of a double-click on “Save” must not replace a file.
        onClick={({ detail }) => detail < 2 && void confirm()}
      >
        {replaces ? 'Replace' : request.confirmLabel}
      </GlassButton>
    </div>
  );
}
