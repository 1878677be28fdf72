/*
 * Checks what is cut from a model's reply so that only the document is left. One letter goes in
 * bare, fenced or with talk around it, and has to come out unchanged. The opposite is checked too:
 * documents with lines that look like talk stay whole. With a table, remarks about pasting it go
 * only when the second argument says that it becomes a workbook.
 */
import { expect, test } from 'vitest'
import { manuscriptIn } from '#rules/answers/manuscript'

const letter = '# Offer\n\nDear Ann,\n\nplease let me know if you want to change the date.\n\nKind regards\nBob'

test.each([
  ['bare', letter],
  ['fenced', `Here it is:\n\n\`\`\`markdown\n${letter}\n\`\`\`\n\nEnjoy!`],
  ['with talk before', `Sure! Here is your letter:\n\n---\n\n${letter}`],
  ['with talk behind', `${letter}\n\n---\n\nWould you like me to change the tone?`],
  ['with talk right behind a rule', `${letter}\n---\nLet me know if you need any adjustments or changes!`],
  ['with talk in Chinese', `${letter}\n\n如果您需要修改或补充内容，请告诉我。`],
])('a document that comes %s is nothing but the document', (_, reply) => {
  expect(manuscriptIn(reply)).toBe(letter)
})

// Each has something that resembles what is cut: a bold first line, but with a second line right
// below it; thanks behind a rule; a line to sign on; a fenced block that is only a part of the
// text.
test.each([
  '**Grey Heron Carpentry**\n8 Mill Road\n\n# Invoice',
  '# Invoice\n\n---\n\nThank you for your custom!',
  '# Notice\n\nI give notice.\n\nKind regards\n\n____',
  '# Guide\n\n```bash\nnpm start\n```\n\nThat is all.',
])('nothing of a document is taken for talk: %j', (text) => {
  expect(manuscriptIn(text)).toBe(text)
})

const table = '| Item | Sum |\n| --- | --- |\n| Rent | 900 |'

test.each([
  'You can paste this into Excel.',
  'Just copy the table above into a spreadsheet!',
  'Save this as an Excel file and open it.',
  'Du kannst die Tabelle in Excel einfügen.',
  'Kopiere das einfach in dein Tabellenprogramm.',
  'Tu peux copier ce tableau dans Excel.',
  'Puedes copiar esta tabla en Excel.',
  'Puoi incollare la tabella in Excel.',
  'Você pode copiar esta tabela para o Excel.',
  '你可以把它复制到 Excel 里。',
])('a workbook doesn’t say how it is made: “%s”', (remark) => {
  expect(manuscriptIn(`${table}\n\n${remark}`, true)).toBe(table)
  expect(manuscriptIn(`${table}\n\n${remark}`)).toBe(`${table}\n\n${remark}`)
})

test.each([
  'Paid by Ann, to be copied to Ben.',
  'All sums in euros.',
  'Chart: pie',
  'Excel course: Monday, 18:00.',
  '| Copy | Excel |\n| --- | --- |\n| 1 | 2 |',
])('it keeps what belongs to the table: “%s”', (text) => {
  expect(manuscriptIn(`${table}\n\n${text}`, true)).toBe(`${table}\n\n${text}`)
})
