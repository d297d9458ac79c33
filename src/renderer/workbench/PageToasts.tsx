import { useStore } from 'zustand';
import { FolderStore } from '../app/folders/FolderStore';
import { LayoutStore } from '../app/layout/LayoutStore';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { AppToaster } from '../kit/Toaster';

const MARGIN = 16;

/** Toasts at the bottom right, beside an open chat: they must not lie on what the person writes or approves. */
export function PageToasts() {
  const theme = useStore(UiSettingsStore, (state) => state.theme);
  const inWorkbench = useStore(FolderStore, (state) => state.phase === 'workbench');
  const chatWidth = useStore(LayoutStore, ({ rightOpen, rightW }) => (rightOpen ? rightW : 0));
  return (
    <AppToaster theme={theme} offset={{ bottom: MARGIN, right: MARGIN + (inWorkbench ? chatWidth : 0) }} />
  );
}
