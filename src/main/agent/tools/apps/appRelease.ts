import { ToolError } from '../../../os/toolError';
import type { FunctionTool } from '../tool';
import { appArg, logAppCall, ownerOf } from './appCalls';

export const appRelease: FunctionTool = async (args, call, services) => {
  if (services.platform !== 'darwin' && services.platform !== 'win32') {
    throw new ToolError('exec_failed', 'not_supported: accessibility app control needs macOS or Windows');
  }
  const app = appArg(args, 'app_release');
  logAppCall(`app_release ${app}`, call, services);
  return services.desktop.apps.withAppLease(services.desktop.apps.leases.keyOf(app), app, async () => {
    const lease = services.desktop.apps.leases.find(app);
    if (lease) services.desktop.apps.leases.release(lease, ownerOf(call));
    return {
      output: {
        released: true,
        app: lease?.bundleId || app,
        note: 'Session dropped and ownership released. The application was not quit.',
      },
    };
  });
};
