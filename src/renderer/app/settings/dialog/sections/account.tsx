import { CircleUser } from 'lucide-react';
import { useStore } from 'zustand';
import { GlassButton } from '../../../../kit/controls/GlassButton';
import { SettingEntry, SettingsSectionHeader } from '../../../../kit/controls/settings';
import { AuthStore } from '../../../auth/AuthStore';
import { logOut } from '../../../auth/logOut';
import type { SettingsSection } from '../section';
import { NameEntry } from './NameEntry';

export const accountSection: SettingsSection = {
  id: 'account',
  label: 'Account',
  group: 0,
  keywords: 'name email profile log out sign out',
  icon: CircleUser,
  Content: AccountSection,
};

function AccountSection() {
  const user = useStore(AuthStore, (state) => state.user);
  return (
    <>
      <SettingsSectionHeader title="Account" />
      <NameEntry user={user} />
      <SettingEntry
        title="Email"
        description="The address you sign in with."
        control={<span className="selectable text-ink-2">{user?.email ?? 'Not signed in'}</span>}
      />
      {user && (
        <SettingEntry
          title="Log out"
          description="Sign out of Dolva on this computer."
          control={
            <GlassButton size="sm" variant="destructive" onClick={() => void logOut()}>
              Log out
            </GlassButton>
          }
        />
      )}
    </>
  );
}
