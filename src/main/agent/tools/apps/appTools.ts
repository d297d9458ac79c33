import type { AppLease } from '../../../os/computer/apps/AppLeases';
import { seenIn } from '../../../os/computer/apps/appWindows';
import { ToolError, toToolError } from '../../../os/toolError';
import type { FunctionTool } from '../tool';
import {
  appArg,
  ensureAppControl,
  logAppCall,
  ownerOf,
  refuseWhenEnded,
  scaleArg,
  whileAllowed,
  withExclusiveApp,
} from './appCalls';
import { appWords, captureOutput, coordinateSpaceText } from './appTexts';
import { BatchRun } from './BatchRun';
import { parseAppBatch } from './batchActions';

/** Finds the programs that the agent wants to control, and reserves them for the agent. */
export const requestAccess: FunctionTool = async (args, call, services) => {
  await ensureAppControl(services);
  const wanted = [args.apps ?? args.app ?? []].flat().map((app) => String(app ?? '').trim());
  const names = wanted.filter((name) => name !== '');
  if (names.length === 0) throw new ToolError('exec_failed', 'request_access requires "apps"');
  logAppCall(`request_access ${names.join(', ')}`, call, services);

  const apps: object[] = [];
  for (const query of names) {
    const describe = async ({ bundleId, name, pid, windowId, frame }: AppLease) => ({
      query,
      bundle_id: bundleId || query,
      name,
      pid: pid || null,
      tier: 'full',
      window_id: windowId,
      frame,
    });
    // Resolved again, because the program may have been restarted since the last request.
    apps.push(await withExclusiveApp(query, 'request_access', call, services, describe, { anew: true }));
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

export const appScreenshot: FunctionTool = async (args, call, services) => {
  await ensureAppControl(services);
  const app = appArg(args, 'app_screenshot');
  const scale = scaleArg(args);
  logAppCall(`app_screenshot ${app}`, call, services);
  return withExclusiveApp(app, 'app_screenshot', call, services, async (lease) => {
    const capture = await services.desktop.apps.captureAppWindow(lease, scale ?? lease.scale);
    refuseWhenEnded(call, services);
    lease.seen = seenIn(capture);
    return {
      output: {
        app: lease.bundleId || lease.query,
        name: lease.name,
        ...captureOutput(capture, appWords(services.platform)),
        note: 'Observation of this window only. A screenshot file the user asked for must be produced with dolva-capture-window in the shell, not this image.',
      },
      images: [capture.png],
    };
  });
};

/** Runs several actions in one program. The first failure ends the call; earlier clicks aren't undone. */
export const appBatch: FunctionTool = async (args, call, services) => {
  await ensureAppControl(services);
  const app = appArg(args, 'app_batch');
  const words = appWords(services.platform);
  const actions = parseAppBatch(args.actions, words);
  const count = `${actions.length} ${actions.length === 1 ? 'action' : 'actions'}`;
  logAppCall(`app_batch ${app} (${count})`, call, services);

  return withExclusiveApp(app, 'app_batch', call, services, async (lease) => {
    const run = new BatchRun(lease, services, words);
    const steps: object[] = [];
    try {
      for (const action of actions) {
        const output = await whileAllowed(call, services, (signal) => run.take(action, signal));
        // Clicks are reported also after a stop, so that the agent doesn't repeat them.
        if (action.type !== 'click') refuseWhenEnded(call, services);
        steps.push({ type: action.type, ...output });
      }
    } catch (error) {
      if (steps.length === 0) throw error;
      const { code, message } = toToolError(error);
      const done = `${steps.length} of ${actions.length} actions`;
      throw new ToolError(code, `${message}\nDone before this: ${done}. Don’t repeat their clicks.`);
    }
    // Set only now: the agent chose the clicks of this batch before it received these screenshots.
    if (run.lastScreenshot) lease.seen = run.lastScreenshot;
    const { frame, scale } = lease;
    return {
      output: {
        app: lease.bundleId || lease.query,
        name: lease.name,
        window_id: lease.windowId,
        frame,
        scale,
        ...(frame && { coordinate_space: coordinateSpaceText(frame, scale, words) }),
        steps,
        note: `Clicks are ${words.press}: they do not move the pointer or bring the app forward. Screenshot steps are observations. A file the user asked to receive must use dolva-capture-window in the shell.`,
      },
      images: run.images,
    };
  });
};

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
