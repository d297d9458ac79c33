import type { FunctionTool } from '../tool';
import { appArg, driveApp, ensureAppControl, logAppCall, refuseWhenEnded } from './appCalls';
import { appWords, coordinateSpaceText } from './appTexts';
import { BatchRun } from './BatchRun';
import { parseAppBatch } from './batchActions';

/** Does several things in one program. The first that fails ends the call; what was pressed stays pressed. */
export const appBatch: FunctionTool = async (args, call, services) => {
  await ensureAppControl(services);
  const app = appArg(args, 'app_batch');
  const words = appWords(services.platform);
  const actions = parseAppBatch(args.actions, words);
  const count = `${actions.length} ${actions.length === 1 ? 'action' : 'actions'}`;
  logAppCall(`app_batch ${app} (${count})`, call, services);

  return driveApp(app, 'app_batch', call, services, async (lease) => {
    const run = new BatchRun(lease, services, words);
    const steps: object[] = [];
    for (const action of actions) {
      refuseWhenEnded(call, services);
      steps.push({ type: action.type, ...(await run.take(action)) });
    }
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
