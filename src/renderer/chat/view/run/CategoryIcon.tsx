import {
  AppWindow,
  BookOpen,
  Box,
  CircleQuestionMark,
  FileText,
  Globe,
  Image,
  MousePointerClick,
  PencilLine,
  SquareTerminal,
  Wrench,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { ToolCategory } from '../../../../shared/records/tools';

/** The icon of a subagent: nine small squares. */
export function AgentGlyph({ className }: { readonly className?: string }) {
  const places = [2, 6.5, 11];
  return (
    <svg aria-hidden="true" viewBox="0 0 16 16" fill="currentColor" className={className}>
      {places.flatMap((y) =>
        places.map((x) => <rect key={`${x} ${y}`} x={x} y={y} width="3" height="3" rx="0.9" />),
      )}
    </svg>
  );
}

const CATEGORY_ICONS: Readonly<Record<ToolCategory, ComponentType<{ className?: string }>>> = {
  command: SquareTerminal,
  web: Globe,
  files: FileText,
  image: Image,
  model: Box,
  edit: PencilLine,
  computer: MousePointerClick,
  agent: AgentGlyph,
  skill: BookOpen,
  question: CircleQuestionMark,
  test: AppWindow,
  tool: Wrench,
};

export function CategoryIcon({ category }: { readonly category: ToolCategory }) {
  const Icon = CATEGORY_ICONS[category];
  return <Icon className="size-3.5" />;
}
