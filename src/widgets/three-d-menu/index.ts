// Turns the 3D editor's page, a long panel beside a scene, into an app: a header, the scene, and a drawer
// with tabs. It moves what the page has, so every field keeps its handlers and is found by its id.

import { leaveTopLayer } from '../back-step.ts'
import { $, el } from '../dom.ts'
import { keepFocusInSight } from '../focus-in-sight.ts'
import { buildActions, leaveWholeScreen } from './actions.ts'
import { buildDialogs, openPresentation, openProjects } from './dialogs.ts'
import { buildStrip, expand } from './drawer.ts'
import { followPage, forgetWhatFaded, putAway, refresh } from './refresh.ts'
import { byId, press, type Shell } from './shell.ts'
import { buildTabs, showTab, tabOf } from './tabs.ts'
import type { ThreeDMenu, ThreeDMenuState } from './types.ts'

export type * from './types.ts'

const TEXT = {
  ceiling: 'Потолок',
  general: 'Общий',
  walk: 'Прогулка',
  leaveWalk: '× Выйти из прогулки',
  goOn: 'Продолжить',
}

export function createThreeDMenu(
  doc: Document = document,
  getState: () => Partial<ThreeDMenuState> = () => ({}),
  { captureAvailable = true } = {},
): ThreeDMenu {
  const shell: Shell = {
    doc,
    getState,
    canCapture: captureAvailable,
    isExpanded: false,
    capture: null,
    view: 'general',
  }
  const showNamed = (name: string) => show(shell, name)
  buildDrawer(shell, showNamed)
  buildHeader(shell, showNamed)
  buildSceneControls(shell)
  buildCaptureCard(shell)
  keepFocusInSight('.three-d-panel')
  const dispose = followPage(shell)
  showNamed('home')
  expand(shell, false)
  refresh(shell)
  return {
    show: showNamed,
    back: () => back(shell),
    refresh: () => refresh(shell),
    setView(name) {
      shell.view = name
      refresh(shell)
    },
    setPhotos: () => refresh(shell),
    setCapture(progress) {
      shell.capture = progress
      refresh(shell)
    },
    mountSubmenu(element, _parent, id) {
      const earlier = byId(shell, id)
      if (earlier !== element) earlier?.remove()
      element.id = id
      byId(shell, 'photo-analysis')?.after(element)
    },
    dispose,
  }
}

function show(shell: Shell, name: string) {
  if (name === 'controls-project' || name === 'project') return openProjects(shell)
  if (name === 'controls-presentation') return openPresentation(shell)
  const tab = tabOf(name)
  if (!tab) return
  showTab(shell, tab)
  if (name !== 'home') expand(shell, true)
  const drawer = $('.three-d-panel', shell.doc)
  if (drawer) drawer.dataset.page = tab
  const section = byId(shell, name)
  if (section instanceof HTMLDetailsElement) section.open = true
}

/** The drawer stays as it is: nobody would look for a way out of it. */
function back(shell: Shell): boolean {
  if (leaveTopLayer()) return true
  const menu = byId<HTMLDetailsElement>(shell, 'editor-actions')
  if (!menu?.open) return leaveWholeScreen(shell)
  menu.open = false
  return true
}

// ---- Moving the page's elements into their places ----

function buildDrawer(shell: Shell, showNamed: (name: string) => void) {
  const tabs = buildTabs(shell, showNamed)
  buildDialogs(shell)
  const strip = buildStrip(shell, () => openPresentation(shell))
  const status = el('p', { className: 'editor-status', role: 'status' })
  forgetWhatFaded(status)
  // Over an open drawer the status lies on half of a small scene, and on what somebody reaches for there.
  byId(shell, 'three-d-scene')?.addEventListener('pointerdown', () => putAway(status))
  $('.three-d-panel', shell.doc)?.replaceChildren(strip, ...tabs, status)
}

function buildHeader(shell: Shell, showNamed: (name: string) => void) {
  const header = $('.three-d-header', shell.doc)
  const backLink = byId(shell, 'back-to-visualizer')
  if (backLink) header?.prepend(backLink)
  $('h1', header ?? shell.doc)?.after(el('p', { className: 'editor-room-area' }))
  header?.append(buildActions(shell, showNamed))
}

function buildSceneControls(shell: Shell) {
  const labels = {
    'ceiling-view': TEXT.ceiling,
    'reset-camera': TEXT.general,
    'walk-view': TEXT.walk,
  }
  for (const [id, label] of Object.entries(labels)) {
    const button = byId(shell, id)
    if (button) button.textContent = label
  }
  const leaveButton = el(
    'button',
    { type: 'button', id: 'exit-editor-walk', className: 'secondary-button' },
    TEXT.leaveWalk,
  )
  leaveButton.addEventListener('click', () => {
    press(shell, 'reset-camera')
    byId(shell, 'walk-view')?.focus({ preventScroll: true }) // The pressed button is gone.
  })
  $('.three-d-scene-wrap', shell.doc)?.append(leaveButton)
}

function buildCaptureCard(shell: Shell) {
  const button = el('button', { type: 'button', className: 'secondary-button' }, TEXT.goOn)
  button.addEventListener('click', () => resumeCapture(shell))
  const card = el('div', { className: 'editor-capture-card', hidden: true }, el('p'), button)
  $('#controls-photos > .three-d-section-body', shell.doc)?.prepend(card)
}

function resumeCapture(shell: Shell) {
  const savedSessionId = shell.capture?.sessionId
  if (!savedSessionId) return press(shell, 'open-saved-room-walk')
  const event = new CustomEvent('resume-capture', { detail: { savedSessionId } })
  byId(shell, 'capture-room-walk')?.dispatchEvent(event)
}
