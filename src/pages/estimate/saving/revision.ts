// The one door for the open estimate's version. Saves raise it, and so does every photo and picture that
// reaches the service beside them; nobody waits for anybody. What the page was given and what it has sent since
// tells whose a difference is.

import type { EstimateDraft } from '../../../core/estimate-model/types.ts'
import type {
  RoomWithAttachments,
  SourceResult,
  StoredEstimate,
} from '../../../data/data-source/contract.ts'
import { draftFrom, followUnknownFields } from '../../../data/document-fields.ts'
import { heardLately, isStillSure } from '../../../data/lately.ts'
import { authHeaders } from '../session.ts'
import { openDraft, state } from '../state.ts'
import type { LocalDraftCopy } from './copies.ts'
import { ABSENT, pieceMarks } from './line-marks.ts'
import { CURRENCY, differences, marksOf } from './part-marks.ts'

/** For each part or line, the marks of everything that the store may have there. */
type FormerMarks = Map<string, Set<string>>
type Marks = ReadonlyMap<string, string>

/** What this page was given last, and what each of its requests has sent since. */
interface Known {
  parts: FormerMarks
  pieces: FormerMarks
}

/** Null: nobody knows what the open document was made from. */
let known: Known | null = null
/** The mark of a part that was changed here, nobody knows from what. */
const UNKNOWN = '?'

/** The photos that this page has shown: a room must not go together with one that nobody here has seen. */
const seenPhotos = new Set<string>()

const raisedBeside = new Set<number>()
/** The highest revision that the service has named, for each estimate that this page had to do with. */
const highest = new Map<string, { revision: number; heardMs: number }>()

/** When the store last confirmed what it has at the open revision. */
let toldMs = 0

const ASK_AGAIN_MS = 500

let returns = 0
/** How often the service was found restored from a backup: since then it counts from an earlier number. */
export const serviceReturns = () => returns

// ---- Which version the page has ----

/** Another document takes the editor: a new one, or input that was left. */
export function startRevision(revision: number | null, left?: LocalDraftCopy) {
  known = left ? knownBefore(left) : null
  seenPhotos.clear()
  raisedBeside.clear()
  toldMs = left ? 0 : Date.now()
  state.revision = revision
}

/** The store has given the open estimate: it was opened, stored as `sent`, or met while it was being stored. */
export function takeRevision(estimate: StoredEstimate, sent: EstimateDraft | null = null) {
  takeId(estimate)
  if (estimate.revision < (state.revision ?? 0)) {
    returns += 1
    raisedBeside.clear() // The restored service reaches these numbers again, with something else.
  }
  state.revision = estimate.revision
  followRaised()
  toldMs = Date.now()
  highest.set(estimate.id, { revision: state.revision, heardMs: toldMs })
  followUnknownFields(openDraft(), estimate)
  noteSeenPhotos(estimate.rooms)
  known = withDraft(nothingKnown(), draftFrom(estimate), true)
  if (sent) learnMarks(known.parts, marksOf(sent)) // The answer may have lost something on its way back.
}

/** The new estimate has been created: no further save creates it. */
export function takeId({ id }: StoredEstimate) {
  state.id = id
  state.mayBeCreated = false
  state.creation = null
}

/** Every request that raises an estimate's revision beside the saves reports here what it has become. */
export function reportRevision({ id, revision }: Pick<StoredEstimate, 'id' | 'revision'>) {
  if (revision > (highest.get(id)?.revision ?? 0))
    highest.set(id, { revision, heardMs: Date.now() })
  if (id !== state.id || state.conflict) return // In a conflict nobody has looked at what stands there now.
  raisedBeside.add(revision)
  followRaised()
}

/** A gap in the revisions is somebody else's change: the next save must meet it instead of writing over it. */
function followRaised() {
  while (state.revision !== null && raisedBeside.delete(state.revision + 1)) state.revision += 1
}

/**
 * Reads an estimate, and once more where a save or a photo has reached it meanwhile, or the answer is of a second
 * server that lags behind. After that an older revision means that the service was restored from a backup.
 */
export async function readEstimate(
  id: string,
): Promise<SourceResult<{ estimate: StoredEstimate }>> {
  for (let tries = 1; ; tries += 1) {
    const [before, askedMs] = [highest.get(id), Date.now()]
    const answer = await state.dataSource.loadEstimate(id, { authHeaders })
    const named = highest.get(id)
    const isOlder = (answer.data.estimate?.revision ?? Infinity) < (named?.revision ?? 0)
    if (!isOlder) {
      noteHeard(answer.data.estimate, askedMs)
      return answer
    }
    if (named === before && !heardLately(named, askedMs)) {
      if (id === state.id) raisedBeside.clear() // The service reaches these numbers again, with something else.
      return answer
    }
    if (tries > 1) await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS))
  }
}

/** Where an answer shows no sign of a restored backup, the next save need not ask for the estimate again. */
function noteHeard(estimate: StoredEstimate | undefined, askedMs: number) {
  if (estimate?.id === state.id && estimate.revision === state.revision && !isFromBackup(estimate))
    toldMs = askedMs
}

/** Something else may stand at the page's revision by now, and only its content would tell. */
export const isRevisionInDoubt = () =>
  known !== null && !isStillSure({ heardMs: toldMs }, Date.now())

/** Notes the photos of rooms that this page shows. A late answer that lacks some makes nobody forget them. */
export function noteSeenPhotos(rooms: RoomWithAttachments[]) {
  for (const photo of photosIn(rooms)) seenPhotos.add(photo)
}

const photosIn = (rooms: RoomWithAttachments[]) =>
  rooms.flatMap(({ photos }) => photos?.map(({ id }) => id) ?? [])

/** Call it before a photo of the open estimate goes out: only the answer tells its id, and that may never come. */
export const noteSentPhoto = (roomId: string, bytes: number) =>
  void seenPhotos.add(sentPhoto(roomId, bytes))

const sentPhoto = (roomId: string, bytes: number) => `${roomId} ${bytes}`

// ---- Whose a difference is ----

/** Call it before a draft goes out: nobody knows whether its answer will come. */
export function noteSent(draft: EstimateDraft) {
  if (known !== null || state.id === null)
    known = withDraft(known ?? nothingKnown(), draft, known === null)
}

const nothingKnown = (): Known => ({ parts: new Map(), pieces: new Map() })

/** `isWhole`: nothing else was there before than what this draft has. */
function withDraft({ parts, pieces }: Known, draft: EstimateDraft, isWhole: boolean): Known {
  learnMarks(parts, marksOf(draft), isWhole)
  learnMarks(pieces, pieceMarks(draft), isWhole)
  return { parts, pieces }
}

function learnMarks(former: FormerMarks, marks: Marks, isWhole = false) {
  for (const name of new Set([...former.keys(), ...marks.keys()]))
    addMarks(former, name, [marks.get(name) ?? ABSENT], isWhole ? [] : [ABSENT])
}

/** `unheardOf`: the marks that a name begins with. */
function addMarks(
  former: FormerMarks,
  name: string,
  marks: Iterable<string>,
  unheardOf: readonly string[] = [ABSENT],
) {
  former.set(name, new Set([...(former.get(name) ?? unheardOf), ...marks]))
}

/** Whether an order says in each part what this page was given, or what some request from here has said. */
export function isAsSent(order: object): boolean {
  const there = marksOf(draftFrom(order as StoredEstimate))
  return known !== null && partsKnownOr(there).every((part) => isKnown(part, there))
}

const partsKnownOr = (there: Marks) => [
  ...new Set([...(known?.parts.keys() ?? []), ...there.keys()]),
]

const isKnown = (part: string, marks: Marks) =>
  (known?.parts.get(part) ?? new Set([ABSENT])).has(marks.get(part) ?? ABSENT)

/**
 * The service was restored from a backup: at no newer revision it has something that nobody has given to this
 * page, nor sent from it since.
 */
export function isFromBackup(estimate: StoredEstimate): boolean {
  if (!known || estimate.id !== state.id || estimate.revision > (state.revision ?? 0)) return false
  const [here, there] = [marksOf(openDraft()), marksOf(draftFrom(estimate))]
  return partsKnownOr(there).some(
    (part) => !isKnown(part, there) && here.get(part) !== there.get(part),
  )
}

/** All that the page says otherwise than a restored service counts as changed here, whoever has typed it. */
export function claimDifferences(estimate: StoredEstimate) {
  const [here, there] = [openDraft(), draftFrom(estimate)]
  const claim = (former: FormerMarks | undefined, names: Iterable<string>) => {
    for (const name of names) if (former) addMarks(former, name, [UNKNOWN])
  }
  claim(known?.parts, differences(marksOf(there), marksOf(here)))
  claim(known?.pieces, differences(pieceMarks(there), pieceMarks(here)))
  toldMs = 0
  returns += 1
}

/** The parts that a draft says otherwise than the service may have them, each with its former marks. */
export const changedHere = (draft: EstimateDraft): Record<string, string[]> | null =>
  known && changedSince(known.parts, marksOf(draft))

/** The same of each line, and of what a room says beside its lines. */
export const changedPieces = (draft: EstimateDraft): Record<string, string[]> | null =>
  known && changedSince(known.pieces, pieceMarks(draft))

function changedSince(former: FormerMarks, here: Marks): Record<string, string[]> {
  const before = [...new Set([...former.keys(), ...here.keys()])].map(
    (name): [string, string[]] => [name, [...(former.get(name) ?? [ABSENT])]],
  )
  return Object.fromEntries(
    before.filter(([name, marks]) => marks.some((mark) => mark !== (here.get(name) ?? ABSENT))),
  )
}

/**
 * What was known to the page that left this copy: parts that the copy doesn't name are as they were given. Its input
 * may have been sent after the copy was written.
 */
function knownBefore({ draft, before, pieces }: LocalDraftCopy): Known | null {
  if (!before || !pieces) return null
  const formerMarks = (marks: Record<string, string[]>): FormerMarks =>
    new Map(Object.entries(marks).map(([name, former]) => [name, new Set(former)]))
  return withDraft({ parts: formerMarks(before), pieces: formerMarks(pieces) }, draft, true)
}

/** Input that was left goes on in the open estimate: what its page had sent may still arrive over this revision. */
export function learnLeft(copy: LocalDraftCopy) {
  const left = copy.revision === state.revision ? knownBefore(copy) : null
  if (!known || !left) return
  for (const [name, marks] of left.parts) addMarks(known.parts, name, marks)
  for (const [id, marks] of left.pieces) addMarks(known.pieces, id, marks)
}

/**
 * The parts that were changed here, where a newer version has come in between. Null: somebody else has changed
 * one of them too, and only a person can tell which is right.
 */
export function ownPartsBeside(estimate: StoredEstimate): ReadonlySet<string> | null {
  const [here, there] = [marksOf(openDraft()), marksOf(draftFrom(estimate))]
  // A room that was added here has arrived, whatever its answer was: what differs there was done to it since.
  for (const part of there.keys()) known?.parts.get(part)?.delete(ABSENT)
  const own = changedHere(openDraft())
  // The numbers of one side would become money of another kind.
  if (!own || here.get(CURRENCY) !== there.get(CURRENCY)) return null
  const parts = Object.keys(own)
  const isTheirs = (part: string) => here.get(part) !== there.get(part) && !isKnown(part, there)
  const removed = estimate.rooms.filter(({ id }) => !here.has(id) && parts.includes(id))
  const hasUnseen = ({ id: roomId, photos = [] }: RoomWithAttachments) =>
    photos.some(({ id, bytes }) => !seenPhotos.has(id) && !seenPhotos.has(sentPhoto(roomId, bytes)))
  return parts.some(isTheirs) || removed.some(hasUnseen) ? null : new Set(parts)
}
