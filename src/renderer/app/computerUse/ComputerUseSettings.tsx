import { RefreshCw } from 'lucide-react';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { PermissionStatus } from '../../../shared/records/tools';
import { cn } from '../../kit/cn';
import { GlassButton } from '../../kit/controls/GlassButton';
import { SettingEntry, SettingsSectionHeader, StatusPill } from '../../kit/controls/settings';
import { reporting } from '../backend/reporting';
import { AppInfoStore } from '../info/AppInfoStore';
import { permissionRows } from './permissionRows';

const REFRESH_MS = 2_000;

const refresh = () => void AppInfoStore.getState().refreshPermissions();

/**
 * Settings section for the system permissions. Refreshes regularly, because the user may change them in the
 * system settings.
 */
export function ComputerUseSettings({ active }: { readonly active: boolean }) {
  const status = useStore(AppInfoStore, (state) => state.permissions);
  useEffect(() => {
    if (!active) return;
    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    return () => clearInterval(timer);
  }, [active]);

  return (
    <>
      <SettingsSectionHeader
        title="Computer Use"
        action={
          <GlassButton size="sm" onClick={refresh}>
            <RefreshCw />
            Re-check
          </GlassButton>
        }
      />
      <PermissionList status={status} />
    </>
  );
}

export function PermissionList({ status }: { readonly status: PermissionStatus | null }) {
  const { rows, note } = permissionRows(status);
  return (
    <>
      {rows.map(({ title, description, badge, actions = [] }) => (
        <SettingEntry
          key={title}
          title={title}
          description={description}
          control={
            badge && (
              <>
                <StatusPill ok={badge.ok}>{badge.text}</StatusPill>
                {!badge.ok &&
                  actions.map(({ label, run }) => (
                    <GlassButton key={label} size="xs" onClick={() => void reporting(run())}>
                      {label}
                    </GlassButton>
                  ))}
              </>
            )
          }
        />
      ))}
      {note && (
        <p className={cn('selectable mt-4 text-sm', note.isError ? 'text-danger' : 'text-ink-2')}>
          {note.text}
        </p>
      )}
    </>
  );
}
