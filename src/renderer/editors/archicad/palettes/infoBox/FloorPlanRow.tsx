import { Popover, PopoverContent, PopoverTrigger } from '../../../../kit/menus/Popover';
import { MoreIcon } from '../../chrome/icons/controls';
import { PlanAndSectionIcon } from '../../chrome/icons/infoBox';
import { useArchicad } from '../../editorContext';
import { InfoCell, InfoGroup } from './kit';
import type { RowProps } from './rows';
import { SettingControl } from './SettingControl';
import type { SelectionSubject } from './settings';

const LABEL = 'Floor Plan and Section';
const BUTTON =
  'field relative flex size-full items-center gap-1.5 rounded-[5px] pr-3.5 pl-1.5 text-left text-xs';

/** Button for the floor plan settings, which don't fit into the Info Box. */
export const FloorPlanRow = ({ subject }: RowProps) =>
  subject.kind === 'tool' ? <ToolFloorPlanRow tool={subject.tool} /> : <SelectionRow selection={subject} />;

function SelectionRow({ selection }: { readonly selection: SelectionSubject }) {
  const settings = selection.allSettings.filter(({ field }) => field.section === 'floorPlan');
  const groups = [...new Set(settings.map(({ field }) => field.group))];
  return (
    <InfoGroup title={LABEL}>
      <InfoCell row="cells">
        <Popover>
          <PopoverTrigger className={BUTTON}>
            <Face />
          </PopoverTrigger>
          <PopoverContent
            align="start"
            aria-label={LABEL}
            className="ac-chrome w-[380px] p-0 pb-2 text-sm"
            // Without this, the first field would have the focus and could be changed by accident.
            onOpenAutoFocus={(event) => event.preventDefault()}
          >
            {groups.map((group) => (
              <div key={group}>
                <div className="mb-1 flex h-[21px] items-center border-(--ac-separator) border-y bg-(--ac-band) px-2.5 text-(--ac-text-2) text-xs first:border-t-0">
                  {group}
                </div>
                {settings
                  .filter(({ field }) => field.group === group)
                  .map(({ setting }) => (
                    <div key={setting.key} className="flex h-[26px] items-center gap-2 px-2.5">
                      <span title={setting.label} className="min-w-0 flex-1 truncate">
                        {setting.label}
                      </span>
                      <SettingControl setting={setting} variant="dialog" width={176} />
                    </div>
                  ))}
              </div>
            ))}
          </PopoverContent>
        </Popover>
      </InfoCell>
    </InfoGroup>
  );
}

/** For a tool, these settings are in the Tool Settings dialog. */
function ToolFloorPlanRow({ tool }: { readonly tool: string }) {
  const { store } = useArchicad();
  return (
    <InfoGroup title={LABEL}>
      <InfoCell row="cells">
        <button
          type="button"
          className={BUTTON}
          onClick={() => store.getState().openDialog({ id: 'toolSettings', tool })}
        >
          <Face />
        </button>
      </InfoCell>
    </InfoGroup>
  );
}

const Face = () => (
  <>
    <PlanAndSectionIcon className="shrink-0 text-(--ac-icon)" />
    <span className="truncate">{LABEL}…</span>
    <MoreIcon className="absolute right-1" />
  </>
);
