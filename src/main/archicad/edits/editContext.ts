import type { ArchicadOpsOutcome } from '../../../shared/cad/archicad/operations';
import { addonProblemText } from '../../../shared/cad/archicad/plugin';
import { ArchicadBridgeError } from '../bridge';
import { idsOf } from '../journal/ChangeLog';
import { findHolder } from '../journal/holder';
import type { ArchicadFacts, ArchicadInstances, ArchicadJournal, ArchicadJournals } from '../parts';
import { uniqueIds } from './replies';

const DIALOG = 'Archicad is showing a dialog or waiting for input: answer it in Archicad, then try again.';

export interface EditContext {
  readonly file: string;
  readonly port: number;
  readonly journal: ArchicadJournal;
}

export interface ContextParts {
  readonly instances: ArchicadInstances;
  readonly journals: ArchicadJournals;
}

interface Refusal<Status> {
  readonly ok: false;
  readonly outcome: { readonly status: Status; readonly message: string };
}
type Holder = Extract<Awaited<ReturnType<typeof findHolder>>, { readonly kind: 'held' }>;

const refuse = <Status extends string>(status: Status, message: string): Refusal<Status> => ({
  ok: false,
  outcome: { status, message },
});

/** The Archicad that has the project open and is free to work in it; `untilThen` ends the text of a busy one. */
export async function findProject(
  file: string,
  { agentWork }: Pick<ArchicadFacts, 'agentWork'>,
  { instances, journals }: ContextParts,
  untilThen = 'the edit waits until it finishes',
): Promise<{ readonly ok: true; readonly holder: Holder } | Refusal<'busy' | 'offline' | 'dialog'>> {
  if (await agentWork.isBusy(file)) {
    return refuse('busy', `Dolva is working in this project: ${untilThen}.`);
  }
  const last = journals.runningJournal(file)?.status();
  const known = last?.port ? { port: last.port, addon: last.addon } : null;
  const holder = await findHolder(file, known, instances);
  if (holder.kind === 'unclear') return refuse('dialog', DIALOG);
  return holder.kind === 'none'
    ? refuse('offline', 'The project is not open in Archicad.')
    : { ok: true, holder };
}

/** Finds out whether the project can be edited now. */
export async function archicadEditContext(
  file: string,
  facts: Pick<ArchicadFacts, 'agentWork'>,
  parts: ContextParts,
): Promise<
  { readonly ok: true; readonly ctx: EditContext } | Refusal<'busy' | 'offline' | 'dialog' | 'outdated'>
> {
  const found = await findProject(file, facts, parts);
  if (!found.ok) return found;
  const { port, addon } = found.holder;
  if (!addon?.ok) {
    return refuse('outdated', addonProblemText(addon) ?? "Dolva's Archicad plugin is needed for editing.");
  }
  const journal = parts.journals.runningJournal(file);
  if (!journal?.status().tracking) {
    const message =
      'Dolva is not following this project in Archicad yet; open it in the editor and try again.';
    return refuse('offline', message);
  }
  return { ok: true, ctx: { file, port, journal } };
}

/** Null when nobody but the editor changed the elements since the revision. */
export function checkOpsFresh(
  journal: ArchicadJournal,
  expected: string | null,
  ids: readonly string[],
): Extract<ArchicadOpsOutcome, { readonly status: 'stale' }> | null {
  const { revision: current, session } = journal.revision();
  if (!expected || expected === current || ids.length === 0) return null;
  const [prefix, count = ''] = expected.split('.');
  const counter = count === '' ? Number.NaN : Number(count);
  if (session && prefix === session.slice(0, 8) && Number.isFinite(counter)) {
    const { complete, sets } = journal.changesSince(counter, session);
    if (complete) {
      const asked = new Set(uniqueIds(ids));
      const others = sets.filter(({ source }) => source !== 'editor').flatMap(idsOf);
      const changed = [...new Set(others.filter((id) => asked.has(id.toUpperCase())))];
      if (changed.length === 0) return null;
      const message = 'These elements changed in Archicad since the editor last read them.';
      return { status: 'stale', message, expected, current, ids: changed };
    }
  }
  const message = 'The project changed in Archicad since the editor last read it.';
  return { status: 'stale', message, expected, current, ids: [] };
}

export type EditFailure =
  | { readonly status: 'dialog' | 'offline'; readonly message: string }
  | { readonly status: 'failed'; readonly code: string; readonly message: string };

export function archicadEditFailure(error: unknown): EditFailure {
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof ArchicadBridgeError)) return { status: 'failed', code: 'failed', message };
  if (error.code === 'user_input') return { status: 'dialog', message: DIALOG };
  if (error.code === 'unreachable' || error.code === 'no_project') return { status: 'offline', message };
  return { status: 'failed', code: error.code, message };
}
