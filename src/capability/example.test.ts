/*
 * Ties the docs to the code: the page has to hold the example's source to the letter and name each
 * library key in backticks.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { rememberColour } from '#capability/example'
import { libraries } from '#capability/offers'

test('the example of the docs works as it stands there', async () => {
  expect(await rememberColour('green')).toBe('The garden is green.')
  expect(await rememberColour('Bearer abcd1234efgh5678')).toBe('I can’t help with that request.')
  const page = await readFile('docs/operations.md', 'utf8')
  // The paths are relative, so this runs from the project's root.
  expect(page).toContain(await readFile('src/capability/example.ts', 'utf8'))
  for (const key of Object.keys(libraries)) expect(page).toContain(`\`${key}\``)
})
