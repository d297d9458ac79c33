import { type RefObject, useLayoutEffect } from 'react';
import { Owner } from '../../../shared/lifecycle';
import { TabState } from '../../app/tabs/TabState';

interface Place {
  readonly left: number;
  readonly top: number;
}

const places = new TabState(() => new Map<string, Place>());

/**
 * Restores the scroll position of a tab's document, or of a part of it, when it is shown again or gets a new
 * text. The element must have its content in a single child.
 */
export function useScrollPlace(
  ref: RefObject<HTMLElement | null>,
  tabId: string,
  part = '',
  text = '',
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a file that is being written may be empty at first.
  useLayoutEffect(() => {
    const box = ref.current;
    if (!box) return;
    const kept = places.of(tabId);
    const place = kept.get(part) ?? { left: 0, top: 0 };
    const listeners = new Owner('scroll place');
    const listen = (type: string, listener: () => void) => {
      box.addEventListener(type, listener, { passive: true });
      listeners.own(() => box.removeEventListener(type, listener));
    };

    // The position may be in a part that isn't rendered yet, so scrolling is repeated as the content grows,
    // until the user does something.
    let isThere = false;
    const arrive = () => {
      isThere = true;
      growth.disconnect();
    };
    const approach = () => {
      box.scrollTo(place);
      if (box.scrollTop >= place.top - 1) arrive();
    };
    const growth = new ResizeObserver(approach);
    listeners.own(() => growth.disconnect());
    if (box.firstElementChild) growth.observe(box.firstElementChild);
    for (const type of ['wheel', 'pointerdown', 'keydown']) listen(type, arrive);
    const keep = () => {
      if (isThere) kept.set(part, { left: box.scrollLeft, top: box.scrollTop });
    };
    listen('scroll', keep);
    // A user who clicks in a text reads on there, also after its next change.
    listen('pointerdown', keep);
    approach();
    return listeners.end;
  }, [ref, tabId, part, text]);
}
