// Makes and finds elements. Every text of a user goes in as text, or through escapeXml.

type Properties<Element> = Partial<Omit<Element, 'style' | 'dataset' | 'attributes'>> & {
  /** Attributes that have no property of the same name. */
  attrs?: Record<string, string>
  dataset?: Record<string, string>
}

/** Makes an element with the given properties and children. */
export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties?: Properties<HTMLElementTagNameMap[Tag]>,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const { attrs = {}, dataset = {}, ...rest } = properties ?? ({} as typeof properties & object)
  const element = Object.assign(document.createElement(tag), rest)
  for (const [name, value] of Object.entries(attrs)) element.setAttribute(name, value)
  Object.assign(element.dataset, dataset)
  element.append(...children)
  return element
}

/** A control under its caption. */
export const wrapField = (caption: string, control: Node) =>
  el('label', { className: 'estimate-field' }, el('span', {}, caption), control)

/** One line of parts, each in an element of its own, so that styles can keep a part whole. */
export const joinedParts = (parts: string[], separator: string): (Node | string)[] =>
  parts.flatMap((part, index) => [...(index ? [separator] : []), el('span', {}, part)])

/** The first element that matches, or null. */
export function $<Found extends Element = HTMLElement>(
  selector: string,
  root: ParentNode = document,
): Found | null {
  return root.querySelector<Found>(selector)
}

/** An element of the page's own markup; its absence is our mistake. */
export function byId<Found extends HTMLElement = HTMLElement>(id: string): Found {
  const element = document.getElementById(id)
  if (!element) throw new Error(`The page lacks #${id}`)
  return element as Found
}

/** The browser never asks again for a picture that did not come, not even once the network is back. */
export function retryPictures() {
  for (const picture of document.images) {
    const { src, complete, naturalWidth } = picture
    if (src && complete && naturalWidth === 0) picture.setAttribute('src', src)
  }
}

/** Scrolls without motion for whoever has asked the device for that. */
export function scrollToElement(element: Element, block: ScrollLogicalPosition) {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  element.scrollIntoView({ behavior: isCalm ? 'auto' : 'smooth', block })
}

/** Moves keep coming when the finger leaves the element. */
export function followPointer(element: Element, pointerId: number) {
  try {
    element.setPointerCapture(pointerId)
  } catch {
    // The finger was lifted before its press got here; there is nothing left to follow.
  }
}

const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

/** Text for markup and SVG that shows just these characters. */
export const escapeXml = (value: unknown) =>
  String(value ?? '').replace(/[&<>"']/g, (letter) => entities[letter] ?? letter)

/** An icon of the page's sheet, drawn in the colour of the text around it. */
export const iconHtml = (id: string) => `<svg aria-hidden="true"><use href="#${id}"></use></svg>`

export const icon = (id: string) =>
  el('template', { innerHTML: iconHtml(id) }).content.firstElementChild as SVGSVGElement
