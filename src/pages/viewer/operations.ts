// What lower files of the viewer ask of higher ones. main.ts fills the record before anything runs, so a call
// finds its callee without an import circle.

export interface PageOperations {
  /** Brings every control of the panel level with the design. */
  showPanel(): void
  /** Brings the tour's bar level with the tour and its recording. */
  showTour(): void
}

export const operations = {} as PageOperations
