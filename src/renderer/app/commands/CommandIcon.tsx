import {
  Aperture,
  Blocks,
  Box,
  Boxes,
  Brush,
  Building,
  Building2,
  Camera,
  ClipboardCheck,
  Cuboid,
  FileCheck,
  FileOutput,
  FileStack,
  Frame,
  GitCompare,
  GitCompareArrows,
  Globe,
  Image,
  Images,
  Layers,
  LayoutGrid,
  ListChecks,
  type LucideIcon,
  Mountain,
  MousePointerClick,
  PackageCheck,
  PencilRuler,
  PenTool,
  Ruler,
  ScanSearch,
  Shapes,
  Sparkles,
  SquareSlash,
  Stamp,
  Sun,
  TextSearch,
  Workflow,
} from 'lucide-react';

/** Icons available for commands, in the order in which the user can choose them. */
export const COMMAND_ICONS: ReadonlyMap<string, LucideIcon> = new Map(
  Object.entries({
    Aperture,
    Blocks,
    Box,
    Boxes,
    Brush,
    Building,
    Building2,
    Camera,
    ClipboardCheck,
    Cuboid,
    FileCheck,
    FileOutput,
    FileStack,
    Frame,
    GitCompare,
    GitCompareArrows,
    Globe,
    Image,
    Images,
    Layers,
    LayoutGrid,
    ListChecks,
    Mountain,
    MousePointerClick,
    PackageCheck,
    PencilRuler,
    PenTool,
    Ruler,
    ScanSearch,
    Shapes,
    Sparkles,
    SquareSlash,
    Stamp,
    Sun,
    TextSearch,
    Workflow,
  }),
);

export interface CommandIconProps {
  /** Name of the icon. Unknown names show a slash. */
  readonly name: string;
  readonly className?: string;
}

export function CommandIcon({ name, className }: CommandIconProps) {
  const Icon = COMMAND_ICONS.get(name) ?? SquareSlash;
  return <Icon aria-hidden="true" className={className} />;
}

export function CommandIconTile({ icon }: { readonly icon: string }) {
  return (
    <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-hover text-ink-2">
      <CommandIcon name={icon} className="size-4.5" />
    </span>
  );
}
