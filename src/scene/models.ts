// The catalogue's 3D models: loaded once for each address, copied for each use. A load that fails is
// forgotten, so that whoever asks next tries again.

import { type Material, Mesh, MeshStandardMaterial, type Object3D, Texture } from 'three'
import { shareProgram } from './lit-material.ts'

interface Options {
  read?(address: string): Promise<Object3D>
  /** Without it a slow network is waited for. */
  timeLimitMs?: number
}

const TEXT = {
  tooSlow: 'Загрузка 3D-модели светильника заняла слишком много времени.',
}

export function createModels({ read = readModelFile, timeLimitMs }: Options = {}) {
  const loads = new Map<string, Promise<Object3D>>()

  /** The page's one original: never put it into a room, take a `copyModel` of it. */
  async function load(address: string): Promise<Object3D> {
    const loading = loads.get(address) ?? withinTime(read(address), timeLimitMs)
    loads.set(address, loading)
    try {
      return await loading
    } catch (error) {
      // Somebody who waited for the same load may have begun a new one already.
      if (loads.get(address) === loading) loads.delete(address)
      throw error
    }
  }

  return { load }
}

async function readModelFile(address: string): Promise<Object3D> {
  const { GLTFLoader } = await import('three/addons/loaders/GLTFLoader.js')
  const { scene } = await new GLTFLoader().loadAsync(address)
  return scene
}

async function withinTime<Value>(work: Promise<Value>, limitMs?: number): Promise<Value> {
  if (limitMs === undefined) return work
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(TEXT.tooSlow)), limitMs)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}

/** Freeing the copy leaves the original whole. The copied pictures share their pixels with it. */
export function copyModel(model: Object3D): Object3D {
  const copy = model.clone(true)
  copy.traverse((node) => {
    if (!(node instanceof Mesh)) return
    node.geometry = node.geometry.clone()
    node.material = Array.isArray(node.material)
      ? node.material.map(copyMaterial)
      : copyMaterial(node.material)
  })
  return copy
}

function copyMaterial(material: Material): Material {
  const copy = material.clone()
  const pictures = Object.entries(copy).filter(([, value]) => value instanceof Texture)
  Object.assign(
    copy,
    Object.fromEntries(pictures.map(([name, picture]) => [name, (picture as Texture).clone()])),
  )
  // A material with a relief or the like needs a program of its own anyway.
  const isPlain = pictures.every(([name]) => name === 'map')
  return isPlain && copy instanceof MeshStandardMaterial ? shareProgram(copy) : copy
}
