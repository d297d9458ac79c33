import { cn } from '../cn';

const ARCHICAD = {
  colour: '#1d63b8',
  // A round arch with its inner edge.
  path: 'M5 18.5V12a7 7 0 0 1 14 0v6.5h-3.2V12a3.8 3.8 0 0 0-7.6 0v6.5Z',
};

const MARKS: Readonly<Record<string, typeof ARCHICAD>> = {
  revit: {
    colour: '#3d4fc4',
    // Storeys that recede towards the top.
    path: 'M5 15.5h14v3H5Zm0-5h10v3H5Zm0-5h6v3H5Z',
  },
  rhino: {
    colour: '#3a3d46',
    // A horn above a smaller one.
    path: 'M5 18.5C5 11 8 6.5 13 5c-2 4-1.4 8 .8 10.4.4-2 1.6-3.6 3.7-4.4-1 3 .2 5.6 1.5 7.5Z',
  },
};

export interface HostIconProps {
  /** `rhino`, `revit` or `archicad`. Any other value shows the icon of `archicad`. */
  readonly kind: string;
  readonly className?: string;
}

/** The icon of a CAD program. */
export function HostIcon({ kind, className }: HostIconProps) {
  const { colour, path } = MARKS[kind] ?? ARCHICAD;
  return (
    <svg aria-hidden="true" viewBox="0 0 24 24" className={cn('size-5 shrink-0', className)}>
      <rect width="24" height="24" rx="6" fill={colour} />
      <path d={path} fill="#ffffff" />
    </svg>
  );
}
