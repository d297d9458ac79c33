import type { FunctionTool } from '../tool';
import { appArg, driveApp, ensureAppControl, logAppCall, scaleArg } from './appCalls';
import { appWords, captureOutput } from './appTexts';

export const appScreenshot: FunctionTool = async (args, call, services) => {
  await ensureAppControl(services);
  const app = appArg(args, 'app_screenshot');
  const scale = scaleArg(args);
  logAppCall(`app_screenshot ${app}`, call, services);
  return driveApp(app, 'app_screenshot', call, services, async (lease) => {
    const capture = await services.desktop.apps.captureAppWindow(lease, scale ?? lease.scale);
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
