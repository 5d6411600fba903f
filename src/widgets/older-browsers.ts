// What the oldest browsers that the build is made for lack, put in before a page's own code runs. Each
// window has its own, so each page loads this file first (`vite.config.ts`).

export {}

/** Before Firefox 119 these properties set no attribute, so no style and no screen reader follows them. */
const REFLECTED = {
  role: 'role',
  ariaBusy: 'aria-busy',
  ariaCurrent: 'aria-current',
  ariaExpanded: 'aria-expanded',
  ariaHasPopup: 'aria-haspopup',
  ariaHidden: 'aria-hidden',
  ariaInvalid: 'aria-invalid',
  ariaLabel: 'aria-label',
  ariaLevel: 'aria-level',
  ariaLive: 'aria-live',
  ariaModal: 'aria-modal',
  ariaPressed: 'aria-pressed',
  ariaSelected: 'aria-selected',
}

for (const [name, attribute] of Object.entries(REFLECTED))
  if (!(name in Element.prototype))
    Object.defineProperty(Element.prototype, name, {
      get(this: Element) {
        return this.getAttribute(attribute)
      },
      set(this: Element, value: string | null) {
        if (value === null) this.removeAttribute(attribute)
        else this.setAttribute(attribute, value)
      },
    })

/** Safari has `checkVisibility` from 17.4 on; before that, what a closed section holds has no size there. */
Element.prototype.checkVisibility ??= function (options) {
  if (this.getClientRects().length === 0) return false
  return !options?.visibilityProperty || getComputedStyle(this).visibility === 'visible'
}
