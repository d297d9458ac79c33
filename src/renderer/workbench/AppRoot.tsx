import { useEffect } from 'react';
import { useStore } from 'zustand';
import { AuthStore } from '../app/auth/AuthStore';
import { SettingsDialog } from '../app/settings/dialog/SettingsDialog';
import { UpdateBanner } from '../app/updates/UpdateBanner';
import { TooltipProvider } from '../kit/controls/Tooltip';
import { LaunchGate } from './LaunchGate';
import { PageToasts } from './PageToasts';
import { startPage } from './startPage';

export function AppRoot() {
  const status = useStore(AuthStore, (state) => state.status);
  const userId = useStore(AuthStore, (state) => state.user?.id ?? null);
  useEffect(startPage, []);

  return (
    <TooltipProvider>
      <LaunchGate status={status} userId={userId} />
      <SettingsDialog />
      <UpdateBanner placement="top" />
      <PageToasts />
    </TooltipProvider>
  );
}
