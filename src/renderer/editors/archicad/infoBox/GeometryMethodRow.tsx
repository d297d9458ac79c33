import { DropdownMenu } from 'radix-ui';
import { cn } from '../../../kit/cn';
import { CheckIcon, MoreIcon } from '../chrome/icons/controls';
import type { EditorIcon } from '../chrome/icons/drawIcon';
import {
  ArcWallIcon,
  ChainedLineIcon,
  RectangleLineIcon,
  RectangleWallIcon,
  RotatedLineIcon,
  RotatedWallIcon,
  SingleLineIcon,
  StraightWallIcon,
} from '../chrome/icons/infoBox';
import { MENU_SURFACE } from '../chrome/MenuEntryList';
import { menuLook } from '../chrome/menuLook';
import type { ArchicadToolSpec } from '../editorTypes';
import { SelectField } from '../fields/fields';
import { useDrawSettings } from '../tools/settings/useDrawSettings';
import { InfoButton, InfoCell, InfoGroup } from './kit';

interface MethodCell {
  readonly icon: EditorIcon;
  /** It offers the others in a menu. */
  readonly methods: readonly string[];
}

/** Of each tool, its ways to draw. Those of other tools are a list. */
const CELLS: Readonly<Record<string, readonly MethodCell[]>> = {
  wall: [
    { icon: StraightWallIcon, methods: ['chain', 'single'] },
    { icon: ArcWallIcon, methods: ['arcCentre', 'arc3'] },
    { icon: RectangleWallIcon, methods: ['rectangle'] },
    { icon: RotatedWallIcon, methods: ['rotatedRect'] },
  ],
  line: [
    { icon: SingleLineIcon, methods: ['single'] },
    { icon: ChainedLineIcon, methods: ['chain'] },
    { icon: RectangleLineIcon, methods: ['rectangle'] },
    { icon: RotatedLineIcon, methods: ['rotatedRect'] },
  ],
};

/** How the tool draws, whether it is in hand or only something that it has made is selected. */
export function GeometryMethodRow({ tool }: { readonly tool: ArchicadToolSpec }) {
  const { settings, change } = useDrawSettings(tool);
  const methods = tool.draws?.methods ?? [];
  if (methods.length < 2) return null;
  const cells = CELLS[tool.tool];
  const pick = (method: string) => change({ ...settings, method });
  return (
    <InfoGroup title="Geometry Method">
      {cells ? (
        cells.map((cell, at) => (
          <InfoCell key={cell.methods.join()} row="cells" x={4 + 44 * at} w={44}>
            <Method {...{ cell, tool, pick }} chosen={settings.method} />
          </InfoCell>
        ))
      ) : (
        <InfoCell row="cells">
          <SelectField
            variant="info"
            aria-label="Geometry Method"
            value={settings.method}
            options={methods.map(({ id, label }) => ({ value: id, label }))}
            onCommit={(method) => {
              pick(method);
              return true;
            }}
          />
        </InfoCell>
      )}
    </InfoGroup>
  );
}

interface MethodProps {
  readonly cell: MethodCell;
  readonly tool: ArchicadToolSpec;
  readonly chosen: string;
  pick(method: string): void;
}

function Method({ cell: { icon, methods }, tool, chosen, pick }: MethodProps) {
  const labelOf = (method: string) => tool.draws?.methods.find(({ id }) => id === method)?.label ?? method;
  const [first = ''] = methods;
  const shown = methods.includes(chosen) ? chosen : first;
  return (
    <>
      <InfoButton
        icon={icon}
        label={labelOf(shown)}
        pressed={methods.includes(chosen)}
        className={methods.length > 1 ? 'pr-2.5' : ''}
        onClick={() => pick(shown)}
      />
      {methods.length > 1 && (
        <DropdownMenu.Root modal={false}>
          <DropdownMenu.Trigger
            aria-label={`More than ${labelOf(shown)}`}
            className="focus-inset absolute inset-y-0 right-0 grid w-3 place-items-center rounded-r-[5px] hover:bg-(--ac-hover)"
          >
            <MoreIcon />
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content
              align="start"
              sideOffset={4}
              collisionPadding={8}
              className={cn(MENU_SURFACE, 'min-w-[150px]')}
              onCloseAutoFocus={(event) => event.preventDefault()}
            >
              {methods.map((method) => (
                <DropdownMenu.Item
                  key={method}
                  role="menuitemradio"
                  aria-checked={method === chosen}
                  className={cn(menuLook.item, menuLook.checks)}
                  onSelect={() => pick(method)}
                >
                  {method === chosen && <CheckIcon className={menuLook.check} />}
                  {labelOf(method)}
                </DropdownMenu.Item>
              ))}
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu.Root>
      )}
    </>
  );
}
