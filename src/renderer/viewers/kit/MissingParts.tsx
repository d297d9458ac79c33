import { cn } from '../../kit/cn';

const NAMES = {
  chart: ['A chart or diagram is', 'charts or diagrams are'],
  drawing: ['A drawing is', 'drawings are'],
  picture: ['A picture is', 'pictures are'],
  text: ['A part of the text is', 'parts of the text are'],
} as const;

export interface MissingPartsProps {
  readonly kind: keyof typeof NAMES;
  readonly count: number;
  readonly className?: string;
}

/** Says how many parts of a document are left out. */
export function MissingParts({ kind, count, className }: MissingPartsProps) {
  if (count === 0) return null;
  const [one, many] = NAMES[kind];
  return (
    <p className={cn('shrink-0 px-3 py-1 text-ink-3 text-sm', className)}>
      {count === 1 ? one : `${count} ${many}`} left out here. Other programs show{' '}
      {count === 1 ? 'it' : 'them'}.
    </p>
  );
}
