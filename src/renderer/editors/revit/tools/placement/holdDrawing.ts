import type { RevitCreateSpec, RevitDocStore } from '../../editorTypes';

/**
 * Shows what the user has drawn while it can't be sent yet. Returns a function to call before it is sent or
 * dropped.
 */
export function holdDrawing(
  store: RevitDocStore,
  { story, ghost: shapes }: Pick<RevitCreateSpec, 'story' | 'ghost'>,
): () => void {
  const key = crypto.randomUUID();
  const { addGhost, dropGhost } = store.getState();
  addGhost({ key, story, shapes, created: null, until: null, queued: false });
  return () => dropGhost(key);
}
