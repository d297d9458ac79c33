import { useEffect } from 'react';
import { GlassButton } from '../../../kit/GlassButton';
import { AuthStore } from '../../auth/AuthStore';
import { AppInfoStore } from '../../info/AppInfoStore';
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

function Settings() {
  useEffect(() => {
    AppInfoStore.setState({ info: INFO });
    AuthStore.setState({
      status: 'signed_in',
      user: ADA,
      async completeProfile(name) {
        if (name.includes('?')) return { error: 'The service refused this name.' };
        AuthStore.setState({ user: { ...ADA, full_name: name.trim() } });
        return {};
      },
    });
  }, []);
  return (
    <>
      <GlassButton size="sm" onClick={() => UiSettingsStore.getState().openSettings()}>
        Open settings
      </GlassButton>
      <GlassButton
        size="sm"
        className="ml-4"
        onClick={() => {
          AuthStore.setState({ status: 'signed_out', user: null });
          UiSettingsStore.getState().openSettings('appearance');
        }}
      >
        Open appearance, signed out
      </GlassButton>
      <SettingsDialog />
    </>
  );
}

export default { 'Settings dialog': Settings };
