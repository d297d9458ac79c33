import type { ToolServices } from './tool';
import type { ToolCall } from './toolCall';

/** Shows the user in a line what the tool does. */
export function logLine(text: string, { id, context, window }: ToolCall, services: ToolServices): void {
  services.terminal.logToolLine(window, id, context.run_id, text);
}
