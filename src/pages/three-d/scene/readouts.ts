// The panels' sliders and numbers that tell where the camera is and how wide it looks.

import { byId } from '../../../widgets/dom.ts'

const TEXT = {
  fov: (degrees: number) => `${degrees}°`,
  height: (metres: number) => `${metres.toFixed(2)} м`,
  walkHeight: (metres: number) => `${metres.toFixed(2).replace('.', ',')} м`,
}

/**
 * Whole degrees go to both the slider and its label, so 43.6 shows as 44 in each. The range is set
 * before the value, because a range input clamps a value to the limits it has at that moment.
 */
export function showFov(degrees: number, { min, max }: { min: number; max: number }) {
  const slider = byId<HTMLInputElement>('photo-camera-fov')
  const shown = Math.round(degrees)
  Object.assign(slider, { min: String(min), max: String(max), value: String(shown) })
  byId('photo-camera-fov-value').textContent = TEXT.fov(shown)
}

export function showHeight(metres: number, highest: number) {
  // Rounded to centimetres once, so that both panels agree: 1.604 puts 1.6 on the sliders, "1,60
  // м" in one label and "1.60 м" in the other.
  const height = Number(metres.toFixed(2))
  const walk = byId<HTMLInputElement>('walk-height')
  Object.assign(walk, { max: String(highest), value: String(height) })
  byId('walk-height-value').textContent = TEXT.walkHeight(height)
  byId<HTMLInputElement>('photo-camera-height').value = String(height)
  byId('photo-camera-height-value').textContent = TEXT.height(height)
}
