// What was typed where a number belongs. As long as the estimate has the number that was made of it, the field
// keeps this text, also when its card is built anew: whoever has come to "21," goes on with "5". What could not
// be taken as it stands is marked until it is mended, also when the estimate is opened again, and so is what may
// be half a number, since the page ended while it was typed. Until then the total is no final one.

import type { EstimateDraft, EstimateRoom } from '../../core/estimate-model/types.ts'
import { addErrorNote, markInvalid } from '../../widgets/parts.ts'
import { isRoomIncluded } from './facts.ts'
import {
  NO_NUMBER,
  type NumberPlace,
  numbersIn,
  orderNumbersIn,
  pricedNumbersIn,
} from './number-places.ts'
import { operations } from './operations.ts'
import {
  keepUnreadNumbers,
  type TypedNumber,
  type UnreadNumbers,
  unreadNumbersOf,
} from './saving/copies.ts'
import { keepsDocument, state } from './state.ts'

const TEXT = {
  halfTyped: 'Число, возможно, не дописано — проверьте его.',
}

/** Whoever looks at a number for so long without typing on has written all of it. */
const REST_MS = 3000

/**
 * By the names of their places, the last one first. While a number is being typed there is one for each letter,
 * since the estimate may be stored after any of them.
 */
let typed = new Map<string, TypedNumber[]>()
let isOfOpenDocument = () => false

function notes() {
  if (!isOfOpenDocument()) {
    typed = new Map()
    begun = null
    clearTimeout(rest)
    fields.clear()
    addNotes(unreadNumbersOf(state.id))
  }
  isOfOpenDocument = keepsDocument()
  return typed
}

function addNotes(numbers: UnreadNumbers) {
  for (const [name, note] of numbers) typed.set(name, [...(typed.get(name) ?? []), note])
}

const noteAt = ({ name, value }: NumberPlace): TypedNumber | undefined =>
  notes()
    .get(name)
    ?.find((note) => note.value === value)

/** Why the number in this place is not to be relied on; undefined: there is nothing against it. */
export const faultAt = (place: NumberPlace): string | undefined =>
  noteAt(place)?.reason ?? undefined

// --- Typing

/** Once the estimate has taken what it could. A text with a `reason` against it is marked. */
export function noteTyped(place: NumberPlace, field: HTMLInputElement, reason: string | null) {
  remember(place, field, reason)
  mark(field, reason !== null)
}

/** For a field that tells by itself what is wrong with its text. */
export function noteLength(place: NumberPlace, field: HTMLInputElement) {
  const wasInDoubt = faultAt(place) !== undefined
  remember(place, field, null)
  showDoubt(place, field)
  if (wasInDoubt) operations.recomputeAndRender() // The total was counted before.
}

function remember({ name, value }: NumberPlace, field: HTMLInputElement, reason: string | null) {
  const before = notes().get(name) ?? []
  const isTyping = field === document.activeElement
  const letters = begun === name ? before : lettersBefore(before, field)
  const earlier = isTyping ? letters.filter((note) => note.value !== value) : []
  notes().set(name, [{ text: field.value, value, reason }, ...earlier])
  if (isTyping) goOnTyping(name, field)
  if (isTyping || reason !== null || before.some((note) => note.reason)) keepUnread()
}

/** The estimate may not have been stored since: then the former number stands where another one was meant. */
function lettersBefore(before: TypedNumber[], field: HTMLInputElement): TypedNumber[] {
  const former = shown.get(field)
  return [...new Set([...before.filter(isHalfTyped), ...(former ? [former] : [])])]
}

const isHalfTyped = ({ reason }: TypedNumber) => reason === TEXT.halfTyped

/** For the next opening. A new estimate has a place for them once it is stored. */
export function keepUnread() {
  keepUnreadNumbers(state.id, unreadNumbers())
}

/** As they are to be judged when the page ends now. */
export function unreadNumbers(): UnreadNumbers {
  const reasonOf = (name: string, { reason, value }: TypedNumber) =>
    reason ?? (name === begun && value !== NO_NUMBER ? TEXT.halfTyped : null)
  return [...notes()].flatMap(([name, all]) =>
    all
      .map((note): UnreadNumbers[0] => [name, { ...note, reason: reasonOf(name, note) }])
      .filter(([, { reason }]) => reason !== null),
  )
}

// --- From the first letter until the number is whole

let begun: string | null = null
/** The fields that somebody has yet to leave, by the names of their places. */
const fields = new Map<string, HTMLInputElement>()
let rest: ReturnType<typeof setTimeout> | undefined

function goOnTyping(name: string, field: HTMLInputElement) {
  if (begun !== null && begun !== name) takeAsWhole(begun) // Keys may come before its leaving is heard of.
  begun = name
  awaitLeaving(name, field)
  awaitRest()
  document.addEventListener('visibilitychange', awaitRest)
}

/** Out of sight nobody looks at the number. */
function awaitRest() {
  clearTimeout(rest)
  if (begun !== null && !document.hidden) rest = setTimeout(takeAsWhole, REST_MS, begun)
}

function awaitLeaving(name: string, field: HTMLInputElement) {
  fields.set(name, field)
  field.addEventListener('blur', leave)
}

/** An app that goes out of sight leaves no field, nor does a card that is built anew: it gives the focus back. */
function leave({ target }: Event) {
  const [name] = [...fields].find(([, field]) => field === target) ?? []
  if (name === undefined) return
  setTimeout(() => {
    if (!document.hidden && document.activeElement !== fields.get(name)) takeAsWhole(name)
  })
}

function takeAsWhole(name: string) {
  const [last] = notes().get(name) ?? []
  const field = fields.get(name)
  if (!last || !field) return
  fields.delete(name)
  const isMarked = begun !== name
  if (isMarked) notes().delete(name)
  else {
    notes().set(name, [last])
    if (last.value !== NO_NUMBER) shown.set(field, last) // A refused text leaves the former number there.
    begun = null
  }
  keepUnread()
  if (state.hasUnsaved) operations.keepLocalDraft()
  if (isMarked) withdrawMark(field)
}

/** It was there since the estimate was opened; somebody has seen it, and typed nothing else. */
function withdrawMark(field: HTMLInputElement) {
  mark(field, false)
  showReason(field)
  field.dispatchEvent(new Event('number-accepted', { bubbles: true }))
  operations.recomputeAndRender()
}

// --- Showing

/** The number of each field while nobody types there. */
const shown = new WeakMap<HTMLInputElement, TypedNumber>()

function rememberShown(place: NumberPlace, field: HTMLInputElement) {
  const { value } = place
  shown.set(field, noteAt(place) ?? { text: field.value, value, reason: null })
}

/** After a field was filled from the document. */
export function showTyped(place: NumberPlace, field: HTMLInputElement) {
  const note = noteAt(place)
  if (note) field.value = note.text
  rememberShown(place, field)
  mark(field, Boolean(note?.reason))
  if (isAwaited(place)) awaitLeaving(place.name, field)
}

/** The same of a length, which its field writes in the unit of the day. */
export function showDoubt(place: NumberPlace, field: HTMLInputElement) {
  const fault = faultAt(place)
  if (field !== document.activeElement) rememberShown(place, field)
  if (isAwaited(place)) awaitLeaving(place.name, field)
  if (Boolean(fault) === reasons.has(field)) return
  mark(field, Boolean(fault))
  showReason(field, fault)
}

/** Of fields that have no line of their own for it. */
const reasons = new WeakMap<HTMLInputElement, HTMLElement>()

function showReason(field: HTMLInputElement, reason?: string) {
  reasons.get(field)?.remove()
  reasons.delete(field)
  const place = field.closest('.estimate-dim-row') ?? field
  if (reason) reasons.set(field, addErrorNote(place, reason).note)
}

const isAwaited = (place: NumberPlace) => place.name === begun || faultAt(place) === TEXT.halfTyped

/** A field without a mark is left alone: an attribute that is set makes the browser style it anew. */
function mark(field: HTMLInputElement, isInvalid: boolean) {
  if (isInvalid || field.ariaInvalid) markInvalid(field, isInvalid)
}

// --- Copies

/** A copied room has the same 0 in place of what was typed, and no better reason for it. */
export function copyTyped(source: EstimateRoom, copy: EstimateRoom) {
  takeUnread(unreadInCopy(numbersIn(source), numbersIn(copy)))
}

/** A copy calls the same numbers otherwise. */
export function unreadInCopy(
  source: readonly NumberPlace[],
  copy: readonly NumberPlace[],
  unread = unreadOnceWhole(),
): UnreadNumbers {
  const names = new Map(source.map(({ name }, index) => [name, copy[index]?.name]))
  return unread.flatMap(([name, note]) => {
    const newName = names.get(name)
    return newName === undefined ? [] : [[newName, note]]
  })
}

/** Whoever copies a number has written all of it, even where a pressed button leaves the focus in its field. */
function unreadOnceWhole() {
  if (begun !== null) takeAsWhole(begun)
  return unreadNumbers()
}

/** They come with input that goes on in the open estimate. */
export function takeUnread(numbers: UnreadNumbers = []) {
  for (const [name] of numbers) notes().delete(name)
  addNotes(numbers)
  keepUnread()
}

// --- The total

/** Whether a number that counts in the total was not taken as it was meant. */
export const hasUnreadNumber = (draft: EstimateDraft): boolean =>
  hasUnreadNumberIn(draft.rooms.filter(isRoomIncluded)) || orderNumbersIn(draft).some(faultAt)

/** Asked at every key press: mostly there is none at all. */
export const hasUnreadNumberIn = (rooms: readonly EstimateRoom[]): boolean =>
  [...notes().values()].flat().some(({ reason }) => reason) &&
  rooms.flatMap(pricedNumbersIn).some(faultAt)
