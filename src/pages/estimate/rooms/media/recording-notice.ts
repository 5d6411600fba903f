// Says that the microphone is open, with the button that closes it. It stands in the page's stack of notices,
// which lies above whatever covers the page meanwhile.

import { byId, el } from '../../../../widgets/dom.ts'
import { actionButton } from '../../../../widgets/parts.ts'

export function showRecordingNotice(
  text: { recording: string; stop: string },
  stop: () => void,
): () => void {
  const stack = byId('room-added-notices')
  const button = actionButton(text.stop, 'text-button')
  button.addEventListener('click', stop)
  const notice = el(
    'div',
    { className: 'estimate-room-notice voice-note-notice' },
    el('span', {}, text.recording),
    button,
  )
  stack.append(notice)
  stack.dataset.aboveLayers = ''
  return () => {
    notice.remove()
    // The next recording may have put up its own notice.
    if (!stack.querySelector('.voice-note-notice')) delete stack.dataset.aboveLayers
  }
}
