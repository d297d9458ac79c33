/*
 * What the page's start asks of features that this build does not have. A feature takes its place by
 * exporting the same name from its own folder; the imports in this folder then point there.
 */

/** Loads the film ahead, so that it plays at once after the first sign-in. */
export function bufferIntroFilm(): void {}

/** False while the film loads; the sign-in waits for it. */
export function useIntroFilmReady(): boolean {
  return true;
}
