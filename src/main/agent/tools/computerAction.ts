import { fieldsOf, textOr } from '../../../shared/read';
import { ToolError } from '../../os/toolError';
import { logLine, type ToolWorker } from './tool';

/**
 * Refuses actions with the pointer and keyboard, which belong to the user. Agents control programs only
 * through accessibility elements.
 */
export const computerAction: ToolWorker = async ({ action }, call, services) => {
  const type = textOr(fieldsOf(action).type, '');
  if (type === '') throw new ToolError('exec_failed', 'computer_action without "action.type"');
  services.desktop.computer.refuseWhenArmed();
  services.desktop.computer.noteRefusedAction(`not_supported ${type}`, call.window);
  logLine(`🖱 not_supported ${type}`, call, services);
  throw new ToolError(
    'exec_failed',
    `not_supported: computer_action does not move the pointer, type, or bring an app forward. Use request_access, app_screenshot, app_batch (AXPress), and app_release. For a screenshot file the user asked for, run dolva-capture-window in the shell. (action: ${type})`,
  );
};
