import type { RunEvent } from '../../../shared/protocol/frames';
import type { ReplyFrame } from '../../chat/clientFrame';
import { Fields } from '../../http/Fields';

/**
 * A scripted run for tests of the app. The message "scenario NAME" plays the file `NAME.json` in the
 * scenarios folder.
 *
 *     { "steps": [
 *         { "send": [{ "type": "approval.request", "call_id": "a", "kind": "install", "detail": "LibreOffice" }] },
 *         { "wait": { "type": "approval.response", "call_id": "a", "approved": true }, "within_ms": 5000 },
 *         { "send": [{ "type": "message.completed", "content": "Installed." }] }
 *     ] }
 *
 * `send` contains run frames without their envelope. A `message.completed` needs no `message_id`, and a frame
 * with a `machine_id` is sent to that machine instead of the user's. `wait` describes the client's reply by
 * type, call and required fields. If the reply differs or doesn't arrive within `within_ms` (default: 10 s),
 * the run fails with the reason. After the last step, the run is completed unless a frame has ended it. Call
 * ids must only be unique within the file.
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
  // The other fields aren't checked, because a test may send invalid frames on purpose.
  return { steps: steps.map(({ all }) => all as ScenarioStep) };
}
