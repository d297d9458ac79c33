import { type Material, ShaderMaterial, type ShaderMaterialParameters } from 'three';

/*
 * For picking, each element is drawn in a flat colour that stands for its place in the model's list. The colours
 * must arrive unchanged, so nothing lights, blends or converts them.
 */

/** Of each vertex: the three bytes of `elementCode`, and one that fills up the four. */
export const CODE_ATTRIBUTE = 'element';

/** A colour that stands for the element at a place. Black stands for none. */
export function elementCode(place: number): readonly [red: number, green: number, blue: number] {
  const code = place + 1;
  return [(code >> 16) & 255, (code >> 8) & 255, code & 255];
}

/** The places that the pixels of a picture tell, -1 for none. */
export function readElementCodes(pixels: Uint8Array, elementCount: number): Int32Array {
  const places = new Int32Array(pixels.length / 4);
  for (let at = 0; at < places.length; at += 1) {
    const red = pixels[at * 4] ?? 0;
    const green = pixels[at * 4 + 1] ?? 0;
    const blue = pixels[at * 4 + 2] ?? 0;
    const code = (red << 16) | (green << 8) | blue;
    places[at] = code > elementCount ? -1 : code - 1;
  }
  return places;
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
