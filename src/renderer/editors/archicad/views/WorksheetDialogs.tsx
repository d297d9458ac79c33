import { type KeyboardEvent, useEffect, useState } from 'react';
import { GlassInput } from '../../../kit/controls/Field';
import { Dialog, DialogDescription } from '../../../kit/dialogs/Dialog';
import { countLabel } from '../../../kit/text/text';
import { replyOf } from '../../kit/edits/outcome';
import { ArchicadDialog, DialogButton, DialogFooter, DialogTitleBar } from '../chrome/dialogKit';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { EditSpec, NavigatorItem } from '../editorTypes';
import { spacedWords, stripViewSuffix } from '../palettes/navigator/navigatorItems';
import { countDatabaseElementTypes } from './databaseList';
import {
  duplicateWorksheetName,
  isWorksheetIdTaken,
  nextWorksheetId,
  worksheetIdTakenText,
} from './worksheetIds';

export function NewWorksheetDialog() {
  const create = useCreation();
  return (
    <WorksheetForm
      title="New Worksheet"
      description="An independent 2D drawing in the Project Map, kept in the project."
      confirmLabel="Create"
      onCreate={(name, referenceId) => {
        const op = { op: 'ac.worksheet.create' as const, name, referenceId };
        void create({ ...op, label: `New worksheet ${name}` }, name, referenceId);
      }}
    />
  );
}

export function DuplicateWorksheetDialog({ item }: { readonly item: NavigatorItem }) {
  const { src, navigator } = useArchicad();
  const databases = useArchicadSelector(({ plan }) => plan?.databases ?? NONE);
  const [sourceId, setSourceId] = useState<string | null>(null);
  const [refused, setRefused] = useState<string | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const create = useCreation();
  useEffect(() => {
    let isCurrent = true;
    void navigator.databaseOf(item).then(async (found) => {
      if (!isCurrent) return;
      if ('message' in found) {
        setRefused(found.message);
        return;
      }
      setSourceId(found.databaseId);
      const counts = await countDatabaseElementTypes(src, found.databaseId);
      if (isCurrent) setNote(counts && duplicateWorksheetNote(counts));
    });
    return () => {
      isCurrent = false;
    };
  }, [src, navigator, item]);
  return (
    <WorksheetForm
      title="Duplicate Worksheet"
      description="A new independent worksheet with a copy of what is drawn in this one."
      confirmLabel="Duplicate"
      defaultName={duplicateWorksheetName(stripViewSuffix(item.name), databases)}
      note={note}
      refused={refused}
      isReady={sourceId !== null}
      onCreate={(name, referenceId) => {
        if (sourceId === null) return;
        const op = { op: 'ac.worksheet.duplicate' as const, sourceId, name, referenceId };
        void create({ ...op, label: `Duplicate worksheet ${name}` }, name, referenceId);
      }}
    />
  );
}

const NONE = [] as const;

/** Returns a function that creates a worksheet and opens it. */
function useCreation() {
  const { edits, navigator } = useArchicad();
  return async (spec: EditSpec, name: string, uiId: string) => {
    const outcome = await edits.runEdit(spec);
    const id = replyOf(outcome)?.createdNavigatorItems[0];
    if (id !== undefined) await navigator.openNewWorksheet({ id, name, uiId });
  };
}

const COPIED_TYPES: ReadonlySet<string> = new Set([
  'Line',
  'Arc',
  'Circle',
  'PolyLine',
  'Spline',
  'Hatch',
  'Text',
  'Hotspot',
]);

/** Returns a note about the elements that won't be copied, or null. */
function duplicateWorksheetNote(counts: ReadonlyMap<string, number>): string | null {
  const left = [...counts].filter(([type]) => !COPIED_TYPES.has(type));
  const items = left.map(([type, count]) => countLabel(count, spacedWords(type)));
  const last = items.pop();
  if (last === undefined) return null;
  const named = items.length > 0 ? `${items.join(', ')} and ${last}` : last;
  const verb = left.length === 1 && left[0]?.[1] === 1 ? 'stays' : 'stay';
  return `${named} ${verb} behind: Dolva copies lines, arcs, polylines, splines, fills, texts and hotspots.`;
}

interface WorksheetFormProps {
  readonly title: string;
  readonly description: string;
  readonly confirmLabel: string;
  readonly defaultName?: string;
  readonly note?: string | null;
  /** Reason why no worksheet can be created, or null. */
  readonly refused?: string | null;
  readonly isReady?: boolean;
  onCreate(name: string, id: string): void;
}

function WorksheetForm(props: WorksheetFormProps) {
  const {
    title,
    description,
    confirmLabel,
    defaultName = '',
    note,
    refused,
    isReady = true,
    onCreate,
  } = props;
  const { store } = useArchicad();
  const databases = useArchicadSelector(({ plan }) => plan?.databases ?? NONE);
  const [name, setName] = useState(defaultName);
  const [id, setId] = useState(() => nextWorksheetId(databases));
  const isTaken = id.trim() !== '' && isWorksheetIdTaken(databases, id);
  const canCreate = name.trim() !== '' && id.trim() !== '' && !isTaken && !refused && isReady;
  const { closeDialog: close } = store.getState();
  const create = () => {
    if (!canCreate) return;
    close();
    onCreate(name.trim(), id.trim());
  };
  const field = {
    className: 'h-[22px] rounded-[5px] px-1.5 text-sm',
    autoComplete: 'off',
    spellCheck: false,
    onKeyDown({ key }: KeyboardEvent) {
      if (key === 'Enter') create();
    },
  };
  return (
    <Dialog open onOpenChange={close}>
      <ArchicadDialog className="sm:max-w-[380px]">
        <DialogTitleBar title={title} />
        <div className="grid grid-cols-[auto_1fr] items-center gap-x-3 gap-y-2 p-3">
          <DialogDescription className="col-span-2 text-(--ac-text-2) text-sm">
            {description}
          </DialogDescription>
          <label htmlFor="worksheet-name">Name</label>
          <GlassInput
            {...field}
            id="worksheet-name"
            value={name}
            onChange={({ target }) => setName(target.value)}
            onFocus={({ target }) => target.select()}
          />
          <label htmlFor="worksheet-id">ID</label>
          <GlassInput
            {...field}
            id="worksheet-id"
            value={id}
            onChange={({ target }) => setId(target.value)}
          />
          {isTaken && <p className="col-span-2 text-(--ac-orange)">{worksheetIdTakenText(id.trim())}</p>}
          {note && <p className="col-span-2 text-(--ac-text-2)">{note}</p>}
          {refused && <p className="selectable col-span-2 text-(--ac-orange)">{refused}</p>}
        </div>
        <DialogFooter>
          <DialogButton onClick={close}>Cancel</DialogButton>
          <DialogButton primary disabled={!canCreate} onClick={create}>
            {confirmLabel}
          </DialogButton>
        </DialogFooter>
      </ArchicadDialog>
    </Dialog>
  );
}
