/*
 * Runs `readAs` on files whose name and content disagree. Separated text ends as a table, markup
 * as page text, and the first bytes D0 CF under a former kind give `notReadYet`, since `isPacked`
 * looks at two bytes only.
 */
import { expect, test } from 'vitest'
import { notReadYet } from '#files/read-errors'
import { readAs } from '#files/readers/read-as'

test.each([
  ['xlsx', 'sales.xlsx', 'Day;Euro\n1;5', { csvStats65: expect.anything() }],
  ['legacy-unsupported', 'sales.xls', 'Day\tEuro\n1\t5', { csvStats65: expect.anything() }],
  ['legacy-unsupported', 'sales.xls', '<table><tr><td>5</td></tr></table>', { text: expect.stringContaining('<td>5') }],
  ['legacy-unsupported', 'old.xls', new Uint8Array([0xd0, 0xcf, 0x11, 0xe0]), { unsupportedType: notReadYet }],
] as const)('a %s file that is called %s is read by what it holds: %#', async (kind, name, content, found) => {
  const signal = new AbortController().signal
  expect(await readAs(kind, { file: new File([content], name), name, signal, tell: () => {} })).toMatchObject(found)
})
