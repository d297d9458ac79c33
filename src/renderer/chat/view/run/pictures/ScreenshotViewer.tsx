import { Dialog } from 'radix-ui';
import type { PictureSize, ScreenPointer } from '../../../client/runTypes';
import { ScreenshotPointer } from './ScreenshotPointer';

export interface ScreenshotViewerProps {
  readonly src: string;
  readonly alt?: string;
  readonly pointer?: ScreenPointer;
  readonly size?: PictureSize;
  readonly onClose: () => void;
}

/** Shows an image over the whole window. A click anywhere closes it. */
export function ScreenshotViewer({ src, alt = 'Screenshot', pointer, size, onClose }: ScreenshotViewerProps) {
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className="fade fixed inset-0 z-150 bg-black/60 backdrop-blur-sm" />
        <Dialog.Content
          aria-describedby={undefined}
          className="fixed inset-0 z-150 flex cursor-zoom-out items-center justify-center p-6"
          onClick={onClose}
        >
          <Dialog.Title className="sr-only">{alt}</Dialog.Title>
          <span className="relative">
            <img src={src} alt={alt} className="max-h-[calc(100vh-3rem)] max-w-full rounded-lg shadow-lg" />
            <ScreenshotPointer pointer={pointer} size={size} />
          </span>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
