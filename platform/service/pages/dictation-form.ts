// Where the browser recognises no speech, the next dictation says what is typed here.

import { html } from 'hono/html'
import type { Markup } from './layout.ts'

/**
 * The key travels through a data attribute, where `html` escapes it, and the script reads it back
 * from `dataset`; nothing is pasted into the JavaScript itself. The script takes the first such
 * form in the document, so a page should hold one. Its three outcomes share the status line: a
 * confirmation, the server's own `error` text after a refusal, or a fixed sentence when the
 * request or the reading of its answer throws.
 */
export const dictationForm = (moduleKey: string): Markup => html`<section>
    <h2>Диктовка без распознавания речи</h2>
    <p class="muted">
      Речь распознаёт браузер. Если он этого не умеет, введите фразу здесь: её «услышит» следующая запись
      в карточке помещения.
    </p>
    <form data-dictation="${moduleKey}">
      <label>Фраза<input name="text" required maxlength="4000" autocomplete="off"
        placeholder="высота два семьдесят, три сорок на четыре двадцать, шесть светильников" /></label>
      <button>Передать</button>
      <p role="status"></p>
    </form>
    <script>
      document.querySelector('[data-dictation]').addEventListener('submit', async (event) => {
        event.preventDefault()
        const form = event.target
        const status = form.querySelector('[role=status]')
        try {
          const answer = await fetch('/api/typed-speech', {
            method: 'POST',
            headers: { 'Content-Type': 'application/json' },
            body: JSON.stringify({ moduleKey: form.dataset.dictation, text: form.text.value }),
          })
          status.textContent = answer.ok
            ? 'Фраза ждёт следующей записи.'
            : (await answer.json()).error
        } catch {
          status.textContent = 'Сервер не отвечает. Проверьте подключение.'
        }
      })
    </script>
  </section>`
