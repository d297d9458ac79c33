import { contentLanguage } from './contentLanguage';

export interface LongNameProps {
  readonly name: string;
  /** Number of characters at the end that are always visible. */
  readonly tail: number;
}

/** Shows a name on one line. Without enough room, its middle is left out instead of its end. */
export function LongName({ name, tail }: LongNameProps) {
  // Files from a Mac may store a letter such as "ü" as two characters, which must not be separated.
  const letters = [...name.normalize('NFC')];
  const end = Math.max(0, letters.length - tail);
  return (
    // Spaces in the name are kept, even the one before its visible end.
    <span {...contentLanguage} className="flex min-w-0 whitespace-pre">
      <span className="overflow-hidden text-ellipsis">{letters.slice(0, end).join('')}</span>
      <span className="shrink-0">{letters.slice(end).join('')}</span>
    </span>
  );
}
