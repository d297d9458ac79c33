import type { RunEvent } from '../../shared/protocol/frames';
import type { ReplyFrame } from '../chat/clientFrame';
import { Fields } from '../http/Fields';

/**
 * A run written down beforehand, for tests of the app: the file `NAME.json` in the scenarios folder, played
 * by the message "scenario NAME".
 *
 *     { "steps": [
 *         { "send": [{ "type": "approval.request", "call_id": "a", "kind": "install", "detail": "LibreOffice" }] },
 *         { "wait": { "type": "approval.response", "call_id": "a", "approved": true }, "within_ms": 5000 },
 *         { "send": [{ "type": "message.completed", "content": "Installed." }] }
 *     ] }
 *
 * `send` holds run frames without their envelope; a `message.completed` needs no `message_id`, and a frame
 * with a `machine_id` is for that machine in place of the user's. `wait` names the answer of the client by
 * its type and call, with the fields that it must have. When it has others, or doesn't come in time (10 s
 * unless the step says otherwise), the run fails and tells why. After the last step the run is completed,
 * unless a frame of the scenario has ended it. Call ids need be unique only within the file.
 */
export interface Scenario {
  readonly steps: readonly ScenarioStep[];
}

export type ScenarioStep =
  { readonly send: readonly ScenarioFrame[] } | { readonly wait: AwaitedFrame; readonly within_ms?: number };

export type ScenarioFrame = RunEvent | { readonly type: 'message.completed'; readonly content: string };

type AwaitedFrame = Partial<ReplyFrame> & Pick<ReplyFrame, 'type'>;

export function parseScenario(text: string): Scenario {
  const steps = Fields.of(JSON.parse(text)).records('steps');
  for (const step of steps) {
    if (step.all.wait === undefined) for (const frame of step.records('send')) frame.text('type');
    else Fields.of(step.all.wait).text('type');
  }
  // A frame with wrong fields is a fault of the test that wrote it, and may be just what it wants to send.
  return { steps: steps.map(({ all }) => all as ScenarioStep) };
}
