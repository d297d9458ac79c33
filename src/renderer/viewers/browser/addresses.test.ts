import { expect, test } from 'vitest';
import { displayAddress, nameOfPage, normalizeAddress } from './addresses';

const SEARCH = 'https://find.example/search';

test.each([
  ['  ', null],
  ['localhost:3000/a?b', 'http://localhost:3000/a?b'],
  ['192.168.0.12', 'http://192.168.0.12'],
  ['office.example', 'https://office.example'],
  ['office.example:8080/plans#2', 'https://office.example:8080/plans#2'],
  ['HTTP://Office', 'HTTP://Office'],
  ['about:blank', 'about:blank'],
  ['two words.com', `${SEARCH}?q=two%20words.com`],
  ['v1.2', `${SEARCH}?q=v1.2`],
  ['localhosted', `${SEARCH}?q=localhosted`],
  ['a/b.c', `${SEARCH}?q=a%2Fb.c`],
  ['C:\\My plans\\#1?.html', 'file:///C:/My%20plans/%231%3F.html'],
  ['\\\\server\\share\\ä.html', 'file://server/share/%C3%A4.html'],
  ['/work/100%.html', 'file:///work/100%25.html'],
])('“%s” opens %s', (text, address) => {
  expect(normalizeAddress(text, SEARCH)).toBe(address);
});

test.each([
  ['file:///C:/My%20plans/%231%3F.html', 'C:/My plans/#1?.html'],
  ['file://server/share/%C3%A4.html', '//server/share/ä.html'],
  ['file:///work/%ZZ', 'file:///work/%ZZ'],
  ['https://office.example/a%20b', 'https://office.example/a%20b'],
])('%s is shown as %s', (address, shown) => {
  expect(displayAddress(address)).toBe(shown);
});

test.each([
  ['https://office.example/plans/Ground%20floor.pdf?v=2#page=3', 'Ground floor.pdf'],
  ['https://office.example/plans/', 'plans'],
  ['https://office.example/', 'office.example'],
  ['https://office.example/100%', '100%'],
])('%s without a title is called %s', (address, name) => {
  expect(nameOfPage(address)).toBe(name);
});
