/** Flags of commands that change the selected elements. */
export const CHANGES = { write: true, needsSelection: true, idleOnly: true } as const;

/** Flags of commands that change the project, regardless of the selection. */
export const WRITES = { write: true, idleOnly: true } as const;
