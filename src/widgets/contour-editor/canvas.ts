// Puts the drawing on the SVG surface. What is already there is only moved or recoloured: a phone
// keeps up with a finger that way, and not when the drawing is built anew for each frame.

import type { Mark } from './pieces.ts'

interface Drawn {
  element: SVGElement
  mark: Mark
  children: Drawn[]
}

/** Answers the function that shows a drawing in place of the one before. */
export function createCanvas(surface: SVGSVGElement): (drawing: Mark) => void {
  let drawn: Drawn[] = []
  return (drawing) => {
    drawn = drawAll(surface, drawn, [drawing])
  }
}

function drawAll(parent: SVGElement, before: Drawn[], marks: Mark[]): Drawn[] {
  const isSameList =
    before.length === marks.length && marks.every(({ key }, i) => key === before[i]?.mark.key)
  if (isSameList) return marks.map((mark, index) => drawOne(before[index], mark))
  const known = new Map(before.map((drawn) => [drawn.mark.key, drawn]))
  const after = marks.map((mark) => drawOne(known.get(mark.key), mark))
  parent.replaceChildren(...after.map(({ element }) => element))
  return after
}

function drawOne(known: Drawn | undefined, mark: Mark): Drawn {
  const element = known?.element ?? makeElement(mark.tag)
  const old = known?.mark.attributes ?? {}
  for (const name in mark.attributes)
    if (old[name] !== mark.attributes[name])
      element.setAttribute(name, String(mark.attributes[name]))
  for (const name in old) if (!(name in mark.attributes)) element.removeAttribute(name)
  if (mark.text !== undefined && mark.text !== known?.mark.text) element.textContent = mark.text
  if (known && known.mark.children === mark.children) return { ...known, mark }
  return { element, mark, children: drawAll(element, known?.children ?? [], mark.children ?? []) }
}

const makeElement = (tag: string) => document.createElementNS('http://www.w3.org/2000/svg', tag)
