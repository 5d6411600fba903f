// The address of a service request. The service's own pages ask their own origin; the phone's pages
// are told the service's.

export function apiUrl(path: string): string {
  const base = globalThis.window?.KORVANT_API_BASE
  return typeof base === 'string' ? base + path : path
}
