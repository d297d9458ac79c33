import { systemReason } from '../node/reasonOf';
import { Notice } from '../shared/lifecycle';

/** Emitted for each internal error that occurs in a request or a run. */
export const onServiceError = new Notice<[error: unknown]>();

/** Ends a request with an error response. The message is a full sentence for the user. */
export class ServiceFailure extends Error {
  override readonly name = 'ServiceFailure';

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    /** Number of seconds after which the client should try again. */
    readonly retryAfter?: number,
  ) {
    super(message);
  }
}

export function invalid(message: string): ServiceFailure {
  return new ServiceFailure(400, 'invalid_request', message);
}

/** Returns the error for an object that doesn't exist or that the caller has no access to. */
export function missing(what: string): ServiceFailure {
  return new ServiceFailure(404, 'not_found', `This ${what} does not exist any more.`);
}

export function unauthorized(): ServiceFailure {
  return new ServiceFailure(401, 'unauthorized', 'Your session has expired. Please sign in again.');
}

/** Returns the error for a missing feature. `what` begins the sentence, as in "Voice input is". */
export function unavailable(what: string): ServiceFailure {
  return new ServiceFailure(501, 'not_available', `${what} not available on the local service.`);
}

/**
 * Returns the error for the client. Internal errors are logged, and the client only gets a general message.
 */
export function asFailure(error: unknown): ServiceFailure {
  if (error instanceof ServiceFailure) return error;
  onServiceError.emit(error);
  console.error('[service] a request failed:', error);
  const reason = systemReason(error);
  if (reason !== null) return new ServiceFailure(507, 'disk_full', `Nothing can be saved. ${reason}`);
  return new ServiceFailure(500, 'internal_error', 'An unexpected error occurred in the local service.');
}
