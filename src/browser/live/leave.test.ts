import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

// Never loaded: it tells the test runner that a change of any file is one for this test.
import.meta.glob('../../**/*.ts')

const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).map((file) => file.replaceAll('\\', '/'))
const texts = files
  .filter((file) => /\.ts$/.test(file) && !/\.(?:test|fixture)\.ts$/.test(file))
  .map((file) => [file, readFileSync(`src/${file}`, 'utf8')] as const)
const withWords = (words: string) => texts.flatMap(([file, text]) => (text.includes(words) ? file : [])).sort()

// Whoever needs a page as the user lets `run/as-user.ts` open it, which reads first what comes of that.
test.each([
  ['afterReading(', ['browser/run/as-user.ts']],
  ['byHand(', ['browser/live/open-page.ts', 'browser/workspace/tabs.ts']],
  ['as Leave', ['browser/live/leave.ts']],
  // These open as nobody.
  ["lvPost5('/session'", ['browser/deep-read.ts', 'browser/live/session.ts']],
  ["lvPost5('/failover'", ['browser/run/other-browser.ts']],
])('an address opens with the user’s sign-ins in these places alone: %s', (words, places) => {
  expect(withWords(words)).toEqual(places)
})
