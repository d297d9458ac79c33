import { ApiError } from './client';

export const SESSION_EXPIRED = 'Your session has expired. Please sign in again.';
export const UNKNOWN_FAILURE = 'Something went wrong. Please try again.';

/** Returns the message that toasts and forms show for an error. */
export function userErrorMessage(error: unknown, fallback = UNKNOWN_FAILURE): string {
  if (error instanceof ApiError) return apiMessage(error) || fallback;
  if (isNetworkFailure(error)) return 'Cannot reach the Dolva backend. Check your connection.';
  return (error instanceof Error && error.message) || fallback;
}

function apiMessage(error: ApiError): string {
  switch (error.code) {
    case 'email_not_allowed':
      return 'This email is not allowed to use Dolva. Ask your administrator for access.';
    case 'too_many_requests':
      return error.retryAfter
        ? `Too many attempts. Try again in ${error.retryAfter}s.`
        : 'Too many attempts. Try again later.';
    case 'run_already_active':
      return 'A run is already active in this chat. Wait for it to finish or stop it first.';
    case 'unauthorized':
      return SESSION_EXPIRED;
    case 'upstream_error':
      return 'The backend could not reach an upstream service. Please try again.';
    default:
      return error.message;
  }
}

/**
 * Whether a request failed without a response. Browsers report this only by the type and text of the error.
 */
export function isNetworkFailure(error: unknown): boolean {
  if (error instanceof DOMException) return error.name === 'TimeoutError';
  return error instanceof TypeError && /fetch/i.test(error.message);
}
