import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { ArchicadBridgeError, officialCall, tapirCall } from '../bridge';
import { operationKinds } from './kinds/kinds';
import {
  type EditedArchicad,
  NOTHING_DONE,
  type OperationKind,
  type OpPosition,
  type OpResult,
  type Undoing,
} from './kinds/operationKind';
import { inWorksheetWindow } from './windows';

const COMMAND_MS = 120_000;

const isRead = (command: string): boolean => command.startsWith('Get');

/**
 * Returns the functions with which edits access Archicad. The caller must hold the port's lock and have
 * activated the right window. `onWritten` is called after each command that may have changed something,
 * including commands whose response was lost.
 */
export function editedArchicad(
  port: number,
  isWorksheet: boolean,
  onWritten: () => void = () => {},
): EditedArchicad {
  const archicad: EditedArchicad = {
    port,
    isWorksheet,
    isStep: false,
    async tapir(name, parameters, timeoutMs = COMMAND_MS) {
      try {
        const reply = await tapirCall(port, name, parameters, timeoutMs, 'Archicad refused it');
        if (!isRead(name)) onWritten();
        return reply;
      } catch (error) {
        if (!isRead(name) && error instanceof ArchicadBridgeError && error.isLost) onWritten();
        throw error;
      }
    },
    official: (name, parameters) => officialCall(port, name, parameters, COMMAND_MS),
    run: (op) => runArchicadOp(archicad, op),
    inWorksheet: (databaseId, task) =>
      inWorksheetWindow(port, databaseId, () =>
        task(isWorksheet ? archicad : editedArchicad(port, true, onWritten)),
      ),
  };
  return archicad;
}

function kindOf(op: ArchicadOp): OperationKind {
  // Each kind only accepts its own operations, but TypeScript can't infer that `op` is one of them.
  const kind = operationKinds[op.op] as OperationKind | undefined;
  if (kind) return kind;
  throw new Error(`Dolva does not support the edit “${op.op}”.`);
}

/** Returns the elements that others must not have changed in the meantime. */
export function archicadOpTouchedIds(op: ArchicadOp): readonly string[] {
  const { touches } = kindOf(op);
  if (touches) return touches(op);
  return 'ids' in op ? op.ids : [];
}

export const showsInElements = (op: ArchicadOp): boolean => kindOf(op).showsInElements === true;
export const makesUnknownIds = (op: ArchicadOp): boolean => kindOf(op).makesUnknownIds === true;
export const leavesStep = (op: ArchicadOp): boolean => kindOf(op).leavesNoStep !== true;

export async function runArchicadOp(archicad: EditedArchicad, op: ArchicadOp): Promise<OpResult> {
  return { ...NOTHING_DONE, ...(await kindOf(op).run(archicad, op)) };
}

/**
 * Runs an operation of an undo or redo. An operation that is refused as a whole doesn't end the step, because
 * another attempt would repeat the operations before it. `mayHaveWritten` returns whether the operation may
 * have changed anything yet.
 */
export async function runStepOperation(
  archicad: EditedArchicad,
  op: ArchicadOp,
  mayHaveWritten: () => boolean,
): Promise<OpResult> {
  try {
    return await runArchicadOp({ ...archicad, isStep: true }, op);
  } catch (error) {
    const isRefused = error instanceof ArchicadBridgeError && error.code === 'command_failed';
    if (!isRefused || mayHaveWritten()) throw error;
    const ids = archicadOpTouchedIds(op);
    const failed = (ids.length > 0 ? ids : ['project']).map((id) => ({ id, message: error.reason }));
    return { ...NOTHING_DONE, failed };
  }
}

const buildInverseOps = async (archicad: EditedArchicad, op: ArchicadOp, position: OpPosition) =>
  (await kindOf(op).inverse?.(op, archicad, position)) ?? null;

export interface RanOperation {
  readonly op: ArchicadOp;
  readonly result: OpResult;
  /** Null if the operation can't be undone. */
  readonly undoing: Undoing | null;
}

export interface SequenceResult {
  readonly ran: readonly RanOperation[];
  /** Operations that delete the data stored for undoing, including that of the failed operation. */
  readonly cleanup: readonly ArchicadOp[];
  /** The error that ended the sequence early. The operations before it remain in effect. */
  readonly failure: { readonly error: unknown } | null;
}

/** Returns the operation as a redo repeats it. */
export const repeatable = ({ op, result, undoing }: RanOperation): RanOperation => ({
  op: kindOf(op).withoutRefused?.(op, result) ?? op,
  result,
  undoing,
});

/**
 * Returns the result of an operation that must not run because its host has refused an earlier change,
 * otherwise null. The windows of a wall that kept its shape would get positions that belong to the new shape.
 */
function refusedWithHost(op: ArchicadOp, ran: readonly RanOperation[]): OpResult | null {
  if (op.op !== 'ac.modify') return null;
  const host = ran.flatMap(({ result }) => result.failed).find(({ id }) => op.hostIds?.includes(id));
  return host ? { ...NOTHING_DONE, failed: op.ids.map((id) => ({ id, message: host.message })) } : null;
}

/**
 * Runs the operations in order. Without a key, no undo is prepared. `onOperation` is called with true when an
 * operation begins, and with false when it has succeeded.
 */
export async function runArchicadOpSequence(
  archicad: EditedArchicad,
  operations: readonly ArchicadOp[],
  key8: string | null,
  onOperation: (isRunning: boolean) => void = () => {},
  run = runArchicadOp,
): Promise<SequenceResult> {
  const ran: RanOperation[] = [];
  const cleanup: ArchicadOp[] = [];
  try {
    for (const [index, op] of operations.entries()) {
      const undoing = key8 === null ? null : await buildInverseOps(archicad, op, { key8, index });
      cleanup.push(...(undoing?.cleanup ?? []));
      onOperation(true);
      ran.push({ op, result: refusedWithHost(op, ran) ?? (await run(archicad, op)), undoing });
      onOperation(false);
    }
    return { ran, cleanup, failure: null };
  } catch (error) {
    return { ran, cleanup, failure: { error } };
  }
}
