import type { ArchicadLiveState } from '../../../shared/cad/archicad/link';
import { Notice, type Stop } from '../../../shared/lifecycle';
import type { ShellPage } from '../../../shell/shell';
import { DocumentMap } from '../../cad/DocumentMap';
import { ArchicadLink, type LinkParts } from './ArchicadLink';

/** Manages the pages that watch projects. */
export interface ArchicadLive {
  /**
   * Follows a project for a page. Rejects if that isn't possible at all. A project that isn't open yet is
   * followed as soon as it is. `path` is the path that the page uses for it. A page that already watches the
   * project calls this when the user returns to it.
   */
  watchArchicadProject(file: string, page: ShellPage, path?: string): Promise<ArchicadLiveState>;
  unwatchArchicadProject(path: string, page: ShellPage): void;
  /** Also ends all journals. */
  stopAllArchicadWatches(): Promise<void>;
  /**
   * Reads the stories of a project right after the editor has changed them, because Archicad reports the
   * change too late.
   */
  noteArchicadStoriesEdited(path: string): void;
  /** Reads the pens, fills, layers and other attributes again after the editor has changed some. */
  noteArchicadAttributesEdited(path: string): void;
  /** Returns the revision that a 3D model has to cover, or null if no page watches the project. */
  revisionToModel(path: string): string | null;
  archicadViewerWatching(path: string): boolean;
  /**
   * Calls the listener when a watched project begins to be followed in Archicad, and when its last page has
   * left.
   */
  onArchicadWatched(listener: (path: string, isWatched: boolean) => void): Stop;
}

export function createArchicadLive(parts: LinkParts): ArchicadLive {
  const links = new DocumentMap<ArchicadLink>();
  const watched = new Notice<[path: string, isWatched: boolean]>();

  const begin = (file: string): ArchicadLink => {
    const onStop = () => {
      if (links.get(file) === link) links.delete(file);
      watched.emit(file, false);
    };
    const link = new ArchicadLink(file, parts, () => watched.emit(file, true), onStop);
    links.set(file, link);
    return link;
  };

  return {
    async watchArchicadProject(file, page, path = file) {
      const link = links.get(file) ?? begin(file);
      const isWatching = link.pages.has(page);
      // Added before the first `await`, so that a page that closes in the meantime ends its watch.
      link.pages.add(page, path);
      const journal = await link.journal;
      await journal.reconnect();
      // The user has returned to this page. Archicad doesn't report changes of layers, pens and the like.
      if (isWatching) link.notePart('attributes');
      return { ...link.stateOf(journal), path };
    },
    unwatchArchicadProject(path, page) {
      links.get(path)?.pages.remove(page);
    },
    async stopAllArchicadWatches() {
      for (const link of links.values()) link.stop();
      await parts.journals.stopAllJournals();
    },
    noteArchicadStoriesEdited(path) {
      links.get(path)?.notePart('stories');
    },
    noteArchicadAttributesEdited(path) {
      links.get(path)?.notePart('attributes');
    },
    revisionToModel: (path) => links.get(path)?.modelTo ?? null,
    archicadViewerWatching: (path) => links.get(path) !== undefined,
    onArchicadWatched: watched.on,
  };
}
