import type { ComponentProps } from 'react';
import { LOCKUP_WORD_BOX } from './filmGeometry';
import { WORDMARK, WORDMARK_PLACE } from './lettering';

const place = WORDMARK_PLACE;
const { x, y, w, h } = LOCKUP_WORD_BOX;

export function Wordmark(props: ComponentProps<'svg'>) {
  return (
    <svg aria-hidden="true" viewBox={`${x} ${y} ${w} ${h}`} preserveAspectRatio="none" {...props}>
      <path
        d={WORDMARK.join('')}
        fillRule="evenodd"
        transform={`translate(${place.x} ${place.y}) scale(${place.scale})`}
      />
    </svg>
  );
}
