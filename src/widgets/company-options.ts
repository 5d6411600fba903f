// What the page hands to each of the company's screens: who is signed in, and the way to the service.

import type { ServiceRequest } from '../data/service-request.ts'

export interface CompanyUser {
  id: string | number
  role: string
}

export interface CompanyScreenOptions {
  /** The account panel that receives the row. */
  parent: HTMLElement
  /** Rejects with a Russian sentence, which the screen shows as it is. */
  request<Answer extends object>(path: string, options?: ServiceRequest): Promise<Answer>
  /** The person signed in at this moment. */
  profile(): CompanyUser | null
  /** False: the screen may not open now. */
  beforeOpen?(): Promise<boolean>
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

export const jsonHeaders = { 'Content-Type': 'application/json' }

export const messageOf = (error: unknown) =>
  error instanceof Error ? error.message : String(error)
