import { useLayoutEffect, useRef, useState } from 'react';
import { Owner } from '../../../../shared/lifecycle';
import { ErrorState } from '../../../kit/loading/states';
import { useRhinoState } from '../editorContext';
import type { RhinoDocState, RhinoViewName } from '../editorTypes';
import type { RhinoTabEditor } from '../root/editors';
import { rhinoViewNames } from '../store/displaySettings';
import { handlesAnchor } from './handlesAnchor';
import { RhinoGumball } from './RhinoGumball';
import { RhinoViewportEngine } from './RhinoViewportEngine';
import { ViewCell } from './ViewCell';
import { noMarks, ViewPointer } from './ViewPointer';
import { isDarkBackground } from './viewBackground';

/** Shows the four views of a document, or the maximised one. */
export function RhinoViewportSurface({ editor }: { readonly editor: RhinoTabEditor }) {
  const surface = useRef<HTMLDivElement>(null);
  const bound = useRef<RhinoViewportEngine>(null);
  const cells = useRef(new Map<RhinoViewName, HTMLElement>());
  const [pointer, setPointer] = useState<ViewPointer | null>(null);
  const [marks, setMarks] = useState(noMarks);
  const [failed, setFailed] = useState(false);
  const [maximised, setMaximised] = useState(() => editor.savedViews()?.maximised ?? null);
  const tool = useRhinoState(({ runner }) => runner.name);

  useLayoutEffect(() => {
    const container = surface.current;
    if (!container) return;
    let engine: RhinoViewportEngine;
    try {
      engine = new RhinoViewportEngine(container);
    } catch {
      setFailed(true);
      return;
    }
    bound.current = engine;
    const owner = new Owner('Rhino viewport surface');
    owner.own(() => engine.dispose());
    const savedViews = editor.savedViews();
    for (const name of rhinoViewNames) {
      const cell = cells.current.get(name);
      if (cell) engine.addView(name, cell, savedViews?.cameras.get(name));
    }
    engine.frame = editor.scene().frame;
    if (savedViews) engine.buildGrids(savedViews.sphere);
    const handles = new RhinoGumball(engine);
    owner.own(() => handles.dispose());
    const made = new ViewPointer(editor, engine, handles, setMarks);
    owner.own(() => made.dispose());
    owner.own(followStore(editor, engine, handles, made));
    owner.own(editor.bindEngine(engine));
    setPointer(made);
    return () => {
      owner.end();
      setPointer(null);
      setMarks(noMarks);
    };
  }, [editor]);

  // Runs after the effect that creates the engine. By then, the cells have their new sizes.
  useLayoutEffect(() => {
    bound.current?.setMaximised(maximised);
    bound.current?.layout();
  }, [maximised]);

  if (failed) return <ErrorState title="The views need WebGL, which is not available on this computer." />;
  return (
    <div ref={surface} data-rhino-tool={tool ?? ''} className="absolute inset-0 isolate bg-canvas">
      <div className="absolute inset-0 grid grid-cols-2 grid-rows-2 gap-px bg-line-strong">
        {rhinoViewNames.map((name) => (
          <ViewCell
            key={name}
            ref={(cell) => {
              if (cell) cells.current.set(name, cell);
              else cells.current.delete(name);
            }}
            name={name}
            marks={marks}
            pointer={pointer}
            maximised={maximised}
            onMaximise={setMaximised}
          />
        ))}
      </div>
    </div>
  );
}

/** Updates the views when the store changes. */
function followStore(
  editor: RhinoTabEditor,
  engine: RhinoViewportEngine,
  handles: RhinoGumball,
  pointer: ViewPointer,
): () => void {
  const owner = new Owner('Rhino views and their tab');
  const isDark = () => document.documentElement.classList.contains('dark');
  engine.beforeView = (view) => {
    handles.scaleFor(view);
    const settings = editor.store.getState().display[view.name];
    const { edges, curves, points, text } = settings;
    const wires = editor.drawn()?.wires;
    wires?.showKinds({ edge: edges, curve: curves, point: points, text });
    wires?.setDark(isDarkBackground(settings, isDark()));
  };
  const theme = new MutationObserver(engine.requestRender);
  theme.observe(document.documentElement, { attributeFilter: ['class', 'data-theme'] });
  owner.own(() => theme.disconnect());

  const follow = (next: RhinoDocState, before: RhinoDocState | null): void => {
    const changed = (...keys: readonly (keyof RhinoDocState)[]) =>
      keys.some((key) => next[key] !== before?.[key]);
    for (const name of rhinoViewNames) {
      if (changed('modes')) engine.setMode(name, next.modes[name]);
      if (changed('display')) engine.setDisplay(name, next.display[name]);
    }
    if (changed('grid')) engine.setGridShown(next.grid);
    if (changed('runner')) pointer.showCommand();
    if (changed('selected', 'objects', 'gumball', 'runner', 'tier')) {
      handles.place(handlesAnchor(next), editor.scene().frame);
    }
  };
  follow(editor.store.getState(), null);
  owner.own(editor.store.subscribe(follow));
  owner.own(editor.snaps.loaded.on(() => pointer.showSnap()));
  owner.own(
    editor.sceneChanged.on(() => handles.place(handlesAnchor(editor.store.getState()), editor.scene().frame)),
  );
  return owner.end;
}
