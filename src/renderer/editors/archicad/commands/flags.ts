/** Of commands that change what is selected. */
export const CHANGES = { write: true, needsSelection: true, idleOnly: true } as const;

/** Of commands that change the project, whatever is selected. */
export const WRITES = { write: true, idleOnly: true } as const;
