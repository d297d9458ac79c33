import { useEffect } from 'react';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { focusMessageBox } from '../chat/view/panel/focusMessageBox';
import { isInDialog } from './isInDialog';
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
      if (!projectId) return null;
      return () => {
        beginNewChatIn(projectId);
        // A chat that was in view already does not ask for the focus again.
        requestAnimationFrame(focusMessageBox);
      };
    }
    case 'l':
      return () => {
        setRightOpen(true);
        requestAnimationFrame(focusMessageBox);
      };
    default:
      return null;
  }
}

export function useWorkbenchShortcuts(): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const run = workbenchShortcut(event);
      if (!run || isInDialog(event)) return;
      event.preventDefault();
      run();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}
