import { Move, Orbit, Ruler, SquareSplitHorizontal } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { CAD_PROGRAMS, cadFileType } from '../../../shared/cad/programs';
import { useFileStat } from '../../app/files/fileBytes';
import { OpenInAppButton } from '../../app/files/OpenInAppButton';
import { pathExtension } from '../../app/tabs/tabKinds';
import type { ViewerProps } from '../../app/tabs/viewer';
import { cn } from '../../kit/cn';
import {
  ToolbarSeparator,
  ToolbarSpacer,
  ToolbarTool,
  ViewerFrame,
  ViewerToolbar,
} from '../../kit/controls/toolbar';
import { fileNameOf, formatBytes, middleEllipsis } from '../../kit/text/text';
import { RenderButton } from '../../models/render/RenderButton';
import { type BimMockData, bimMockData } from './bimMockData';
import { IsometricPreview } from './IsometricPreview';

const COMING_TOOLS = [
  ['Orbit', Orbit],
  ['Pan', Move],
  ['Section', SquareSplitHorizontal],
  ['Measure', Ruler],
] as const;

const noView = () => Promise.reject(new Error('There is no 3D view to render yet'));

/**
 * A placeholder for models that can't be read yet. It shows what is known about the file and an example
 * drawing.
 */
export function BimMockViewer({ tab: { src = '', title } }: ViewerProps) {
  const extension = pathExtension(src);
  const format = cadFileType(extension);
  const program = format?.program ?? 'revit';
  const { label, maker } = CAD_PROGRAMS[program];
  const { stat } = useFileStat(src);
  const size = stat?.exists ? formatBytes(stat.size) : '';
  const isEmpty = stat?.exists === true && stat.size === 0;
  const name = fileNameOf(src) || title;
  const mock = bimMockData(program, name);
  const data = isEmpty ? { ...mock, levels: [], groups: [] } : mock;
  const [level, setLevel] = useState<number | null>(null);
  const folder = src.slice(0, -fileNameOf(src).length - 1);

  return (
    <ViewerFrame className="@container">
      <ViewerToolbar>
        <span className="min-w-0 truncate pl-1.5 text-ink">{format?.label ?? 'Model'}</span>
        <span className="shrink-0 text-ink-3">{[`.${extension}`, size].filter(Boolean).join(' · ')}</span>
        <ToolbarSpacer />
        <span className="@min-[520px]:flex hidden items-center">
          {COMING_TOOLS.map(([tool, Icon]) => (
            <span key={tool} title={`${tool} (coming soon)`}>
              <ToolbarTool label={`${tool} (coming soon)`} disabled>
                <Icon aria-hidden="true" />
              </ToolbarTool>
            </span>
          ))}
          <ToolbarSeparator />
        </span>
        <RenderButton
          src={src}
          view="3D view"
          capture={noView}
          disabled
          disabledReason={`${label} files open in a preview-only viewer for now. A render needs the real 3D view, which is not available yet.`}
        />
        {src && <OpenInAppButton src={src} primary={false} />}
      </ViewerToolbar>
      <div className="flex min-h-0 flex-1">
        <SideList className="@min-[560px]:block w-52 border-r">
          {!isEmpty && (
            <p className="mb-2 rounded-md bg-warning-soft px-2 py-1.5 text-sm">
              This is an example, not the content of the file. Dolva can’t read{' '}
              {extension ? `.${extension}` : 'such'} files yet.
            </p>
          )}
          <Outline data={data} selected={level} onSelect={setLevel} />
        </SideList>
        <div className="relative min-w-0 flex-1 p-4">
          <IsometricPreview levels={mock.levels.length} selected={level} ghost={isEmpty} />
          <p className="absolute inset-x-3 top-3 mx-auto w-fit rounded-full bg-hover px-2.5 text-center text-ink-2 text-sm">
            Preview only · the full {label} viewer is coming soon
          </p>
          {isEmpty && (
            <div className="glass-panel absolute inset-x-3 bottom-6 mx-auto max-w-80 px-4 py-3 text-center">
              <p className="font-medium">Empty placeholder file</p>
              <p className="mt-1 text-ink-2 text-sm">
                Created from the New file menu. Dolva or {label} fills it in later; until then there is no
                model to show.
              </p>
            </div>
          )}
        </div>
        <SideList className="@min-[820px]:block w-60 border-l">
          <Heading>Properties</Heading>
          <dl className="selectable grid grid-cols-[auto_1fr] gap-x-3 gap-y-1.5 px-2 text-sm">
            <Property name="Name">{name}</Property>
            <Property name="Format">{format ? `${format.label} (.${extension})` : `.${extension}`}</Property>
            <Property name="Application">{`${maker} ${label}`}</Property>
            <Property name="Size">{size || '—'}</Property>
            <Property name="Location" title={src}>
              {middleEllipsis(folder, 34) || '—'}
            </Property>
            <Property name="Status">{isEmpty ? 'Empty placeholder' : 'Preview only'}</Property>
          </dl>
        </SideList>
      </div>
    </ViewerFrame>
  );
}

interface SideListProps {
  readonly className: string;
  readonly children: ReactNode;
}

/** A side column, hidden unless `className` shows it where there is enough room. */
function SideList({ className, children }: SideListProps) {
  return <aside className={cn('hidden shrink-0 overflow-y-auto p-2', className)}>{children}</aside>;
}

function Heading({ children }: { readonly children: string }) {
  return <h2 className="px-2 pt-1 pb-1.5 font-medium text-ink-3 text-sm">{children}</h2>;
}

interface OutlineProps {
  readonly data: BimMockData;
  readonly selected: number | null;
  readonly onSelect: (level: number | null) => void;
}

function Outline({ data: { levelsTitle, levels, groupsTitle, groups }, selected, onSelect }: OutlineProps) {
  return (
    <>
      <Heading>{levelsTitle}</Heading>
      {levels.length === 0 && <p className="px-2 pb-2 text-ink-2 text-sm">Nothing in this file yet.</p>}
      {levels.map((level, index) => (
        <button
          key={level}
          type="button"
          aria-pressed={index === selected}
          className={cn(
            'focus-inset flex h-row w-full items-center rounded-md px-2 text-left hover:bg-hover',
            index === selected && 'bg-selected',
          )}
          onClick={() => onSelect(index === selected ? null : index)}
        >
          <span className="truncate">{level}</span>
        </button>
      ))}
      <div className="h-3" />
      <Heading>{groupsTitle}</Heading>
      {groups.map((name) => (
        <p key={name} className="truncate px-2 leading-7">
          {name}
        </p>
      ))}
    </>
  );
}

interface PropertyProps {
  readonly name: string;
  readonly title?: string;
  readonly children: string;
}

function Property({ name, title, children }: PropertyProps) {
  return (
    <>
      <dt className="text-ink-3">{name}</dt>
      <dd className="min-w-0 break-words" title={title}>
        {children}
      </dd>
    </>
  );
}
