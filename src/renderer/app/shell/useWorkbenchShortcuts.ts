import { useEffect } from 'react';
import { FolderStore } from '../folders/FolderStore';
import { LayoutStore } from '../layout/LayoutStore';
import { beginNewChatIn } from './newChat';

type ShortcutKey = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/** What a key does in the workbench; null lets it through to whoever else may want it. */
export function workbenchShortcut(event: ShortcutKey): (() => void) | null {
  if (event.shiftKey || !(event.ctrlKey || event.metaKey)) return null;
  const { toggleLeft, toggleRight, setRightOpen } = LayoutStore.getState();
  // By its place: with Option held, macOS types another character there.
  if (event.altKey) return event.code === 'KeyB' ? toggleRight : null;
  switch (event.key.toLowerCase()) {
    case 'b':
      return toggleLeft;
    case 'n': {
      const projectId = FolderStore.getState().folder?.projectId;
      return projectId ? () => beginNewChatIn(projectId) : null;
    }
    case 'l':
      return () => {
        setRightOpen(true);
        requestAnimationFrame(focusComposer);
      };
    default:
      return null;
  }
}

/** Inactive chats stay in the page, but inert. */
function focusComposer(): void {
  const boxes = document.querySelectorAll<HTMLElement>(
    'aside[aria-label="Chat"] :is(textarea, input[type="text"], [role="textbox"])',
  );
  [...boxes].find((box) => !box.closest('[inert]'))?.focus();
}

export function useWorkbenchShortcuts(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const run = workbenchShortcut(event);
      if (!run) return;
      event.preventDefault();
      run();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
