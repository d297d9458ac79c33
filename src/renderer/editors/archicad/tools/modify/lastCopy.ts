/**
 * Project in which the user last copied something. Each project has its own clipboard, so without this, Paste
 * could insert something older than the user expects.
 */
let project: string | null = null;

export function noteCopyIn(src: string): void {
  project = src;
}

/** Returns the project that contains the last copy if it is another one, otherwise null. */
export const copiedElsewhere = (src: string): string | null =>
  project === null || project === src ? null : project;
