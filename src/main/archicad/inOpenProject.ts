import type { DocumentHolders, NotHeld } from '../cad/DocumentHolders';
import type { LockPriority } from '../cad/requests/PortLocks';
import { ArchicadBridgeError } from './bridge';
import type { ArchicadHolder } from './instances';
import { notOpenMessage } from './waitTexts';

export class ProjectNotOpen extends Error {
  override readonly name = 'ProjectNotOpen';

  constructor(readonly held: NotHeld) {
    super(notOpenMessage(held));
  }
}

/** Runs a task like `DocumentHolders.whileOpen`, but throws `ProjectNotOpen` if the project isn't open. */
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

/**
 * Whether a request failed only because Archicad is unavailable for now. It responds again once the user, or
 * a long task, has finished.
 */
export function isArchicadAway(error: unknown): boolean {
  if (error instanceof ProjectNotOpen) return true;
  return (
    error instanceof ArchicadBridgeError &&
    error.code !== 'command_failed' &&
    error.code !== 'not_registered' &&
    error.code !== 'timeout'
  );
}
