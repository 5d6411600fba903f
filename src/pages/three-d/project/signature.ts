// A design as it is sent and compared: by what the service stores of it, whatever else the page knows.

import type { RoomSpec } from '../../../core/room-spec/types.ts'
import { normaliseFixturePositions, sentContour } from '../../../core/three-d-project/index.ts'
import type { ProjectDesign, ReferencePhoto } from '../../../core/three-d-project/types.ts'
import { state } from '../state.ts'
import { settled } from './settled.ts'
import { type Answered, readStored } from './stored-parts.ts'
import { readDesign, withUnknown } from './unknown-settings.ts'

/** The design as a save sends it: members in their fixed order, a drawn contour to the centimetre. */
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

/**
 * What somebody has edited in the design. Cameras and regions go together with their photo; and a service may name the
 * windows of a measured room anew in each answer, so that only their places in the list tell them apart. Clicks on
 * their corners may be lost with the names: whoever has clicked others has got another camera, too.
 */
function editsIn(
  design: Readonly<ProjectDesign>,
  photos: readonly ReferencePhoto[],
  { openings }: Pick<ProjectDesign, 'openings'> | RoomSpec = design,
): string {
  const isThere = ({ sourceFilename }: { sourceFilename: string }) =>
    photos.some(({ filename }) => filename === sourceFilename)
  const body = bodyOf(design)
  return JSON.stringify({
    ...body,
    openings: body.openings.map(({ id: _, sourceId: __, ...opening }) => opening),
    openingCoverings: body.openingCoverings.map(({ openingId, ...covering }) => ({
      ...covering,
      place: openings.findIndex(({ id }) => id === openingId),
    })),
    photoAlignments: body.photoAlignments
      .filter(isThere)
      .map(({ referencePoints: _, ...alignment }) => alignment),
    protectionMasks: body.protectionMasks.filter(isThere),
  })
}

/**
 * Whether a project of the service has this design, which was made in `room`: undefined, where nobody measured it. What
 * `settle` changes in the stored design, such as the places of lamps, is no difference.
 */
export function designTest(
  project: Answered,
  settle = settled,
): (design: Readonly<ProjectDesign> | null, room: RoomSpec | undefined) => boolean {
  const { value } = readDesign(project)
  if (!value) return () => false
  const { referencePhotos, roomSpec } = readStored(project)
  const stored = editsIn(settle(value, { roomSpec }), referencePhotos, roomSpec)
  return (design, room) => design !== null && editsIn(design, referencePhotos, room) === stored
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
