import { ExternalLink } from 'lucide-react';
import { toast } from 'sonner';
import { cadFileType } from '../../../shared/cad/programs';
import { GlassButton } from '../../kit/controls/GlassButton';
import { fileNameOf } from '../../kit/text/text';
import { coreErrorMessage } from '../backend/coreErrorMessage';

const OPEN_APP_LABELS = {
  rhino: 'Rhino',
  blender: 'Blender',
  archicad: 'Archicad',
  revit: 'Revit',
  enscape: 'Enscape',
  none: 'default app',
} as const;

export type OpenApp = keyof typeof OPEN_APP_LABELS;

function pickOpenApp(src: string, app: OpenApp = 'none'): OpenApp {
  return app === 'none' ? toOpenApp(cadFileType(src)?.program) : app;
}

/** Returns the app's name for use within a sentence. `app` may be any text from the core. */
export function openAppName(src: string, app?: string): string {
  const picked = pickOpenApp(src, toOpenApp(app));
  return picked === 'none' ? 'the default app' : OPEN_APP_LABELS[picked];
}

export function toOpenApp(app = 'none'): OpenApp {
  return Object.hasOwn(OPEN_APP_LABELS, app) ? (app as OpenApp) : 'none';
}

/** Opens a file in the program that the core chooses. `app` is only used in error messages. */
export async function openInApp(src: string, app: OpenApp = 'none'): Promise<void> {
  const name = fileNameOf(src);
  const refusal = await dolva.app.openPath(src).catch((error: unknown) => {
    toast.error(coreErrorMessage(error) || `Could not open ${name}`);
    return '';
  });
  if (refusal === '') return;
  toast.error(`Could not open ${name} in ${openAppName(src, app)}: ${refusal}`);
}

export interface OpenInAppButtonProps {
  readonly src: string;
  readonly app?: OpenApp;
  readonly primary?: boolean;
  readonly label?: string;
}

export function OpenInAppButton({ src, app, primary = true, label }: OpenInAppButtonProps) {
  const picked = pickOpenApp(src, app);
  return (
    <GlassButton
      size="xs"
      variant={primary ? 'primary' : 'default'}
      onClick={() => void openInApp(src, picked)}
    >
      <ExternalLink aria-hidden="true" /> Open in {label ?? OPEN_APP_LABELS[picked]}
    </GlassButton>
  );
}
