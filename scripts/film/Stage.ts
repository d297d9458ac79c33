import { type Mesh, mesh, Program, shadowLayers } from './gl';
import { lookFrom, parallel, times, type View } from './matrices';
import { lineRecord, trianglesOf } from './records';
import { LIGHTS, LINE_SHADERS, SHADOW_SHADERS, SOLID_SHADERS } from './shaders';
import type { Line, Solid, Vec } from './solids';

const SHADOW_SIZE = 2048;
/** Radius in metres of the area that the lights cover. It contains all objects that cast shadows. */
const LIT_RADIUS = 27;
/** Maximum edge length in metres of the triangles in `#fineSolids`. */
const PIECE = 1.4;

export interface Light {
  readonly way: Vec;
  readonly colour: Vec;
}

/** Draws solids with sixteen lights that all cast shadows, and lines on top of them. */
export class Stage {
  readonly #gl: WebGL2RenderingContext;
  readonly #shadow: Program;
  readonly #solid: Program;
  readonly #line: Program;
  readonly #shadowLayers: readonly WebGLFramebuffer[];
  readonly #sunCasters: Mesh;
  readonly #skyCasters: Mesh;
  /** All solids, cut into small triangles. The sky light is computed at their corners. */
  readonly #fineSolids: Mesh;
  readonly #lines: Mesh;

  constructor(canvas: HTMLCanvasElement, solids: readonly Solid[], lines: readonly Line[]) {
    const gl = canvas.getContext('webgl2', { antialias: true, premultipliedAlpha: true });
    if (!gl) throw new Error('This browser doesn’t support WebGL.');
    this.#gl = gl;
    this.#shadow = new Program(gl, SHADOW_SHADERS);
    this.#solid = new Program(gl, SOLID_SHADERS);
    this.#line = new Program(gl, LINE_SHADERS);
    this.#shadowLayers = shadowLayers(gl, SHADOW_SIZE, LIGHTS);
    const inputs = [3, 3, 3, 2, 4, 1];
    const casters = solids.filter(({ tone }) => tone > 0);
    const whole = (solid: Solid) => trianglesOf(solid, Number.POSITIVE_INFINITY);
    this.#sunCasters = mesh(gl, inputs, casters.flatMap(whole));
    this.#skyCasters = mesh(gl, inputs, casters.filter(({ airy }) => !airy).flatMap(whole));
    this.#fineSolids = mesh(
      gl,
      inputs,
      solids.flatMap((solid) => trianglesOf(solid, PIECE)),
    );
    this.#lines = mesh(gl, [3, 3, 3, 2, 4, 2], lines.map(lineRecord), [0, -1, 0, 1, 1, -1, 1, 1]);
  }

  draw(now: number, { view, lift }: View, lights: readonly Light[], lamp: number): void {
    const gl = this.#gl;
    const lightViews = lights.map(({ way }) =>
      times(parallel(LIT_RADIUS), lookFrom(way, [0, 0, 0], [0.1, 0, 1])),
    );
    gl.enable(gl.DEPTH_TEST);
    gl.disable(gl.BLEND);
    gl.viewport(0, 0, SHADOW_SIZE, SHADOW_SIZE);
    this.#shadow.use({ now });
    for (const [i, layer] of this.#shadowLayers.entries()) {
      gl.bindFramebuffer(gl.FRAMEBUFFER, layer);
      gl.clear(gl.DEPTH_BUFFER_BIT);
      this.#shadow.use({ view: lightViews[i] });
      (i === 0 ? this.#sunCasters : this.#skyCasters).draw();
    }

    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    const { width, height } = gl.canvas;
    gl.viewport(0, 0, width, height);
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);
    // Fills the depth buffer first, so that only visible surfaces are lit.
    gl.colorMask(false, false, false, false);
    this.#shadow.use({ view });
    this.#fineSolids.draw();
    gl.colorMask(true, true, true, true);
    gl.depthFunc(gl.LEQUAL);
    this.#solid.use({
      now,
      view,
      lamp,
      lightViews: lightViews.flat(),
      lightWays: lights.flatMap(({ way }) => way),
      lightColours: lights.flatMap(({ colour }) => colour),
    });
    this.#fineSolids.draw();
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    gl.depthMask(false);
    this.#line.use({ now, view, lift, size: [width, height] });
    this.#lines.draw();
    gl.depthMask(true);
  }
}
