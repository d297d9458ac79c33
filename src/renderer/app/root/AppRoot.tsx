import { useEffect } from 'react';
import { useStore } from 'zustand';
import { TooltipProvider } from '../../kit/Tooltip';
import { AuthStore } from '../auth/AuthStore';
import { LaunchGate } from '../launch/LaunchGate';
import { SettingsDialog } from '../settings/dialog/SettingsDialog';
import { UpdateBanner } from '../updates/UpdateBanner';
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
