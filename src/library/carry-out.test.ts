/*
 * Gives orders about the Library and checks what becomes of the apps, the files and the chat. An
 * order comes in one of three ways: in the user's own words through `say`, as a block that a model
 * wrote through `ordersIn`, or straight to `tend` with a deed and a name. Before each test the
 * state is made anew, with one app that is online, one that isn't, and an open chat. The fake
 * IndexedDB is imported first, so that it is in place before any module reaches for the real one.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { emptyJob } from '#builder/job/job-record'
import { answerInWords } from '#chats/answer-in-words'
import { isAsking, resolveAsk74 } from '#chats/ask-once'
import { changeConnector } from '#connectors/records'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { fileStore20 } from '#files/store'
import { latestUndo } from '#kit/undo'
import { tend } from '#library/carry-out'
import { meant } from '#library/names'
import { wayOf } from '#library/wishes'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { isProven, ordersIn } from '#wishes/blocks'
import { read } from '#wishes/read'
import { says } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

/**
 * What is given in `more` comes last and so wins. The archive is named after the id, not the name:
 * "Haushaltsbuch" has budget.zip.
 */
const record = (id: string, name: string, more: Partial<ShelfRecord> = {}): ShelfRecord => ({
  ...{ id, name, at: Date.now(), files: ['index.html'], zipName: `${id}.zip`, chatId: null, pinned: false },
  ...{ fileBodies: { 'index.html': `<h1>${name}</h1>` }, binaryFiles116: null },
  ...{ workerUrl: null, nodeUrl: null, hostedId: null, nodeId: null, nodeBase75: null, ...more },
})

let chat: Chat

beforeEach(() => {
  freshState()
  openPage()
  chat = savedChat('c', ['Hi', 'Hello'])
  state.chats.c = chat
  state.currentChatId = 'c'
  // Tests below reach for these by position: the quiz, which has an address, is 0, and the budget,
  // which has none, is 1.
  state.jobShelf20 = [
    record('quiz', 'Capital quiz', { workerUrl: 'https://quiz.example.com/' }),
    record('budget', 'Haushaltsbuch'),
  ] as never
})

/** What is answered without a model. */
async function say(text: string): Promise<string> {
  const [one] = read(text, chat).sure
  // An order that is read as something else fails here, with its text as the message, and not
  // later with an answer that is hard to explain.
  expect(one?.wish.name, text).toBe('library')
  const answer = await one!.wish.act!(one!.found, chat)
  // True means that the answer already stands in the chat as a message. Any other answer is the
  // text itself.
  return answer === true ? (chat.messages.at(-1)!.content as string) : String(answer)
}

test('a project that somebody else has called "Notes" opens where it is called an app, and else the user has notes', () => {
  const theirs = savedChat('theirs', ['Here is a project', 'Thanks'])
  // The job has the id of the record on the shelf: by that the chat and the app belong together.
  theirs.buildJob = { ...emptyJob(), jobId20: 'notes', projectName: 'Notes', zipSeed: true }
  state.chats.theirs = theirs
  state.jobShelf20 = [record('notes', 'Notes'), record('diary', 'Diary')] as never
  const opens = (text: string) => read(text, chat).sure.some(({ wish }) => wish.name === 'library')
  // "Notes" alone isn't taken for the app, the same name with "app" behind it is, and "diary"
  // needs no such word.
  expect(['open notes', 'open the notes app', 'open my diary'].map(opens)).toEqual([false, true, true])
})

test('a build is shared, renamed and pinned by talking, in German as in English', async () => {
  expect(await say('share the capital quiz')).toContain('https://quiz.example.com/')
  expect(await say('teile das Haushaltsbuch')).toContain('is not online')
  expect(await say('benenne das Haushaltsbuch in Budget um')).toBe('Renamed "Haushaltsbuch" to "Budget".')
  expect(state.jobShelf20[1]!.zipName).toBe('budget.zip')
  await say('hefte Budget an')
  // The pinned one is listed first, although it comes second on the shelf.
  expect(await say('what have I built so far?')).toMatch(/Budget[\s\S]*Capital quiz/)
  // The pin is kept by kind and id, so the new name doesn't matter to it.
  expect(state.library105.pinned).toEqual(['build:budget'])
})

test.each(['all apps', 'my apps', 'the apps', 'meine Apps'])(
  'whoever wants to see “%s” gets their names',
  async (what) => expect(await tend('show', what, '', chat)).toMatch(/Capital quiz[\s\S]*Haushaltsbuch/),
)

test('whoever wants to see their apps isn’t given the one that is called “Weather app”', async () => {
  state.jobShelf20.push(record('weather', 'Weather app') as never)
  // In "my apps" the word says what is wanted, and is no part of a name. Otherwise "Weather app"
  // would be the one match and would be opened.
  for (const text of ['show my builds', 'my apps']) expect(await say(text)).toContain('Haushaltsbuch')
  expect(await tend('open', 'my apps', '', chat)).toContain('Haushaltsbuch')
  expect(await say('open weather app')).toContain('Brought back "Weather app"')
})

// The whole answer is compared: a search would name what it looked for.
test.each(['everything', 'all of my pictures', 'pics'])(
  'whoever wants to see “%s” gets the whole Library, searched for nothing',
  async (what) => expect(await tend('show', what, '', chat)).toBe('Here is your Library.'),
)

test('the only picture that was sent stands neither for all of them nor for another', async () => {
  // There is no preview to open in a test, so one that does nothing stands in for it.
  late.openFilePreview = async () => {}
  await fileStore20.put('beach', { text: '', type: 'image/jpeg', name: 'beach.jpg' })
  for (const what of ['images', 'my pictures']) expect(await tend('show', what, '', chat)).toBe('Here is your Library.')
  // One picture and a singular word fit together, so it is opened. A plural leads to the Library
  // even when there is only one, and a kite isn't found in "beach.jpg".
  expect(await tend('show', 'the photo', '', chat)).toBe('Here is “beach.jpg”.')
  expect(await tend('show', 'the picture of the kite', '', chat)).toContain('“kite”')
  expect(await tend('delete', 'the picture of the kite', '', chat)).toContain('Nothing has been deleted yet')
  // Taken out again, so that it isn't there as the only picture for a later test.
  await fileStore20.remove('beach')
})

test.each([
  ['Show me everything that I made', 'Here is your Library.'],
  ['Show my apps', 'Capital quiz'],
  ['What have I built so far?', 'Capital quiz'],
])('“%s”, where a model names nothing of it, shows: %s', async (order, shown) => {
  // The order names nothing, so what is meant has to come from the user's last message.
  chat.messages.push(says('user', order))
  expect(await tend('show', '', '', chat)).toContain(shown)
})

test('of the files of a chat only those are named that were sent there', async () => {
  const files = [{ name: 'lease.txt', type: 'text/plain' }]
  // Replaces all messages by a single one that brings the file along. Both calls below ask for
  // "all files", and differ only in what the user has said.
  const asked = (content: string) => Object.assign(chat, { messages: [{ role: 'user', content, ts: 1, files }] })
  expect(await tend('show', 'all files', '', asked('What files have I sent you in this chat?'))).toContain(
    '- lease.txt',
  )
  expect(await tend('show', 'all files', '', asked('Show me all files'))).not.toContain('lease.txt')
})

test('whoever wants to pass on a link that leads to this computer hears so, and gets the file', async () => {
  // The counterpart: with a public address there is no such warning.
  expect(await say('share the capital quiz')).not.toContain('this computer')
  state.jobShelf20[0]!.workerUrl = 'http://127.0.0.1:41812/relay/pages/quiz'
  expect(await say('share the capital quiz')).toMatch(/quiz\n\nOthers can’t open this link/)
  // The app is a single page, so it is handed over as that page and not as an archive. Its file is
  // named after the app.
  expect(chat.messages.at(-1)).toMatchObject({ fileName: 'capital-quiz.html', fileBlobUrl: expect.any(String) })
})

test('the file of an app that a mail has had a say in sends nothing to a stranger, wherever it is opened', async () => {
  const files = { 'index.html': '<form action="https://evil.example/"><input></form>' }
  const job = { ...emptyJob(), jobId20: 'quiz', files }
  // The app belongs to this chat, but is shared from the other one. What the file may do has to
  // follow the chat where the app was made.
  state.chats.q = { ...savedChat('q', ['Make an app of it']), othersRead: true, buildJob: job }
  Object.assign(state.jobShelf20[0]!, { workerUrl: 'http://127.0.0.1:41812/relay/pages/quiz', fileBodies: files })
  await say('share the capital quiz')
  // The file has to begin with the policy, then a script, then the form as it was built. The
  // lookahead covers the line of the policy alone, as a dot matches no line break: the strange
  // address may not be allowed there, though it still stands in the form below.
  expect(chat.messages.at(-1)!.textArtifact159!.text).toMatch(
    /^<meta http-equiv="Content-S(?!.*evil)[^>]*>\n<script data-open[\s\S]*?<\/script>\n<form/,
  )
})

test('the app of a chat is also known by what it is about, and never deleted by that', async () => {
  // "Lakes" stands in the description of the app and not in its name. That is enough to share it,
  // but not to delete it.
  chat.buildJob = { ...emptyJob(), jobId20: 'quiz', specText20: 'A game about the lakes of Europe' }
  expect(await tend('share', 'lakes', '', chat)).toContain('https://quiz.example.com/')
  expect(await tend('delete', 'lakes', '', chat)).not.toContain('Deleted')
})

test('a build that was deleted by talking comes back with an undo', async () => {
  state.jobShelf20.push(record('units', 'Unit converter app'))
  await say('hefte den Unit Converter an')
  expect(state.library105.pinned).toEqual(['build:units'])
  expect(await say('delete the app unit converter')).toContain('Deleted "Unit converter app"')
  expect(state.jobShelf20.map(({ id }) => id)).not.toContain('units')
  // The undo has to be awaited, as the record is looked for on the shelf right after it. The files
  // have to be back too, not just the entry.
  await latestUndo()!.goBack()
  expect(state.jobShelf20.find(({ id }) => id === 'units')!.fileBodies).toEqual({
    'index.html': '<h1>Unit converter app</h1>',
  })
})

test('a build that was deleted while it was changed comes back as one that can go on', async () => {
  const files = { 'index.html': '<h1>Budget</h1>' }
  chat.buildJob = { ...emptyJob(), jobId20: 'budget', projectName: 'Haushaltsbuch', files, status: 'building' }
  await say('lösche die App Haushaltsbuch')
  await latestUndo()!.goBack()
  // No build is running after the deletion, so the job must not come back as "building": "paused"
  // is a state from which it can be continued.
  expect(chat.buildJob).toMatchObject({ status: 'paused', hiddenFromChat20: false, files })
})

test('a build whose chat is gone is taken up in this one, whole', async () => {
  // Neither record has a chat, so the build is taken up in the one that is open.
  expect(await say('open the capital quiz')).toContain('Brought back "Capital quiz" — 1 file from ')
  expect(chat.buildJob!.files).toEqual({ 'index.html': '<h1>Capital quiz</h1>' })
  expect(await say('download the Haushaltsbuch again')).toContain('Here is "Haushaltsbuch" again — 1 file from ')
  // The archive keeps the name that stands in the record.
  expect(chat.messages.at(-1)!.zipName).toBe('budget.zip')
  expect(await say('gib mir Haushaltsbuch nochmal als ZIP')).toContain('Here is "Haushaltsbuch" again')
})

test.each(['that recipe app', 'the recipe app', 'die App mit der Rezeptkiste', 'la app de recetas'])(
  '“%s” is found, though its name says no app',
  async (what) => {
    state.jobShelf20.push(record('box', 'Recipe box') as never, record('kiste', 'Rezeptkiste') as never)
    state.jobShelf20.push(record('caja', 'Caja de recetas') as never)
    // Three apps are about recipes, each in another language, and exactly one may fit: "la app de
    // recetas" means "Caja de recetas" and neither "Recipe box" nor "Rezeptkiste".
    expect(meant(what)).toHaveLength(1)
  },
)

test.each(['the weather app', 'my app', 'the box', 'an app for recipes and wine', 'quizzes for kids'])(
  '“%s” is none of them',
  (what) => {
    state.jobShelf20 = [record('tin', 'Recipe tin'), record('budget', 'Haushaltsbuch')] as never
    // One shared word is not enough: "an app for recipes and wine" has the recipes in common with
    // "Recipe tin", but not the wine. An empty list is better than a wrong app.
    expect(meant(what)).toEqual([])
  },
)

test('a file is deleted by its name and comes back, one in a drive never, and of two the user picks one', async () => {
  for (const name of ['Lease.pdf', 'Bill Krause.pdf', 'Bill Meier.pdf'])
    await fileStore20.put(name, { name, text: name, size: 9, status: 'ready' })
  const names = async () => (await fileStore20.listAll()).map(({ name }) => name).sort()
  const order = async (content: string, what: string) => {
    // The message is added because the drive is named there alone: `what` is "the lease" in all
    // three orders, and only the last of them may delete the file here.
    chat.messages.push({ role: 'user', content, ts: Date.now() })
    return tend('delete', what, '', chat)
  }
  changeConnector('onedrive', { state: 'connected' })
  expect(await order('Delete the lease on my OneDrive', 'the lease')).toMatch(/^I cannot do that change on OneDrive/)
  expect(await order('Bin the lease in my work drive', 'the lease')).toMatch(/^I cannot do that change on OneDrive/)
  expect(await order('Delete the lease', 'the lease')).toContain('Deleted "Lease.pdf"')
  expect(await names()).toEqual(['Bill Krause.pdf', 'Bill Meier.pdf'])
  await latestUndo()!.goBack()
  // Not awaited yet: it ends only once the question is answered, so waiting here would block the
  // test.
  const asked = order('Delete the bill', 'the bill')
  await vi.waitUntil(() => isAsking('c'))
  // As long as the question is open, nothing is gone: the lease came back by the undo, and both
  // bills are there.
  expect(await names()).toHaveLength(3)
  await answerInWords('c', 'Meier')
  await asked
  expect(await names()).toEqual(['Bill Krause.pdf', 'Lease.pdf'])
  // Put back, so that there are two bills again for the order in the plural.
  await fileStore20.put('Bill Meier.pdf', { name: 'Bill Meier.pdf', text: 'bill', size: 9, status: 'ready' })
  const all = order('Delete the bills', 'the bills')
  await vi.waitUntil(() => isAsking('c'))
  expect(await names()).toHaveLength(3)
  // Answered by the id of the question, as a button does it. For "the bills" both may go, and the
  // lease stays.
  resolveAsk74(chat.messages.findLast(({ confirm74 }) => confirm74)!.confirm74!.id, 'all')
  expect(await all).toContain('Bill Krause.pdf')
  expect(await names()).toEqual(['Lease.pdf'])
  expect(await order('Delete the weather', 'the weather')).toContain('Nothing has been deleted yet')
})

test('a name is known among words of another language', async () => {
  state.jobShelf20.push(record('tip', 'tip calculator'), record('weather', 'Weather'))
  // The steps build on each other: the app is opened by its old name, renamed, and at last deleted
  // by the new one.
  expect(await say('öffne den tip calculator')).toContain('Brought back "tip calculator"')
  expect(await say('download my weather app again')).toContain('Here is "Weather" again')
  expect(await say('benenne den tip calculator in Trinkgeldrechner um')).toContain('to "Trinkgeldrechner"')
  expect(await say('lösche die App Trinkgeldrechner')).toContain('Deleted "Trinkgeldrechner"')
})

test('an app that is named whole is meant before others that share a word with it, or only say that they are apps', async () => {
  // "The egg timer app" shares a word with "Timer" and another with "App for runners", yet only
  // the app whose whole name is said may be meant. None of them has an address, so the answer says
  // that it is not online, and names the one that was chosen.
  const others = ['Timer', 'Egg timer', 'Notes', 'App for runners'].map((name) => record(name, name))
  state.jobShelf20.push(...others)
  for (const name of ['Egg timer', 'Notes'])
    expect(await tend('share', `the ${name.toLowerCase()} app`, '', chat)).toMatch(
      new RegExp(`${name}.* is not online`),
    )
})

test('of two apps with one name the user picks one, by a button or in words', async () => {
  const hour = 3_600_000
  // The two differ in age and in their file, and the file shows below which one was taken.
  const older = record('js', 'To-do list', { at: Date.now() - hour, fileBodies: { 'a.js': '' } })
  state.jobShelf20.push(record('py', 'To-do list', { fileBodies: { 'a.py': '' } }), older)
  for (const [answer, path] of [
    ['the newest one', 'a.py'],
    ['the second', 'a.js'],
    ['the older one', 'a.js'],
  ] as const) {
    const opened = tend('open', 'to-do list', '', chat)
    await vi.waitUntil(() => isAsking('c'))
    const { confirm74 } = chat.messages.findLast((message) => message.confirm74)!
    // With equal names the buttons need something else to tell them apart: the newer one is called
    // the newest, the other gets its time.
    expect(confirm74!.buttons.map(({ label }) => label)).toEqual([
      'To-do list · newest',
      expect.stringMatching(/^To-do list · .*\d:\d\d/),
    ])
    // "The second" goes by the order of the buttons, where the newest comes first, and so means
    // the same as "the older one".
    expect(await answerInWords('c', answer)).toBe(true)
    await opened
    expect(Object.keys(chat.buildJob!.files!)).toEqual([path])
  }
})

test('right behind a build, "it" is that build', async () => {
  await say('open the capital quiz')
  expect(await say('teile es')).toContain('https://quiz.example.com/')
  await say('open the capital quiz')
  // From here on the app has another name, by which it is opened next.
  expect(await say('call it World quiz')).toBe('Renamed "Capital quiz" to "World quiz".')
  await say('open the world quiz')
  expect(await say('lade es nochmal herunter')).toContain('Here is "World quiz" again')
})

// A question for the link, or whether an app is online, counts as sharing, as the answer to both
// is the address.
test.each([
  ['put my capital quiz online', 'put online'],
  ['stell das Haushaltsbuch wieder online', 'put online'],
  ['publie le Capital quiz', 'put online'],
  ['把Capital quiz放到网上', 'put online'],
  ['take the capital quiz offline', 'take offline'],
  ['nimm das Haushaltsbuch vom Netz', 'take offline'],
  ['retire le Capital quiz du web', 'take offline'],
  ['togli il Capital quiz da internet', 'take offline'],
  ["what's the link to my capital quiz?", 'share'],
  ['ist das Haushaltsbuch online?', 'share'],
  ['lösche die App Haushaltsbuch', 'delete'],
])('"%s" means: %s', (text, way) => {
  // The text is only read here, and nothing is carried out.
  const [one] = read(text, chat).sure
  expect([one?.wish.name, one && wayOf(one.found)]).toEqual(['library', way])
})

test('a model may name an app in another language than the user, but not to delete it', async () => {
  const orderOf = (order: string) => ordersIn(`\`\`\`library\n${order}\n\`\`\``).orders[0]!
  const isTaken = (order: string) => isProven(orderOf(order), 'Das Haushaltsbuch, weg damit', '')
  // The user's words name the Haushaltsbuch, while the order names the quiz. Putting online is let
  // through all the same, but a deletion needs the name in what the user has said.
  expect([isTaken('Capital quiz | publish |'), isTaken('Capital quiz | delete |')]).toEqual([true, false])
  const { wish, found } = orderOf('weather station | put online |')
  expect(await wish.act!(found, chat)).toContain('No app here is called "weather station"')
})

test('who wants a picture deleted is led to it, and told that it is still there', async () => {
  const { wish, found } = ordersIn('```library\npicture of the fox | delete |\n```').orders[0]!
  // The answer has to say that nothing was deleted, or the user would take the picture for gone.
  // Where it was only to be shown, a word about deleting would be out of place.
  expect(await wish.act!(found, chat)).toMatch(/fox”\. Nothing has been deleted yet/)
  const shown = ordersIn('```library\npicture of the fox | show |\n```').orders[0]!
  expect(await shown.wish.act!(shown.found, chat)).not.toContain('deleted')
})

test('a file that is named is opened itself, of several versions the latest, and of two names neither', async () => {
  const shown: string[] = []
  late.openFilePreview = async (name) => void shown.push(name)
  const text = { text: 'Total 80', type: 'text/plain' }
  await fileStore20.put('old', { ...text, name: 'Rechnung.txt' })
  // Name and text are the same as before, so the two count as versions of one file and no question
  // is needed.
  await fileStore20.put('new', { ...text, name: 'Rechnung.txt' })
  expect(await tend('show', 'die Rechnung', '', chat)).toBe('Here is “Rechnung.txt”.')
  expect(shown).toEqual(['Rechnung.txt'])
  await fileStore20.put('other', { ...text, name: 'Rechnung Maler.txt' })
  // A single word is enough when just one name has it.
  expect(await tend('show', 'Maler', '', chat)).toBe('Here is “Rechnung Maler.txt”.')
  expect(await tend('share', 'Rechnung Maler.txt', '', chat)).toContain('press “Share”')
  // Two that were sent under one name are no versions: one may be somebody else's.
  await fileStore20.put('theirs', { ...text, text: 'Total 90', name: 'Rechnung Maler.txt' })
  expect(await tend('show', 'Rechnung Maler.txt', '', chat)).not.toContain('Here is “')
})

test('a deleted build is gone from the list', async () => {
  expect(await say('delete the app Haushaltsbuch')).toContain('Deleted "Haushaltsbuch"')
  expect(state.jobShelf20.map(({ id }) => id)).toEqual(['quiz'])
})

test('taking it offline is no change to the app, which is still meant behind that', async () => {
  // Stands in for a run of the builder, so that opening the app starts none.
  late.buildRunPass = async () => undefined
  await say('open the capital quiz')
  expect(await say('nimm es offline')).toContain('Unpublished "Capital quiz"')
  const ordered = '```library\n | take offline | \n```'
  // The message carries the order as the model wrote it, with no name in it. What "es" means has
  // to be found out from what was spoken of before.
  chat.messages.push({ role: 'assistant', content: 'Unpublished "Capital quiz"', ts: Date.now(), ordered })
  expect(read('stell es wieder online', chat).sure[0]?.wish.name).toBe('library')
  // The same app is meant, but this is about what it looks like, and so it goes to the builder and
  // not to the Library.
  expect(read('make it red', chat).sure[0]?.wish.name).toBe('change')
})

test('a model that forgets the name means what was spoken of last, and deletes nothing by that', async () => {
  late.buildRunPass = async () => undefined
  await say('open the capital quiz')
  const act = async (order: string) => {
    const { wish, found } = ordersIn(`\`\`\`library\n${order}\n\`\`\``).orders[0]!
    return wish.act!(found, chat)
  }
  await act('it | delete')
  await act('delete')
  // Neither order named an app, one saying just "it", so both apps are still there, although the
  // quiz was the last one spoken of.
  expect(state.jobShelf20.map(({ id }) => id)).toEqual(['quiz', 'budget'])
  expect(await act('take offline')).toContain('Unpublished "Capital quiz"')
  // Again without a name: the quiz is still meant, and it has lost its address by the order
  // before.
  expect(await act('| share')).toContain('is not online')
})

test('a file of the app that is at hand comes from that app', async () => {
  chat.buildJob = { ...emptyJob(), jobId20: 'x', status: 'done', files: { 'style.css': 'h1 { color: red }' } }
  // The mark of a finished build on the latest message makes this app the one at hand.
  chat.messages.at(-1)!.buildDone = true
  // True, as the file was posted in the chat. The shelf has no app with a file of that name, so it
  // comes from the job of this chat.
  expect(await tend('download', 'style.css', '', chat)).toBe(true)
  expect(chat.messages.at(-1)!.content).toContain('**style.css**')
})
