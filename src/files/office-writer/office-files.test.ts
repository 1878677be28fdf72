/*
 * Compiles the sample document, deck and workbook and checks the finished archives. faultsOf
 * writes each file to a temporary folder for the rules of Office, then compares the archive's list
 * of content types with what it really holds.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { afterAll, expect, test } from 'vitest'
import { budget, deck, letter } from '#files/office-writer/samples.fixture'
import { compileDeck116 } from '#files/office-writer/slides'
import { compileDocument116 } from '#files/office-writer/word'
import { compileWorkbook116, validateArchive116 } from '#files/office-writer/workbook'
import { hasRules, officeFaults } from '../../../tests/support/office-rules'

const folder = mkdtempSync(join(tmpdir(), 'vexora-office-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** What Office's own rules find, and what breaks in Office though they find nothing. */
function faultsOf(name: string, made: { ok: boolean; bytes?: Uint8Array; error?: string }): unknown[] {
  // Without bytes there is nothing to open, so the error itself is the only fault.
  if (!made.bytes) return [made.error]
  const path = join(folder, name)
  writeFileSync(path, made.bytes)
  const files = unzipSync(made.bytes)
  const types = new TextDecoder().decode(files['[Content_Types].xml'])
  // A part may be declared by its own name or by its file extension.
  const known = (file: string) =>
    types.includes(`PartName="/${file}"`) || types.includes(`Extension="${file.split('.').pop()}"`)
  const named = [...types.matchAll(/PartName="\/([^"]+)"/g)].map(([, file]) => file!)
  // After the faults of the rules come folders and undeclared parts in the archive, then parts
  // that are declared but absent. An empty list means that none was found.
  return [
    ...officeFaults(path),
    ...Object.keys(files).filter((file) => file.endsWith('/') || !known(file)),
    ...named.filter((file) => !files[file]),
  ]
}

// Skipped where the rules aren't at hand.
test.runIf(hasRules).each([
  ['offer.docx', () => compileDocument116(letter)],
  ['monday.pptx', () => compileDeck116(deck)],
  ['budget.xlsx', () => compileWorkbook116(budget)],
])('%s opens in Office without a word of complaint', async (name, make) => {
  expect(faultsOf(name, await make())).toEqual([])
})

test('a workbook has all its parts', async () => {
  const made = await compileWorkbook116(budget)
  // This fails first if nothing was made. The condition below merely lets TypeScript see the
  // bytes.
  expect(made).toMatchObject({ ok: true, sheets: 3, charts: 4 })
  if (made.ok) expect(await validateArchive116(made.bytes)).toMatchObject({ ok: true, issues: [] })
})
