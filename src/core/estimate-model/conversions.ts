// How every normaliser reads a value of a payload. The payload is JSON from anywhere: nothing here
// may throw, and reading a clean value again must give the same value.

import { cutText, isObject } from '../unknown-values.ts'

declare const crypto: { randomUUID(): string }

const ENTITY_ID_PATTERN = /^[A-Za-z0-9_-]{1,60}$/

export function isMissing(value: unknown): value is null | undefined {
  return value === null || value === undefined
}

/** Not a number for objects, whose own "toString" field would make an ordinary conversion throw. */
export function numberOf(value: unknown): number {
  if (Array.isArray(value)) return numberOfList(value)
  if (isObject(value)) return Number.NaN
  return Number(value) + 0 // never a negative zero, which JSON cannot keep
}

export function roundedNumberOf(value: unknown): number {
  return Math.round(numberOf(value)) + 0
}

export function isIntegerWithin(value: number, min: number, max: number): boolean {
  return Number.isInteger(value) && value >= min && value <= max
}

export function hasText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}

export function textOf(value: unknown, limit: number): string {
  return typeof value === 'string' ? cutText(value.trim(), limit).trimEnd() : ''
}

export function entityIdOf(value: unknown): string {
  return typeof value === 'string' && ENTITY_ID_PATTERN.test(value) ? value : newUuid()
}

export function newUuid(): string {
  return crypto.randomUUID()
}

/** A list reads as its elements joined by commas; loops, since a payload may nest lists deeply. */
function numberOfList(list: unknown[]): number {
  let inner: unknown = list
  while (Array.isArray(inner)) {
    if (inner.length > 1) return Number.NaN
    inner = inner[0] ?? ''
  }
  return typeof inner === 'string' || typeof inner === 'number' ? numberOf(inner) : Number.NaN
}
