import { LogOut, RefreshCw, Settings } from 'lucide-react';
import { useStore } from 'zustand';
import { AuthStore } from '../app/auth/AuthStore';
import { logOut } from '../app/auth/logOut';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { checkForUpdates } from '../app/updates/checkForUpdates';
import { chordText } from '../kit/commands/command';
import { PAGE_KEYS } from '../kit/commands/pageKeys';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../kit/menus/Menu';
import { Avatar } from '../kit/pictures/Avatar';

export function AccountMenu() {
  const user = useStore(AuthStore, (state) => state.user);
  const name = user?.full_name || user?.email || 'Account';

  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label="Account"
        className="flex w-full items-center gap-2.5 rounded-md p-1.5 text-left transition-colors hover:bg-hover data-[state=open]:bg-pressed"
      >
        <Avatar
          shape="square"
          userId={user?.id}
          name={user?.full_name}
          email={user?.email}
          src={user?.avatar_url}
        />
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium leading-4">{name}</span>
          {user?.full_name && <span className="block truncate text-ink-3 text-xs">{user.email}</span>}
        </span>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        side="top"
        align="start"
        sideOffset={6}
        className="w-(--radix-dropdown-menu-trigger-width) min-w-59"
      >
        {user?.email && <DropdownMenuLabel className="truncate">{user.email}</DropdownMenuLabel>}
        <DropdownMenuItem onSelect={() => UiSettingsStore.getState().openDialog({ kind: 'settings' })}>
          <Settings />
          Settings
          <span className="ml-auto text-ink-3 text-xs">{chordText(PAGE_KEYS.openSettings)}</span>
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => void checkForUpdates()}>
          <RefreshCw />
          Check for updates
        </DropdownMenuItem>
        {user && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuItem onSelect={() => void logOut()} data-user-only>
              <LogOut />
              Log out
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
