// The buttons and fields of the project, and the views of the scene: each leads to the work that stands
// elsewhere.

import { byId } from '../../widgets/dom.ts'
import { loadProjects, openListed } from './project/arrival.ts'
import { draftAside } from './project/drafts.ts'
import { syncFromEstimate } from './project/estimate-link.ts'
import { tellUnsaved } from './project/greeting.ts'
import { mayLeave } from './project/leaving.ts'
import { belongsToEstimate, showList } from './project/list.ts'
import { forgetMessages, forgetPhotoWork, startNewProject } from './project/opening.ts'
import { edit, forgetProject } from './project/record.ts'
import { saveDraftAside, saveProject } from './project/saving.ts'
import { onPress, report } from './say.ts'
import { state } from './state.ts'

const TEXT = {
  askToStartAnew: 'Есть несохранённые изменения. Начать новый проект без сохранения?',
  askToOpen: 'Есть несохранённые изменения. Открыть другой проект без сохранения?',
  notUpdated: 'Не удалось обновить из сметы.',
}

const nameField = () => byId<HTMLInputElement>('project-name')
const projectList = () => byId<HTMLSelectElement>('project-select')

/** Runs once the scene stands: a project needs the company's catalogue. */
export function wireProject() {
  onPress('load-projects', loadProjects)
  onPress('save-project', saveProject)
  document.addEventListener('saving-opened', tellUnsaved)
  onPress('save-old-draft', saveOldDraft)
  onPress('new-project', startAnew)
  // An estimate's projects are made of its rooms: another one could be drawn here, but never saved.
  byId('new-project').classList.toggle('is-hidden', belongsToEstimate())
  onPress('sync-from-estimate', syncFromEstimate, 'project-status', TEXT.notUpdated)
  projectList().addEventListener('change', () => void report(openChosen, 'project-status'))
  nameField().addEventListener('input', () => edit({ name: nameField().value }))
  byId('ceiling-view').addEventListener('click', () => state.scene?.showPreset('ceiling'))
  byId('reset-camera').addEventListener('click', () => state.scene?.showPreset('general'))
}

export function showProjectName() {
  const field = nameField()
  // What is being typed may still have a blank at its end.
  if (field.value !== state.design.name) field.value = state.design.name
}

export function showOldDraft() {
  const { id } = state.stored
  byId('save-old-draft').classList.toggle('is-hidden', !id || !draftAside(id))
}

async function saveOldDraft() {
  if (await mayLeave(TEXT.askToOpen)) await saveDraftAside()
}

async function startAnew() {
  if (!(await mayLeave(TEXT.askToStartAnew))) return
  startNewProject()
  projectList().value = ''
  forgetMessages()
}

async function openChosen() {
  const { value } = projectList()
  // The list's entry for a new project: the design on the page stays, and is saved as another project.
  if (!value) {
    forgetProject()
    forgetPhotoWork()
    return state.page.bridge?.projectOpened({})
  }
  if (!(await mayLeave(TEXT.askToOpen))) return showList()
  forgetMessages()
  try {
    await openListed(value)
  } finally {
    showList()
  }
}
