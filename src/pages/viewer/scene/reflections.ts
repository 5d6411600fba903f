// The room in its satin or glossy ceiling. The mirrors come in a chunk of their own, since most ceilings are
// matte; whatever fails, the room stays open without them.

import type { CeilingReflections, ReflectionMode } from '../../../scene/room-reflection/index.ts'
import type { View } from '../../../scene/view/index.ts'
import { byId } from '../../../widgets/dom.ts'
import type { ViewName } from '../scene-port.ts'
import { openedRoom } from '../state.ts'
import type { Canvas } from './ceiling.ts'

const TEXT = {
  unavailable: 'Отражения недоступны. Можно продолжить прогулку и выбор потолка.',
  off: 'Отражения выключены. Прогулка и выбор потолка доступны.',
}

type Mirrors = typeof import('../../../scene/room-reflection/index.ts')

/** `onChange`: the mirrors have come, or failed. */
export function createReflections(
  { renderer, scene, camera, changes }: View,
  onChange: () => void,
) {
  let library: Promise<Mirrors> | undefined
  let reflections: CeilingReflections | null = null
  let mode: ReflectionMode = 'auto'
  /** Counts the builds: only the newest one may touch the ceiling. */
  let epoch = 0

  function drop() {
    epoch += 1
    reflections?.dispose()
    reflections = null
  }

  async function build(canvases: readonly Canvas[]): Promise<void> {
    drop()
    const own = epoch
    const { finish } = openedRoom().session.design
    byId('reflection-field').hidden = finish === 'matte'
    byId('reflection-note').textContent = ''
    if (finish === 'matte' || mode === 'off') return
    try {
      library ??= import('../../../scene/room-reflection/index.ts')
      const { createCeilingReflections, reflectionSettings } = await library
      if (own !== epoch) return
      const isCompact = matchMedia('(max-width: 760px)').matches
      const settings = reflectionSettings(finish, mode, isCompact)
      if (!settings) return
      const options = { meshes: canvases, renderer, scene, camera, settings }
      reflections = createCeilingReflections(options)
      onChange()
    } catch (error) {
      if (own !== epoch) return
      drop()
      byId('reflection-note').textContent = TEXT.unavailable
      console.warn('Ceiling reflection unavailable', error)
      onChange()
    }
  }

  return {
    build,
    drop,
    setMode(next: ReflectionMode) {
      mode = next
    },
    /** Call it before each frame; `force`: the view has come to rest. Answers whether the ceiling looks different. */
    refresh(view: ViewName, force: boolean): boolean {
      try {
        const options = { force, revision: changes(), view }
        return reflections?.update(performance.now(), options) ?? false
      } catch (error) {
        drop()
        byId('reflection-note').textContent = TEXT.off
        console.warn('Ceiling reflection disabled', error)
        onChange()
        return true
      }
    },
    count: () => reflections?.count ?? 0,
  }
}
