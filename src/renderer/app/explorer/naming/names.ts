/** Returns the file extension of a typed name: "pdf" for "plan.pdf", but none for "Level 1.2" and ".env". */
export function fileExtension(name: string): string {
  return /^.+\.([a-z][a-z\d]{0,9})$/is.exec(name)?.[1] ?? '';
}

/** Returns the index of the extension's dot. Only the part before it is selected for renaming. */
export function extensionIndex(name: string): number {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? dot : name.length;
}

/**
 * Returns the first free name of "Plan.pdf", "Plan 2.pdf", "Plan 3.pdf" and so on. The taken names must be in
 * lower case.
 */
export function uniqueFileName(base: string, extension: string, takenNames: ReadonlySet<string>): string {
  const ending = extension && `.${extension}`;
  for (let count = 1; ; count++) {
    const name = `${base}${count === 1 ? '' : ` ${count}`}${ending}`;
    if (!takenNames.has(name.toLowerCase())) return name;
  }
}
