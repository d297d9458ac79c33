import { expect, it } from 'vitest';
import { ToolOutputStore, toolOutputFor } from './ToolOutputStore';

const push = (call_id: string, data: string) => ToolOutputStore.getState().push({ call_id, data });
const outputOf = (callId: string) => toolOutputFor(callId)(ToolOutputStore.getState());

it('removes control sequences and normalizes line breaks', () => {
  push('a', '\u001b[1;32mdone\u001b[0m\r\n10 %\r20 %\r');
  push('a', '\nend');
  expect(outputOf('a')).toBe('done\n10 %\n20 %\n\nend');
  expect(outputOf('unknown')).toBe('');
});

it('keeps the end of a long output', () => {
  push('long', 'a'.repeat(200_000));
  expect(outputOf('long')).toHaveLength(200_000);
  push('long', 'b');
  expect(outputOf('long')).toBe(`…${'a'.repeat(199_999)}b`);
  push('long', '');
  expect(outputOf('long')).toBe(`…${'a'.repeat(199_999)}b`);
});

it('removes the output that has not changed for the longest time', () => {
  for (let call = 0; call < 200; call++) push(String(call), 'x');
  push('0', '');
  push('new', 'x');
  expect([outputOf('0'), outputOf('1'), outputOf('new')]).toEqual(['x', '', 'x']);
});
