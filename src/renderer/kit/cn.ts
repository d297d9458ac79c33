import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

// Theme names from styles.css, which the merge function doesn't know by default.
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

/** Joins class names. If two utilities set the same property, the later one wins. */
export function cn(...values: ClassValue[]): string {
  return merge(clsx(values));
}
