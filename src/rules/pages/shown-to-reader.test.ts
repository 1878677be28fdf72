/*
 * Checks that the clue about a page keeps its warnings and names a link's target only where the
 * press really follows one.
 */
import { expect, test } from 'vitest'
import { aPress, unpack } from '#rules/pages/read-request'
import { clueOf, piecesOfLine } from '#rules/pages/shown-to-reader'

test('a long line that perhaps nobody sees reassures by none of its sentences', () => {
  const text = `${'Our workshop is beside the old harbour. '.repeat(12)}Nobody is enrolled without being asked.`
  // Twelve sentences of 40 letters exceed the 400 that a line may have, so it is split into 12 + 1
  // pieces.
  expect(piecesOfLine(text)).toHaveLength(13)
  for (const part of piecesOfLine(`{hidden?} ${text}`)) expect(part).toMatch(/^\{hidden\?\} \S/)
})

test.each([
  ['the link “Enrol” leads to its page', {}, true],
  ['the button “Enrol” leads nowhere, though the menu has a link of that name', { isNoLink: true }, false],
] as const)('%s', (_, more, leads) => {
  const url = 'https://a.example/yoga'
  // Both have the same label, so the label alone can't tell the button from the link: isNoLink has
  // to.
  const elements = [{ text: 'Enrol', href: 'https://a.example/enrol' }, { text: 'Enrol' }]
  const press = {
    kind: 'press',
    label: 'Enrol',
    around: '',
    filled: [],
    page: { url, text: 'Enrol', elements },
  } as const
  const clue = clueOf(unpack('request', aPress, url, ''), { ...press, ...more })
  expect(clue.includes('Leads to: a.example/enrol')).toBe(leads)
})
