// Scrolls to a section that somebody opens: near the lower edge of the panel it would unfold out of sight, and seem
// empty.

import { scrollToElement } from '../../widgets/dom.ts'

const HEADINGS = '.three-d-panel summary, .editor-dialog summary'
/** From this share on a section counts as wholly in sight: browsers place elements on parts of pixels. */
const WHOLE = 0.99

export function followSections() {
  document.addEventListener('click', ({ target }) => {
    const heading = target instanceof Element ? target.closest(HEADINGS) : null
    if (heading) showContent(heading)
  })
}

/** The observer answers once the browser has unfolded the section, or folded it. */
function showContent(heading: Element) {
  const section = heading.closest('details')
  if (!section) return
  const observer = new IntersectionObserver(([seen]) => {
    observer.disconnect()
    if (seen && section.open && seen.intersectionRatio < WHOLE) scrollToElement(heading, 'start')
  })
  observer.observe(section)
}
