/**
 * Gives typed code the signatures of install.mjs, which is plain JavaScript.
 */
export const root: string
export function installPackages(): void
export function findBrowser(): string | undefined
export function installBrowser(): void
