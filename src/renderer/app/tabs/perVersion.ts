import { type DocumentTab, EditorTabsStore, fileVersionOf } from './EditorTabsStore';
import { TabState } from './TabState';

/** Keeps a value for each tab while other tabs are visible. A new version of the file resets the value. */
export function perVersion<Value>(create: () => Value): (tab: DocumentTab) => Value {
  const states = new TabState(() => ({ version: 0, value: create() }));
  return (tab) => {
    const version = fileVersionOf(tab, EditorTabsStore.getState());
    const state = states.of(tab.id);
    if (state.version !== version) Object.assign(state, { version, value: create() });
    return state.value;
  };
}
