/*
 * Pins down how archives are named and how a request for one is told apart from pasted code,
 * mostly as tables of input and expected result. Requests are tested on what `zipScanText76`
 * leaves of a message, since `zipRequested76` expects its text in that form.
 */
import { expect, test, vi } from 'vitest'
import type { ArchiveFacts } from '#files/archives/archive-name'
import {
  isCodeLine76,
  isCodeStartLine76,
  parseZipName,
  sanitizeZipName,
  zipNameFor76,
  zipRequested76,
  zipScanText76,
} from '#files/archives/archive-name'
import type { Requirement } from '#rules/builds/requirements'

const wants = (type: string, claim: string) => ({ type, claim }) as Requirement
const purpose = wants('purpose', 'Build a weather app for Nairobi with alerts')

// The rows follow the order in which names are tried. "¿?" cleans to nothing, so the project name
// takes over, ahead of the purpose. In the spec text the fenced code, the `yak` in backticks and
// the number 12 all drop out. The last row contains `VERSION.app` and changes with it.
test.each<[string, ArchiveFacts]>([
  ['My Bot.zip', { userName: 'My Bot!!', projectName: 'Other' }],
  ['Orbit.zip', { job: { requirements20: [purpose, wants('name', 'Orbit')] }, projectName: 'Other' }],
  ['weather-nairobi-alerts.zip', { job: { requirements20: [purpose] } }],
  ['wetter-für-köln.zip', { userName: '¿?', projectName: 'Wetter für Köln', job: { requirements20: [purpose] } }],
  ['shop-flowers.zip', { specText: 'A shop ```js\nlet zebra\n``` for 12 `yak` flowers' }],
  ['generated-files-7.0.191-2026-11-09.zip', {}],
])('an archive is called %s', (name, facts) => {
  // Months count from 0, so 10 is November.
  vi.setSystemTime(new Date(2026, 10, 9, 12))
  expect(zipNameFor76(facts)).toBe(name)
  vi.useRealTimers()
})

// The cut to 60 characters comes before ".zip" is added, so the longest result has 64. An existing
// ending is kept in its own case.
test.each([
  ['  My App: beta!  ', 'My App beta.zip'],
  ['report.ZIP', 'report.ZIP'],
  ['¿?', ''],
  [null, ''],
  ['x'.repeat(100), `${'x'.repeat(60)}.zip`],
])('an archive called "%s" is "%s"', (name, clean) => {
  expect(sanitizeZipName(name)).toBe(clean)
})

// "total = 5" is code but doesn't start it: such a line is removed only after a line that is
// certain to be code.
test.each([
  ['    return x', true, true],
  ['from os import path', true, true],
  ['# Notes', true, true],
  ['@property', true, true],
  ['total = 5', false, true],
  ['call(x)', false, true],
  ['Please zip it', false, false],
  ['', false, false],
])('"%s" starts code: %s, is code: %s', (line, starts, isCode) => {
  expect([isCodeStartLine76(line), isCodeLine76(line)]).toEqual([starts, isCode])
})

const paste = 'Fix this:\nimport zipfile\n\nz = zipfile.ZipFile("a")\n  z.close()'

test('what is left of a message with code is the user’s own words', () => {
  expect(zipScanText76(`${paste}\nand zip it`)).toBe('Fix this:\n\nand zip it')
  expect(zipScanText76('```\nzip()\n```')).toBe('\n')
  // 300 characters from the front, a line break and 1000 from the end make 1301.
  expect(zipScanText76('x'.repeat(4001))).toHaveLength(1301)
})

// A question about ZIP files counts as a request only if it also asks for something, as "Make one"
// does.
test.each([
  ['```\nmake_zip()\n```\nWhy does it fail?', false],
  [paste, false],
  [`${paste}\nand zip it`, true],
  ["Please don't create a zip", false],
  ['What is a ZIP file?', false],
  ['What is a ZIP archive? Make one of my notes', true],
  ['download the whole project', true],
  ['download it', false],
  ['', false],
])('"%s" asks for an archive: %s', (text, isRequest) => {
  expect(zipRequested76(zipScanText76(text))).toBe(isRequest)
})

// An unquoted name runs on over spaces until a character it can't hold, such as the comma after
// "Sky_2". File names and words like "this" give no name.
test.each([
  ['call it Orbit and make it blue', 'Orbit and make it blue'],
  ['a project named "Orbit".', 'Orbit'],
  ['a project named Orbit.', 'Orbit'],
  ['rename the folder Sky_2, please', 'Sky_2'],
  ['call it app.js', ''],
  ['name it this', ''],
  ['Build a shop', ''],
])('"%s" names the project "%s"', (text, name) => {
  expect(parseZipName(text)).toBe(name)
})

// "Una", "para" and "mi" are skipped as filler words.
test('an archive keeps the letters below accents', () => {
  const requirements20 = [{ type: 'purpose', claim: 'Una página para mi panadería' }] as never
  expect(zipNameFor76({ job: { requirements20 } })).toBe('pagina-panaderia.zip')
})
