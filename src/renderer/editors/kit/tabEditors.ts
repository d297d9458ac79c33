import type { Stop } from '../../../shared/lifecycle';
import { EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';

/**
 * Keeps an editor for each tab of a program. Editors stay alive while another tab is active, together with
 * their waiting edits and the user's settings.
 */
export const tabEditors = <Editor extends { readonly end: Stop }>(create: (src: string) => Editor) =>
  new TabState(
    (tabId) => create(EditorTabsStore.getState().tabs.find(({ id }) => id === tabId)?.src ?? ''),
    (editor) => editor.end(),
    { endsWithName: true },
  );

/** Holds the handle of a component that is mounted only from time to time. */
export function mountedHandle<Handle>() {
  let current: Handle | null = null;
  return {
    now: () => current,
    bind(handle: Handle): Stop {
      current = handle;
      return () => {
        if (current === handle) current = null;
      };
    },
  };
}
