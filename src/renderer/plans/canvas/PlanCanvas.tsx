import { type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { InteractivePlan } from './InteractivePlan';
import type { PlanCanvasHandle, PlanCanvasProps } from './planCanvasTypes';

/** Shows the plan of a story, which the user can pan, zoom, select from and draw on. */
export function PlanCanvas({ ref, ...props }: PlanCanvasProps & { readonly ref?: Ref<PlanCanvasHandle> }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const plan = useRef<InteractivePlan>(null);
  const latest = useRef(props);
  latest.current = props;

  useLayoutEffect(() => {
    if (!canvas.current) return;
    const made = new InteractivePlan(canvas.current, latest.current);
    plan.current = made;
    return () => made.end();
  }, []);
  useLayoutEffect(() => plan.current?.setProps(props));
  // The layout effect above has already created the plan.
  useImperativeHandle(ref, () => plan.current as InteractivePlan, []);

  const name = props.scene ? `Floor plan of ${props.scene.story.name}` : 'Floor plan';
  return (
    // biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: the plan handles keys like an application
    <canvas
      ref={canvas}
      role="application"
      tabIndex={0}
      aria-label={name}
      className="focus-inset block size-full touch-none select-none focus-visible:outline-1 focus-visible:outline-track"
    />
  );
}
