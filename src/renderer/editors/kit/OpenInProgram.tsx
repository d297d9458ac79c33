import { ExternalLink } from 'lucide-react';
import { type OpenApp, OpenInAppButton, openAppName, openInApp } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { ToolbarTool } from '../../kit/controls/toolbar';

export interface OpenInProgramProps {
  readonly src: string;
  readonly app: OpenApp;
  /** Class names of the icon, which hide it where the toolbar has room for the button. */
  readonly icon: string;
  /** Class names of the button, which hide it in a narrow toolbar. */
  readonly button: string;
}

/** Opens the document of a tab in its program. Toolbars show either an icon or a button with a label. */
export function OpenInProgram({ src, app, icon, button }: OpenInProgramProps) {
  if (src === '' || isHttpUrl(src)) return null;
  return (
    <>
      <ToolbarTool
        label={`Open in ${openAppName(src, app)}`}
        className={icon}
        onClick={() => void openInApp(src, app)}
      >
        <ExternalLink aria-hidden="true" />
      </ToolbarTool>
      <span className={button}>
        <OpenInAppButton src={src} app={app} primary={false} />
      </span>
    </>
  );
}
