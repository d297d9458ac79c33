import { expect, test } from 'vitest';
import { isHeavySvgUrl } from './heavySvg';

test('an image with a bare percent sign in its address is shown, as browsers do', () => {
  expect(isHeavySvgUrl(`data:image/svg+xml,<svg width='100%'/>`)).toBe(false);
  expect(isHeavySvgUrl('data:image/svg+xml;base64,*')).toBe(true);
});
