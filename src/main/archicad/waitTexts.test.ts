import { expect, test } from 'vitest';
import { archicadRefusalAdvice } from './waitTexts';

test.each([
  ['GetStories: no open project', /^The project was closed in Archicad while Dolva was reading the plan\./],
  ['Not now (modal dialog: "Find").', /^A dialog \(“Find”\) was opened in Archicad while Dolva was reading/],
  ['Invalid program status', /^A dialog was opened in Archicad while Dolva was reading the plan,/],
  ['A modal dialog waits for user input', /^A command was started in Archicad while .* press Esc/],
  ['GetStories: unknown', null],
])('explains the error "%s"', (message, advice) => {
  const text = archicadRefusalAdvice(message, 'reading the plan');
  if (advice) expect(text).toMatch(advice);
  else expect(text).toBeNull();
});
