/** Minimal wrapper around WebGL with only the functions that the film needs. */
export interface Mesh {
  draw(): void;
}

/**
 * Creates a mesh from records of numbers. `sizes` splits each record into shader inputs. With `corners`, each
 * record is drawn as a strip with these corners.
 */
export function mesh(
  gl: WebGL2RenderingContext,
  sizes: readonly number[],
  records: readonly (readonly number[])[],
  corners?: readonly number[],
): Mesh {
  const inputs = gl.createVertexArray();
  gl.bindVertexArray(inputs);
  const upload = (numbers: readonly number[]) => {
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(numbers), gl.STATIC_DRAW);
  };
  const first = corners ? 1 : 0;
  if (corners) {
    upload(corners);
    gl.enableVertexAttribArray(0);
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  }
  upload(records.flat());
  const stride = sizes.reduce((sum, size) => sum + size, 0) * 4;
  let offset = 0;
  for (const [i, size] of sizes.entries()) {
    gl.enableVertexAttribArray(first + i);
    gl.vertexAttribPointer(first + i, size, gl.FLOAT, false, stride, offset);
    if (corners) gl.vertexAttribDivisor(first + i, 1);
    offset += size * 4;
  }
  return {
    draw() {
      gl.bindVertexArray(inputs);
      if (corners) gl.drawArraysInstanced(gl.TRIANGLE_STRIP, 0, 4, records.length);
      else gl.drawArrays(gl.TRIANGLES, 0, records.length);
    },
  };
}

export function shadowLayers(
  gl: WebGL2RenderingContext,
  size: number,
  count: number,
): readonly WebGLFramebuffer[] {
  const texture = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D_ARRAY, texture);
  gl.texStorage3D(gl.TEXTURE_2D_ARRAY, 1, gl.DEPTH_COMPONENT24, size, size, count);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_COMPARE_MODE, gl.COMPARE_REF_TO_TEXTURE);
  return Array.from({ length: count }, (_, layer) => {
    const frame = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, frame);
    gl.framebufferTextureLayer(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, texture, 0, layer);
    return frame;
  });
}

type Value = number | readonly number[];

export class Program {
  readonly #program: WebGLProgram;

  constructor(
    private readonly gl: WebGL2RenderingContext,
    shaders: readonly [string, string],
  ) {
    this.#program = gl.createProgram();
    for (const [i, source] of shaders.entries()) {
      const shader = gl.createShader(i === 0 ? gl.VERTEX_SHADER : gl.FRAGMENT_SHADER) as WebGLShader;
      gl.shaderSource(shader, source);
      gl.compileShader(shader);
      gl.attachShader(this.#program, shader);
      const log = gl.getShaderInfoLog(shader);
      if (log) throw new Error(log);
    }
    gl.linkProgram(this.#program);
    const log = gl.getProgramInfoLog(this.#program);
    if (log) throw new Error(log);
  }

  use(values: Readonly<Record<string, Value | undefined>>): void {
    const { gl } = this;
    // biome-ignore lint/correctness/useHookAtTopLevel: this is a WebGL function and not a React hook
    gl.useProgram(this.#program);
    for (const [name, value] of Object.entries(values)) {
      const place = gl.getUniformLocation(this.#program, name);
      const numbers = typeof value === 'number' ? [value] : [...(value ?? [])];
      if (/view/i.test(name)) gl.uniformMatrix4fv(place, false, numbers);
      else if (name.startsWith('light')) gl.uniform3fv(place, numbers);
      else if (numbers.length === 2) gl.uniform2fv(place, numbers);
      else gl.uniform1fv(place, numbers);
    }
  }
}
