import type { ComponentType } from 'react';

/** Default export of a gallery file: components by name. */
export type GalleryPieces = Readonly<Record<string, ComponentType>>;

export interface GalleryFile {
  /** Name such as `kit/buttons`. */
  readonly name: string;
  load(): Promise<{ readonly default: GalleryPieces }>;
}

const found = import.meta.glob<{ default: GalleryPieces }>('../../**/*.gallery.tsx');

export const GALLERY_FILES: readonly GalleryFile[] = Object.entries(found)
  .map(([path, load]) => ({
    // The files of the kit are one folder up from here, all others two.
    name: path
      .replace(/^\.\.\/(?!\.\.)/, 'kit/')
      .replace(/^(\.\.\/)+/, '')
      .replace('.gallery.tsx', ''),
    load,
  }))
  .sort((a, b) => a.name.localeCompare(b.name));
