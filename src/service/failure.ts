import { Notice } from '../shared/lifecycle';
import { systemReason } from '../shared/reasonOf';

/** Told of every fault of the service itself that a request has met. */
export const onServiceError = new Notice<[error: unknown]>();

/** Ends a request with an error of the protocol; the message is a whole sentence for the user. */
export class ServiceFailure extends Error {
  override readonly name = 'ServiceFailure';

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Seconds after which another try makes sense. */
    readonly retryAfter?: number,
  ) {
    super(message);
  }
}

export function invalid(message: string): ServiceFailure {
  return new ServiceFailure(400, 'invalid_request', message);
}

/** Also for what exists and is none of the caller's business. */
export function missing(what: string): ServiceFailure {
  return new ServiceFailure(404, 'not_found', `This ${what} does not exist any more.`);
}

export function unauthorized(): ServiceFailure {
  return new ServiceFailure(401, 'unauthorized', 'Your session has expired. Please sign in again.');
}

/** `what` is the beginning of a sentence: "Voice input is". */
export function unavailable(what: string): ServiceFailure {
  return new ServiceFailure(501, 'not_available', `${what} not available on the local service.`);
}

/** What to tell the client. Faults of the service itself are for the log. */
export function asFailure(error: unknown): ServiceFailure {
  if (error instanceof ServiceFailure) return error;
  onServiceError.emit(error);
  console.error('[service] a request failed:', error);
  const reason = systemReason(error);
  if (reason !== null) return new ServiceFailure(507, 'disk_full', `Nothing can be saved. ${reason}`);
  return new ServiceFailure(500, 'internal_error', 'The local service met an unexpected problem.');
}
