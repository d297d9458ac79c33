import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { newAgentRun } from '../../client/runs/newRun';
import { tool } from '../gallery/sampleSteps';
import { RunEntry } from './RunEntry';

test.each([
  ['without steps', []],
  ['with steps', [tool('shell_call', 'ls')]],
])('a failed run %s shows its error once', (_, steps) => {
  const error = { code: 'model_failed', message: 'Is it running?' };
  const fields = { id: 'run', chat_id: 'chat', reasoning_draft: 'Hm', steps, error };
  const run = newAgentRun({ ...fields, status: 'failed' });
  const html = renderToStaticMarkup(
    <RunEntry chatId="chat" run={run} hasAnswer={false} collapsedAnswer={null} />,
  );
  expect(html.split(error.message)).toHaveLength(2);
});
