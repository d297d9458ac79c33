import { expect, test } from 'vitest';
import { mergeText } from './mergeText';

test.for([
  ['ab', 'ab mine', 'ab', 'ab mine'],
  ['first\nlast', 'first\nlast, mine', 'theirs, first\nlast', 'theirs, first\nlast, mine'],
  ['first\nlast', 'mine, first\nlast', 'first\nlast, theirs', 'mine, first\nlast, theirs'],
  ['end', 'end\nmine', 'end\ntheirs', 'end\ntheirs\nmine'],
  ['', 'mine', 'theirs', 'theirs\nmine'],
])('%j, changed to %j and by someone else to %j, becomes %j', ([before, mine, theirs, merged]) => {
  expect(mergeText(before as string, mine as string, theirs as string)).toBe(merged);
});
