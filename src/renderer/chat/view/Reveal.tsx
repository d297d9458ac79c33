import { AnimatePresence, motion } from 'motion/react';
import type { ReactNode } from 'react';
import { useReducedMotion } from '../../kit/useMediaQuery';

export interface RevealProps {
  readonly open: boolean;
  readonly children: ReactNode;
}

/** Unfolds what it holds and folds it away again. What is open from the start simply stands there. */
export function Reveal({ open, children }: RevealProps) {
  const still = useReducedMotion();
  const folded = { height: 0, opacity: 0 };
  return (
    // Without the last, every row of a long run is drawn again with each one that comes.
    <AnimatePresence initial={false} presenceAffectsLayout={false}>
      {open && (
        <motion.div
          className="overflow-clip [overflow-clip-margin:16px]"
          initial={folded}
          animate={{ height: 'auto', opacity: 1 }}
          exit={folded}
          transition={{ duration: still ? 0 : 0.2, ease: 'easeOut' }}
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  );
}
