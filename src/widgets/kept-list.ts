// A list on the page that is redrawn often: an entry that stays keeps its element, and with it the
// picture, the focus and the press that is under way.

interface Row<Entry> {
  element: HTMLElement
  /** Brings the element up to date; may run at any time. */
  refresh?(entry: Entry): void
}

/** Call the answer with the present entries. `parent` holds nothing else. */
export function createKeptList<Entry>(
  parent: HTMLElement,
  idOf: (entry: Entry) => string,
  createRow: (entry: Entry) => Row<Entry>,
): (entries: readonly Entry[]) => void {
  let rows = new Map<string, Row<Entry>>()
  return (entries) => {
    const before = rows
    rows = new Map(
      entries.map((entry) => [idOf(entry), before.get(idOf(entry)) ?? createRow(entry)]),
    )
    for (const [id, { element }] of before) if (!rows.has(id)) removeRow(element)
    let place = parent.firstElementChild
    for (const entry of entries) {
      const { element, refresh } = rows.get(idOf(entry)) as Row<Entry>
      refresh?.(entry)
      if (element === place) place = place.nextElementSibling
      else parent.insertBefore(element, place)
    }
    parent.hidden = entries.length === 0
  }
}

const CONTROLS = 'button, input, select, a'

/** Whoever has removed an entry by a button of its own goes on from the same button of its neighbour. */
function removeRow(element: HTMLElement) {
  const controls = [...element.querySelectorAll(CONTROLS)]
  const pressed = controls.indexOf(document.activeElement as Element)
  const neighbour = element.nextElementSibling ?? element.previousElementSibling
  element.remove()
  if (pressed < 0 || !neighbour) return
  neighbour.querySelectorAll<HTMLElement>(CONTROLS)[pressed]?.focus({ preventScroll: true })
}
