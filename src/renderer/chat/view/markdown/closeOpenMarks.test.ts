import { expect, test } from 'vitest';
import { closeOpenMarks } from './closeOpenMarks';

test.for<readonly [text: string, shown: string]>([
  ['a **bold text of ', 'a **bold text of** '],
  ['a **bold*', 'a **bold**'],
  ['a **', 'a '],
  ['a **bold** and *it', 'a **bold** and *it*'],
  ['**bold and `co', '**bold and `co`**'],
  ['see [link to', 'see link to'],
  ['see [link to](https://a.example/b', 'see link to'],
  ['see ![a plan](plan.p', 'see '],
  ['see [a](b) and', 'see [a](b) and'],
  ['Rooms:\n\n| Room | Area |', 'Rooms:\n'],
  ['Rooms:\n\n| Room | Area |\n|---|', 'Rooms:\n'],
  ['| Room | Area |\n|---|---', '| Room | Area |\n|---|---'],
  ['| Room | Area |\n|---|---|\n| **Ba', '| Room | Area |\n|---|---|\n| **Ba**'],
  ['- **one**\n- *tw', '- **one**\n- *tw*'],
  ['5 * 3, 5*3 and snake_case_name', '5 * 3, 5*3 and snake_case_name'],
  ['```js\nconst a = [**b', '```js\nconst a = [**b'],
  ['```\n**a\n```\n**b', '```\n**a\n```\n**b**'],
])('while it is written, %j is shown as %j', ([text, shown]) => {
  expect(closeOpenMarks(text)).toBe(shown);
});
