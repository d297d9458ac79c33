import { Tabs } from 'radix-ui';
import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { toast } from 'sonner';
import type { PlanDocument, PlanElement } from '../../../../shared/cad/plan';
import { Dialog } from '../../../kit/dialogs/Dialog';
import { countLabel } from '../../../kit/text/text';
import { readDimensionData } from '../archicadReads';
import {
  ArchicadDialog,
  DialogButton,
  DialogFooter,
  DialogTabList,
  DialogTitleBar,
} from '../chrome/dialogKit';
import { commandContext } from '../commands/availability';
import { useDiscardQuestion } from '../dialogs/kit/ProjectDialog';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { FieldContext } from '../editorTypes';
import { keepsDraft } from '../fields/fields';
import { typeTitle } from '../fields/typeTitle';
import { activeDatabaseId, activePlan } from '../store/readers';
import { ClassificationTab } from './ClassificationTab';
import { GeneralTab } from './GeneralTab';
import { GeometryTab } from './GeometryTab';
import { Note } from './layout';
import { ParametersTab } from './ParametersTab';
import { readSelectionSettings, type SelectionSettingsData } from './readSelectionSettings';
import { type StagedChange, type StagedChanges, stagedEdit, withChange, withChanges } from './stagedChanges';

export interface SelectionSettingsDialogProps {
  /** Field or tab that is shown first. */
  readonly focus?: string;
}

/** Dialog with all settings of the selected elements. OK applies all changes together. */
export function SelectionSettingsDialog({ focus }: SelectionSettingsDialogProps) {
  const { closeDialog } = useArchicad().store.getState();
  const plan = useArchicadSelector(activePlan);
  const [changes, setChanges] = useState<StagedChanges>(new Map());
  const confirmDiscard = useDiscardQuestion(changes.size > 0);
  return (
    <Dialog open={plan !== null} onOpenChange={() => confirmDiscard(closeDialog)}>
      {plan && (
        <ArchicadDialog
          aria-describedby={undefined}
          className="w-[640px] max-w-[calc(100%-2rem)] sm:max-w-[640px]"
          onEscapeKeyDown={keepsDraft}
          // Otherwise a click next to the dialog would discard all changes.
          onInteractOutside={(event) => event.preventDefault()}
        >
          <Settings
            plan={plan}
            focus={focus ?? null}
            changes={changes}
            onChange={setChanges}
            onClose={closeDialog}
          />
        </ArchicadDialog>
      )}
    </Dialog>
  );
}

/** Data and actions that each tab receives. */
export interface SettingsTabProps {
  readonly data: SelectionSettingsData;
  /** The elements with the staged changes applied. */
  readonly context: FieldContext;
  readonly changes: StagedChanges;
  /** Reason why nothing can be changed, or null. */
  readonly block: string | null;
  stage(key: string, change: StagedChange): void;
}

const TABS = {
  general: 'General',
  geometry: 'Geometry',
  classification: 'Classification and Properties',
  parameters: 'Parameters',
} as const;
type Tab = keyof typeof TABS;

/** Time in ms between attempts while Archicad doesn't respond. */
const RETRY_MS = 3000;

const WITH_PARAMETERS = ['Object', 'Lamp', 'Door', 'Window', 'Skylight'];

interface SettingsProps {
  readonly plan: PlanDocument;
  readonly focus: string | null;
  readonly changes: StagedChanges;
  readonly onChange: Dispatch<SetStateAction<StagedChanges>>;
  onClose(): void;
}

function Settings(props: SettingsProps) {
  const { plan, focus, changes, onChange, onClose } = props;
  const { store, edits } = useArchicad();
  // The dialog keeps the elements that were selected when it opened.
  const [{ selected, databaseId, revision }] = useState(() => {
    const state = store.getState();
    const { live } = state;
    return {
      selected: state.selected,
      databaseId: activeDatabaseId(state),
      revision: live?.revision ?? null,
    };
  });
  const ready = useArchicadSelector((state) => commandContext(state).ready);
  const writeBlock = useArchicadSelector((state) => commandContext(state).writeBlock);
  const chosen = new Set(selected);
  const elements = plan.elements.filter(({ guid }) => chosen.has(guid));
  const isDeleted = selected.length > 0 && elements.length === 0;
  const block = !ready ? 'Still loading' : isDeleted ? 'No longer in the project' : writeBlock;
  const types = [...new Set(elements.map(({ type }) => type))];
  const part = sharedPart(elements);
  const hasParameters = part !== null && types.every((type) => WITH_PARAMETERS.includes(type));
  const data = useSettingsData(selected, elements, hasParameters);

  const [tab, setTab] = useState<Tab>(
    focus === null ? 'general' : focus === 'parameters' ? 'parameters' : 'geometry',
  );
  // Typed text becomes a change only when its field loses the focus. OK must be enabled by then, because a
  // disabled button can't take the focus.
  const [isTyping, setIsTyping] = useState(false);
  const read: FieldContext = { plan, elements, details: data?.details ?? new Map() };
  const stage = (key: string, change: StagedChange) => onChange((before) => withChange(before, key, change));

  function apply(): void {
    const spec = stagedEdit(changes, read, elements.length);
    onClose();
    if (!spec) return;
    const ids = elements.map(({ guid }) => guid);
    // The values in the dialog are those of its opening, so later changes by others must not be overwritten.
    void edits.runEdit(spec, ids, databaseId, revision).then((outcome) => {
      if (outcome.status !== 'done') return;
      for (const { after } of changes.values()) {
        const message = after?.();
        if (message) toast.message(message);
      }
    });
  }

  const shownTab = tab === 'parameters' && data && !data.parameters ? 'geometry' : tab;
  const [type, ...otherTypes] = types;
  const title =
    type !== undefined && otherTypes.length === 0 ? `${typeTitle(type)} Selection Settings` : null;
  const shared = data && { data, context: withChanges(read, changes), changes, block, stage };
  return (
    <>
      <DialogTitleBar title={title ?? 'Selection Settings'} />
      <div className="flex shrink-0 items-center gap-3 px-3 py-2 text-(--ac-text-2)">
        <span className="min-w-0 flex-1 truncate">{[part, block].filter(Boolean).join(' · ')}</span>
        <span>
          Selected: {elements.length} Editable: {block === null ? elements.length : 0}
        </span>
      </div>
      <Tabs.Root
        value={shownTab}
        onValueChange={(next) => setTab(next as Tab)}
        className="flex min-h-0 flex-1 flex-col"
      >
        <DialogTabList
          tabs={Object.entries(TABS)
            .filter(([id]) => id !== 'parameters' || data?.parameters)
            .map(([id, label]) => ({ id, label }))}
        />
        <Tabs.Content
          key={shownTab}
          value={shownTab}
          tabIndex={-1}
          title={block ?? undefined}
          onInput={() => setIsTyping(true)}
          onBlur={() => setIsTyping(false)}
          className="h-[380px] max-h-[calc(100dvh-14rem)] overflow-y-auto pb-3 outline-none"
        >
          {!shared && <Note>Reading the settings from Archicad…</Note>}
          {data?.isUnread && <Note>Archicad did not answer; these are the values Dolva last read.</Note>}
          {shared && shownTab === 'general' && <GeneralTab {...shared} isWorksheet={databaseId !== null} />}
          {shared && shownTab === 'geometry' && <GeometryTab {...shared} focus={focus} />}
          {shared && shownTab === 'classification' && <ClassificationTab {...shared} />}
          {shared && shownTab === 'parameters' && <ParametersTab {...shared} />}
        </Tabs.Content>
      </Tabs.Root>
      <DialogFooter>
        <span className="flex-1 text-(--ac-text-2)">
          {changes.size > 0 && countLabel(changes.size, 'change')}
        </span>
        <DialogButton onClick={onClose}>Cancel</DialogButton>
        <DialogButton
          primary
          disabled={block !== null || (changes.size === 0 && !isTyping)}
          title={block ?? undefined}
          onClick={apply}
        >
          OK
        </DialogButton>
      </DialogFooter>
    </>
  );
}

/** Returns the library part that all elements use, or null. */
function sharedPart(elements: readonly PlanElement[]): string | null {
  const [part, ...others] = new Set(elements.map(({ object, opening }) => (object ?? opening)?.libPart));
  return part !== undefined && others.length === 0 ? part : null;
}

/** Reads the settings once when the dialog opens, and retries while Archicad doesn't respond. */
function useSettingsData(
  ids: readonly string[],
  elements: readonly PlanElement[],
  hasParameters: boolean,
): SelectionSettingsData | null {
  const { src } = useArchicad();
  const [data, setData] = useState<SelectionSettingsData | null>(null);
  const [asked] = useState({
    ids,
    hasParameters,
    dimensions: elements.filter(({ type }) => type === 'Dimension').map(({ guid }) => guid),
  });
  useEffect(() => {
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    async function read(): Promise<void> {
      const [found, dimensions] = await Promise.all([
        readSelectionSettings(src, asked.ids, asked.hasParameters),
        readDimensionData(src, asked.dimensions),
      ]);
      if (!isCurrent) return;
      setData({ ...found, details: new Map([...found.details, ...dimensions]) });
      if (found.isUnread) timer = setTimeout(() => void read(), RETRY_MS);
    }
    void read();
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [src, asked]);
  return data;
}
