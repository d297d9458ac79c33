import type { ComponentType } from 'react';

/** The default export of a gallery file: named pieces, each a component. */
export type GalleryPieces = Readonly<Record<string, ComponentType>>;

export interface GalleryFile {
  /** Such as `kit/buttons`. */
  readonly name: string;
  load(): Promise<{ readonly default: GalleryPieces }>;
}

const found = import.meta.glob<{ default: GalleryPieces }>('../../**/*.gallery.tsx');

export const GALLERY_FILES: readonly GalleryFile[] = Object.entries(found)
  .map(([path, load]) => ({
    // From this folder the kit's own files lie one step up, all others two.
    name: path
      .replace(/^\.\.\/(?!\.\.)/, 'kit/')
      .replace(/^(\.\.\/)+/, '')
      .replace('.gallery.tsx', ''),
    load,
  }))
  .sort((a, b) => a.name.localeCompare(b.name));
