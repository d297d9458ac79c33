import { type FunctionTool, type FunctionToolResult, logLine, type ToolServices } from '../tool';
import { requiredStringArg } from '../toolArguments';

export const listWindowsTool: FunctionTool = async (_args, call, services) => {
  const windows = await services.desktop.windows.listWindows();
  logLine(`ƒ list_windows → ${windows.length} window(s)`, call, services);
  return { output: { windows } };
};

export const focusWindowTool: FunctionTool = async (args, call, services) => {
  const id = requiredStringArg(args, 'id');
  logLine(`ƒ focus_window ${id}`, call, services);
  const { ok, app, error } = await services.desktop.windows.focusWindow(id);
  if (ok) services.desktop.computer.setTarget(app ?? id, call.window);
  return { output: { ok, ...(error && { error }) } };
};

export const screenshotWindowTool: FunctionTool = async (args, call, services) => {
  const id = requiredStringArg(args, 'id').trim();
  logLine(`ƒ screenshot_window ${id}`, call, services);
  const screenshot = await captureWindow(id, services);
  services.refuseWhenStopped(call.context.run_id);
  return screenshot;
};

async function captureWindow(id: string, services: ToolServices): Promise<FunctionToolResult> {
  if (services.platform === 'darwin') return captureOnMac(id, services);
  if (services.platform === 'win32' && /^\d+$/.test(id) && services.desktop.helper.helperExecutable()) {
    const { windowId, frame, png } = await services.desktop.windows.captureWindowById(Number(id));
    return {
      output: {
        ...frame,
        scale: 1,
        window_id: windowId,
        note: 'Inspection capture via PrintWindow. For a screenshot file the user asked for, run dolva-capture-window.ps1 in the shell.',
      },
      images: [png],
    };
  }
  const { png_base64, ...output } = await services.desktop.windows.captureWindow(id);
  return { output, images: [png_base64] };
}

async function captureOnMac(id: string, services: ToolServices): Promise<FunctionToolResult> {
  const window = await services.desktop.windows.windowById(id);
  const { windowId, frame, png, pixelWidth, pixelHeight } =
    await services.desktop.windows.captureWindowFor(window);
  return {
    output: {
      ...frame,
      scale: 1,
      window_id: windowId,
      pixel_width: pixelWidth,
      pixel_height: pixelHeight,
      note: 'Inspection capture via screencapture -l. For a screenshot file the user asked for, run dolva-capture-window in the shell.',
    },
    images: [png],
  };
}
