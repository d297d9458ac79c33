import type { MouseEvent } from 'react';
import { decodedPart } from '../../../../shared/decodedPart';
import { headingIds } from './headingIds';

/** Scrolls to the heading or footnote that a link within the text refers to. The link "#" leads to the top. */
export function followLinkWithin(event: MouseEvent<HTMLElement>): void {
  const link = event.target instanceof Element ? event.target.closest('a')?.getAttribute('href') : null;
  if (!link?.startsWith('#')) return;
  event.preventDefault();
  event.stopPropagation();
  const text = event.currentTarget;
  const id = decodedPart(link.slice(1));
  const headings = [...text.querySelectorAll('h1, h2, h3, h4, h5, h6')];
  const ids = headingIds(headings.map(({ textContent }) => textContent));
  const target = id === '' ? text : text.querySelector(`#${CSS.escape(id)}`);
  (target ?? headings[ids.indexOf(id.toLowerCase())])?.scrollIntoView();
}
