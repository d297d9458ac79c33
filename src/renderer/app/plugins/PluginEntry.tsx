import type { ReactNode } from 'react';
import { SettingEntry, StatusPill } from '../../kit/controls/settings';
import { ToggleSwitch } from '../../kit/controls/ToggleSwitch';
import { HostIcon } from '../../kit/pictures/HostIcon';
import type { PluginKind, Plugins } from './usePlugins';

export interface PluginEntryProps {
  readonly kind: PluginKind;
  readonly title: string;
  readonly description: string;
  readonly plugins: Plugins;
  /** Whether the program can't be installed on this computer. */
  readonly unavailable?: boolean;
  readonly onSwitch: () => void;
  readonly children?: ReactNode;
}

export function PluginEntry({
  kind,
  title,
  description,
  plugins,
  unavailable,
  onSwitch,
  children,
}: PluginEntryProps) {
  const { statuses, loaded, busy } = plugins;
  const { enabled, installed } = statuses[kind];
  const isBusy = busy.has(kind);
  const isInstalled = enabled && installed && !isBusy;
  const busyText = enabled ? 'Updating…' : 'Installing…';
  const state = isInstalled ? 'Installed' : 'Not installed';
  return (
    <SettingEntry
      leading={<HostIcon kind={kind} className="size-7" />}
      title={title}
      description={description}
      control={
        <>
          {loaded && <StatusPill ok={isInstalled}>{isBusy ? busyText : state}</StatusPill>}
          <ToggleSwitch
            checked={enabled}
            disabled={!loaded || isBusy || unavailable}
            label={`Turn ${title} ${enabled ? 'off' : 'on'}`}
            onClick={onSwitch}
          />
        </>
      }
    >
      {children}
    </SettingEntry>
  );
}
