import { useEffect } from 'react';
import type { CommandItem } from '../../../../shared/protocol/rest';
import type { UserCommand } from '../../../../shared/records/commands';
import { fakeDolva } from '../../../dev/fakeDolva';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { AuthStore } from '../../auth/AuthStore';
import { UserCommandsStore } from '../../commands/UserCommandsStore';
import { AppInfoStore } from '../../info/AppInfoStore';
import {
  defaultArchicadPluginStatus,
  defaultRevitPluginStatus,
  defaultRhinoPluginStatus,
} from '../../plugins/defaultStatuses';
import { UiSettingsStore } from '../UiSettingsStore';
import { SettingsDialog } from './SettingsDialog';

const ADA = { id: 'u1', email: 'ada@example.com', full_name: 'Ada Lovelace', avatar_url: null };
const INFO = {
  machine_id: 'm1',
  hostname: 'drawing-board',
  platform: 'linux',
  arch: 'x64',
  app_version: '0.1.0',
  runtime_version: '20.19.0',
  home_dir: '/home/ada',
  is_packaged: false,
};

const TEMPLATE = { name: 'Template.xlsx', local_path: '/home/ada/Office/Template.xlsx', size: 18_400 };
const PHOTO = { name: 'Entrance.jpg', local_path: '/home/ada/Office/Entrance.jpg', size: 2_400_000 };
const BUILT_IN: readonly CommandItem[] = [
  { id: 'render', title: 'Render', description: 'Make pictures of the open model.', icon: 'Aperture' },
  { id: 'check', title: 'Check drawings', description: 'Find what the sheets lack.', icon: 'FileCheck' },
];
const DOORS: UserCommand = {
  id: 'door-schedule',
  title: 'Door schedule',
  description: 'List every door the way the office schedules them.',
  icon: 'ListChecks',
  text: 'Use the template.',
  files: [TEMPLATE, PHOTO],
  created_at: '2025-03-28T09:30:00Z',
  updated_at: '2025-03-28T09:30:00Z',
};

const core = fakeDolva({
  // The settings read only the field `kind`.
  fs: { stat: async (path) => ({ kind: path === PHOTO.local_path ? null : 'file' }) as never },
  plugins: {
    status: async () => ({
      archicad: {
        ...defaultArchicadPluginStatus,
        enabled: true,
        conflicts: [27, 28].map((archicad) => ({ archicad, path: '' })),
        tooNew: [31],
      },
      revit: {
        ...defaultRevitPluginStatus,
        enabled: true,
        installed: true,
        revits: [{ year: 2028, path: '', attached: false, engine: null }],
      },
      rhino: { ...defaultRhinoPluginStatus, enabled: true, installed: true },
    }),
    setRevit: async (enabled) => {
      await new Promise((resolve) => setTimeout(resolve, 2000));
      const error =
        'pyrevit attach reported an error (Access to the path is denied.); the installer’s own attachment stands. Could not write C:\\ProgramData\\pyRevit\\pyRevit_config.ini (EPERM: operation not permitted). With the all-users pyRevit under Program Files, run Dolva once as administrator, or install pyRevit for your user only.';
      return {
        ...defaultRevitPluginStatus,
        enabled,
        installed: enabled,
        restartRequired: true,
        error: enabled ? error : null,
      };
    },
  },
});

function Settings() {
  useEffect(() => {
    const before = globalThis.dolva;
    globalThis.dolva = core.api;
    AppInfoStore.setState({
      info: INFO,
      commands: { categories: [{ id: 'model', title: 'Model', items: BUILT_IN }] },
    });
    UserCommandsStore.setState({
      commands: [DOORS, { ...DOORS, id: 'render', title: 'My render', files: [] }],
    });
    UiSettingsStore.setState({
      commandNotes: { render: { text: 'At noon in June.\nNo people.', files: [TEMPLATE, PHOTO] } },
    });
    AuthStore.setState({
      status: 'signed_in',
      user: ADA,
      async completeProfile(name) {
        if (name.includes('?')) return { error: 'The service refused this name.' };
        AuthStore.setState({ user: { ...ADA, full_name: name.trim() } });
        return {};
      },
    });
    return () => {
      globalThis.dolva = before;
    };
  }, []);
  return (
    <>
      <GlassButton size="sm" onClick={() => UiSettingsStore.getState().openDialog({ kind: 'settings' })}>
        Open settings
      </GlassButton>
      <GlassButton
        size="sm"
        className="ml-4"
        onClick={() => {
          AuthStore.setState({ status: 'signed_out', user: null });
          UiSettingsStore.getState().openDialog({ kind: 'settings', section: 'appearance' });
        }}
      >
        Open appearance, signed out
      </GlassButton>
      <GlassButton
        size="sm"
        className="ml-4"
        onClick={() => {
          AppInfoStore.setState({ info: { ...INFO, platform: 'win32' } });
          UiSettingsStore.getState().openDialog({ kind: 'settings', section: 'plugins' });
        }}
      >
        Open plugins, on Windows
      </GlassButton>
      <SettingsDialog />
    </>
  );
}

export default { 'Settings dialog': Settings };
