/*
 * Builds small chats and checks which text, file or kind of work a message about a PDF comes to,
 * or what the user is asked instead. Most tests put the order last in a chat and hand the same
 * text to the planner, because the planner looks for sources above the place of the order. Where
 * it asks back, the open question stays on the chat, so those tests go on with the same chat
 * object and push the next message before they plan again.
 */
import { strToU8, zipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { dropGenerations, genStart } from '#core/running'
import type { Attachment } from '#files/attachment'
import { buildTurnPlan100, planOfTalk } from '#turn/document-plan'
import { says } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * The sentence has 23 characters with its space, so 60 of them make 1380, beyond the 1000 that a
 * paste or an older answer needs to count as a document.
 */
const long = (start: string) => `${start}\n${'Trains are late again. '.repeat(60)}`

/**
 * Leaves its chat in the variable below, so that a test can answer what was asked back.
 */
function plan(before: Message[], text: string, files: Attachment[] = [], more: Partial<Chat> = {}) {
  chat = newChat('Chat', { messages: [...before, says('user', text)], ...more })
  return buildTurnPlan100(chat, text, files)
}
let chat: Chat

test('what an invoice is to say is no document yet', async () => {
  const wish = 'Make an invoice as a PDF for Ann Lee, 3 Mill Road: 4 shelves at £85. It is due in 30 days.'
  expect(await buildTurnPlan100(newChat('Chat', { messages: [says('user', wish)] }), wish, [])).toBeNull()
  const text = 'Make a PDF.\n\nThe harbour is closed on Monday, and open on all other days.'
  const plan = await buildTurnPlan100(newChat('Chat', { messages: [says('user', text)] }), text, [])
  expect(plan?.source).toMatch(/^The harbour/)
})

// The answer has 38 characters: too few for an older one, but the latest needs just 20.
test('"this" behind an answer means the answer, however short it is', async () => {
  const before = [says('user', 'A recipe?'), says('assistant', '# Soup\n\nBoil water, add salt and wait.')]
  expect(await plan(before, 'Make a PDF of this called soup')).toMatchObject({
    source: before[1]!.content,
    isMarkdown: true,
    filename: 'soup.pdf',
  })
})

test.each([
  ['Make a PDF, please', '# Soup\n\nBoil water, add salt and wait.'],
  ['Make a PDF about the weather', undefined],
  ['Make a PDF about cats', undefined],
])('“%s” behind an answer is a PDF of: %s', async (text, source) => {
  const before = [says('user', 'A recipe?'), says('assistant', '# Soup\n\nBoil water, add salt and wait.')]
  const chat = newChat('Chat', { messages: [...before, says('user', text)] })
  expect((await planOfTalk(chat, text, text))?.source).toBe(source)
})

test('what was written since and still waits for its turn is no text above', async () => {
  const messages = [says('user', 'A recipe?'), says('assistant', '# Soup\n\nBoil water, add salt and wait.')]
  const order = says('user', 'Make a PDF of it', { id20: 'order' })
  const chat = newChat('Chat', { messages: [...messages, order, says('user', long('And trains?'))] })
  // Marks the third message as the one being answered. Without it the long text behind it could
  // count as lying above the order.
  genStart(chat.id).messageId20 = 'order'
  expect((await buildTurnPlan100(chat, order.content, []))?.source).toBe(messages[1]!.content)
  dropGenerations(chat.id)
})

test('an answer that is made anew is no text above', async () => {
  const text = 'Make a PDF, please'
  // The order stands first and the old answer below it, so nothing is left above to print.
  const chat = newChat('Chat', { messages: [says('user', text), says('assistant', long('# Rain'))] })
  expect(await planOfTalk(chat, text, text)).toBeNull()
})

test('when several texts may be meant, the user is asked, and the number picks one', async () => {
  // The second text comes right before the thanks, so the latest answer is not taken alone and all
  // are offered.
  const before = [
    says('user', long('First')),
    says('user', long('Second')),
    says('assistant', 'Thank you for these texts, both of them.'),
  ]
  const asked = await plan(before, 'Make a pdf of it')
  expect(asked?.clarifyText).toMatch(
    /more than one document.*\*\*Vexora-Document.pdf\*\*\?\n\n1\. First .*\n2\. Second /s,
  )
  // A pick has to fill the whole message. This one merely contains a 2, so the question stays open
  // for the next.
  chat.messages.push(says('assistant', asked!.clarifyText!), says('user', 'the 2 main points?'))
  expect(await buildTurnPlan100(chat, 'the 2 main points?', [])).toBeNull()
  chat.messages.push(says('user', 'the second one please'))
  expect((await buildTurnPlan100(chat, 'the second one please', []))?.source).toMatch(/^Second/)
  expect(chat.pendingOp100).toBeNull()
})

test('without a text the user is asked for it, for a quarter of an hour', async () => {
  expect((await plan([], 'convert this to pdf'))?.clarifyText).toMatch(/don't have the text for it yet/)
  // The question lives 15 minutes. The late text is long enough to be taken as the answer, so its
  // age alone turns it away.
  vi.setSystemTime(Date.now() + 16 * 60_000)
  chat.messages.push(says('user', long('Late')))
  expect(await buildTurnPlan100(chat, long('Late'), [])).toBeNull()
  vi.useRealTimers()
})

test('a file that comes along is the text', async () => {
  const file = { name: 'offer.docx', text: '[Section: Offer]\nNine * days\n[Table]\nTiles | 8 €\nWork | 5 €' }
  expect(await plan([], 'Turn it into a pdf', [file])).toMatchObject({
    filename: 'offer.pdf',
    source: '# Offer\n\nNine \\* days\n\n| Tiles | 8 € |\n| --- | --- |\n| Work | 5 € |',
  })
})

test('a workbook is printed with its prices and days as its own program shows them', async () => {
  // The two formats get the ids 170 and 171, which the cell styles 1 and 2 refer to. Style 3 uses
  // the built-in percent format 10, and style 0 has none, so 0.5 stays as it is.
  const formats = ['#,##0.00\\ [$€-C0A]', 'dd/mm/yyyy']
  const number = (style: number, value: number) => `<c s="${style}"><v>${value}</v></c>`
  const parts = {
    'xl/styles.xml': `<styleSheet><numFmts>${formats.map((code, at) => `<numFmt numFmtId="${170 + at}" formatCode="${code}"/>`)}</numFmts>
      <cellXfs><xf numFmtId="0"/><xf numFmtId="170"/><xf numFmtId="171"/><xf numFmtId="10"/></cellXfs></styleSheet>`,
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row>${number(1, 1023.8975)}${number(2, 46376)}${number(3, 0.21)}${number(0, 0.5)}</row></sheetData></worksheet>`,
  }
  const file = zipSync(Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])))
  // The text holds the bare number, so 1,023.90 € can come just from reading the workbook itself.
  const sent = { name: 'invoice.xlsx', text: '1023.8975', file: new File([file as BlobPart], 'invoice.xlsx') }
  const { source } = (await plan([], 'Turn it into a pdf', [sent]))!
  expect(source!.replaceAll('\\', '')).toMatch(/^\| 1,023\.90 € \| 20\/12\/2026 \| 21\.00% \| 0\.5 \|/)
})

const picture = { name: 'a.jpg', type: 'image/jpeg', dataUrl: 'data:image/jpeg;base64,AA' }
const pdf = { name: 'a.pdf', type: 'application/pdf', text: 'text' }

// “Compress” alone does not decide: with “text” or “points” beside it the words are meant, not the
// file. A message that opens with a question word orders no work on files either.
test.each([
  ['Make a PDF of these photos', [picture, picture], 'pictures'],
  ['Mach daraus ein PDF', [picture], 'pictures'],
  ['zip these', [picture, pdf], 'archive'],
  ['Make this smaller than 500 kb', [picture], 'smaller'],
  ['Compress this under 2 MB', [pdf], 'smaller'],
  ['Compress this text into three points', [pdf], undefined],
  ['What is in the zip?', [pdf], undefined],
  ['Who is in the picture?', [picture], undefined],
])('"%s"', async (text, files, work) => {
  expect((await plan([], text, files))?.work).toBe(work)
})

test('a project, a refusal and a new text are left to others', async () => {
  expect(await plan([says('assistant', long('A'))], 'Make a pdf of this', [], { projectId: 'p' })).toBeNull()
  expect(await plan([], "Don't make a pdf of it")).toEqual({ negated: true })
  expect(await plan([], 'Make a pdf about cats')).toBeNull()
})
