import { useRef, useState } from 'react';
import { toast } from 'sonner';
import { useShallow } from 'zustand/react/shallow';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { cn } from '../../../kit/cn';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { useEditedSubject } from '../../kit/useEditedSubject';
import { useRevit, useRevitEdits, useRevitStore } from '../editorContext';
import type { RevitEditSpec, RevitNamed } from '../editorTypes';
import { optimisticElements } from '../edits/optimisticEdits';
import { activeRevitView, sendingIds, storyOf } from '../store/readers';
import { PaletteFrame } from './PaletteFrame';
import { mergeRevitParams, type RevitParamRow, revitRowsWithoutDetails } from './params/paramRows';
import { RevitParamGroupTable, type RevitParamLookup, useOpenGroups } from './params/RevitParamGroupTable';
import { RevitTypeSelector } from './params/RevitTypeSelector';
import { editOfRow, elementsWith } from './rowEdits';
import { modelLevels, shownSelection } from './shownSelection';
import { useListsClass } from './useListsClass';
import { useViewPhase } from './useViewPhase';
import { describeView, revitRecordOfView, revitViewRows } from './viewRows';

/** Shows the properties of the selected elements, or of the view if nothing is selected. */
export function RevitPropertiesPalette() {
  const edits = useRevitEdits();
  const store = useRevitStore();
  const current = useRevit(
    useShallow(({ selected, details, optimistic, plan, levels, categories, ...known }) => {
      const { views, viewPlans, openViews, activeViewId, detailsLoading, agentBusy } = known;
      return {
        selected,
        details,
        plan,
        levels,
        categories,
        views,
        viewPlans,
        openViews,
        activeViewId,
        ahead: optimisticElements({ details, optimistic, ...known }).params,
        detailsLoading,
        agentBusy,
        isAway: known.live?.state === 'offline',
        waiting: known.pendingOps.length,
        isApplying: sendingIds({ optimistic }).some((id) => selected.includes(id)),
      };
    }),
  );
  // Revit returns no details of a deleted element, and the selection contains it until the plan is patched.
  const ids = current.selected.filter((id) => current.details.get(id)?.record !== null);
  const { subject: state, key, listeners } = useEditedSubject(current, ids);
  const { selected, plan, isApplying, detailsLoading, waiting } = state;
  const groupState = useOpenGroups();
  const listsClass = useListsClass();
  const { lists, open } = useLookups();
  const [commitTyped, setCommitTyped] = useState<(() => void) | null>(null);
  const lastEdit = useRef<Promise<unknown>>(Promise.resolve());

  const shown = shownSelection(state);
  const isSelection = selected.length > 0;
  const isEditable = shown.details.length > 0;
  const levels = modelLevels(state);
  const view = activeRevitView(state);
  const viewRecord = revitRecordOfView(state, view);
  const phase = useViewPhase(viewRecord?.id ?? null);
  const groups = rows();

  function rows() {
    if (!isSelection) {
      return revitViewRows(viewRecord, { ...describeView(state, view), phase });
    }
    if (isEditable) {
      const levelNames = new Set(levels.map(({ name }) => name));
      const isWhole = selected.every((id) => state.details.has(id));
      return mergeRevitParams(shown.details, state.ahead, levelNames, isWhole);
    }
    return revitRowsWithoutDetails(shown.elements, (index) => storyOf(plan, index)?.name);
  }

  /**
   * Starts each edit after the one before has ended. If they were started at once, a value that Revit refuses would
   * also cancel those after it.
   */
  function run(edit: RevitEditSpec): Promise<unknown> {
    const { selected: selectedNow } = store.getState();
    // Some of the elements may have been deleted since the user began to type.
    const left = selected.filter((id) => selectedNow.includes(id));
    const targets = left.length > 0 ? left : selected;
    const ids = edit.type === 'set' ? elementsWith(edit.key, targets, state.details) : targets;
    lastEdit.current = lastEdit.current.then(() => edits.runEdit(edit, ids));
    return lastEdit.current;
  }

  function commit(
    row: RevitParamRow,
    text: string,
    option?: RevitNamed,
    seen?: unknown,
  ): Promise<unknown> | null {
    try {
      const edit = editOfRow(row, text, option);
      return edit && run(edit.type === 'set' ? { ...edit, seen } : edit);
    } catch (error) {
      toast.error(coreErrorMessage(error));
      return null;
    }
  }

  return (
    <PaletteFrame
      status={
        isSelection && (
          <>
            {state.agentBusy && (
              <span
                title="Dolva is working in this model: edits made here are queued until the run has finished"
                className="truncate rounded-sm bg-warning-soft px-1.5 text-warning"
              >
                queued{waiting > 0 && ` · ${waiting}`}
              </span>
            )}
            {(detailsLoading || isApplying) && <BusyRing className="size-3 shrink-0 border" />}
          </>
        )
      }
      selector={
        <RevitTypeSelector
          categories={shown.category === null ? [] : [shown.category]}
          categoryLabel={shown.categoryLabel}
          family={shown.family}
          type={shown.type}
          currentTypeId={shown.typeId}
          readOnly={!isSelection}
          disabledReason={
            shown.category === null
              ? null
              : isApplying
                ? 'An edit is being applied in Revit'
                : state.isAway
                  ? 'The model is not open in Revit'
                  : null
          }
          onPick={({ id, name, family }) => {
            if (id === shown.typeId) return;
            void run({ type: 'type', typeId: id, typeName: name, ...(family && { family }) });
          }}
        />
      }
      scope={{
        ...shown.scope,
        title: shown.scope.pinned ? `${shown.scope.text} · pinned` : 'Selection filter (coming soon)',
      }}
      apply={{
        title: commitTyped ? 'Send the values being typed to Revit' : 'Apply: nothing is waiting to be sent',
        onPress: commitTyped,
      }}
    >
      <div key={key} className={cn(!isSelection && listsClass)} {...listeners}>
        {groups.map((group) => (
          <RevitParamGroupTable
            key={group.label}
            group={group}
            {...groupState(group.label)}
            editable={isEditable && !state.isAway}
            busy={isApplying}
            levelOptions={levels}
            {...lists}
            onOpenLookup={open}
            onCommit={commit}
            onDirty={(leave) => setCommitTyped(() => leave)}
          />
        ))}
      </div>
      {isSelection && !isEditable && detailsLoading && (
        <p role="status" className="px-2 py-1.5 text-ink-3">
          Reading parameters from Revit…
        </p>
      )}
    </PaletteFrame>
  );
}

type Lookups = Readonly<Record<RevitParamLookup, readonly RevitNamed[] | null>>;

/** Loads phases or worksets when the user opens their list, unless the last response is still current. */
function useLookups() {
  const edits = useRevitEdits();
  const store = useRevitStore();
  const [lists, setLists] = useState<Lookups>({ phases: null, worksets: null });
  const readAt = useRef(new Map<RevitParamLookup, number>());
  async function open(what: RevitParamLookup): Promise<void> {
    const { listsVersion } = store.getState();
    if (readAt.current.get(what) === listsVersion) return;
    readAt.current.set(what, listsVersion);
    const found = await edits.lookup(what).catch((error: unknown) => {
      toast.error(`Could not read the ${what} from Revit: ${coreErrorMessage(error)}`);
      return [];
    });
    setLists((known) => ({ ...known, [what]: found }));
  }
  return { lists, open: (what: RevitParamLookup) => void open(what) };
}
