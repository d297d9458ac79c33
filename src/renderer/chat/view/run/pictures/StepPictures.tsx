import { type ReactNode, useState } from 'react';
import { cn } from '../../../../kit/cn';
import { contentLanguage } from '../../../../kit/text/contentLanguage';
import type { PictureSize, ScreenPointer, ToolStep } from '../../../client/runTypes';
import { ScreenshotPointer } from './ScreenshotPointer';
import { ScreenshotViewer } from './ScreenshotViewer';

interface PictureProps {
  readonly src: string;
  /** Name such as "Shot 2". */
  readonly name: string;
  readonly size?: PictureSize;
  readonly pointer?: ScreenPointer;
  readonly className: string;
  readonly children?: ReactNode;
}

/** Shows a thumbnail that opens over the whole window. */
function Picture({ src, name, size, pointer, className, children }: PictureProps) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        aria-label={`Open ${name.toLowerCase()}`}
        className="relative cursor-zoom-in overflow-hidden rounded-md border"
        onClick={() => setOpen(true)}
      >
        <img src={src} alt={name} className={cn('block', className)} />
        {children}
      </button>
      {open && (
        <ScreenshotViewer src={src} alt={name} size={size} pointer={pointer} onClose={() => setOpen(false)} />
      )}
    </>
  );
}

const IN_COLUMN = 'max-h-25 max-w-full';
const COLUMN = 'flex max-w-[60%] flex-wrap gap-2 pt-1 pb-3 pl-6 @[480px]:max-w-[38%]';

/** Shows the image that the agent viewed. */
export function StepImages({ step: { screenshot, screenshot_size, summary } }: { readonly step: ToolStep }) {
  if (!screenshot) return <Summary text={summary} />;
  return (
    <div className={COLUMN}>
      <Picture src={screenshot} name="Image" size={screenshot_size} className={IN_COLUMN} />
    </div>
  );
}

/** Shows the views of a model that the agent looked at. */
export function ModelShots({ step }: { readonly step: ToolStep }) {
  const { shots = [], screenshot, screenshot_size, summary } = step;
  const all = shots.length > 0 || !screenshot ? shots : [{ url: screenshot, ...screenshot_size }];
  if (all.length === 0) return <Summary text={summary} />;
  return (
    <div className={cn(COLUMN, 'max-w-full @[480px]:max-w-full')}>
      {all.map(({ url, width, height }, at) => (
        <Picture
          key={url}
          src={url}
          name={`Shot ${at + 1}`}
          size={width && height ? { width, height } : undefined}
          className="max-h-25 max-w-60"
        />
      ))}
    </div>
  );
}

/** Shows the screen as it was after the step. */
export function StepScreenshot({ step }: { readonly step: ToolStep }) {
  const { screenshot, screenshot_size: size, pointer, kind } = step;
  if (!screenshot) return null;
  return (
    <div>
      <Picture
        src={screenshot}
        name={kind === 'computer_call' ? 'Screen' : 'Image'}
        size={size}
        pointer={pointer}
        className="h-15 w-24 object-cover"
      >
        <ScreenshotPointer pointer={pointer} size={size} compact />
      </Picture>
    </div>
  );
}

function Summary({ text }: { readonly text: string | undefined }) {
  const summary = text?.trim();
  return summary ? (
    <p {...contentLanguage} className="selectable whitespace-pre-wrap pt-1 pb-3 pl-6 text-ink-2">
      {summary}
    </p>
  ) : null;
}
