import { onTestFinished, vi } from 'vitest'

/** For the rest of the test, the device answers yes to these media queries and no to all others. */
export function deviceWith(...queries: string[]): void {
  vi.stubGlobal(
    'matchMedia',
    vi.fn((query: string) => Object.assign(new EventTarget(), { matches: queries.includes(query), media: query })),
  )
  onTestFinished(() => void vi.unstubAllGlobals())
}
