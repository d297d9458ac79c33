import { errorCodeOf } from '../../node/errorCodeOf';
import { diskReason } from '../../node/reasonOf';
import type { FileFailure, FileResult } from '../../shared/records/files';
import { macFolderAdvice } from '../../shell/macProgram';

/** Thrown if an operation isn't allowed or possible. Code and message are returned to the page unchanged. */
export class ExplorerRefusal extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export function outsideRoot(message = 'That path is outside the project folder.'): ExplorerRefusal {
  return new ExplorerRefusal('outside_root', message);
}

const NOT_FOUND = ['not_found', 'That item no longer exists.'] as const;
const EXISTS = ['exists', 'An item with that name already exists.'] as const;
const PERMISSION = ['permission', 'Permission denied.'] as const;
const BUSY = ['busy', 'The item is in use by another program.'] as const;

const SYSTEM_FAILURES: Readonly<Record<string, readonly [code: string, message: string]>> = {
  ENOENT: NOT_FOUND,
  ENOTDIR: ['not_directory', 'That is not a folder.'],
  EEXIST: EXISTS,
  ENOTEMPTY: EXISTS,
  EACCES: PERMISSION,
  EPERM: PERMISSION,
  EBUSY: BUSY,
  EMFILE: BUSY,
  ENFILE: BUSY,
  ETXTBSY: BUSY,
  EXDEV: ['unknown', 'The folder is on another drive. Copy it there instead.'],
  ENAMETOOLONG: ['invalid_name', 'That name is too long.'],
};

/** Error codes of systems that have lost the connection to a server. */
const LOST_CONNECTIONS =
  /^E(?:HOSTDOWN|HOSTUNREACH|NETDOWN|NETUNREACH|NETRESET|NOTCONN|CONN\w+|TIMEDOUT|STALE)$/;

const MOVING: ReadonlySet<unknown> = new Set(['rename', 'rmdir', 'unlink']);

/** Explanations of EPERM, keyed by platform. */
const PERMISSION_ADVICE: Partial<Record<NodeJS.Platform, (syscall: unknown) => string | null>> = {
  darwin: (syscall) => (MOVING.has(syscall) ? null : macFolderAdvice()),
  win32: (syscall) =>
    MOVING.has(syscall) ? 'Something in it is open in another program, or you may not change it.' : null,
};

function explorerFailure(code: string, message: string): FileFailure {
  return { ok: false, code, message };
}

/** Converts an error to a result with a message for the user. */
export function explorerError(error: unknown, platform = process.platform): FileFailure {
  if (error instanceof ExplorerRefusal) return explorerFailure(error.code, error.message);
  const systemCode = errorCodeOf(error) ?? '';
  if (LOST_CONNECTIONS.test(systemCode)) {
    return explorerFailure('unreachable', 'The connection to the server was lost.');
  }
  const reason = diskReason(error);
  if (reason !== null) return explorerFailure('disk', reason);
  // Messages of system errors contain internal texts and paths.
  const unknown = systemCode === '' ? messageOf(error) : `The system reported an error (${systemCode}).`;
  const [code, message] = SYSTEM_FAILURES[systemCode] ?? ['unknown', unknown];
  const advice =
    systemCode === 'EPERM' ? PERMISSION_ADVICE[platform]?.((error as NodeJS.ErrnoException).syscall) : null;
  return explorerFailure(code, advice || message || 'Something went wrong.');
}

/** Converts an error of the trash, which often has a message but no error code. */
export function trashError(error: unknown): FileFailure {
  if (error instanceof ExplorerRefusal || errorCodeOf(error)) return explorerError(error);
  const message = messageOf(error) || 'Could not move the item to the trash.';
  const denied = /permission|not permitted|denied/i.test(message);
  return explorerFailure(denied ? 'permission' : 'unknown', message);
}

export async function resultOf<T extends object>(work: () => Promise<T>): Promise<FileResult<T>> {
  try {
    return { ok: true, ...(await work()) };
  } catch (error) {
    return explorerError(error);
  }
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : '';
}
