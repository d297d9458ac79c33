import { type LucideIcon, Redo2, RefreshCw, Save, Undo2 } from 'lucide-react';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { undoLast } from '../commands/actions';
import { NOT_OPEN, NOT_SHARED, nameWithKeys } from '../commands/availability';
import { useRevit, useRevitEditor } from '../editorContext';
import type { RevitDocState, RevitEditor } from '../editorTypes';

interface QuickAccessItem {
  readonly id: string;
  readonly label: string;
  readonly icon: LucideIcon;
  readonly shortcut?: string;
  /** Whether the command writes the file, which can take a while. */
  readonly saves?: true;
  run(editor: RevitEditor): Promise<unknown>;
}

const revitQuickAccessItems: readonly QuickAccessItem[] = [
  {
    id: 'qa.save',
    label: 'Save',
    icon: Save,
    shortcut: 'Ctrl+S',
    saves: true,
    run: ({ edits }) => edits.save(),
  },
  { id: 'qa.undo', label: 'Undo', icon: Undo2, shortcut: 'Ctrl+Z', run: undoLast },
  { id: 'qa.redo', label: 'Redo', icon: Redo2, shortcut: 'Ctrl+Y', run: ({ edits }) => edits.redo() },
  {
    id: 'qa.sync',
    label: 'Synchronize with Central',
    icon: RefreshCw,
    saves: true,
    run: ({ edits }) => edits.save(true),
  },
];

type Asked = Pick<RevitDocState, 'phase' | 'agentBusy' | 'inflight'> & {
  readonly live: Pick<NonNullable<RevitDocState['live']>, 'state' | 'workshared'> | null;
};

function quickAccessState(
  { id, label, shortcut, saves }: Pick<QuickAccessItem, 'id' | 'label' | 'shortcut' | 'saves'>,
  { phase, live, agentBusy, inflight }: Asked,
): { readonly disabled: boolean; readonly title: string } {
  const name = nameWithKeys(label, shortcut);
  const refused = (reason: string) => ({ disabled: true, title: `${name} — ${reason}` });
  if (phase !== 'ready') return refused('the model is still loading');
  if (live?.state !== 'live') return refused(NOT_OPEN);
  if (agentBusy) return refused('Dolva is working in this model');
  // Undo and redo wait for the edit.
  if (saves && inflight > 0) return refused('an edit is being applied in Revit');
  if (id === 'qa.sync' && live.workshared === false) return refused(NOT_SHARED);
  const isShared = id === 'qa.save' && live.workshared === true;
  return {
    disabled: false,
    title: isShared ? `${name} — synchronizes with central (workshared model)` : name,
  };
}

/** Toolbar with Save, Undo, Redo and Synchronize. */
export function QuickAccess() {
  const editor = useRevitEditor();
  const phase = useRevit((state) => state.phase);
  const live = useRevit((state) => state.live);
  const agentBusy = useRevit((state) => state.agentBusy);
  const inflight = useRevit((state) => state.inflight);
  return (
    <div
      role="toolbar"
      aria-label="Quick access"
      className="flex shrink-0 items-center border-line border-r px-1"
    >
      {revitQuickAccessItems.map((item) => {
        const { disabled, title } = quickAccessState(item, { phase, live, agentBusy, inflight });
        const Icon = item.icon;
        return (
          <button
            key={item.id}
            type="button"
            aria-label={item.label}
            title={title}
            disabled={disabled}
            className="flex size-6 items-center justify-center rounded-sm text-ink-2 not-disabled:hover:bg-hover not-disabled:hover:text-ink disabled:opacity-45"
            onClick={() => void item.run(editor)}
          >
            {item.saves && inflight > 0 ? <BusyRing /> : <Icon aria-hidden="true" className="size-3.5" />}
          </button>
        );
      })}
    </div>
  );
}
