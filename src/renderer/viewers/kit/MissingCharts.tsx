/** Says how many charts and diagrams of a document are left out. */
export function MissingCharts({ count }: { readonly count: number }) {
  if (count === 0) return null;
  return (
    <p className="shrink-0 border-t px-3 py-1 text-ink-3 text-sm">
      {count === 1 ? 'A chart or diagram is' : `${count} charts or diagrams are`} left out here. Other
      programs show {count === 1 ? 'it' : 'them'}.
    </p>
  );
}
