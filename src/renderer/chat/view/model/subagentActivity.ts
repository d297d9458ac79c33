import type { PeerMessageStep, RunStep } from '../../client/runTypes';
import { perStepList } from './stepLists';
import { stripCitations } from './stripCitations';
import { toolPhrase } from './toolPhrase';

const onOneLine = (text: string): string => text.replace(/\s+/g, ' ').trim();

export function peerTitle(step: PeerMessageStep): string {
  return step.from_title?.trim() || step.from_subagent_id || 'Dolva';
}

function activityOf(step: RunStep): string {
  switch (step.type) {
    case 'narration':
      return onOneLine(stripCitations(step.text));
    case 'peer_message': {
      const text = onOneLine(step.text);
      return text && `${peerTitle(step)}: ${text}`;
    }
    case 'tool':
      return toolPhrase(step);
    default:
      return '';
  }
}

/** Returns the latest activity of a subagent from its own steps, or an empty string if it is unknown. */
export const lastActivityLine = perStepList((steps) => {
  for (let index = steps.length - 1; index >= 0; index--) {
    const step = steps[index];
    const line = step && activityOf(step);
    if (line || step?.type === 'tool') return line ?? '';
  }
  return '';
});
