import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { MarkdownView } from './MarkdownView';

test.each([
  ['Ingenieur*innen und Architekt*innen, 3*4*5 m', 'Ingenieur*innen und Architekt*innen, 3*4*5 m'],
  ['*Wall* and **W**all, `a*b*c`', '<em>Wall</em> and <strong>W</strong>all, <code dir="ltr">a*b*c</code>'],
  ['这是*重点*内容', '这是<em>重点</em>内容'],
  ['https://x.org/a*b*c', 'href="https://x.org/a*b*c"'],
  ['www.x.org/a*b*c', 'href="http://www.x.org/a*b*c"'],
  ['Code:\n\n    a = b*c*d', 'a = b*c*d'],
  ['In \\\\srv\\Haus A\\_alt_\\#3.pdf', 'In \\\\srv\\Haus A\\_alt_\\#3.pdf'],
  ['[a](C:\\Haus\\_alt\\a.pdf)', 'href="C:%5CHaus%5C_alt%5Ca.pdf"'],
  ['[a](alt\\_neu\\a b.pdf)', 'href="alt%5C_neu%5Ca%20b.pdf"'],
  ['C:\\\\Haus\\\\a.pdf', 'C:\\Haus\\a.pdf'],
])('asterisks and Windows paths stay as they are: %s', (text, drawn) => {
  expect(renderToStaticMarkup(<MarkdownView content={text} />)).toContain(drawn);
});
