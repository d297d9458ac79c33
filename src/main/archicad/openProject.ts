import type { DocumentHolders, NotHeld } from '../cad/DocumentHolders';
import type { LockPriority } from '../cad/PortLocks';
import { ArchicadBridgeError } from './bridge';
import type { ArchicadHolder } from './parts';
import { notOpenMessage } from './waitTexts';

export class ProjectNotOpen extends Error {
  override readonly name = 'ProjectNotOpen';

  constructor(readonly held: NotHeld) {
    super(notOpenMessage(held));
  }
}

/** `whileOpen` for a task without which the caller can't go on. Throws `ProjectNotOpen`. */
export async function inOpenProject<Result>(
  projects: DocumentHolders<ArchicadHolder>,
  path: string,
  task: (holder: ArchicadHolder) => Promise<Result>,
  priority?: LockPriority,
  doing?: string,
): Promise<Result> {
  const held = await projects.whileOpen(path, task, priority, doing);
  if (held.status === 'open') return held.result;
  throw new ProjectNotOpen(held);
}

/** Nothing is wrong with what was asked: Archicad answers again once its user, or a long task, has finished. */
export function isArchicadAway(error: unknown): boolean {
  if (error instanceof ProjectNotOpen) return true;
  return (
    error instanceof ArchicadBridgeError &&
    error.code !== 'command_failed' &&
    error.code !== 'not_registered' &&
    error.code !== 'timeout'
  );
}
