import type { AgentHands } from '../../agent';
import { logLine } from '../logLine';
import { requiredStringArg } from '../toolArguments';
import type { FunctionTool, FunctionToolResult } from '../toolCall';

export const listWindowsTool: FunctionTool = async (_args, call, hands) => {
  const windows = await hands.listWindows();
  logLine(`ƒ list_windows → ${windows.length} window(s)`, call, hands);
  return { output: { windows } };
};

export const focusWindowTool: FunctionTool = async (args, call, hands) => {
  const id = requiredStringArg(args, 'id', 'focus_window');
  logLine(`ƒ focus_window ${id}`, call, hands);
  const { ok, app, error } = await hands.focusWindow(id);
  if (ok) hands.setComputerTarget(app ?? id, call.window);
  return { output: { ok, ...(error && { error }) } };
};

export const screenshotWindowTool: FunctionTool = async (args, call, hands) => {
  const id = requiredStringArg(args, 'id', 'screenshot_window').trim();
  logLine(`ƒ screenshot_window ${id}`, call, hands);
  if (hands.platform === 'darwin') return captureOnMac(id, hands);
  if (hands.platform === 'win32' && /^\d+$/.test(id) && hands.helperExecutable()) {
    const { windowId, frame, png } = await hands.captureWindowById(Number(id));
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
  const { png_base64, ...output } = await hands.captureWindow(id);
  return { output, images: [png_base64] };
};

async function captureOnMac(id: string, hands: AgentHands): Promise<FunctionToolResult> {
  const window = await hands.windowById(id);
  const { windowId, frame, png, pixelWidth, pixelHeight } = await hands.captureWindowFor(window);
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
