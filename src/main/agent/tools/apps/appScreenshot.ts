import type { FunctionTool } from '../toolCall';
import { appArg, driveApp, ensureAppControl, logAppCall, scaleArg } from './appCalls';
import { appWords, captureOutput } from './appTexts';

export const appScreenshot: FunctionTool = async (args, call, hands) => {
  await ensureAppControl(hands);
  const app = appArg(args, 'app_screenshot');
  const scale = scaleArg(args);
  logAppCall(`app_screenshot ${app}`, call, hands);
  return driveApp(app, 'app_screenshot', call, hands, async (lease) => {
    const capture = await hands.captureAppWindow(lease, scale ?? lease.scale);
    return {
      output: {
        app: lease.bundleId || lease.query,
        name: lease.name,
        ...captureOutput(capture, appWords(hands.platform)),
        note: 'Observation of this window only. A screenshot file the user asked for must be produced with dolva-capture-window in the shell, not this image.',
      },
      images: [capture.png],
    };
  });
};
