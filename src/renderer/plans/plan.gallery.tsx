import { useCallback, useMemo, useRef, useState } from 'react';
import type { PlanDocument } from '../../shared/cad/plan';
import { Notice } from '../../shared/lifecycle';
import { SegmentedChoice } from '../kit/controls/SegmentedChoice';
import { PlanCanvas } from './canvas/PlanCanvas';
import type { PlanCanvasHandle, PlanCanvasProps } from './canvas/planCanvasTypes';
import { drawHoveredElement } from './draw/highlights';
import { AnnotationPinsOverlay } from './pins/AnnotationPinsOverlay';
import { type AttachmentChat, buildAnnotationAttachment, createAnnotationPinStore } from './pins/annotations';
import { buildPlanScene } from './scene/buildPlanScene';
import { planStyleMaps } from './scene/planStyleMaps';
import { archicadHouse } from './testing/archicadHouse';
import { revitHouse } from './testing/revitHouse';

/** A chat that accepts everything. */
const chat: AttachmentChat = {
  ensureChatForAttachment: async () => 'chat',
  addElements: () => true,
  appendToComposer: () => true,
  setAnnotationNote: () => {},
  removeAttachment: () => {},
  hasAttachment: () => true,
  subscribe: () => () => {},
  show: () => {},
};
const pins = createAnnotationPinStore(chat);

const DRAGS = [
  { id: 'move', label: 'Drag to move' },
  { id: 'select', label: 'Drag to select' },
] as const;

/** A plan with selection and annotations. */
function Plan({ document }: { readonly document: PlanDocument }) {
  const [scene] = useState(() => buildPlanScene(document, 0, planStyleMaps(document)));
  const [drag, setDrag] = useState<'move' | 'select'>('move');
  const [hovered, setHovered] = useState<string | null>(null);
  const [selected, setSelected] = useState<readonly string[]>([]);
  const canvas = useRef<PlanCanvasHandle>(null);
  const [moves] = useState(() => new Notice());

  const select = (guids: readonly string[], additive: boolean) =>
    setSelected((last) => (additive ? [...new Set([...last, ...guids])] : guids));
  const overlay = useCallback<NonNullable<PlanCanvasProps['overlay']>>(
    (surface) => hovered && drawHoveredElement(surface, scene, hovered),
    [scene, hovered],
  );
  const idOf = (guid: string) => document.elements.find((element) => element.guid === guid)?.id ?? '';
  const annotate = (note: string) => {
    const pin = { guids: selected, view: '2d', story: 0, note } as const;
    const model = {
      modelPath: document.source,
      modelName: document.projectName,
      describe: (guid: string) => ({ id: guid, name: idOf(guid) }),
      viewLabel: () => scene.story.name,
    };
    setSelected([]);
    const attachment = buildAnnotationAttachment(pin, model);
    return pins.getState().addAnnotationPin('chat', document.source, pin, attachment);
  };
  return (
    <>
      <div className="mb-3 flex items-center gap-4">
        <SegmentedChoice label="Dragging" options={DRAGS} value={drag} onChange={(id) => setDrag(id)} />
        <output>{selected.map(idOf).join(', ') || 'Nothing selected'}</output>
      </div>
      <div className="relative h-140 overflow-hidden rounded-lg border">
        <PlanCanvas
          ref={canvas}
          scene={scene}
          hovered={hovered}
          selected={useMemo(() => new Set(selected), [selected])}
          areaSelect={drag === 'select'}
          overlay={overlay}
          onHover={setHovered}
          onPick={(guid, additive) => {
            select(guid ? [guid] : [], additive);
            return undefined;
          }}
          onPickMany={select}
          onViewChange={() => moves.emit()}
        />
        <AnnotationPinsOverlay
          store={pins}
          chatId="chat"
          modelPath={document.source}
          subscribe={moves.on}
          boundsOf={(guids) => canvas.current?.screenBoundsOf(guids) ?? null}
          selected={selected}
          visible={({ story }) => story === 0}
          onAdd={annotate}
          onClearSelection={() => setSelected([])}
        />
      </div>
    </>
  );
}

export default {
  'A plan from Archicad': () => <Plan document={archicadHouse} />,
  'A plan from Revit': () => <Plan document={revitHouse} />,
};
