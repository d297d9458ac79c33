import type { ArchicadOpsOutcome } from '../../../../shared/cad/archicad/operations';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { pause } from '../../../app/backend/pause';
import type { ArchicadEditorState, PendingEdit } from '../editorTypes';
import { planOfDatabase } from '../store/readers';

/*
 * After a restart, a held edit refers to a revision of a journal that has ended, so the core can't tell what
 * has changed since. The edit's elements are compared instead.
 */

const READ_AGAIN_MS = 500;
/** Maximum time in ms for reading the plan after a restart. */
const MAX_READ_MS = 30_000;

type Named = Pick<PendingEdit, 'spec' | 'ids'>;

/** Returns a digest of the elements that an edit refers to, or null if the plan contains none of them. */
export function digestOfElements(plan: PlanDocument | null, edit: Named): number | null {
  const names = new Set(JSON.stringify([edit.spec, edit.ids]).match(/[^"]+/g));
  const elements = (plan?.elements ?? [])
    .filter(({ guid }) => names.has(guid))
    // Omits the fields that are derived from the others or are read later.
    .map(({ cut, primitives, drawIndex, ...element }) => JSON.stringify(element))
    .sort();
  return elements.length > 0 ? hashOf(elements.join()) : null;
}

/** FNV-1a hash with 32 bits. */
function hashOf(text: string): number {
  let hash = 0x811c9dc5;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  return hash;
}

/**
 * Sends an edit again that was refused because of its old revision, if its elements have not changed since.
 * Waits until the plan has been read after the restart. Returns null if the elements have changed or can't be
 * compared.
 */
export async function sendAfterRestart(
  edit: PendingEdit,
  state: () => ArchicadEditorState,
  send: (revision: string) => Promise<ArchicadOpsOutcome>,
  signal: AbortSignal,
): Promise<ArchicadOpsOutcome | null> {
  const until = Date.now() + MAX_READ_MS;
  while (!signal.aborted && Date.now() < until) {
    const revision = revisionOfPlan(state(), edit.databaseId);
    const plan = planOfDatabase(state(), edit.databaseId);
    if (plan && digestOfElements(plan, edit) !== edit.digest) return null;
    const answer = plan && revision !== null ? await send(revision) : null;
    if (answer && (answer.status !== 'stale' || answer.ids.length > 0)) return answer;
    await pause(READ_AGAIN_MS, signal);
  }
  return null;
}

/** Returns the revision up to which the drawing contains every change. */
function revisionOfPlan(
  { plan, databases, live }: ArchicadEditorState,
  databaseId: string | null,
): string | null {
  if (databaseId === null) return plan?.revision ?? null;
  const drawing = databases.get(databaseId);
  return drawing?.status === 'ready' && !drawing.stale ? (live?.revision ?? null) : null;
}
