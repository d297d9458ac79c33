import type { AgentHands } from '../agent';
import type { ToolCall } from './toolCall';

/** Shows the user in a line what the tool does. */
export function logLine(text: string, { id, context, window }: ToolCall, hands: AgentHands): void {
  hands.logToolLine(window, id, context.run_id, text);
}
