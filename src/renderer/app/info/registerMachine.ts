import { backendApi } from '../backend/api';
import { AppInfoStore } from './AppInfoStore';

/** Registers this installation with the service, on the platforms that agents can control. Never rejects. */
export async function registerMachine(): Promise<void> {
  try {
    const info = AppInfoStore.getState().info ?? (await dolva.app.info());
    if (info.platform !== 'darwin' && info.platform !== 'win32') return;
    const { machine_id, hostname, platform, arch, app_version } = info;
    await backendApi.machines.register({ machine_id, hostname, platform, arch, app_version });
  } catch {
    // The next sign-in tries again.
  }
}
