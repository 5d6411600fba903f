// Puts the marks on the SVG surface. What is already there is only moved or recoloured: a phone
// keeps up with a finger that way, and not when the drawing is built anew for each frame.

import type { Mark } from './marks.ts'

interface Drawn {
  element: SVGElement
  mark: Mark
  children: Drawn[]
}

/** Answers the function that shows a list of marks. */
export function createCanvas(surface: SVGSVGElement): (marks: Mark[]) => void {
  let drawn: Drawn[] = []
  return (marks) => {
    drawn = drawAll(surface, drawn, marks)
  }
}

function drawAll(parent: SVGElement, before: Drawn[], marks: Mark[] = []): Drawn[] {
  const isSameList =
    before.length === marks.length && marks.every(({ key }, index) => before[index]?.mark.key === key)
  const known = isSameList ? null : new Map(before.map((drawn) => [drawn.mark.key, drawn]))
  const after = marks.map((mark, index) => drawOne(known ? known.get(mark.key) : before[index], mark))
  if (!isSameList) parent.replaceChildren(...after.map(({ element }) => element))
  return after
}

function drawOne(known: Drawn | undefined, mark: Mark): Drawn {
  const element = known?.element ?? makeElement(mark.tag)
  const old = known?.mark.attributes ?? {}
  for (const name in mark.attributes) {
    const value = mark.attributes[name]
    if (old[name] !== value) element.setAttribute(name, String(value))
  }
  for (const name in old) if (!(name in mark.attributes)) element.removeAttribute(name)
  if (mark.text !== undefined && mark.text !== known?.mark.text) element.textContent = mark.text
  return { element, mark, children: mark.children ? drawAll(element, known?.children ?? [], mark.children) : [] }
}

const makeElement = (tag: string) => document.createElementNS('http://www.w3.org/2000/svg', tag)
