import type { RevitOpsReply, RevitOpsResult } from '../../../shared/cad/revit/operations';
import { isRecord } from '../../../shared/isRecord';
import { expandUserPath } from '../../agent/paths/expandUserPath';
import {
  NOT_OPEN_IN_REVIT,
  RevitBridgeError,
  revitBusyMessage,
  revitDialogTitle,
  withRevitLock,
} from '../bridge';
import type {
  RevitBridge,
  RevitEditKind,
  RevitEditorCalls,
  RevitFacts,
  RevitJournalFields,
  RevitJournals,
  RevitLive,
} from '../parts';
import {
  isReadOnlyRevitBatch,
  revitCreatedIds,
  revitResultElementIds,
  revitWarningTexts,
  unique,
} from './batches';

const EDIT_MS = 600_000;

const BUSY = { status: 'busy', message: 'Dolva is working in this model' } as const;

type Fields = Readonly<Record<string, unknown>>;

export interface EditParts {
  readonly bridge: RevitBridge;
  readonly journals: RevitJournals;
  readonly live: RevitLive;
}

/** One change that is sent to Revit, told to the journal and to whoever follows the document. */
interface Edit {
  readonly path: string;
  readonly kind: RevitEditKind;
  readonly ids: readonly number[];
  readonly revisionBefore: string | null;
  readonly label: string | undefined;
  readonly journal: (fields: RevitJournalFields) => Promise<void>;
}

export function createRevitEdits(
  { home, env }: Pick<RevitFacts, 'home' | 'env'>,
  { bridge, journals, live }: EditParts,
): Pick<RevitEditorCalls, 'revitEditCall'> {
  /** By it the change that Revit reports is known for the editor's own. */
  const markOf = (path: string, kind: RevitEditKind, ids: readonly number[]) => {
    if (kind === 'ops') return live.markRevitEditorOp(path, ids);
    return kind === 'save' ? live.markRevitSave(path) : null;
  };

  /** Answers what it created. */
  const noteReply = async (edit: Edit, reply: Fields): Promise<readonly number[]> => {
    const { path, kind, ids, revisionBefore, label, journal } = edit;
    const revision_before = textOr(reply.revision_before, revisionBefore);
    if (kind === 'undo' || kind === 'redo') {
      const isPosted = reply.posted !== false;
      // Revit may report the change before the line is written.
      if (isPosted) live.notePendingRevitUndo(path, kind);
      await journal({ ids, result: isPosted ? 'posted' : 'failed', revision_before });
      return [];
    }
    const revision_after = textOr(reply.revision_after, textOr(reply.revision, null));
    const hasFailed = (kind === 'save' ? reply.saved : reply.applied) === false;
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
    const { path, ids, revisionBefore, journal } = edit;
    const message = error instanceof Error ? error.message : String(error);
    await journal({ ids, result: 'failed', warnings: [message], revision_before: revisionBefore });
    const result = failureResult(error, bridge.revitTokenPath);
    if (result.status === 'stale') live.adoptRevitRevision(path, result.current);
    return result;
  };

  return {
    async revitEditCall(given, kind, { label: named, ...body }, ids, op) {
      const path = expandUserPath(given, home, env);
      const isReadOnly = kind === 'ops' && isReadOnlyRevitBatch(body);
      if (!isReadOnly && (await bridge.revitAgentBusy(path))) return BUSY;
      const holder = await bridge.findRevitHolder(path);
      if (!holder) return { status: 'offline', message: NOT_OPEN_IN_REVIT };

      const { port, document } = holder;
      const { revision: revisionBefore, serial: document_serial } = document;
      const journal = async ({ ids: its, ...fields }: RevitJournalFields) => {
        if (isReadOnly) return;
        const line = { document_serial, source: 'editor', kind, ids: its, op, ...fields } as const;
        await journals.appendRevitJournal(path, line);
      };
      const label = typeof named === 'string' && named !== '' ? named : undefined;
      const edit = { path, kind, ids, revisionBefore, label, journal };
      await journal({ ids, result: 'requested', revision_before: revisionBefore, label });

      const close = isReadOnly ? null : markOf(path, kind, ids);
      let created: readonly number[] = [];
      try {
        const sent = {
          ...(kind === 'ops' ? body : withExpected(body, revisionBefore)),
          document: body.document ?? { path },
        };
        const reply = await withRevitLock(port, () => bridge.revitPost(port, kind, sent, EDIT_MS), 'high');
        if (!isReadOnly) created = await noteReply(edit, reply);
        // Revit's own words, of which pages read what they know.
        return { status: 'ok', port, result: reply as RevitOpsReply };
      } catch (error) {
        return await noteFailure(edit, error);
      } finally {
        close?.(created);
      }
    },
  };
}

/** Revit refuses to take back or to save what nobody has seen. */
function withExpected(body: Fields, revision: string | null): Fields {
  const expected = isRecord(body.expected) ? body.expected : {};
  return typeof expected.revision === 'string' ? body : { ...body, expected: { ...expected, revision } };
}

function failureResult(error: unknown, tokenPath: string): RevitOpsResult {
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof RevitBridgeError)) {
    return { status: 'failed', code: 'failed', httpStatus: 0, message };
  }
  const { code, status: httpStatus, detail } = error;
  const fields = isRecord(detail) ? detail : {};
  if (code === 'precondition_failed') {
    const { expected, current } = fields;
    return { status: 'stale', message, expected: textOr(expected, null), current: textOr(current, null) };
  }
  if (httpStatus === 422 && Array.isArray(fields.results)) {
    return { status: 'rejected', message, result: fields };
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

const textOr = <Otherwise>(value: unknown, otherwise: Otherwise) =>
  typeof value === 'string' ? value : otherwise;
