/**
 * What a person means as the extension when they type a name: "plan.pdf" has one, "Level 1.2" and ".env"
 * have none.
 */
export function fileExtension(name: string): string {
  return /^.+\.([a-z][a-z\d]{0,9})$/is.exec(name)?.[1] ?? '';
}

/** Where the part of a name ends that a rename offers to replace. */
export function extensionIndex(name: string): number {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? dot : name.length;
}

/** The first free one of "Plan.pdf", "Plan 2.pdf", "Plan 3.pdf"…; the taken names are in lower case. */
export function uniqueFileName(base: string, extension: string, takenNames: ReadonlySet<string>): string {
  const ending = extension && `.${extension}`;
  for (let count = 1; ; count++) {
    const name = `${base}${count === 1 ? '' : ` ${count}`}${ending}`;
    if (!takenNames.has(name.toLowerCase())) return name;
  }
}
