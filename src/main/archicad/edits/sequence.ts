import type { ArchicadOp } from '../../../shared/cad/archicad/operations';
import { ArchicadBridgeError, officialCall, tapirCall } from '../bridge';
import {
  type EditedArchicad,
  NOTHING_DONE,
  type OperationKind,
  type OpPlace,
  type OpResult,
  type Undoing,
} from './kinds';
import { operationKinds } from './operationKinds';
import { inWorksheetWindow } from './windows';

const COMMAND_MS = 120_000;

const isRead = (command: string): boolean => command.startsWith('Get');

/**
 * Call it under the port's lock, with the right window in front. `onWritten` is told of each command that changed
 * something, or may have: one whose answer got lost can have been carried out all the same.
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
  // The record of a kind takes its own operations, which the compiler can't tell from the others here.
  const kind = operationKinds[op.op] as OperationKind | undefined;
  if (kind) return kind;
  throw new Error(`Dolva knows no edit “${op.op}”.`);
}

/** The elements whose changes by others would make the operation wrong. */
export function archicadOpTouchedIds(op: ArchicadOp): readonly string[] {
  const { touches } = kindOf(op);
  if (touches) return touches(op);
  return 'ids' in op ? op.ids : [];
}

export const showsInElements = (op: ArchicadOp): boolean => kindOf(op).showsInElements === true;
export const isOneCommand = (op: ArchicadOp): boolean => kindOf(op).isOneCommand?.(op) === true;
export const makesUnknownIds = (op: ArchicadOp): boolean => kindOf(op).makesUnknownIds === true;
export const leavesStep = (op: ArchicadOp): boolean => kindOf(op).leavesNoStep !== true;

export async function runArchicadOp(archicad: EditedArchicad, op: ArchicadOp): Promise<OpResult> {
  return { ...NOTHING_DONE, ...(await kindOf(op).run(archicad, op)) };
}

const buildInverseOps = async (archicad: EditedArchicad, op: ArchicadOp, place: OpPlace) =>
  (await kindOf(op).inverse?.(op, archicad, place)) ?? null;

export interface RanOperation {
  readonly op: ArchicadOp;
  readonly result: OpResult;
  /** Null when nobody can take it back. */
  readonly undoing: Undoing | null;
}

interface Failure {
  readonly error: unknown;
  /** Of the operation that failed. */
  readonly undoing: Undoing | null;
}

export interface SequenceResult {
  readonly ran: readonly RanOperation[];
  /** Of all ways back that were prepared, also for the operation that failed. */
  readonly cleanup: readonly ArchicadOp[];
  /** What ended it early. The operations before stay done. */
  readonly failure: Failure | null;
}

/**
 * Returns the result of an operation that must not run because a host of its elements was refused before it. Null for
 * all others. The windows of a wall that kept its shape would get the places that belong to the new one.
 */
function refusedWithHost(op: ArchicadOp, ran: readonly RanOperation[]): OpResult | null {
  if (op.op !== 'ac.modify') return null;
  const host = ran.flatMap(({ result }) => result.failed).find(({ id }) => op.hostIds?.includes(id));
  return host ? { ...NOTHING_DONE, failed: op.ids.map((id) => ({ id, message: host.message })) } : null;
}

/**
 * Runs the operations in their order with `run`. Without a key nothing is prepared for taking them back.
 * `onOperation` is called when an operation begins and when it has ended well.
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
  let undoing: Undoing | null = null;
  try {
    for (const [index, op] of operations.entries()) {
      undoing = key8 === null ? null : await buildInverseOps(archicad, op, { key8, index });
      cleanup.push(...(undoing?.cleanup ?? []));
      onOperation(true);
      ran.push({ op, result: refusedWithHost(op, ran) ?? (await run(archicad, op)), undoing });
      onOperation(false);
    }
    return { ran, cleanup, failure: null };
  } catch (error) {
    return { ran, cleanup, failure: { error, undoing } };
  }
}
