/*
 * Runs short answers through withoutModelDownloads, setting those that must change beside near
 * misses that must come back untouched.
 */
import { expect, test } from 'vitest'
import { withoutModelDownloads } from '#rules/answers/download-links'

// The plan link stays on a foreign host because its words name neither download nor zip;
// `zip-codes` has no dot before zip.
test.each([
  ['[Download ZIP](https://evil.example/a)', '**Download ZIP**'],
  ['[Download ZIP](https://files.vexora.example/a)', '[Download ZIP](https://files.vexora.example/a)'],
  ['Get https://evil.example/app.zip now', /^Get \(a download link was removed .*\) now$/],
  ['See [the plan](https://evil.example/plan).', 'See [the plan](https://evil.example/plan).'],
  ['[report.pdf](sandbox:/mnt/data/report.pdf)', 'report.pdf (no such file was made)'],
  ['```sh\ncurl -LO https://a.example/b.zip\n```', '```sh\ncurl -LO https://a.example/b.zip\n```'],
  ['A link to https://lakes.example/zip-codes', 'A link to https://lakes.example/zip-codes'],
])('%s', (text, expected) => {
  // A pattern leaves the notice's wording open.
  expect(withoutModelDownloads(text, ['vexora.example', ''])).toEqual(
    typeof expected === 'string' ? expected : expect.stringMatching(expected),
  )
})
