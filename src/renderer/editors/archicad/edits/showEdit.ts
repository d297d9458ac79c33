import type { ArchicadOpsOutcome, ArchicadOpsResult } from '../../../../shared/cad/archicad/operations';
import type { Owner } from '../../../../shared/lifecycle';
import type { ArchicadEditorStore, EditSpec, EditStep, PendingEdit } from '../editorTypes';
import { isTransformSpec } from './operations';
import type { PreparedEdit } from './prepareEdit';
import { remapSelection } from './remapSelection';

type Ids = readonly string[];

/** Time in ms after which the drawing shows the state of the plan again if no patch has arrived. */
const PATCH_WAIT_MS = 10_000;
const GHOST_KEEP_MS = 20_000;
const WORKSHEET_EMPTY_NOTICE =
  'The new worksheet is empty: the Archicad plugin cannot copy the drawing into it.';

/**
 * Shows the effect of an edit before Archicad responds. Returns a function that takes the response, and
 * updates the drawing and the selection accordingly.
 */
export function showEdit(
  store: ArchicadEditorStore,
  document: Owner,
  edit: PendingEdit,
  types: PreparedEdit['types'],
): (answer: ArchicadOpsOutcome) => void {
  const state = () => store.getState();
  const { spec, ids, databaseId } = edit;
  const later = (ms: number, run: () => void) => setTimeout(() => document.ended || run(), ms);
  const selectedBefore = state().selected;
  const isCopy = isCopyEdit(spec);
  state().addSent(edit);
  const selectedAfter = state().selected;
  if (isCopy) state().holdSelectionEcho(null);

  function selectCopies(created: Ids): void {
    const { selected, holdSelectionEcho, setSelected } = state();
    const keeps = created.length === 0 || ('keepSelection' in spec && spec.keepSelection === true);
    holdSelectionEcho(keeps ? [...selected, ...created] : created);
    if (!keeps) setSelected(created);
  }

  /** Selects elements that were not deleted, so that the user finds them, unless the selection has changed. */
  function selectRefused(failed: Ids): void {
    const { selected, setSelected } = state();
    const refused = selectedBefore.filter((id) => failed.includes(id));
    if (refused.length > 0 && selected.join() === selectedAfter.join())
      setSelected([...selected, ...refused]);
  }

  function applyResult(result: ArchicadOpsResult): void {
    const { created, failed } = result;
    const actions = state();
    actions.noteDone(result);
    actions.settleSent(edit.id, result);
    later(spec.op === 'create' ? GHOST_KEEP_MS : PATCH_WAIT_MS, () => state().dropSent(edit.id));
    if (spec.op === 'create' && spec.kind === 'Worksheet' && created.length > 0) {
      actions.setCanvasNotice(WORKSHEET_EMPTY_NOTICE);
    }
    if (changesNavigator(spec, types)) actions.bumpNavRevision();
    if (databaseId !== null) actions.staleDatabase(databaseId);
    if (spec.op === 'ac.reserve' || spec.op === 'ac.release') actions.bumpReservations();
    if (spec.op === 'ac.delete') selectRefused(failed.map(({ id }) => id));
    if (isTransformSpec(spec)) {
      // Removed, because Repeat applies to the elements that are selected at that time.
      const { ids: _ids, keepSelection, ...lastTransform } = spec;
      actions.setLastTransform(lastTransform);
    }
  }

  return (answer) => {
    const result = answer.status === 'ok' ? answer.result : null;
    if (isCopy) selectCopies(result?.created ?? []);
    if (result) {
      remapSelection(store, result.replaced, selectedBefore);
      applyResult(result);
    } else {
      state().dropSent(edit.id);
      if (spec.op === 'ac.delete' && answer.status === 'rejected') selectRefused(ids);
    }
  };
}

const changesNavigator = (spec: EditSpec, types: ReadonlyMap<string, string>): boolean =>
  spec.op.startsWith('ac.nav.') ||
  (spec.op === 'create' && spec.kind === 'Worksheet') ||
  (spec.op === 'ac.delete' && [...types.values()].includes('Worksheet'));

function isCopyEdit(spec: EditStep): boolean {
  if (spec.op === 'batch') return spec.specs.some(isCopyEdit);
  if (spec.op === 'ac.paste') return !spec.cut;
  return isTransformSpec(spec) && (spec.op === 'ac.multiply' || spec.copy === true);
}
