import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { tool } from '../gallery/sampleSteps';
import { ToolGroupRow } from './ToolGroupRow';

test.each([
  [['ok', 'error', 'error'], 'Ran commands3· 2 failed'],
  [['ok', 'cancelled'], 'Ran commands2'],
] as const)('a closed group with the results %j reads "%s"', (results, text) => {
  const steps = results.map((status) => tool('shell_call', 'ls', { status }));
  const html = renderToStaticMarkup(<ToolGroupRow steps={steps} ctx={{ chatId: 'chat', runId: 'run' }} />);
  expect(html.replace(/<[^>]*>/g, '')).toBe(text);
});
