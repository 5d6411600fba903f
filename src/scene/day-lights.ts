// The light of an ordinary day, in which a room is measured and furnished.

import { DirectionalLight, HemisphereLight, type Light } from 'three'

export function dayLights(): Light[] {
  const sun = new DirectionalLight('#fffaf2', 2.15)
  const fill = new DirectionalLight('#dce9ff', 0.55)
  sun.position.set(4, 7, 5)
  fill.position.set(-5, 4, -3)
  return [new HemisphereLight('#ffffff', '#718095', 1.65), sun, fill]
}
