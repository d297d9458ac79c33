/**
 * Where somebody has copied last. Every project keeps what was copied in it, so that without this, Paste would bring
 * something older than what they have in mind.
 */
let project: string | null = null;

export function noteCopyIn(src: string): void {
  project = src;
}

/** The other project in which the last copy was made; null where Paste has the right one. */
export const copiedElsewhere = (src: string): string | null =>
  project === null || project === src ? null : project;
