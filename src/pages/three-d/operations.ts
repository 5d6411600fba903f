// What lower files of the editor ask of higher ones. main.ts fills the record before anything runs, so a
// call finds its callee without an import circle.

/** The lines in which each part of the page speaks. */
export type StatusLine =
  | 'project-status'
  | 'project-photo-status'
  | 'reference-point-status'
  | 'object-status'
  | 'opening-status'

/** A refusal is shown as one; lasting words stay in sight until the next ones. */
export type StatusKind = 'refused' | 'lasting'

export interface PageOperations {
  /**
   * Brings everything that is shown level with the state, at the end of this turn. Whoever reads the
   * result at once (a picture, an opened project) calls `refreshNow`.
   */
  refresh(): void
  refreshNow(): void
  /** Draws one more frame; does nothing before the scene stands. */
  frame(): void
  /**
   * Writes a status line; an empty text clears it. `wayHere` is added wherever the text is repeated away from its line,
   * and tells the way to what stands beside it.
   */
  say(line: StatusLine, text: string, kind?: StatusKind, wayHere?: string): void
  /** Asks for the list anew; whatever is newer in it comes onto the page. */
  reloadProjects(): Promise<unknown>
  /** Another photo, or none: points, regions, camera and pictures of the last one go. */
  choosePhoto(filename: string | null): void
  /** Takes what was typed into an open form, but not applied. Answers the refusal, if there is one. */
  applyForms(): string
  /** The same for the selected piece of furniture alone, whose form another one is about to get. */
  applyItemForm(): string
  /** Whether anything was typed into an open form, but not applied. */
  isTypedInForm(): boolean
  /** Call it when who is signed in, or what AI may do, has changed. */
  refreshAccess(): void
  /** The service does not know the employee any more. Only for a page alone in its tab. */
  endAccess(): void
}

export const operations = {} as PageOperations
