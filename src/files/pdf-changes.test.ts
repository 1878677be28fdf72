import { jsPDF } from 'jspdf'
import { expect, test, vi } from 'vitest'
import { countPages } from '#files/pdf/tools'
import { changePages } from '#files/pdf-changes'
import { adapters } from '#models/adapters'
import { freshState } from '../../tests/support/fresh-state'

function pdf(pages: number): Uint8Array {
  const doc = new jsPDF()
  for (let page = 1; page < pages; page += 1) doc.addPage()
  return new Uint8Array(doc.output('arraybuffer'))
}

test.each([
  ['pages 2-3, 5', 3, ' with pages 2, 3, 5 of 5'],
  ['```\nPages: 4\n```', 1, ' with page 4 of 5'],
  ['text', null, ''],
])('a model that says “%s”', async (reply, count, told) => {
  freshState()
  vi.spyOn(adapters, 'relay').mockResolvedValue({ text: reply, finish: 'stop' } as never)
  const changed = await changePages(pdf(5), { chat: { messages: [] } as never, request: 'Keep some', name: 'a.pdf' })
  expect(changed && [countPages(changed.bytes), changed.told]).toEqual(count && [count, told])
})
