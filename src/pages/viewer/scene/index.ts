// The scene of the client's viewer: puts its parts together, draws when there is something new to see, and
// answers what the page may ask of it.

import { PerspectiveCamera } from 'three'
import { catalogWalkVolumes } from '../../../core/design-commands/index.ts'
import { createWalkSpace, furnitureInTheWay, type WalkSpace } from '../../../core/room-walk.ts'
import type { RoomVideo } from '../../../scene/room-video.ts'
import { createView, type Draw } from '../../../scene/view/index.ts'
import { showAsPlan } from '../../../scene/wall-fittings.ts'
import type { SceneEvents, ViewerScene } from '../scene-port.ts'
import { openedRoom } from '../state.ts'
import { buildArchitecture, buildDetails } from './architecture.ts'
import { createViewerCamera } from './camera.ts'
import { wireCameraInput } from './camera-input.ts'
import { type BuiltCeiling, buildCeiling } from './ceiling.ts'
import { createFrameNotes } from './frame-notes.ts'
import { createFurniture } from './furniture.ts'
import { createLighting } from './lighting.ts'
import { fadeTexture } from './pictures.ts'
import { createPlacements } from './placements.ts'
import { createReflections } from './reflections.ts'
import { drawSolid } from './solid-first.ts'
import { takeStill } from './stills.ts'
import { createTour } from './tour.ts'

/** How long the loop runs on after a touch or a change. */
const SETTLE_MS = 150
/** A stall must not make a walk jump. */
const LONGEST_STEP_S = 0.1
/** Nobody needs more frames of a slow walk, and an encoder can't use them. */
const TOUR_PACE_MS = { watched: 30, recorded: 45 }
const WAKE_EVENTS = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel', 'wheel']
const OTHER_WAKE_EVENTS = ['keydown', 'click', 'input', 'change']

export function startScene(container: HTMLElement, events: SceneEvents): ViewerScene {
  const room = openedRoom()
  const { context, release, session } = room
  const notes = createFrameNotes()
  const fade = fadeTexture()
  let ceiling: BuiltCeiling | null = null
  let walkSpace: WalkSpace = walkSpaceOf()
  let lastFrame = 0
  let recorder: Pick<RoomVideo, 'frame'> | null = null
  let mirrorsReady = Promise.resolve()

  const view = createView({
    container,
    maxPixelRatio: 1.7,
    camera: new PerspectiveCamera(68, 1, 0.03, 80),
    renderer: { powerPreference: 'high-performance' },
    afterFramesMs: SETTLE_MS,
    frame: drawFrame,
    onPause() {
      input.letGo()
      events.onHidden()
    },
    onRestored: restore,
  })
  const { invalidate, wake } = view
  view.listen(view.renderer.domElement, 'webglcontextlost', events.onLost)

  const lighting = createLighting(view, context.spec)
  const architecture = buildArchitecture(release)
  const furniture = createFurniture(context, view.retire)
  const placements = createPlacements({
    catalog: context.catalog,
    retire: view.retire,
    onArrival: renewShadows,
  })
  view.scene.add(architecture, buildDetails(release), furniture.group, placements.group)
  const reflections = createReflections(view, showLight)
  const camera = createViewerCamera(view, {
    walkSpace: () => walkSpace,
    onView() {
      openOrClose()
      view.arrive()
    },
    onTakeOver: () => tour.stop(),
    invalidate: wake,
  })
  const tour = createTour({
    view,
    camera,
    bounds: context.bounds,
    walkSpace: () => walkSpace,
    startClock() {
      lastFrame = performance.now()
      wake()
    },
    onChange: events.onTour,
  })
  const input = wireCameraInput({
    view,
    camera,
    invalidate,
    floor: () => architecture.children.filter(({ userData }) => userData.tag === 'floor'),
    handles: () => ceiling?.handles ?? [],
  })
  for (const event of [...WAKE_EVENTS, ...OTHER_WAKE_EVENTS])
    view.listen(document, event, wake, { capture: true, passive: true })

  showDesign()
  camera.setView('room')

  function drawFrame(draw: Draw): boolean {
    const isFirst = view.figures.frames === 0
    if (!isFirst) completeRoom()
    const now = performance.now()
    const pace = recorder ? TOUR_PACE_MS.recorded : TOUR_PACE_MS.watched
    if (tour.isPlaying() && now - lastFrame < pace) return true
    const seconds = Math.min(LONGEST_STEP_S, (now - lastFrame) / 1000)
    lastFrame = now
    const isTouring = tour.advance(seconds)
    const isMoving = camera.advance(seconds) || isTouring
    const isMirrorNew = !isFirst && reflections.refresh(camera.view(), !isMoving && view.isAtRest())
    // An encoder is handed each frame in the turn in which it is drawn.
    const isFilmed = recorder !== null && isTouring
    const isDrawn = isFirst ? drawSolid(view.scene, draw) : draw(isMirrorNew || isFilmed)
    if (!isDrawn) return isMoving
    if (isFirst) wake() // Draws again, with all that the first picture did not wait for.
    recorder?.frame(now)
    notes.drawn(view, reflections.count())
    return isMoving
  }

  /** The next ceiling is whole before the last one goes: what fails on the way is never seen. */
  function showDesign() {
    const { design } = session
    const pictures = { environment: view.scene.environment, fade }
    const next = buildCeiling(room, design, pictures)
    furniture.show(design.drop)
    placements.show(design.placements ?? [])
    reflections.drop()
    if (ceiling) view.retire(ceiling.group)
    ceiling = next
    view.scene.add(next.group)
    walkSpace = walkSpaceOf()
    showLight()
    openOrClose()
    camera.followRoom()
    mirrorsReady = reflections.build(next.canvases)
  }

  function completeRoom() {
    if (lighting.paintSky()) renewShadows()
  }

  /** Call it before a picture that somebody keeps: sky and mirrors belong to it. */
  function completePicture() {
    completeRoom()
    reflections.refresh(camera.view(), true)
  }

  function showLight() {
    if (ceiling) lighting.show(session.design, ceiling, { hasMirrors: reflections.count() > 0 })
    invalidate()
  }

  function renewShadows() {
    view.renderer.shadowMap.needsUpdate = true
    invalidate()
  }

  /** On the plan the room is open at the top, like a doll's house, and the lamps can be taken hold of. */
  function openOrClose() {
    const isInside = camera.isInside()
    showAsPlan(!isInside)
    if (!ceiling) return
    ceiling.lid.visible = isInside
    for (const handle of ceiling.handles) handle.visible = !isInside
    // From above the dark discs of the spots hide these rims, and each would be one more draw call.
    for (const body of ceiling.besideGlow) body.visible = isInside
  }

  function restore() {
    showDesign()
    events.onRestored()
  }

  function walkSpaceOf(): WalkSpace {
    const { extraBlocks, extraVolumes } = furnitureInTheWay(context.sceneObstacles)
    return createWalkSpace(context.spec, {
      getDrop: () => session.design.drop,
      extraBlocks,
      extraVolumes: [...extraVolumes, ...catalogWalkVolumes(session.design, context)],
    })
  }

  return {
    frame: wake,
    showDesign,
    showLight,
    showColor() {
      for (const { material } of ceiling?.canvases ?? []) material.color.set(session.design.color)
      showLight()
    },
    setView: camera.setView,
    setReflections(mode) {
      reflections.setMode(mode)
      mirrorsReady = reflections.build(ceiling?.canvases ?? [])
      showLight()
    },
    setActive: (isActive) => view.setActive(isActive),
    tour,
    canvas: view.renderer.domElement,
    setRecorder(begin) {
      view.keepPictures(begin !== null)
      recorder = begin?.(view.renderer.domElement) ?? null
    },
    get mirrorsReady() {
      return mirrorsReady
    },
    still(read) {
      completePicture()
      return takeStill(view, read)
    },
    async takePasses() {
      const { takePasses } = await import('./passes.ts')
      return takePasses(view, completePicture)
    },
    dispose() {
      reflections.drop()
      camera.dispose()
      view.dispose()
    },
  }
}
