import { useEffect, useRef, useState } from 'react';
import { fakeDolva } from '../../dev/fakeDolva';
import { GlassButton } from '../../kit/controls/GlassButton';
import houseFile from '../testing/house.ifc?url';
import { HostModelView3D } from './HostModelView3D';
import type { HostModelView3DHandle, HostModelView3DProps } from './hostViewTypes';

const SRC = '/Harbour House/House.pln';

/** Exports the simulated house for every request. */
const core = fakeDolva({
  models: {
    prepare: async () => ({ status: 'ready', app: 'archicad', path: '/cache/model.ifc' }),
    cancelPrepare: async () => {},
  },
  fs: {
    readFileBuffer: async (path) => {
      if (!path.endsWith('.ifc')) throw new Error(`There is no ${path}`);
      return new Uint8Array(await (await fetch(houseFile)).arrayBuffer());
    },
  },
});

const STYLES = ['shaded', 'hidden_line', 'wireframe'] as const;
const STORIES = [null, 'Ground Floor', 'Upper Floor', 'Roof'];

function House() {
  const [isSet, setIsSet] = useState(false);
  useEffect(() => {
    const before = globalThis.dolva;
    globalThis.dolva = core.api;
    setIsSet(true);
    return () => {
      globalThis.dolva = before;
    };
  }, []);
  return isSet && <Controls />;
}

function Controls() {
  const view = useRef<HostModelView3DHandle>(null);
  const [options, setOptions] = useState<Partial<HostModelView3DProps>>({ refreshToken: 0 });
  const [selected, setSelected] = useState<readonly string[]>([]);
  const [isReady, setIsReady] = useState(false);
  const { areaSelect = false, visualStyle = 'shaded', storyFilter = null, refreshToken = 0 } = options;
  const change = (part: Partial<HostModelView3DProps>) => setOptions((now) => ({ ...now, ...part }));
  const next = <Item,>(items: readonly Item[], item: Item) => items[(items.indexOf(item) + 1) % items.length];
  const story = storyFilter?.name ?? null;
  return (
    <>
      <div className="mb-2 flex items-center gap-2">
        <GlassButton size="xs" onClick={() => change({ areaSelect: !areaSelect })}>
          {areaSelect ? 'Look around' : 'Select by boxes'}
        </GlassButton>
        <GlassButton size="xs" onClick={() => change({ visualStyle: next(STYLES, visualStyle) })}>
          Next style
        </GlassButton>
        <GlassButton
          size="xs"
          onClick={() => {
            const name = next(STORIES, story);
            change({ storyFilter: name ? { name } : null });
          }}
        >
          Next story
        </GlassButton>
        <GlassButton size="xs" onClick={() => view.current?.setSideView('south')}>
          From the south
        </GlassButton>
        <GlassButton size="xs" onClick={() => view.current?.setSideView(null)}>
          Perspective
        </GlassButton>
        <GlassButton size="xs" onClick={() => change({ refreshToken: refreshToken + 1 })}>
          Refresh
        </GlassButton>
        <output data-ready={isReady}>{selected.length} selected</output>
      </div>
      <div className="relative h-110 overflow-hidden rounded-lg border">
        <HostModelView3D
          {...options}
          ref={view}
          src={SRC}
          enabled
          visible
          selected={selected}
          onPick={(id) => setSelected(id ? [id] : [])}
          onPickMany={setSelected}
          onReadyChange={setIsReady}
        />
      </div>
    </>
  );
}

export default { 'A project that is open in a CAD program': House };
