import type { ChatWorkspace } from '../../../../shared/records/tools';
import { type FakeResponses, fakeDolva } from '../../../dev/fakeDolva';

export const WORKSPACE: ChatWorkspace = {
  root: '/chat',
  outputs: '/chat/out',
  intermediate: '/chat/tmp',
  subagents: '/chat/sub',
};

/** Creates a core that accepts every request of the chat client. */
export function fakeCore(answers: FakeResponses = {}) {
  const given: Record<string, unknown> = {};
  return fakeDolva({
    ...answers,
    answers: {
      all: async () => ({ ...given }),
      keep: (id, answer) => {
        given[id] = answer;
      },
      ...answers.answers,
    },
    workspace: { ensure: async () => WORKSPACE, ensureSubagent: async () => '', ...answers.workspace },
    tools: { cancelAll: async () => {}, runEnded: async () => {}, ...answers.tools },
    // The chat client reads only the field `exists`.
    fs: { stat: async () => ({ exists: true }) as never, ...answers.fs },
    computer: { setActive: async () => {}, ...answers.computer },
  });
}
