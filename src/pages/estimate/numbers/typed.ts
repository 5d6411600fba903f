// What was typed where a number belongs. As long as the estimate has the number that was made of it, the field
// keeps this text, also when its card is built anew: whoever has come to "21," goes on with "5". What could not
// be taken as it stands is marked until it is mended, also when the estimate is opened again, and so is what may
// be half a number, since the page ended while it was typed. Until then the total is no final one.

import type { EstimateDraft, EstimateRoom } from '../../../core/estimate-model/types.ts'
import { addErrorNote, markInvalid } from '../../../widgets/parts.ts'
import { edited } from '../edits.ts'
import { isRoomIncluded } from '../facts.ts'
import {
  keepUnreadNumbers,
  type TypedNumber,
  type UnreadNumbers,
  unreadNumbersOf,
} from '../saving/copies.ts'
import { keepsDocument, state } from '../state.ts'
import {
  NO_NUMBER,
  type NumberPlace,
  numbersIn,
  orderNumbersIn,
  pricedNumbersIn,
} from './places.ts'

const TEXT = {
  halfTyped: 'Число, возможно, не дописано — проверьте его.',
}

/** A number that was left alone for so long, in sight, counts as wholly typed. */
const REST_MS = 3000

/** What was typed into the open document, by the names of the numbers' places. */
let typed = new Map<string, TypedNumber>()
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
  for (const [name, note] of numbers)
    typed.set(name, isHalfTyped(note) ? { ...note, isUnfinished: true } : note)
}

const isHalfTyped = ({ reason }: TypedNumber) => reason === TEXT.halfTyped

function noteAt({ name, value }: NumberPlace): TypedNumber | undefined {
  const note = notes().get(name)
  if (!note?.isUnfinished) return note?.value === value ? note : undefined
  // Any letter typed before the page ended may have been the last one to be stored.
  if (note.value === value && !isHalfTyped(note)) return note
  return value === NO_NUMBER ? undefined : { ...note, value, reason: TEXT.halfTyped }
}

/** Why the number in this place is not to be relied on; undefined: there is nothing against it. */
export const faultAt = (place: NumberPlace): string | undefined =>
  noteAt(place)?.reason ?? undefined

// --- Typing

/** Call it once the estimate has taken what it could of the text. One with a `reason` against it is marked. */
export function noteTyped(place: NumberPlace, field: HTMLInputElement, reason: string | null) {
  remember(place, field, reason)
  mark(field, faultAt(place) !== undefined)
}

/** As noteTyped, for a field that tells by itself what is wrong with its text. */
export function noteLength(place: NumberPlace, field: HTMLInputElement) {
  const wasInDoubt = faultAt(place) !== undefined
  remember(place, field, null)
  showDoubt(place, field)
  const isInDoubt = faultAt(place) !== undefined
  if (isInDoubt !== wasInDoubt) edited('doubt') // The total was counted before the doubt was known.
}

function remember({ name, value }: NumberPlace, field: HTMLInputElement, fault: string | null) {
  const before = notes().get(name)
  const isTyping = field === document.activeElement
  const note: TypedNumber = { text: field.value, value, reason: fault }
  if (isTyping && before?.beginnings) {
    note.beginnings = before.beginnings
    if (isRestOfNumber(note)) note.reason ??= TEXT.halfTyped
  }
  notes().set(name, note)
  if (isTyping) goOnTyping(name, field)
  if (isTyping || note.reason !== null || before?.reason) keepUnread()
}

/** Whether "00" has replaced a marked "15", which it was meant to complete: a press selects the whole number. */
function isRestOfNumber({ text, value, beginnings }: TypedNumber): boolean {
  const digits = digitsOf(text)
  if (!beginnings || !digits || value === NO_NUMBER) return false
  return !beginnings.some((beginning) => digits.startsWith(beginning))
}

const digitsOf = (text: string) => text.replace(/\D/g, '')

/** Keeps the doubtful numbers for the next opening. A new estimate has a place for them once it is stored. */
export function keepUnread() {
  keepUnreadNumbers(state.id, unreadNumbers())
}

/** The doubtful numbers as they are to be judged when the page ends now: the one being typed may be half a number. */
export function unreadNumbers(): UnreadNumbers {
  return [...notes()].flatMap(([name, note]) => {
    if (name !== begun) return note.reason === null ? [] : [[name, note]]
    return [[name, { ...note, reason: note.reason ?? TEXT.halfTyped, isUnfinished: true }]]
  })
}

// --- From the first letter until the number is whole

let begun: string | null = null
/** The fields that somebody has yet to leave, by the names of their places. */
const fields = new Map<string, HTMLInputElement>()
let rest: ReturnType<typeof setTimeout> | undefined

function goOnTyping(name: string, field: HTMLInputElement) {
  if (begun !== name) takeAsWhole(begun) // The next field's keys may come before this one's `blur` is heard of.
  begun = name
  awaitLeaving(name, field)
  awaitRest()
  document.addEventListener('visibilitychange', awaitRest)
}

/** The time runs only while the page is in sight: otherwise nobody looks at the number. */
function awaitRest() {
  clearTimeout(rest)
  if (begun !== null && !document.hidden) rest = setTimeout(() => takeAsWhole(begun), REST_MS)
}

function awaitLeaving(name: string, field: HTMLInputElement) {
  fields.set(name, field)
  field.addEventListener('blur', leave)
}

/** Not every `blur` is a leaving: an app goes out of sight, or a card that is built anew gives the focus back. */
function leave({ target }: Event) {
  const [name] = [...fields].find(([, field]) => field === target) ?? []
  if (name === undefined) return
  setTimeout(() => {
    if (document.hidden || document.activeElement === fields.get(name)) return
    const note = notes().get(name)
    if (!note || !isRestOfNumber(note)) return takeAsWhole(name)
    // Who comes back to a marked number and leaves it once more vouches for it.
    delete note.beginnings
    if (begun === name) begun = null
  })
}

/** Call it when the page takes the focus out of a field: half a number may stand there, as when the page ends. */
export function interruptTyping() {
  const half = unreadNumbers().filter(([name, { text }]) => name === begun && text.trim())
  for (const [name] of half) fields.delete(name)
  begun = null
  takeUnread(half)
}

function takeAsWhole(name: string | null) {
  if (name === null) return
  const note = notes().get(name)
  const field = fields.get(name)
  if (!note || !field || isRestOfNumber(note)) return
  fields.delete(name)
  if (begun === name) begun = null
  delete note.beginnings
  const isMarked = isHalfTyped(note)
  if (isMarked) notes().delete(name)
  keepUnread()
  if (state.hasUnsaved) edited('aside')
  if (isMarked) withdrawMark(field)
}

/** Somebody has seen the marked number, and typed nothing else: it counts as whole. */
function withdrawMark(field: HTMLInputElement) {
  mark(field, false)
  showReason(field)
  field.dispatchEvent(new Event('number-accepted', { bubbles: true }))
  edited('doubt')
}

// --- Showing

/** Ties the mark to the number that is shown now: a number that changes without typing loses it. */
function bindNote(place: NumberPlace, field: HTMLInputElement) {
  const { name, value } = place
  if (!notes().get(name)?.isUnfinished) return
  const note = noteAt(place)
  if (!note) notes().delete(name)
  if (!note || !isHalfTyped(note)) return
  const text = field.value
  const beginnings = [...(note.beginnings ?? []), digitsOf(note.text), digitsOf(text)]
  notes().set(name, { text, value, reason: note.reason, beginnings })
}

/** Call it after a field was filled from the document: it gets back the text that was typed there. */
export function showTyped(place: NumberPlace, field: HTMLInputElement) {
  bindNote(place, field)
  const note = noteAt(place)
  if (note) field.value = note.text
  mark(field, Boolean(note?.reason))
  if (isAwaited(place)) awaitLeaving(place.name, field)
}

/** As showTyped, for a length: its field keeps the document's text, since the unit may have changed. */
export function showDoubt(place: NumberPlace, field: HTMLInputElement) {
  bindNote(place, field)
  const fault = faultAt(place)
  if (isAwaited(place)) awaitLeaving(place.name, field)
  if (Boolean(fault) === reasons.has(field)) return
  mark(field, Boolean(fault))
  showReason(field, fault)
}

/** The reasons shown at fields that have no line of their own for them. */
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

/** A copied room has the same doubtful numbers: a 0, say, in place of a text that could not be read. */
export function copyTyped(source: EstimateRoom, copy: EstimateRoom) {
  takeUnread(unreadInCopy(numbersIn(source), numbersIn(copy)))
}

/** The source's doubtful numbers, by the names that they have in the copy. */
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
export function unreadOnceWhole() {
  takeAsWhole(begun)
  return unreadNumbers()
}

/** Adds the doubtful numbers of input that goes on in the open estimate. */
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
  [...notes().values()].some(({ reason }) => reason) && rooms.flatMap(pricedNumbersIn).some(faultAt)
