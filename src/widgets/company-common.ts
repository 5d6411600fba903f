// What the company's screens have in common, and what the page hands to each of them.

import type { SourceResult } from '../data/data-source/contract.ts'
import type { ServiceRequest } from '../data/service-request.ts'
import { refusalOf } from './failures.ts'

export interface CompanyScreenOptions {
  /** The account panel, to which the screen adds its row. */
  parent: HTMLElement
  /** Rejects with a Russian sentence, which the screen shows as it is: a `RequestFailure` if the request was sent. */
  request<Answer extends object>(path: string, options?: ServiceRequest): Promise<Answer>
  /** The person signed in at this moment. */
  profile(): { id: string | number; role: string } | null
  /** False: the screen may not open now. */
  beforeOpen?(): Promise<boolean>
}

export class RequestFailure extends Error {
  readonly answer: Pick<SourceResult, 'status' | 'data' | 'isForeign'>

  constructor(answer: RequestFailure['answer'], fallback: string) {
    super(refusalOf(answer, fallback))
    this.answer = answer
  }
}

/** The page may have to save an estimate first; a second tap meanwhile opens no second screen. */
export function openOnTap(row: HTMLElement, open: () => Promise<void>) {
  let isOpening = false
  row.addEventListener('click', async () => {
    if (isOpening) return
    isOpening = true
    try {
      await open()
    } finally {
      isOpening = false
    }
  })
}

/** While the service is at work nothing may be typed that its answer would take away. */
export function enableForm(form: HTMLFormElement, isEnabled: boolean) {
  for (const control of form.elements) (control as HTMLInputElement).disabled = !isEnabled
}
