import { contentLanguage } from './contentLanguage';

export interface LongNameProps {
  readonly name: string;
  /** Number of characters at the end that are always visible. */
  readonly tail: number;
}

/** Shows a name on one line. Without enough room, its middle is left out instead of its end. */
export function LongName({ name, tail }: LongNameProps) {
  const end = name.length - tail;
  return (
    // Spaces in the name are kept, even the one before its visible end.
    <span {...contentLanguage} className="flex min-w-0 whitespace-pre">
      <span className="overflow-hidden text-ellipsis">{name.slice(0, Math.max(0, end))}</span>
      <span className="shrink-0">{name.slice(Math.max(0, end))}</span>
    </span>
  );
}
