const MAX_RESULTS = 40;

export function searchCommands(commands: readonly string[], query: string): readonly string[] {
  const wanted = query.trim().toLowerCase();
  if (wanted === '') return [];
  return commands.filter((name) => name.toLowerCase().includes(wanted)).slice(0, MAX_RESULTS);
}

/**
 * Returns the URL of the help page for a command, or of the start page. Returns null if the app was built
 * without the URL of the help.
 */
export function helpAddress(base: string | undefined, command: string | null): string | null {
  if (!base) return null;
  const page = command === null ? 'index' : `commands/${encodeURIComponent(command.toLowerCase())}`;
  return `${base.replace(/\/+$/, '')}/${page}.htm`;
}
