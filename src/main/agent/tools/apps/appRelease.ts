import { ToolError } from '../../../os/toolError';
import type { FunctionTool } from '../toolCall';
import { appArg, logAppCall, ownerOf } from './appCalls';

export const appRelease: FunctionTool = async (args, call, hands) => {
  if (hands.platform !== 'darwin' && hands.platform !== 'win32') {
    throw new ToolError('exec_failed', 'not_supported: accessibility app control needs macOS or Windows');
  }
  const app = appArg(args, 'app_release');
  logAppCall(`app_release ${app}`, call, hands);
  return hands.withAppLease(hands.leases.keyOf(app), app, async () => {
    const lease = hands.leases.find(app);
    if (lease) hands.leases.release(lease, ownerOf(call));
    return {
      output: {
        released: true,
        app: lease?.bundleId || app,
        note: 'Session dropped and ownership released. The application was not quit.',
      },
    };
  });
};
