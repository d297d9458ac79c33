import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MarkdownView } from './MarkdownView';

test.each([
  ['- **D-01** חלון קטן, 60 cm', '<li>\u200F<strong>D-01'],
  ['| D-01 |\n|---|\n| W-3 חלון גדול |', '<td>\u200FW-3'],
  ['- דלת D-01', '<li>דלת'],
  ['| דלת |\n|---|\n| -5 |', '<td>-5'],
  ['Door D-01 (דלת)', '<p>Door'],
])('the direction of a text is that of its words, and not only of the first: %s', (text, drawn) => {
  expect(renderToStaticMarkup(<MarkdownView content={text} />)).toContain(drawn);
});
