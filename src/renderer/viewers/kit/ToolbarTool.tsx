import { Hint } from '../../kit/Tooltip';
import { ToolbarIconButton, type ToolbarIconButtonProps } from '../../kit/toolbar';

export interface ToolbarToolProps extends ToolbarIconButtonProps {
  /** Its name, which the tooltip shows. */
  readonly label: string;
}

export function ToolbarTool({ label, ...rest }: ToolbarToolProps) {
  return (
    <Hint content={label} side="bottom">
      <ToolbarIconButton aria-label={label} {...rest} />
    </Hint>
  );
}
