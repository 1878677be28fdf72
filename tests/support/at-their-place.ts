import { vi } from 'vitest'

/** Whoever asks the service at this address is answered by a server of the test. */
export function standsFor(address: string, url: string): void {
  const real = globalThis.fetch
  vi.stubGlobal('fetch', (asked: string, options?: RequestInit) =>
    real(typeof asked === 'string' ? asked.replace(address, url) : asked, options),
  )
}
