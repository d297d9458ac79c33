import type { RevitOpsResult } from '../../../shared/cad/revit/operations';
import { fieldsOf, textOr } from '../../../shared/read';
import { BridgeError, isAnswerLost } from '../../cad/requests/bridgeRequest';
import { sendWithKey, sendWithoutRepeat } from '../../cad/requests/lostAnswers';
import { type RevitBridge, type RevitHolder, revitBusyMessage, revitDialogTitle } from '../bridge';
import type { RevitJournalFields, RevitJournals } from '../journal';
import type { RevitLive } from '../live/live';
import {
  isReadOnlyRevitBatch,
  revitCreatedIds,
  revitResultElementIds,
  revitWarningTexts,
  unique,
} from './batches';
import { readOpsReply } from './opsReply';

const EDIT_MS = 600_000;

const BUSY = { status: 'busy', message: 'Dolva is working in this model' } as const;

type RevitEditKind = 'ops' | 'undo' | 'redo' | 'save';

const DOING: Readonly<Record<RevitEditKind, string>> = {
  ops: 'changing the model',
  undo: 'undoing a step',
  redo: 'redoing a step',
  save: 'saving the model',
};

type Fields = Readonly<Record<string, unknown>>;

interface EditParts {
  readonly bridge: RevitBridge;
  readonly journals: RevitJournals;
  readonly live: RevitLive;
}

/** A change for Revit, with what the journal and the live link need to know about it. */
interface Edit {
  readonly path: string;
  readonly kind: RevitEditKind;
  readonly body: Fields;
  readonly ids: readonly number[];
  readonly label: string | undefined;
  /** The Revit and its document as they were before the edit. */
  readonly holder: RevitHolder;
  readonly journal: (fields: RevitJournalFields) => Promise<void>;
}

/** Runs the editor's changes of documents, and undoes and saves them. */
export interface RevitEditing {
  /** Sends an edit. `ids` are the elements that it concerns, `operation` is its name in the journal. */
  revitEditCall(
    path: string,
    kind: RevitEditKind,
    body: Fields,
    ids: readonly number[],
    operation: string,
  ): Promise<RevitOpsResult>;
}

export function createRevitEditing({ bridge, journals, live }: EditParts): RevitEditing {
  /** Marks the start of an edit, so that the change that Revit reports is recognized as the editor's own. */
  const markOf = (path: string, kind: RevitEditKind, ids: readonly number[]) => {
    if (kind === 'ops') return live.markRevitEditorOp(path, ids);
    return kind === 'save' ? live.markRevitSave(path) : null;
  };

  const send = async ({ path, kind, body, holder }: Edit): Promise<Fields> => {
    const { port, document } = holder;
    const sent = {
      ...(kind === 'ops' ? body : withExpected(body, document.revision)),
      document: body.document ?? { path },
    };
    const post = (timeoutMs: number) => bridge.revitPost(port, kind, sent, timeoutMs);
    if (kind === 'ops') return typeof body.key === 'string' ? sendWithKey(post, EDIT_MS) : post(EDIT_MS);
    const isDone = async () => {
      const now = await bridge.documents.find(path);
      return now.status === 'open' ? isEditDone(kind, document, now.holder.document) : null;
    };
    const reply = await sendWithoutRepeat('Revit', () => post(EDIT_MS), isDone);
    return reply ?? { posted: true, saved: true, synced: body.sync === true };
  };

  /** Records the response to an edit. Returns the ids of the created elements. */
  const noteReply = async (edit: Edit, reply: Fields): Promise<readonly number[]> => {
    const { path, kind, ids, holder, label, journal } = edit;
    const revision_before = textOr(reply.revision_before, holder.document.revision);
    if (kind === 'undo' || kind === 'redo') {
      const isPosted = reply.posted !== false;
      // Marked before the journal is written, because Revit may report the change earlier than that.
      if (isPosted) live.notePendingRevitUndo(path, kind);
      await journal({ ids, result: isPosted ? 'posted' : 'failed', revision_before });
      return [];
    }
    const revision_after = textOr(reply.revision_after, textOr(reply.revision, null));
    const hasFailed = refusalIn(edit, reply) !== null;
    const created = kind === 'ops' ? revitCreatedIds(reply) : [];
    await journal({
      ids: unique([...ids, ...created]),
      result: hasFailed ? 'failed' : reply.replayed === true ? 'replayed' : 'applied',
      warnings: revitWarningTexts(reply.warnings),
      revision_before,
      revision_after,
      created: created.length > 0 ? created : undefined,
      label,
    });
    live.adoptRevitRevision(path, revision_after);
    if (!hasFailed && created.length > 0) {
      live.noteRevitCreatedIds(path, unique([...created, ...revitResultElementIds(reply)]));
    }
    return created;
  };

  const noteFailure = async (edit: Edit, error: unknown): Promise<RevitOpsResult> => {
    const { path, ids, holder, label, journal } = edit;
    const result = failureResult(error, bridge.revitTokenPath);
    const isUnknown = result.status === 'unknown';
    await journal({
      ids,
      result: isUnknown ? 'unknown' : 'failed',
      warnings: [isUnknown || !(error instanceof Error) ? textOr(Object(result).message, '') : error.message],
      revision_before: holder.document.revision,
      label,
    });
    if (result.status === 'stale') live.adoptRevitRevision(path, result.current);
    return result;
  };

  const run = async (edit: Edit, isReadOnly: boolean): Promise<RevitOpsResult> => {
    const { path, kind, ids, label, holder, journal } = edit;
    await journal({ ids, result: 'requested', revision_before: holder.document.revision, label });
    const close = isReadOnly ? null : markOf(path, kind, ids);
    let created: readonly number[] = [];
    try {
      const reply = readOpsReply(await send(edit));
      if (!isReadOnly) created = await noteReply(edit, reply);
      return refusalIn(edit, reply) ?? { status: 'ok', port: holder.port, result: reply };
    } catch (error) {
      return await noteFailure(edit, error);
    } finally {
      close?.(created);
    }
  };

  return {
    async revitEditCall(path, kind, { label: named, ...body }, ids, op) {
      const isReadOnly = kind === 'ops' && isReadOnlyRevitBatch(body);
      const label = typeof named === 'string' && named !== '' ? named : undefined;
      const change = async (holder: RevitHolder): Promise<RevitOpsResult> => {
        if (!isReadOnly && (await bridge.revitAgentBusy(path))) return BUSY;
        const document_serial = holder.document.serial;
        const journal = async ({ ids: entryIds, ...fields }: RevitJournalFields) => {
          if (isReadOnly) return;
          const line = { document_serial, source: 'editor', kind, ids: entryIds, op, ...fields } as const;
          await journals.appendRevitJournal(path, line);
        };
        return run({ path, kind, body, ids, label, holder, journal }, isReadOnly);
      };
      return bridge
        .inRevit(path, change, 'high', DOING[kind])
        .catch((error: unknown) => failureResult(error, bridge.revitTokenPath));
    },
  };
}

/**
 * Adds the current revision if the caller knows none. Revit refuses to undo or save without an expected
 * revision.
 */
function withExpected(body: Fields, revision: string | null): Fields {
  const expected = fieldsOf(body.expected);
  return typeof expected.revision === 'string' ? body : { ...body, expected: { ...expected, revision } };
}

type Document = RevitHolder['document'];

function isEditDone(kind: Exclude<RevitEditKind, 'ops'>, before: Document, now: Document): boolean {
  if (kind !== 'save') return now.revision !== before.revision;
  const savedAt = (document: Document) => Math.max(document.saved_at ?? 0, document.synced_at ?? 0);
  return savedAt(now) > savedAt(before);
}

/** Returns the result for a successful response that says the edit wasn't done, or null. */
function refusalIn({ kind, body }: Pick<Edit, 'kind' | 'body'>, reply: Fields): RevitOpsResult | null {
  if (kind === 'ops' && reply.applied === false) {
    const [message = 'Revit did not apply the change.'] = revitWarningTexts(reply.warnings) ?? [];
    return { status: 'rejected', message, result: reply };
  }
  if (kind !== 'save') return null;
  const failed = { status: 'failed', httpStatus: 200 } as const;
  if (reply.saved === false) {
    return { ...failed, code: 'not_saved', message: 'Revit did not save the model.' };
  }
  if (body.sync !== true || reply.synced !== false) return null;
  const message = 'Revit saved the model, but did not synchronize it with central.';
  return { ...failed, code: 'not_synced', message };
}

const UNKNOWN =
  'Revit did not respond, so Dolva does not know whether this was done. Check the model before you try again.';

function failureResult(error: unknown, tokenPath: string): RevitOpsResult {
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof BridgeError)) {
    return { status: 'failed', code: 'failed', httpStatus: 0, message };
  }
  if (isAnswerLost(error)) return { status: 'unknown', message: UNKNOWN };
  const { code, status: httpStatus, detail } = error;
  const fields = fieldsOf(detail);
  if (code === 'offline') return { status: 'offline', message };
  if (code === 'precondition_failed') {
    const { expected, current } = fields;
    return { status: 'stale', message, expected: textOr(expected, null), current: textOr(current, null) };
  }
  if (httpStatus === 422 && Array.isArray(fields.results)) {
    return { status: 'rejected', message, result: readOpsReply(fields) };
  }
  if (httpStatus === 401) {
    const advice = 'restart Revit (or reload the Dolva bridge) if the file is missing.';
    const reason = `Revit refused the request (${message}). The bridge token is read from ${tokenPath};`;
    return { status: 'unauthorized', message: `${reason} ${advice}` };
  }
  if (code === 'busy' || httpStatus === 503) {
    return { status: 'dialog', message: revitBusyMessage(error), title: revitDialogTitle(detail) };
  }
  return { status: 'failed', code, httpStatus, message, detail };
}
