export interface HighlightedTitleProps {
  readonly title: string;
  /** Positions of the matched characters in the title. */
  readonly hits: readonly number[];
}

interface Run {
  readonly from: number;
  readonly isHit: boolean;
  text: string;
}

/** Shows a title with its matched characters highlighted. */
export function HighlightedTitle({ title, hits }: HighlightedTitleProps) {
  const runs: Run[] = [];
  for (let at = 0; at < title.length; at++) {
    const last = runs.at(-1);
    const isHit = hits.includes(at);
    if (last?.isHit === isHit) last.text += title.charAt(at);
    else runs.push({ from: at, isHit, text: title.charAt(at) });
  }
  return runs.map(({ from, isHit, text }) =>
    isHit ? (
      <mark key={from} className="bg-transparent font-semibold text-accent-ink">
        {text}
      </mark>
    ) : (
      text
    ),
  );
}
