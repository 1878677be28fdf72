/*
 * Runs whole chat turns against a scripted model and checks which file hangs on the reply, by its
 * name and its content. A test first sets what the model answers, then sends a message, with or
 * without files, and reads the file from the message that comes back. The order matters: an answer
 * has to be set before the message that needs it, and a later one for the same question takes over
 * from the earlier. A follow-up passes the id of the open chat, or it would not stand behind the
 * answer it points to. Texts such as “Made up.” show when a model’s invention got into a file in
 * place of the text that was meant.
 */
import { jsPDF } from 'jspdf'
import { expect, test, vi } from 'vitest'
import '#builder/offers'
import '#schedule/offers'
import { emptyJob } from '#builder/job/job-record'
import { holdsOthersWords } from '#chats/others-words'
import { noteBrought } from '#chats/writing/composer'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import { blobRegistry } from '#files/blobs'
import { partsOfPdf } from '#files/pdf/forms-and-pages'
import { inTurn } from '#turn/samples.fixture'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { buildsProject } from '../../tests/support/builder-model'
import { type Asked, isAnswering, isRouting, isUnderstanding } from '../../tests/support/model-server'
import { linesOfPdf, wordsOfPdf } from '../../tests/support/read-pdf'
import '../../tests/support/pdf-reader'
import { savedChat } from '../../tests/support/saved-state'

const around = wholeTurns()

/**
 * The fee is the member’s number less one, so Member 1 pays 0 and the last row is Member 1500.
 * Tests look for a late row to see that the table was not cut short.
 */
const members = new File(
  [`Name,Town,Fee\n${Array.from({ length: 1500 }, (_, at) => `Member ${at + 1},Bonn,${at}`).join('\n')}`],
  'members.csv',
  { type: 'text/csv' },
)
const soup = `# Soup\n\n${'Boil the water, add salt and wait until it is done. '.repeat(10).trim()}`

const last = ({ messages }: Asked) => String(messages.at(-1)?.content)

/** Who answers: one that orders by a block, one that never does, and one that sorts each message first. */
const models = {
  'orders rightly': (block: string) => {
    // One model gets three kinds of question, told apart by the last message. “Made up.” answers
    // the request to write a file’s text, so a turn that has the text written anew, and not taken
    // from what is there, fails on its content.
    around.models.when(isAnswering, (asked) =>
      last(asked).includes('Answer yes or no')
        ? 'Yes.'
        : /turns your reply into/.test(last(asked))
          ? 'Made up.'
          : block,
    )
  },
  'never orders': () => {
    // There is no order in this reply, so the file can come from the user’s words alone.
    around.models.when(
      isAnswering,
      'Open the file in your program, choose “Print” there, and then a printer of that kind.',
    )
  },
  'sorts first': async (_: string, sorted: object) => {
    // The block is not used here: the order comes as an object from the step that understands the
    // message, before any answer is written.
    await around.connect({ MODEL_KEY: 'secret' })
    around.models.when(isRouting, { json: { intent: 'other' } })
    around.models.when(isUnderstanding, {
      json: { intent: 'general_task', what_user_wants: 'the file', orders: [sorted] },
    })
    around.models.when(isAnswering, 'Made up.')
  },
}

/**
 * A PDF hangs on a message in fields of its own, and other kinds of file in the general ones, so
 * both have to be tried.
 */
const fileOf = ({ pdfBlobUrl, fileBlobUrl }: Message) => blobRegistry.get(pdfBlobUrl ?? fileBlobUrl ?? '')
const nameOf = ({ pdfName, fileName }: Message) => pdfName ?? fileName
const bytesOf = async (message: Message) => new Uint8Array(await fileOf(message)!.arrayBuffer())

const ways = Object.keys(models) as (keyof typeof models)[]
/**
 * This says the same as the block “pdf | this”, for the model that sorts first.
 */
const sorted = { wish: 'document', kind: 'pdf', what: 'this' }

// The block and the sorted order both say pdf, yet two rows expect docx and xlsx: the kind named
// in the user’s own words has to win over the one that a model orders.
test.each(
  inTurn(
    [
      ['Ich brauch das als PDF für die Sitzung', 'members.pdf'],
      ['I need this as a PDF for the printer', 'members.pdf'],
      ['PDF bitte', 'members.pdf'],
      ['Als PDF für die Sitzung bitte', 'members.pdf'],
      ['Convertis ce fichier en PDF', 'members.pdf'],
      ['Puedes pasarlo a PDF?', 'members.pdf'],
      ['Mach mir eine Word-Datei aus dieser Tabelle', 'members.docx'],
      ['Can I have that as an Excel file?', 'members.xlsx'],
    ] as const,
    ways,
  ).map(([way, [text, name]]) => [way, text, name] as const),
)('with a model that %s, “%s” behind a file is that file', async (way, text, name) => {
  await models[way]('```document\npdf | this\n```', sorted)
  const message = await around.say(text, undefined, [members])
  expect(nameOf(message)).toBe(name)
  expect(message.bareText).toContain('Member 300')
})

test.each(
  inTurn(
    [
      'Speicher das als PDF',
      'Ich hätte das gern als PDF',
      'Lo quiero en PDF',
      'Je le voudrais en PDF, pour ma mère',
      'Can I have that as a PDF, for my mum?',
    ],
    ways,
  ),
)('with a model that %s, “%s” behind an answer is that answer', async (way, text) => {
  // This answer serves the first question. The model set up two lines further on takes over for
  // the second, and the file still has to hold this text and take its name from the heading.
  around.models.when(isAnswering, soup)
  await around.say('How do I make soup?')
  await models[way]('```document\npdf | this\n```', sorted)
  expect(await around.say(text, openChat()!.id)).toMatchObject({ pdfName: 'Soup.pdf', bareText: soup })
})

test.each([
  ['Das Rezept bitte als PDF', 'pdf | das Rezept', 'Yes.', 'Soup.pdf'],
  ['Ma mère aimerait la recette en PDF', 'pdf | la recette', 'Oui.', 'Soup.pdf'],
  ['A shorter version as a PDF please', 'pdf | shorter version', 'No.', 'Short.pdf'],
])('whether “%s” is the answer above or a new text, its model says once', async (text, order, said, name) => {
  around.models.when(isAnswering, soup)
  await around.say('How do I make soup?')
  // A “No.” leads to a second request, which is answered with “# Short” and gives Short.pdf. A
  // “Yes.” takes the soup above as it is, and gives Soup.pdf.
  around.models.when(isAnswering, (asked) =>
    /Answer yes or no/.test(last(asked))
      ? said
      : /turns your/.test(last(asked))
        ? '# Short'
        : `\`\`\`document\n${order}\n\`\`\``,
  )
  expect(nameOf(await around.say(text, openChat()!.id))).toBe(name)
})

const bill = (line = '') =>
  `# Invoice\n\nTo: Mrs Baker\n\n- Gardening: £100\n${line}\n${'Thank you for your trust. '.repeat(10)}`
const post = `Fold it twice. ${'A stamp of the first class is enough for that. '.repeat(6)}`

// The last two columns are what the file holds and how many messages follow the order. An invoice
// with a new VAT line replaces the old one in the file, so one message is enough. How to post it
// is no text for the file: it stays a message of its own beside the old invoice, which makes two.
test.each([
  ['Add 20% VAT and make it a PDF', bill('- VAT: £20\n'), 'No.', /VAT/, 1],
  ['Pon el IVA y pásalo a PDF', bill('- IVA: 20 £\n'), 'No.', /IVA/, 1],
  // Whoever repeats the text makes no second file of it.
  ['Make it a PDF for Mrs Baker', bill(), 'Yes.', /Gardening/, 1],
  ['Make it a PDF and tell me how to post it', post, 'Yes.', /Gardening/, 2],
])('“%s” makes one file, of the text that is meant', async (text, written, isThere, holds, count) => {
  around.models.when(isAnswering, bill())
  await around.say('Write an invoice for Mrs Baker')
  const before = openChat()!.messages.length
  around.models.when(isAnswering, (asked) =>
    /Answer yes or no/.test(last(asked)) ? isThere : `${written}\n\n\`\`\`document\npdf | this\n\`\`\``,
  )
  await around.say(text, openChat()!.id)
  // The user’s order itself stands at the index “before”, so the replies begin one behind it.
  const said = openChat()!.messages.slice(before + 1)
  expect(said.flatMap(({ pdfName, bareText }) => (pdfName ? [bareText] : []))).toEqual([expect.stringMatching(holds)])
  expect(said).toHaveLength(count)
})

test('a letter has no title in its PDF, whatever the file is called', async () => {
  around.models.when(isAnswering, `Dear Mr Cole,\n\n${'The heating is cold. '.repeat(20)}\n\nYours, Ann`)
  await around.say('Write to my landlord')
  const made = await around.say('Make a PDF of that', openChat()!.id)
  expect(made.pdfName).toBe('Dear Mr Cole.pdf')
  const text = wordsOfPdf(await linesOfPdf(fileOf(made)!)).join(' ')
  // The file is named after the salutation, as the letter has no heading. Were that name also laid
  // over the page as a title, it would be found twice.
  expect(text.match(/Dear Mr Cole/g)).toHaveLength(1)
})

// The second row adds “?pay” to the address from the letter and must be shown as well, so it is
// the site that counts and not the exact address. In the third the user has named the site as
// their own shop.
test.each([
  ['The fee is 3 euros. [Pay the fee to the post](https://pay.zorg.example/parcel)', true],
  ['[Zur Post](https://pay.zorg.example/parcel?pay)', true],
  ['Your invoice is there. [Pay it here](https://lakeboats.example/pay/7)', false],
])('a PDF of the answer “%s” shows where a link leads that others have brought up', async (answer, isShown) => {
  around.models.when(isAnswering, 'I see.')
  await around.say('My shop is lakeboats.example')
  const letter = 'A parcel waits for your mother. The fee is paid at https://pay.zorg.example/parcel within two days.'
  // The letter is noted as brought along before the same words are sent, which sets its address
  // apart from the one that the user typed.
  noteBrought(letter)
  around.models.when(isAnswering, `${soup}\n\n${answer}`)
  await around.say(`What does she have to do? ${letter}`, openChat()!.id)
  around.models.when(isAnswering, '```document\npdf | that\n```')
  const made = await around.say('Make a PDF of that for my mother', openChat()!.id)
  const text = wordsOfPdf(await linesOfPdf(fileOf(made)!)).join(' ')
  expect(text).toContain(/\[(.+)\]/.exec(answer)![1])
  // No other text of this document holds “.example”, so finding it means that the address was
  // printed. The words of the link have to be there in each case.
  expect(text.includes('.example')).toBe(isShown)
})

test('a file that was sent with the question before is meant by its kind, and behind a line about it', async () => {
  around.models.when(isAnswering, 'Member 1 pays nothing.')
  await around.say('Who pays the least?', undefined, [members])
  // The second order comes when members.pdf already hangs in the chat, and has to lead to the
  // table again, not to the short answer about Member 1.
  for (const text of ['Gib mir die Liste bitte als PDF', 'PDF?']) {
    expect(nameOf(await around.say(text, openChat()!.id))).toBe('members.pdf')
  }
})

test.each([
  ['Make a PDF about the weather', undefined],
  ['Mach eine Präsentation daraus', undefined],
  ['Write a letter to my neighbour and give it to me as pdf', undefined],
  ['Write a letter to all members as a Word file', [members]],
])('“%s” is written anew, and tells where its model knew a part of a file', async (text, files) => {
  // With so small a context the 1500 rows don’t fit into one question. That is what brings up the
  // remark about members.csv in the row with a file; the others have nothing that could be cut.
  around.models.context = 8192
  around.models.when(isAnswering, soup)
  await around.say('How do I make soup?')
  const written = '# Rain\n\n## Today\n\n- It rains'
  around.models.when(isAnswering, (asked) => (last(asked).includes('Answer yes or no') ? 'No.' : written))
  const message = await around.say(text, openChat()!.id, files)
  expect(nameOf(message)).toMatch(/^Rain\./)
  expect(message.content.includes('could only read a part of members.csv')).toBe(files !== undefined)
})

test.each([
  ['Can I get this chat as a PDF?', 'Ferries.pdf'],
  ['save this chat as pdf', 'Ferries.pdf'],
  ['salva questa chat come pdf', 'Ferries.pdf'],
  ['Exportiere diesen Chat als PDF', 'Ferries.pdf'],
  ['Mach aus diesem Chat eine Word-Datei', 'Ferries.docx'],
])('“%s” hands over all that was said, without the order', async (text, name) => {
  // The name comes from the title of the chat. The pattern below ends at “At nine.”, so the order,
  // which is by then a message of this chat too, must not get into the file.
  state.chats.f = savedChat('f', ['When does the ferry leave?', 'At nine.'], { title: 'Ferries' })
  state.currentChatId = 'f'
  const message = await around.say(text, 'f')
  expect(nameOf(message)).toBe(name)
  expect(message.bareText).toMatch(/When does the ferry leave\?[\s\S]+At nine\.\s*$/)
})

test('what was pasted becomes the file, with the words that want it or after them', async () => {
  const text = 'The harbour is closed on Monday, and open on all other days. '.repeat(20)
  for (const order of ['Make a PDF of this', 'Mach daraus eine Word-Datei']) {
    const message = await around.say(`${text}\n\n${order}`)
    // The empty list says that no model was asked to answer: text and order stand in one message,
    // and that is enough.
    expect([nameOf(message)?.split('.')[1], around.models.asked.filter(isAnswering)]).toEqual([
      order.includes('PDF') ? 'pdf' : 'docx',
      [],
    ])
  }
  expect((await around.say('convert this to pdf')).content).toMatch(/don't have the text for it yet/)
  expect((await around.say('PDF!', openChat()!.id)).content).toMatch(/don't have the text for it yet/)
  // Two orders without a text have gone before. The pasted text says nothing of a file, yet it
  // fulfils them, under the default name as it has no title.
  expect(nameOf(await around.say(text, openChat()!.id))).toBe('Vexora-Document.pdf')
})

/**
 * A one-page PDF with a text field called Name, written by hand. Its length of 34 is the 33
 * characters of the drawing line and the line break behind it, so whoever changes the word “Join”
 * has to count again.
 */
const form = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm 3 0 R >> endobj
2 0 obj << /Type /Pages /Kids [4 0 R] /MediaBox [0 0 200 200] >> endobj
3 0 obj << /Fields [5 0 R] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Annots [5 0 R] /Contents 6 0 R /Resources << /Font << /F 7 0 R >> >> >> endobj
5 0 obj << /FT /Tx /T (Name) /Subtype /Widget /Rect [10 10 110 30] >> endobj
6 0 obj << /Length 34 >> stream
BT /F 12 Tf 10 40 Td (Join) Tj ET
endstream endobj
7 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj
trailer << /Root 1 0 R >>`
const pdf = (name: string, content: BlobPart) => new File([content], name, { type: 'application/pdf' })
const letter = () => pdf('letter.pdf', new jsPDF().text('Dear Ann', 20, 20).output('arraybuffer'))

test.each(
  inTurn(
    [
      'Merge them please',
      'Kannst du die beiden zusammenfügen?',
      'Mach daraus eine Datei',
      'I need one PDF out of these two',
      'Fusionne ces deux PDF',
      'Junta los dos en uno',
    ],
    ways,
  ),
)('with a model that %s, “%s” joins two PDFs', async (way, text) => {
  await models[way]('```join\nboth\n```', { wish: 'join', what: 'both' })
  const joined = await bytesOf(await around.say(text, undefined, [letter(), pdf('form.pdf', form)]))
  // One page from each file makes two, and the field shows that joining keeps a form that can be
  // filled in.
  expect(await partsOfPdf(new Blob([joined]))).toMatchObject({ count: 2, form: [{ name: 'Name' }] })
})

test('a model that takes it for a change of the file makes no other text of it', async () => {
  around.models.when(isAnswering, '```rework\nas a PDF\n```')
  const message = await around.say('Ich brauch das als PDF für die Sitzung', undefined, [members])
  // The model’s order to rework the file must not win: the last row is there, so the table itself
  // was laid out.
  expect([nameOf(message), message.bareText?.includes('Member 1500')]).toEqual(['members.pdf', true])
})

test('a letter and a table in one PDF are both in it, to the last row', async () => {
  const joined = await around.say('Mach daraus ein PDF', undefined, [letter(), members])
  const words = wordsOfPdf(await linesOfPdf(fileOf(joined)))
  expect(words).toEqual(expect.arrayContaining(['Dear Ann', 'Member 1500']))
})

test('a note and a table in one Word file keep their forms', async () => {
  const note = new File(['Dear Ann,\n* the roof leaks'], 'note.txt', { type: 'text/plain' })
  const { bareText } = await around.say('Mach daraus eine Word-Datei', undefined, [note, members])
  // The star of the plain note is escaped, or Markdown would turn that line into a list item.
  // Between note and table further lines may stand, such as a heading.
  expect(bareText).toMatch(/^Dear Ann,\n\n\\\* the roof leaks\n\n(?:.*\n+)?\| Name \| Town \| Fee \|/)
})

test('a PDF that is wanted as one comes back as it was', async () => {
  const sent = letter()
  const same = await around.say('Can I have that as a PDF?', undefined, [sent])
  // The same length in bytes as the file that was sent shows that it was not laid out a second
  // time.
  expect([nameOf(same), (await bytesOf(same)).length]).toEqual(['letter.pdf', sent.size])
})

test.each([
  ['Das PDF ist zu groß für die Mail, max 1 MB', /^\*\*letter\.pdf\*\* hat nur .* KB: Das ist schon unter 1\.00 MB\.$/],
  ['Can you shrink it?', /^\*\*letter\.pdf\*\* .* can't get smaller without losing something, so it stays as it is\.$/],
])('“%s” gives no PDF that is worse than the one there', async (text, said) => {
  const message = await around.say(text, undefined, [letter()])
  // A reply without a file name has no file on it: the letter is small already, so words are all
  // that is given back.
  expect([nameOf(message), message.content]).toEqual([undefined, expect.stringMatching(said)])
})

test('what is ordered beside a file is done as well', async () => {
  around.models.when(isAnswering, soup)
  await around.say('How do I make soup?')
  await around.say('Make a PDF of this and remind me tomorrow at 9 to send it', openChat()!.id)
  // Question, answer and order take the places 0 to 2, so what is left is the file and, behind it,
  // the reminder.
  const said = openChat()!
    .messages.slice(3)
    .map((message) => nameOf(message) ?? message.content)
  expect(said).toEqual(['Soup.pdf', expect.stringContaining('remind')])
})

test('an app beside a file of what is there is planned right after that', async () => {
  // Building is replaced by a step that does nothing, as the test ends with the plan. That plan
  // may come after the turn has returned, hence the waiting below.
  late.buildRunPass = async () => undefined
  buildsProject(around.models, { files: { 'index.html': '<p>' } })
  around.models.when(isAnswering, soup)
  await around.say('How do I make soup?')
  around.models.when(isAnswering, '```app\nchores app\n```\n```document\npdf | this\n```')
  await around.say('Make a PDF of this and build me a chores app', openChat()!.id)
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)?.stageAction32).toBeDefined())
  expect(nameOf(openChat()!.messages.at(-2)!)).toBe('Soup.pdf')
})

test('an app and a paper in one sentence both come, and the app is planned once the paper is there', async () => {
  late.buildRunPass = async () => undefined
  buildsProject(around.models, { files: { 'index.html': '<p>' } })
  const text = 'My flatmates need an app for the chores, the house rules I want as a Word document'
  // The request for the paper holds more than the user’s message, so it can’t equal the text that
  // the next answer asks for. This keeps the two apart: the bare message gets both orders, and the
  // request gets the house rules.
  around.models.when(({ question }) => question.includes('turns your reply into'), `# House rules\n\n${soup}`)
  around.models.when(
    ({ question }) => question.trim() === text,
    '```app\nchores app\n```\n```document\nword | house rules\n```',
  )
  await around.say(text)
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)?.stageAction32).toBeDefined())
  const [, paper, plan] = openChat()!.messages
  expect([nameOf(paper!), plan!.content]).toEqual([
    'House rules.docx',
    expect.stringMatching(/chores.* Shall I build it/),
  ])
  // The wish for a Word document belongs to the paper and must not be carried into what the app is
  // built from.
  expect(openChat()!.conv20?.stagedSpec20?.specText).not.toMatch(/Word/)
})

test.each(['Make a PDF of this', 'Speicher das als PDF'])(
  '“%s” behind an answer about an app is that answer',
  async (text) => {
    const chat = savedChat('app', ['Build a counter', 'Done', 'How do I cook?', soup])
    // An app was finished earlier in this chat, and its job still holds files. “This” must all the
    // same mean the latest answer, the soup.
    Object.assign(chat.messages[1]!, { buildDone: true })
    const files = { 'index.html': '<button>+1</button>' }
    chat.buildJob = {
      ...emptyJob(),
      jobId20: 'j1',
      status: 'done',
      projectName: 'counter',
      files,
      manifest: [{ path: 'index.html' }],
    } as never
    state.chats = { [chat.id]: chat }
    state.currentChatId = chat.id
    expect(nameOf(await around.say(text, chat.id))).toBe('Soup.pdf')
  },
)

test.each([
  ['Make a PDF from the text I will give you', 'Vexora-Document.pdf'],
  ['Turn the text I will send you into a Word file', 'Vexora-Document.docx'],
])('“%s” waits for the text, and holds that word for word', async (order, awaited) => {
  // Whatever a model is asked, it says “Made up.”, so the text in the file can come from nowhere
  // but the user’s next message.
  around.models.when(() => true, 'Made up.')
  const question = await around.say(order)
  expect([question.content, nameOf(question)]).toEqual([
    `Send me the text, and I make **${awaited}** of it.`,
    undefined,
  ])
  const made = await around.say('The rent is due on the first, and the key lies under the blue pot.', openChat()!.id)
  expect(nameOf(made)).toBe(awaited)
  expect(made.content).not.toContain('Made up')
})

test('a file of a site holds what stands there', async () => {
  around.world.page('https://bakery.example/', '<title>Bakery</title><h1>Bakery</h1><p>Rye bread costs 4 euros.</p>')
  // The right text is given if the words of the page are in what the model was asked. Otherwise
  // the heading “Made up” would also show in the file’s name.
  around.models.when(isAnswering, (asked) =>
    JSON.stringify(asked.messages).includes('Rye bread costs 4') ? '# Bakery\n\nRye bread: 4 euros' : '# Made up',
  )
  const { fileName, content } = await around.say('Make a Word document from the page bakery.example')
  expect([fileName, content]).toEqual(['Bakery.docx', expect.stringContaining('Rye bread: 4 euros')])
})

test.each([
  ['from the user’s own words, which no more needs a question than they do', [], false],
  ['beside a file that anybody may have written', [members], true],
])('a document is written %s', async (_, files, isOfOthers) => {
  around.models.when(isAnswering, (asked) =>
    /turns your/.test(last(asked)) ? soup : '```document\nword | how soup is made\n```',
  )
  await around.say('Write a Word file on how soup is made', undefined, files)
  around.models.when(isAnswering, 'With salt.')
  await around.say('What goes into it?', openChat()!.id)
  // A later question has to carry the text of the file, or the model could not answer about a
  // document that it wrote itself.
  expect(JSON.stringify(around.models.asked.at(-1))).toContain('Boil the water')
  // The same document counts as the user’s own or as touched by others, depending on whether a
  // file lay beside the order. In attachAnswer a changed file is marked as own if the turn is not
  // steered.
  expect(holdsOthersWords(openChat()!)).toBe(isOfOthers)
})
