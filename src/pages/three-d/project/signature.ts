// A design as it is sent and compared: by what the service stores of it, whatever else the page knows.

import { normaliseFixturePositions, sentContour } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign, ReferencePhoto } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import { settled } from './settled.ts'
import { type Answered, readStored } from './stored-parts.ts'
import { readDesign, withUnknown } from './unknown-settings.ts'

/** Members in their fixed order, a drawn contour to the centimetre. */
export const bodyOf = (design: Readonly<ProjectDesign>): ProjectDesign =>
  withUnknown(
    {
      name: design.name.trim(),
      fixtureId: design.fixtureId,
      contour: sentContour(design.contour),
      height: design.height,
      material: design.material,
      interior: design.interior,
      spots: design.spots,
      fixturePositions: normaliseFixturePositions(design.fixturePositions),
      led: design.led,
      lightLines: design.lightLines,
      profileStyle: design.profileStyle,
      curtainNiche: design.curtainNiche,
      openingCoverings: design.openingCoverings,
      openings: design.openings,
      obstacles: design.obstacles,
      photoAlignments: design.photoAlignments,
      protectionMasks: design.protectionMasks,
    },
    design,
  )

/** Each design is written out once, however often somebody asks whether it is saved. */
const signatures = new WeakMap<Readonly<ProjectDesign>, string>()

export function signatureOf(design: Readonly<ProjectDesign>): string {
  const signature = signatures.get(design) ?? JSON.stringify(bodyOf(design))
  signatures.set(design, signature)
  return signature
}

/** Cameras and regions go together with their photo; nobody has edited them then. */
function signatureOn(photos: readonly ReferencePhoto[], design: Readonly<ProjectDesign>): string {
  const isThere = ({ sourceFilename }: { sourceFilename: string }) =>
    photos.some(({ filename }) => filename === sourceFilename)
  return signatureOf({
    ...design,
    photoAlignments: design.photoAlignments.filter(isThere),
    protectionMasks: design.protectionMasks.filter(isThere),
  })
}

/** The answer tells whether a project of the service has this design. */
export function designTest(project: Answered): (design: Readonly<ProjectDesign> | null) => boolean {
  const { value } = readDesign(project)
  if (!value) return () => false
  const { referencePhotos } = readStored(project)
  const stored = signatureOn(referencePhotos, settled(value))
  return (design) => design !== null && signatureOn(referencePhotos, design) === stored
}

/** The body of a save; photos go along as the service gave them. */
export function projectPayload(design: Readonly<ProjectDesign> = state.design) {
  const { photoAlignments, protectionMasks, ...rest } = bodyOf(design)
  return {
    ...rest,
    referencePhotos: state.stored.referencePhotos,
    photoAlignments,
    protectionMasks,
  }
}
