// What an employee shows of a 3D project: pictures, the printed sheet, and versions for the client.

import { onPress } from '../say.ts'
import { downloadPresentationRender, downloadScene, PRESENTATION_KINDS } from './pictures.ts'
import { publishProjectSheet } from './publishing.ts'
import { openProjectSheet } from './sheet.ts'

export { showClientPageNews } from './client-page.ts'
export { showPublishedLinks } from './publishing.ts'

export function wirePresentation() {
  onPress('download-scene', downloadScene, 'object-status')
  for (const kind of PRESENTATION_KINDS)
    onPress(`download-${kind}-render`, () => downloadPresentationRender(kind), 'object-status')
  onPress('open-project-sheet', openProjectSheet, 'object-status')
  onPress('publish-project-sheet', publishProjectSheet)
}
