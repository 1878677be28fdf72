import { readFileSync } from 'node:fs'
import { jsPDF } from 'jspdf'
import { expect, test, vi } from 'vitest'
import { changePages } from '#files/pdf/change-pdf'
import { adapters } from '#models/ask-by-way'
import { freshState } from '../../../tests/support/fresh-state'
import { linesOfPdf } from '../../../tests/support/read-pdf'
import '../../../tests/support/pdf-reader'

function pdf(pages: number): Blob {
  const doc = new jsPDF()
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
  ['text', false, ''],
])('a model that says “%s”', async (reply, count, told) => {
  const changed = await changedBy(reply, pdf(5))
  const now = 'bytes' in changed && [(await linesOfPdf(new Blob([changed.bytes]))).length, changed.told]
  expect(now).toEqual(count && [count, told])
})

const fileAt = (name: string) => new Blob([readFileSync(`tests/support/files/${name}`)])

test.each([
  [
    'Text1 (Name des Kindes) = Jonas\nGruppe = Wölfe\nRadio4 = riesig',
    'Here is **a.pdf**, filled in:\n\n- Name des Kindes: Jonas\n- Gruppe: Wölfe\n\nNot filled in, since that can’t stand there: Hemd.\n\n',
  ],
  ['pages 2', 'Here is **a.pdf** with page 2 of 2. '],
])('a form that its owner lets others fill in, with a model that says “%s”', async (reply, told) => {
  expect(await changedBy(reply, fileAt('camp.pdf'))).toMatchObject({ told })
})

test.each([
  ['text', 'camp.pdf', /^Whoever made \*\*a\.pdf\*\* has locked it against this/],
  ['Gruppe = Löwen', 'camp.pdf', /^Not filled in, since that can’t stand there: Gruppe\.$/],
  ['I have filled it in.', 'camp.pdf', /^What came back was not the whole file/],
  ['no', 'camp.pdf', /^I couldn’t change a\.pdf that way\. I can take out pages/],
  ['text', 'locked.pdf', /^\*\*a\.pdf\*\* opens only with a password/],
])('where a model says “%s” of %s, the user hears what is in the way', async (reply, file, why) => {
  await expect(changedBy(reply, fileAt(file))).rejects.toThrow(why)
})
