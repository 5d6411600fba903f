// How bright light becomes a colour on the screen. One shader of each material serves the screen and the mirrors:
// compiling another one for each would keep a phone busy for seconds, while somebody looks at the room.

import {
  CustomToneMapping,
  ShaderChunk,
  SRGBColorSpace,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from 'three'

/** The function that the 3D library leaves open for a film of one's own. */
const NO_FILM = 'vec3 CustomToneMapping( vec3 color ) { return color; }'
/** The mirrors are drawn without exposure: their light stays as it is. */
const FILM = `vec3 CustomToneMapping( vec3 color ) {
  return toneMappingExposure > 0.0 ? ACESFilmicToneMapping( color ) : color;
}`

export function loadFilm(renderer: WebGLRenderer) {
  ShaderChunk.tonemapping_pars_fragment = ShaderChunk.tonemapping_pars_fragment.replace(
    NO_FILM,
    FILM,
  )
  renderer.toneMapping = CustomToneMapping
}

/**
 * Lets the target take the shaders of the screen, and so its way of writing colours. The library does that only for the
 * pictures of a headset, which it knows by this mark.
 */
export function drawnLikeScreen(target: WebGLRenderTarget) {
  target.texture.colorSpace = SRGBColorSpace
  Object.assign(target, { isXRRenderTarget: true })
}
