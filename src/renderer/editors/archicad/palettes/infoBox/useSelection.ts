import { toast } from 'sonner';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { isAccepted } from '../../../kit/edits/outcome';
import { useElementDetails } from '../../archicadReads';
import { shownElements } from '../../canvas/selectionHandles';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type {
  ArchicadEditor,
  ArchicadEditorState,
  EditSpec,
  FieldContext,
  FieldValue,
} from '../../editorTypes';
import { commonEditType, fieldEditSpec, selectionFields } from '../../fields/selectionFields';
import {
  activeDatabaseId,
  activePlan,
  activeView,
  isWorksheetView,
  liveWriteBlock,
} from '../../store/readers';
import { commonSettings, libraryPart, structureOf, wallSettings } from './elementSettings';
import { fieldSetting } from './fieldSetting';
import { bySettingKey, type SelectionSubject } from './settings';

/**
 * Time in ms after which Archicad's value is known. Archicad may round a typed value back to the previous
 * one, which causes no change event.
 */
const KNOWN_AFTER_MS = 5000;

/** Selected elements of the active view, with what Archicad has returned about them. */
interface SelectedElements
  extends Pick<SelectionSubject, 'plan' | 'elements' | 'context' | 'writeBlock' | 'revision'> {
  readonly addonVersion: string | undefined;
  readonly isWorksheet: boolean;
}

/** Returns the selected elements of the active view with their settings, or null if there are none. */
export function useSelection(): SelectionSubject | null {
  const editor = useArchicad();
  const selected = useSelectedElements(editor.src);
  return selected && subjectOf(editor, selected);
}

function useSelectedElements(src: string): SelectedElements | null {
  const plan = useArchicadSelector(activePlan);
  const selected = useArchicadSelector((state) => state.selected);
  const lookup = useArchicadSelector(shownElements);
  const writeBlock = useArchicadSelector(({ live }) => liveWriteBlock(live));
  const addonVersion = useArchicadSelector(({ live }) => live?.addon?.version);
  const revision = useArchicadSelector(revisionOf);
  const isWorksheet = useArchicadSelector((state) => isWorksheetView(activeView(state)));
  const elements = selected.flatMap((id) => lookup.get(id) ?? []);
  const ids = elements.map(({ guid }) => guid);
  const dimensions = elements.filter(({ type }) => type === 'Dimension').map(({ guid }) => guid);
  const details = useElementDetails(src, ids, revision, dimensions);
  if (!plan || elements.length === 0) return null;
  const context: FieldContext = { plan, elements, details };
  return { plan, elements, context, writeBlock, revision, addonVersion, isWorksheet };
}

function subjectOf(editor: ArchicadEditor, selected: SelectedElements): SelectionSubject {
  const { plan, elements, context, writeBlock, revision, addonVersion, isWorksheet } = selected;
  const types = [...new Set(elements.map((element) => element.type))];
  const type = commonEditType(types);
  const fields = type === null ? [] : selectionFields(type, addonVersion, context);
  // Worksheets are read as a whole and have no revision of the project.
  const { run, runField } = editsOf(editor, elements, isWorksheet ? undefined : revision);

  const allSettings = fields.map((field) => {
    const take = (value: FieldValue) => {
      const shown = shownElements(editor.store.getState());
      if (field.kind === 'text' && !elements.some(({ guid }) => shown.has(guid))) {
        // The typed text exists nowhere else.
        const untilClosed = { duration: Number.POSITIVE_INFINITY, closeButton: true };
        toast.message(`Set ${field.label} to “${value}”: no longer in the project.`, untilClosed);
        return false;
      }
      return runField(
        fieldEditSpec(field, types, value, context),
        () => field.after?.(value, context) ?? null,
      );
    };
    return { field, setting: fieldSetting(field, context, writeBlock, take) };
  });
  const settings = [
    ...commonSettings({ plan, elements, isWorksheet }, writeBlock, runField),
    ...(elements.every(({ wall }) => wall) ? wallSettings(elements, writeBlock, editor) : []),
    ...(type !== null && fields.every(({ key }) => key !== 'structureId') ? structureOf(plan, elements) : []),
    ...(type === null ? [] : libraryPart(elements, types, writeBlock, run)),
    ...allSettings.filter(({ field }) => field.info).map(({ setting }) => setting),
  ];
  return {
    kind: 'selection',
    plan,
    elements,
    context,
    type,
    writeBlock,
    revision,
    allSettings,
    run,
    settings: bySettingKey(settings),
  };
}

/**
 * Returns functions that edit the elements. `after` returns a message to show once the edit is done. A value
 * may be sent long after it was typed, so the edit names the revision that was shown then.
 */
function editsOf(
  { edits }: ArchicadEditor,
  elements: readonly PlanElement[],
  revision: string | null | undefined,
): Readonly<Record<'run' | 'runField', SelectionSubject['run']>> {
  async function send(spec: EditSpec, after?: () => string | null) {
    const ids = elements.map(({ guid }) => guid);
    const outcome = await edits.runEdit(spec, ids, undefined, revision);
    const message = outcome.status === 'done' ? after?.() : null;
    if (message) toast.message(message);
    return outcome;
  }
  return {
    run: async (spec, after) => isAccepted(await send(spec, after)),
    /**
     * Resolves to false once Archicad's own value is known, so that the field shows that value instead of the
     * typed one.
     */
    async runField(spec, after) {
      const outcome = await send(spec, after);
      if (outcome.status !== 'done') return isAccepted(outcome);
      await new Promise((resolve) => setTimeout(resolve, KNOWN_AFTER_MS));
      return false;
    },
  };
}

/**
 * Returns a key that changes with the data of the active view. Worksheets are read as a whole and have no
 * revision.
 */
function revisionOf(state: ArchicadEditorState): string | null {
  const databaseId = activeDatabaseId(state);
  return databaseId === null
    ? (state.live?.revision ?? null)
    : (state.databases.get(databaseId)?.view?.readAt ?? null);
}
