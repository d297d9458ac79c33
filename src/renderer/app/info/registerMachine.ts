import { backendApi } from '../backend/api';
import { AppInfoStore } from './AppInfoStore';

/** Tells the service of this installation, on the systems that its agents can work on. Never fails. */
export async function registerMachine(): Promise<void> {
  try {
    const info = AppInfoStore.getState().info ?? (await dolva.app.info());
    if (info.platform !== 'darwin' && info.platform !== 'win32') return;
    const { machine_id, hostname, platform, arch, app_version } = info;
    await backendApi.machines.register({ machine_id, hostname, platform, arch, app_version });
  } catch {
    // The next launch tells it.
  }
}
