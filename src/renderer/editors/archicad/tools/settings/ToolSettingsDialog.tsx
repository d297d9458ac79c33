import { useState } from 'react';
import { filledText } from '../../../../../shared/read';
import { Dialog } from '../../../../kit/dialogs/Dialog';
import { ArchicadDialog, DialogTitleBar, OkCancelFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import type { ArchicadToolSpec } from '../../editorTypes';
import { drawsWithFavorites } from '../../favorites/favorites';
import { keepsDraft, SelectField, TextField } from '../../fields/fields';
import { Sample } from '../../palettes/infoBox/Sample';
import { SettingControl } from '../../palettes/infoBox/SettingControl';
import { shownSetting, withValue } from '../../palettes/infoBox/toolSubject';
import { useToolInHand } from '../../palettes/infoBox/useToolInHand';
import { toolOf } from '../table';

const CONTROL_W = 260;

/** Dialog for the settings of new elements. Nothing changes before the user clicks OK. */
export function ToolSettingsDialog({ tool: id }: { readonly tool: string }) {
  const { closeDialog } = useArchicad().store.getState();
  const tool = toolOf(id);
  return (
    <Dialog open={tool !== undefined} onOpenChange={closeDialog}>
      {tool && (
        <ArchicadDialog
          aria-describedby={undefined}
          className="w-[480px] max-w-[520px]"
          onEscapeKeyDown={keepsDraft}
        >
          <DialogTitleBar title={`${tool.label} Default Settings`} />
          <Settings tool={tool} onClose={closeDialog} />
        </ArchicadDialog>
      )}
    </Dialog>
  );
}

function Settings({ tool, onClose }: { readonly tool: ArchicadToolSpec; onClose(): void }) {
  const hand = useToolInHand(tool);
  const [draft, setDraft] = useState(hand?.settings);
  const { methods = [], settings: rows = [] } = tool.draws ?? {};
  if (!hand || !draft) return null;
  const drafted = { ...hand, settings: draft, change: setDraft };
  return (
    <>
      <p className="px-3 pt-2.5 text-(--ac-text-2)">
        What the next {tool.label.toLowerCase()} you draw starts from. An empty field takes Archicad’s own
        default.
      </p>
      <div className="flex max-h-[380px] flex-col gap-1.5 overflow-y-auto px-3 py-2.5">
        {methods.length > 1 && (
          <Row label="Geometry Method">
            <SelectField
              aria-label="Geometry Method"
              width={CONTROL_W}
              value={draft.method}
              options={methods.map(({ id, label }) => ({ value: id, label }))}
              onCommit={(method) => {
                setDraft({ ...draft, method });
                return true;
              }}
            />
          </Row>
        )}
        {rows.map((row) => {
          const setting = shownSetting(row, drafted);
          return (
            <Row key={row.key} label={row.label}>
              <SettingControl
                setting={setting}
                variant="dialog"
                width={['length', 'angle', 'number', 'pen'].includes(row.kind) ? 110 : CONTROL_W}
              />
              <Sample plan={hand.plan} setting={setting} />
            </Row>
          );
        })}
        {drawsWithFavorites(tool) && (
          <Row label="Favorite">
            <TextField
              aria-label="Favorite"
              width={CONTROL_W}
              value={filledText(draft.values.favoriteName) ?? null}
              placeholder="None (pick one in Favorites)"
              onCommit={(name) => {
                setDraft(withValue(draft, 'favoriteName', name.trim()));
                return true;
              }}
            />
          </Row>
        )}
      </div>
      <OkCancelFooter
        onCancel={onClose}
        onOk={() => {
          hand.change(draft);
          onClose();
        }}
      />
    </>
  );
}

interface RowProps {
  readonly label: string;
  readonly children: React.ReactNode;
}

function Row({ label, children }: RowProps) {
  return (
    <div className="flex shrink-0 items-center gap-3">
      <span className="w-[160px] shrink-0 truncate">{label}</span>
      {children}
    </div>
  );
}
