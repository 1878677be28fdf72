import { execFileSync } from 'node:child_process'
import type { Page } from 'playwright-core'

/** All that a browser keeps of the app, with what the page shows, as one text. */
export const keptInBrowser = async (page: Page): Promise<string> =>
  (await page.evaluate(keptHere)) + (await page.content())

/** The same of the page in which it runs, without what is shown. It is sent to others as it stands. */
export async function keptHere(): Promise<string> {
  const all: unknown[] = [{ ...localStorage }, { ...sessionStorage }]
  for (const { name = '' } of await indexedDB.databases()) {
    const opened = indexedDB.open(name)
    await new Promise((ready) => (opened.onsuccess = ready))
    for (const store of opened.result.objectStoreNames) {
      const rows = opened.result.transaction(store).objectStore(store).getAll()
      await new Promise((ready) => (rows.onsuccess = ready))
      all.push(name, rows.result)
    }
    opened.result.close()
  }
  return JSON.stringify(all)
}

/** The files of the server in which these letters stand as they are. */
export function filesWith(letters: string, { dataDir }: { dataDir: string }): string {
  return execFileSync('sh', ['-c', 'grep -rlai -- "$1" "$0" || true', dataDir, letters]).toString()
}
