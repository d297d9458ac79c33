import type { ComponentType } from 'react';

/** Default export of a gallery file: components by name. */
export type GalleryPieces = Readonly<Record<string, ComponentType>>;

export interface GalleryFile {
  /** Name such as `kit/dialogs`. */
  readonly name: string;
  load(): Promise<{ readonly default: GalleryPieces }>;
}

const found = import.meta.glob<{ default: GalleryPieces }>('../../**/*.gallery.tsx');

const isOfKit = ({ name }: GalleryFile) => name.startsWith('kit/');

/** The components of the kit come first, followed by the parts of the app. */
export const GALLERY_FILES: readonly GalleryFile[] = Object.entries(found)
  .map(([path, load]) => ({
    // The files of the kit are one folder up from here, all others two.
    name: path
      .replace(/^\.\.\/(?!\.\.)/, 'kit/')
      .replace(/^(\.\.\/)+/, '')
      .replace('.gallery.tsx', '')
      // A file that is named after its folder shows the whole folder.
      .replace(/\b(\w+)\/\1$/, '$1'),
    load,
  }))
  .sort((a, b) => Number(isOfKit(b)) - Number(isOfKit(a)) || a.name.localeCompare(b.name));
