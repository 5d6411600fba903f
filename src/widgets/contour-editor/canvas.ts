// Puts the marks on the SVG surface. What is already there is only moved or recoloured: a phone
// keeps up with a finger that way, and not when the drawing is built anew for each frame.

import type { Mark } from './marks.ts'

interface Drawn {
  element: SVGElement
  mark: Mark
  children: Map<string, Drawn>
}

/** Answers the function that shows a list of marks. */
export function createCanvas(surface: SVGSVGElement): (marks: Mark[]) => void {
  const group = makeElement('g')
  surface.append(group)
  let drawn = new Map<string, Drawn>()
  return (marks) => {
    drawn = drawAll(group, drawn, marks)
  }
}

function drawAll(parent: SVGElement, before: Map<string, Drawn>, marks: Mark[]) {
  const after = new Map<string, Drawn>()
  for (const mark of marks) after.set(mark.key, drawOne(before.get(mark.key), mark))
  const [oldKeys, newKeys] = [[...before.keys()], [...after.keys()]]
  const isSameOrder =
    oldKeys.length === newKeys.length && newKeys.every((key, index) => key === oldKeys[index])
  if (!isSameOrder) parent.replaceChildren(...[...after.values()].map(({ element }) => element))
  return after
}

function drawOne(known: Drawn | undefined, mark: Mark): Drawn {
  const element = known?.element ?? makeElement(mark.tag)
  const old = known?.mark.attributes ?? {}
  for (const [name, value] of Object.entries(mark.attributes))
    if (old[name] !== value) element.setAttribute(name, String(value))
  for (const name of Object.keys(old)) if (!(name in mark.attributes)) element.removeAttribute(name)
  if (mark.text !== undefined && mark.text !== known?.mark.text) element.textContent = mark.text
  const children = drawAll(element, known?.children ?? new Map(), mark.children ?? [])
  return { element, mark, children }
}

const makeElement = (tag: string) => document.createElementNS('http://www.w3.org/2000/svg', tag)
