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
  Workflow,
} from 'lucide-react';

/** The icons that a command may have, in the order in which they are offered. */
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
    Workflow,
  }),
);

export interface CommandIconProps {
  /** What is no name of an icon shows the slash that calls a command. */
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
