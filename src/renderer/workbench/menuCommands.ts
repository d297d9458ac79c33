import type { MenuCommand } from '../../shared/records/app';
import { logOut } from '../app/auth/logOut';
import { UiSettingsStore } from '../app/settings/UiSettingsStore';
import { checkForUpdates } from '../app/updates/checkForUpdates';

let listening = false;

export function listenMenuCommands(): void {
  if (!listening) dolva.app.onMenuCommand(handleMenuCommand);
  listening = true;
}

function handleMenuCommand(command: MenuCommand): void {
  switch (command) {
    case 'settings':
      UiSettingsStore.getState().openDialog({ kind: 'settings' });
      break;
    case 'check-updates':
      void checkForUpdates();
      break;
    case 'log-out':
      void logOut();
      break;
    default:
      // A newer core may send commands that this page doesn't know.
      command satisfies never;
  }
}
