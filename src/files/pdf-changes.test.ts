/*
 * Runs changePages on small PDFs made in memory while the model's reply is a fixed string, so that
 * the cases cover how a reply is understood, carried out and told.
 */
import { jsPDF } from 'jspdf'
import { expect, test, vi } from 'vitest'
import { countPages } from '#files/pdf/tools'
import { changePages } from '#files/pdf-changes'
import { adapters } from '#models/adapters'
import { freshState } from '../../tests/support/fresh-state'

function pdf(pages: number): Blob {
  const doc = new jsPDF()
  // A new document already has one page, so counting from 1 adds pages - 1 more.
  for (let page = 1; page < pages; page += 1) doc.addPage()
  return doc.output('blob')
}

function changedBy(reply: string, file: Blob) {
  freshState()
  vi.spyOn(adapters, 'relay').mockResolvedValue({ text: reply, finish: 'stop' } as never)
  return changePages(file, { chat: { messages: [] } as never, request: 'Change it', name: 'a.pdf' })
}

test.each([
  ['pages 2-3, 5', 3, 'Here is **a.pdf** with pages 2, 3, 5 of 5. '],
  ['```\nPages: 4\n```', 1, 'Here is **a.pdf** with page 4 of 5. '],
  ['text', null, ''],
])('a model that says “%s”', async (reply, count, told) => {
  const changed = await changedBy(reply, pdf(5))
  // Where the text itself is to change, null stands on both sides: neither the pages nor the words
  // are looked at.
  expect(changed && [countPages(changed.bytes), changed.told]).toEqual(count && [count, told])
})

/**
 * The names under /N, S and L, are the states that the button can take, so "huge" is none of them.
 */
const form = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm 3 0 R >> endobj
2 0 obj << /Type /Pages /Kids [4 0 R] >> endobj
3 0 obj << /Fields [5 0 R 6 0 R] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R >> endobj
5 0 obj << /FT /Tx /T (Name) >> endobj
6 0 obj << /FT /Btn /T (Size) /AP << /N << /S 1 0 R /L 1 0 R >> >> >> endobj`

test('a form tells what stands in it now, and what could not be set', async () => {
  const changed = await changedBy('Name = Ann\nSize = huge', new Blob([form]))
  expect(changed?.told).toBe(
    'Here is **a.pdf**, filled in:\n\n- Name: Ann\n\nNot filled in, since it has no such choice: Size.\n\n',
  )
})
