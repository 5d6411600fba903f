// Names of a contour's vertices. An id stays with its vertex for ever, since seams and cut-outs refer
// to it; the letters on screen follow the present order and are never stored.

import { vertexAt } from './contour.ts'
import type { ContourVertex } from './types.ts'

/** The form of new ids; stored estimates may hold any other short text. */
export const VERTEX_ID_PATTERN = /^[A-Za-z0-9_-]{1,20}$/
export const MAX_VERTEX_ID_LENGTH = 20
const ID_ALPHABET = '0123456789abcdefghijklmnopqrstuvwxyz'

declare const crypto: { getRandomValues(bytes: Uint8Array): Uint8Array }

/** A … Z, AA, AB and so on. */
export function vertexLabel(index: number): string {
  let label = ''
  for (let rest = index; rest >= 0; rest = Math.floor(rest / 26) - 1)
    label = String.fromCharCode(65 + (rest % 26)) + label
  return label
}

export function edgeLabel(index: number, vertexCount: number): string {
  return vertexLabel(index) + vertexLabel((index + 1) % vertexCount)
}

/** Random, not counted: a counter would hand a deleted vertex's id and references to a new one. */
export function newVertexId(vertices: readonly { id?: string }[], prefix = 'v'): string {
  return unusedId(new Set(vertices.map((vertex) => vertex.id)), prefix)
}

export function uniqueIdPrefix(vertices: readonly { id?: string }[], base = 'v'): string {
  let prefix: string
  do prefix = `${base}${randomToken(6)}_`
  while (vertices.some((vertex) => (vertex.id ?? '').startsWith(prefix)))
  return prefix
}

export function ensureVertexIds<Vertex extends object>(
  vertices: readonly Vertex[],
): (Vertex & { id: string })[] {
  const ids = vertices.map(storedId)
  const used = new Set(ids)
  const owned = new Set<string>()
  return vertices.map((vertex, index) => {
    const id = ids[index]
    if (id && !owned.has(id)) {
      owned.add(id)
      return { ...vertex, id }
    }
    const label = vertexLabel(index)
    const freshId = used.has(label) ? unusedId(used, 'v') : label
    used.add(freshId)
    return { ...vertex, id: freshId }
  })
}

export function vertexIndexById(vertices: readonly ContourVertex[], id: unknown): number {
  return vertices.findIndex((vertex) => vertex.id === id)
}

/** True when only the old letter names of the same contour were replaced by lasting ids. */
export function isLegacyLetterRename(
  before: readonly ContourVertex[] | null | undefined,
  after: readonly ContourVertex[] | null | undefined,
): boolean {
  if (!Array.isArray(before) || !Array.isArray(after) || before.length !== after.length)
    return false
  return before.every((vertex, index) => {
    const renamed = vertexAt(after, index)
    const samePlace = vertex.xMm === renamed.xMm && vertex.yMm === renamed.yMm
    return samePlace && vertex.id === vertexLabel(index)
  })
}

function unusedId(used: ReadonlySet<string | undefined>, prefix: string): string {
  let id: string
  do id = prefix + randomToken()
  while (used.has(id))
  return id
}

function randomToken(length = 8): string {
  const bytes = crypto.getRandomValues(new Uint8Array(length))
  return Array.from(bytes, (byte) => ID_ALPHABET.charAt(byte % ID_ALPHABET.length)).join('')
}

function storedId(vertex: { id?: unknown } | null): string | undefined {
  const id = vertex?.id
  return typeof id === 'string' && id !== '' ? id.slice(0, MAX_VERTEX_ID_LENGTH) : undefined
}
