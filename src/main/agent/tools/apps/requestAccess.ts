import type { AppLease } from '../../../os/computer/apps/AppLeases';
import { ToolError } from '../../../os/toolError';
import type { FunctionTool } from '../tool';
import { driveApp, ensureAppControl, logAppCall } from './appCalls';
import { appWords } from './appTexts';

/** Finds the programs that the agent wants to drive and makes it their owner. */
export const requestAccess: FunctionTool = async (args, call, services) => {
  await ensureAppControl(services);
  const wanted = [args.apps ?? args.app ?? []].flat().map((app) => String(app ?? '').trim());
  const names = wanted.filter((name) => name !== '');
  if (names.length === 0) throw new ToolError('exec_failed', 'request_access requires "apps"');
  logAppCall(`request_access ${names.join(', ')}`, call, services);

  const apps: object[] = [];
  for (const query of names) {
    const describe = async ({ bundleId, name, pid, windowId, frame }: AppLease) => ({
      ...{ query, bundle_id: bundleId || query, name, pid: pid || null },
      ...{ tier: 'full', window_id: windowId, frame },
    });
    // It may have been started again since somebody last asked for it.
    apps.push(await driveApp(query, 'request_access', call, services, describe, { anew: true }));
  }
  const { press } = appWords(services.platform);
  return {
    output: {
      tier: 'full',
      apps,
      note: `Accessibility control of these apps. The app is not brought forward. Clicks are ${press} on the window accessibility tree. You now own these apps: no other agent can drive them until you call app_release or your run ends.`,
    },
  };
};
