/**
 * Matches the names of programming errors. Errors of the core have the name at the start of their message.
 */
const PROGRAM_FAULT = /^(?:Type|Reference|Syntax)Error\b/;

/**
 * Returns the message of an error from the core without the channel name that precedes it. Programming errors
 * are logged and replaced by a general message, because their text doesn't help the user.
 */
export function coreErrorMessage(error: unknown): string {
  const [name, text] = error instanceof Error ? [error.name, error.message] : ['', String(error)];
  const message = text.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '');
  if (!PROGRAM_FAULT.test(name) && !PROGRAM_FAULT.test(message)) return message;
  console.error(error);
  return 'Something went wrong in Dolva.';
}
