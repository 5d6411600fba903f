// The mirrored room in the colour of a ceiling. Every lit material has this part, so that all share one program; it
// does nothing until a mirror gives it strength (index.ts).

import {
  type IUniform,
  type Material,
  Matrix4,
  type Texture,
  type WebGLProgramParametersWithUniforms,
} from 'three'

type Shader = Pick<WebGLProgramParametersWithUniforms, 'vertexShader' | 'fragmentShader'> & {
  uniforms: Record<string, IUniform>
}

/**
 * Each call makes new holders, so no two materials share a strength or a matrix. At strength 0
 * both added branches of the fragment shader are skipped, and the null texture is not sampled.
 */
const noMirror = () => ({
  roomReflection: { value: null as Texture | null },
  roomReflectionMatrix: { value: new Matrix4() },
  roomReflectionStrength: { value: 0 },
  /** A share of the screen. */
  roomReflectionBlur: { value: 0 },
})
type MirrorUniforms = ReturnType<typeof noMirror>

/**
 * Weak keys let a material be collected together with its holders.
 */
const mirrors = new WeakMap<Material, MirrorUniforms>()

/** What the shader of a material reads of its mirror, from the material's first picture on. */
export function mirrorOf(material: Material): MirrorUniforms {
  // A material must get the same holders at every call, since its shader keeps references to them.
  // With new ones, later values would not reach the picture.
  const mirror = mirrors.get(material) ?? noMirror()
  mirrors.set(material, mirror)
  return mirror
}

/** Mixes the mirrored room into the lit colour. */
export function reflectionShader(shader: Shader, uniforms: MirrorUniforms): void {
  // This copies references to the holders, not their values. A later change of `.value` therefore
  // reaches the program without a new compilation, while putting another holder in its place would
  // not.
  Object.assign(shader.uniforms, uniforms)
  // The place is computed after `project_vertex`, when `transformed` is complete. It stays
  // undivided by w until the fragment shader, because a quotient taken at the corners would be
  // interpolated wrongly. `replace` needs the include line still in the text; without it nothing
  // is inserted.
  shader.vertexShader = `
uniform mat4 roomReflectionMatrix;
varying vec4 roomReflectionPlace;
${shader.vertexShader}`.replace(
    '#include <project_vertex>',
    `#include <project_vertex>
  roomReflectionPlace = roomReflectionMatrix * modelMatrix * vec4(transformed, 1.0);`,
  )
  // The mix has to come before `opaque_fragment`, which writes `outgoingLight` to the output. The
  // nine taps weigh 4/16 in the middle, 2/16 at the sides and 1/16 at the corners, 1 in all. One
  // blur step that covers 16 texels reads level 0.5 * log2(16) = 2, so the taps leave no texels
  // out between them.
  shader.fragmentShader = `
uniform sampler2D roomReflection;
uniform float roomReflectionStrength;
uniform float roomReflectionBlur;
uniform mat4 projectionMatrix;
varying vec4 roomReflectionPlace;
${shader.fragmentShader}`
    .replace(
      '#include <aomap_fragment>',
      `#include <aomap_fragment>
  if (roomReflectionStrength > 0.0) {
    // Beside the real room a grey one would lie on a coloured canvas like fog.
    reflectedLight.indirectSpecular *= diffuseColor.rgb;
    clearcoatSpecularIndirect *= diffuseColor.rgb;
  }`,
    )
    .replace(
      '#include <opaque_fragment>',
      `if (roomReflectionStrength > 0.0) {
    vec2 place = roomReflectionPlace.xy / roomReflectionPlace.w;
    // The same blur on the screen, however the picture lies on the ceiling.
    vec4 clip = projectionMatrix * vec4(-vViewPosition, 1.0);
    vec2 screen = 0.5 * clip.xy / clip.w;
    vec2 across = dFdx(place) / dFdx(screen.x) * roomReflectionBlur;
    vec2 upwards = dFdy(place) / dFdy(screen.y) * roomReflectionBlur;
    bool isInside = all(greaterThanEqual(place, vec2(0.0))) && all(lessThanEqual(place, vec2(1.0)));
    if (isInside && roomReflectionPlace.w > 0.0) {
      vec3 reflected = vec3(0.0);
      vec2 size = vec2(textureSize(roomReflection, 0));
      float pixels = abs(across.x * upwards.y - across.y * upwards.x) * size.x * size.y;
      float coarse = 0.5 * log2(max(1.0, pixels));
      for (int i = -1; i <= 1; i++) {
        for (int j = -1; j <= 1; j++) {
          vec2 tap = clamp(place + float(i) * across + float(j) * upwards, 0.0, 1.0);
          float weight = (i == 0 ? 2.0 : 1.0) * (j == 0 ? 2.0 : 1.0) / 16.0;
          vec3 seen = textureLod(roomReflection, tap, coarse).rgb;
          reflected += seen * seen * weight;
        }
      }
      // Squares are near enough to light for a blur.
      reflected = sRGBTransferEOTF(vec4(sqrt(reflected), 1.0)).rgb;
      // What a dark canvas mirrors is not swallowed by its colour: that is what black gloss is bought for.
      reflected *= max(diffuseColor.rgb, 0.3);
      outgoingLight = mix(outgoingLight, reflected, roomReflectionStrength);
    }
  }
  #include <opaque_fragment>`,
    )
}
