import { toast } from 'sonner';
import { pause } from '../../../app/backend/pause';
import { isAccepted } from '../../kit/edits/outcome';
import { useElementDetails } from '../archicadReads';
import { shownElements } from '../canvas/selectionHandles';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ArchicadEditorState, EditSpec, FieldContext, InfoField } from '../editorTypes';
import { commonEditType, fieldEditSpec, selectionFields } from '../fields/selectionFields';
import { activeDatabaseId, activePlan, activeView, isWorksheetView, liveWriteBlock } from '../store/readers';
import { commonSettings, libraryPart, structureOf, wallSettings } from './elementSettings';
import { fieldSetting } from './fieldSetting';
import { bySettingKey, type SelectionSubject } from './settings';

/**
 * Time in ms after which Archicad's value is known. Archicad may round a typed value back to the previous
 * one, which causes no change event.
 */
const KNOWN_AFTER_MS = 5000;

/** Returns the selected elements of the active view with their settings, or null if there are none. */
export function useSelection(): SelectionSubject | null {
  const editor = useArchicad();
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
  const details = useElementDetails(editor.src, ids, revision, dimensions);
  if (!plan || elements.length === 0) return null;

  const context: FieldContext = { plan, elements, details };
  const types = [...new Set(elements.map((element) => element.type))];
  const type = commonEditType(types);
  const fields = type === null ? [] : selectionFields(type, addonVersion, context);

  async function send(spec: EditSpec, after?: () => string | null) {
    const outcome = await editor.edits.runEdit(spec, ids);
    const message = outcome.status === 'done' ? after?.() : null;
    if (message) toast.message(message);
    return outcome;
  }
  const run = async (spec: EditSpec, after?: () => string | null) => isAccepted(await send(spec, after));

  /**
   * Runs the edit of a field. It resolves to false once Archicad's own value is known, so that the field
   * shows that value instead of the typed one.
   */
  async function runFieldEdit(spec: EditSpec, after?: () => string | null): Promise<boolean> {
    const outcome = await send(spec, after);
    if (outcome.status !== 'done') return isAccepted(outcome);
    await pause(KNOWN_AFTER_MS, new AbortController().signal);
    return false;
  }

  const ofField = (field: InfoField) =>
    fieldSetting(field, context, writeBlock, (value) =>
      runFieldEdit(fieldEditSpec(field, types, value, context), () => field.after?.(value, context) ?? null),
    );

  const allSettings = fields.map((field) => ({ field, setting: ofField(field) }));
  const settings = [
    ...commonSettings({ plan, elements, isWorksheet }, writeBlock, runFieldEdit),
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
 * Returns a key that changes with the data of the active view. Worksheets are read as a whole and have no
 * revision.
 */
function revisionOf(state: ArchicadEditorState): string | null {
  const databaseId = activeDatabaseId(state);
  return databaseId === null
    ? (state.live?.revision ?? null)
    : (state.databases.get(databaseId)?.view?.readAt ?? null);
}
