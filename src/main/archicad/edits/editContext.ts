import type { ArchicadOpsOutcome } from '../../../shared/cad/archicad/operations';
import { addonProblemText } from '../../../shared/cad/archicad/plugin';
import { parseRevision } from '../../../shared/cad/revision';
import type { NotHeld } from '../../cad/DocumentHolders';
import { ArchicadBridgeError } from '../bridge';
import type { ArchicadFacts } from '../facts';
import { ProjectNotOpen } from '../inOpenProject';
import type { ArchicadInstances } from '../instances';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import { idsOf } from '../journal/ChangeLog';
import type { ArchicadJournals } from '../journal/journals';
import { ANSWER_DIALOG, notOpenMessage } from '../waitTexts';
import { uniqueIds } from './replies';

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

const refuse = <Status extends string>(status: Status, message: string): Refusal<Status> => ({
  ok: false,
  outcome: { status, message },
});

/** Returns a refusal if the agent is working in the project, otherwise null. `untilThen` ends its message. */
export async function refusalOfBusy(
  file: string,
  { agentWork }: Pick<ArchicadFacts, 'agentWork'>,
  untilThen: string,
): Promise<Refusal<'busy'> | null> {
  return (await agentWork.isBusy(file))
    ? refuse('busy', `Dolva is working in this project: ${untilThen}.`)
    : null;
}

/**
 * Checks whether the project can be edited now. Once the port's lock is held, the edit checks again whether
 * the project is open.
 */
export async function archicadEditContext(
  file: string,
  facts: Pick<ArchicadFacts, 'agentWork'>,
  { instances, journals }: ContextParts,
): Promise<
  { readonly ok: true; readonly ctx: EditContext } | Refusal<'busy' | 'offline' | 'dialog' | 'outdated'>
> {
  const busy = await refusalOfBusy(file, facts, 'the edit waits until it finishes');
  if (busy) return busy;
  const journal = journals.runningJournal(file);
  // The project may have been opened just now.
  if (journal && !journal.status().tracking) await journal.reconnect();
  const { port = null, tracking = false } = journal?.status() ?? {};
  if (journal && port !== null && tracking) return { ok: true, ctx: { file, port, journal } };

  const held = await instances.projects.find(file);
  if (held.status !== 'open') return { ok: false, outcome: notOpenOutcome(held) };
  const { addon } = held.holder;
  if (!addon?.ok) {
    return refuse('outdated', addonProblemText(addon) ?? "Dolva's Archicad plugin is needed for editing.");
  }
  const message = 'Dolva is not following this project in Archicad yet; open it in the editor and try again.';
  return refuse('offline', message);
}

/** An Archicad that doesn't respond may show a dialog, so the user is asked to look there. */
const notOpenOutcome = (held: NotHeld) =>
  ({ status: held.status === 'closed' ? 'offline' : 'dialog', message: notOpenMessage(held) }) as const;

/** Returns null if nobody except the editor has changed the elements since the given revision. */
export function checkOpsFresh(
  journal: ArchicadJournal,
  expected: string | null,
  ids: readonly string[],
): Extract<ArchicadOpsOutcome, { readonly status: 'stale' }> | null {
  const { revision: current, session } = journal.revision();
  if (!expected || expected === current || ids.length === 0) return null;
  const known = parseRevision(expected);
  if (session && known?.session === session.slice(0, 8)) {
    const { complete, sets } = journal.changesSince(known.counter, session);
    if (complete) {
      const requested = new Set(uniqueIds(ids));
      const others = sets.filter(({ source }) => source !== 'editor').flatMap(idsOf);
      const changed = [...new Set(others.filter((id) => requested.has(id)))];
      if (changed.length === 0) return null;
      const message = 'These elements changed in Archicad since the editor last read them.';
      return { status: 'stale', message, expected, current, ids: changed };
    }
  }
  const message = 'The project changed in Archicad since the editor last read it.';
  return { status: 'stale', message, expected, current, ids: [] };
}

export const asSentence = (reason: string): string =>
  `${reason.charAt(0).toUpperCase()}${reason.slice(1).replace(/\.$/, '')}.`;

export type EditFailure =
  | { readonly status: 'dialog' | 'offline'; readonly message: string }
  | { readonly status: 'failed'; readonly code: string; readonly message: string };

export function archicadEditFailure(error: unknown): EditFailure {
  if (error instanceof ProjectNotOpen) return notOpenOutcome(error.held);
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof ArchicadBridgeError)) return { status: 'failed', code: 'failed', message };
  if (error.code === 'user_input') return { status: 'dialog', message: ANSWER_DIALOG };
  if (error.code === 'no_project') return { status: 'offline', message };
  if (error.code === 'unreachable') return { status: 'offline', message: asSentence(error.reason) };
  return { status: 'failed', code: error.code, message };
}
