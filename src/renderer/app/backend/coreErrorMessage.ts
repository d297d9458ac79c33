/** A failure of the core arrives with the name of its channel before the text that is meant for people. */
export function coreErrorMessage(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '');
}
