import { type Material, ShaderMaterial, type ShaderMaterialParameters } from 'three';

/*
 * To identify elements in an image, each element is drawn in a flat colour that encodes its index.
 * The colours must not be changed by lighting, blending or colour conversion.
 */

/** Vertex attribute with the three bytes of `elementCode`, padded to four bytes. */
export const CODE_ATTRIBUTE = 'element';

/** Returns the colour that represents the element at an index. Black means that there is no element. */
export function elementCode(index: number): readonly [red: number, green: number, blue: number] {
  const code = index + 1;
  return [(code >> 16) & 255, (code >> 8) & 255, code & 255];
}

/** Returns the element index of each pixel, or -1 if there is none. */
export function readElementCodes(pixels: Uint8Array, elementCount: number): Int32Array {
  const indexes = new Int32Array(pixels.length / 4);
  for (let at = 0; at < indexes.length; at += 1) {
    const red = pixels[at * 4] ?? 0;
    const green = pixels[at * 4 + 1] ?? 0;
    const blue = pixels[at * 4 + 2] ?? 0;
    const code = (red << 16) | (green << 8) | blue;
    indexes[at] = code > elementCount ? -1 : code - 1;
  }
  return indexes;
}

export function codeMaterial(more: ShaderMaterialParameters): Material {
  return new ShaderMaterial({
    clipping: true,
    vertexShader: `
      #include <clipping_planes_pars_vertex>
      attribute vec4 ${CODE_ATTRIBUTE};
      flat varying vec3 code;
      void main() {
        #include <begin_vertex>
        #include <project_vertex>
        #include <clipping_planes_vertex>
        code = ${CODE_ATTRIBUTE}.rgb;
      }`,
    fragmentShader: `
      #include <clipping_planes_pars_fragment>
      flat varying vec3 code;
      void main() {
        #include <clipping_planes_fragment>
        gl_FragColor = vec4(code, 1.0);
      }`,
    ...more,
  });
}
