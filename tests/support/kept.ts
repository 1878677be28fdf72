import { execFileSync } from 'node:child_process'
import type { Page } from 'playwright-core'
import type { RunningApp } from './app'

/** All that a browser keeps of the app, with what the page shows, as one text. */
export function keptInBrowser(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const all: unknown[] = [{ ...localStorage }, { ...sessionStorage }, document.documentElement.outerHTML]
    for (const { name = '' } of await indexedDB.databases()) {
      const opened = indexedDB.open(name)
      await new Promise((ready) => (opened.onsuccess = ready))
      for (const store of opened.result.objectStoreNames) {
        const rows = opened.result.transaction(store).objectStore(store).getAll()
        await new Promise((ready) => (rows.onsuccess = ready))
        all.push(rows.result)
      }
      opened.result.close()
    }
    return JSON.stringify(all)
  })
}

/** The files of the server in which these letters stand as they are. */
export function filesWith(letters: string, { dataDir }: RunningApp): string {
  return execFileSync('sh', ['-c', 'grep -rla -- "$1" "$0" || true', dataDir, letters]).toString()
}
