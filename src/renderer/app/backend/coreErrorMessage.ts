/** How programs speak of their own faults, in the page or, by its name in front, in the core. */
const PROGRAM_FAULT = /^(?:Type|Reference|Syntax)Error\b/;

/**
 * A failure of the core arrives with the name of its channel before the text that is meant for people. A fault of
 * the program has none: that goes to the log.
 */
export function coreErrorMessage(error: unknown): string {
  const [name, text] = error instanceof Error ? [error.name, error.message] : ['', String(error)];
  const message = text.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '');
  if (!PROGRAM_FAULT.test(name) && !PROGRAM_FAULT.test(message)) return message;
  console.error(error);
  return 'Something went wrong in Dolva.';
}
