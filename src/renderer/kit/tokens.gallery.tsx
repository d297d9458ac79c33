const FILLS = [
  ['bg-canvas', 'bg-surface', 'bg-raised', 'bg-sunken', 'bg-field'],
  ['bg-hover', 'bg-pressed', 'bg-selected', 'bg-track', 'bg-strong'],
  [
    'bg-accent',
    'bg-accent-soft',
    'bg-danger-soft',
    'bg-success-soft',
    'bg-warning-soft',
    'bg-info-soft',
    'bg-danger-fill',
  ],
  ['glass', 'glass-strong', 'glass-panel', 'glass-card', 'glass-dark', 'scrim'],
];
const INKS = [
  'text-ink',
  'text-ink-2',
  'text-ink-3',
  'text-accent-ink',
  'text-danger',
  'text-success',
  'text-warning',
  'text-info',
];
const SIZES = [
  'text-2xs',
  'text-xs',
  'text-sm',
  'text-base',
  'text-md',
  'text-lg',
  'text-xl',
  'text-2xl',
  'text-3xl',
];

export default {
  Fills: () =>
    FILLS.map((row) => (
      <div key={row[0]} className="mb-3 flex gap-3">
        {row.map((name) => (
          <figure key={name} className="w-28 text-ink-2 text-xs">
            <div className={`${name} mb-1 h-12 rounded-md border border-line`} />
            {name}
          </figure>
        ))}
      </div>
    )),
  Text: () => (
    <div className="flex gap-3">
      {['bg-canvas', 'bg-surface', 'bg-raised', 'bg-sunken'].map((surface) => (
        <div key={surface} className={`${surface} w-56 rounded-lg border border-line p-3`}>
          {INKS.map((ink) => (
            <p key={ink} className={ink}>
              {ink} on {surface.slice(3)}
            </p>
          ))}
        </div>
      ))}
    </div>
  ),
  Type: () => (
    <div className="selectable">
      {SIZES.map((size) => (
        <p key={size} className={size}>
          {size} Ground floor, 24 doors, 1 208.50 m²
        </p>
      ))}
      <p className="font-mono">font-mono: ac.move(ids, [1200, 0, 0])</p>
    </div>
  ),
};
