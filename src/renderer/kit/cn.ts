import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// Names of the theme in styles.css that the merger can't know by itself.
const merge = extendTailwindMerge<never>({
  extend: {
    theme: {
      spacing: ['row', 'toolbar', 'titlebar'],
      radius: ['panel', 'card'],
    },
    classGroups: {
      duration: [{ duration: ['fast', 'base', 'slow'] }],
    },
  },
});

/** Joins class names; of two utilities that set the same thing, the later one stays. */
export function cn(...values: ClassValue[]): string {
  return merge(clsx(values));
}
