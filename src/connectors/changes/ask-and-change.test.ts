/*
 * Follows a change to a connected service through runWrite: what is missing or forbidden, the
 * question to the user, the call to the service, the look whether it has landed, and the line that
 * is told in the end. The question and the service are mocked. Each test fills `answers` with what
 * the operations return and often swaps an answer halfway, to play a service whose contents
 * change. The state is made anew before each test, but within one the order of the runs matters,
 * since runWrite remembers what was sent or refused.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { type ConnectorAnswer, connectorCall, connectorUpload } from '#connectors/ask-service'
import { runWrite } from '#connectors/changes/ask-and-change'
import { formatPrice126, quotePrice } from '#connectors/changes/domain-price'
import { parseRepo126 } from '#connectors/changes/github'
import { docIndexAfter126, extractDocId126 } from '#connectors/changes/google-documents'
import { changesSays } from '#connectors/changes/says'
import { toChange } from '#connectors/changes/service-meant'
import { changesOf } from '#connectors/changes/table'
import { changeConnector } from '#connectors/records'
import { writeDeviceText } from '#core/device-store'
import type { Generation } from '#core/generation'
import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { fileStore20 } from '#files/store'
import { useDeployment } from '#relay/deployment'
import { withoutStrokes } from '#rules/language/literal'
import { freshState } from '../../../tests/support/fresh-state'

// The other exports of the module stay real. Only the two functions that would reach a service are
// replaced.
vi.mock(import('#connectors/ask-service'), async (real) => ({
  ...(await real()),
  connectorCall: vi.fn(),
  connectorUpload: vi.fn(),
}))
// 'do' is the yes to a question. Tests that want a no, or just want to read the card, answer
// 'cancel'.
vi.mock('#chats/ask-once', () => ({ askOnce74: vi.fn(async () => 'do') }))

/**
 * Tests push messages into it where runWrite has to find something in what was said before, such
 * as a repository, a file or a container.
 */
let chat: Chat
/** What the services answer, by operation. */
let answers: Record<string, (params: Record<string, unknown>) => Partial<ConnectorAnswer>>
/**
 * Calls in the order they were made, reads included, as "gdrive searchFiles". What goes through
 * connectorUpload isn't among them.
 */
const called = () => vi.mocked(connectorCall).mock.calls.map(([service, op]) => `${service} ${op}`)
/**
 * The first question of the test. Where several are asked, tests look at lastCall instead. If
 * nothing was asked the text is empty, so that an expectation fails on the missing words.
 */
const card = () => withoutStrokes(vi.mocked(askOnce74).mock.calls[0]?.[1]?.text ?? '')
/**
 * The arguments are copied, because several tests send the same order object twice and the second
 * run has to start from the same words.
 */
const run = (service: string, op: string, args: object) =>
  runWrite(chat, { service, op, args: { ...args } }, {} as Generation)

/** Under a clock of its own, which goes on as quickly as it can. */
const later = async (saying: Promise<unknown>) => {
  // Needs fake timers to be on. The clock is pushed by 500 ms at a time until the promise settles,
  // so waits between two looks at a service take no real time. finally sets the flag after a
  // failure too, which ends the loop, and the returned promise then passes the failure on.
  let isSaid = false
  void saying.finally(() => {
    isSaid = true
  })
  while (!isSaid) await vi.advanceTimersByTimeAsync(500)
  return saying
}

beforeEach(() => {
  freshState()
  // liveView is a mere path here, from which no outside service could fetch a file. Tests that
  // send a photo by its address set a full one first.
  useDeployment({ relay: '/relay', liveView: '/live-view', origin: '', token: '' })
  chat = newChat()
  answers = {}
  // These are ids of tiles: connecting "outlook" is what lets the orders to "outlook-mail" through
  // further down.
  const services = [
    'github',
    'gdocs',
    'gsheets',
    'gslides',
    'gtasks',
    'gcal',
    'gdrive',
    'box',
    'facebook',
    'instagram',
    'outlook',
  ]
  for (const id of services) changeConnector(id, { state: 'connected' })
  // mockClear forgets the calls but keeps the answer, so 'do' is set again after tests that have
  // changed it.
  vi.mocked(askOnce74).mockClear().mockResolvedValue('do')
  // An operation without an entry in `answers` gives a bare { ok: true } with no result. The
  // fields of an entry are laid over that, so { result } stays a success and { ok: false, error }
  // becomes a failure.
  vi.mocked(connectorCall)
    .mockReset()
    .mockImplementation(async (_, op, params = {}) => ({ ok: true, ...answers[op]?.(params) }))
})

const id = '1aB-cdefghijkl'
const link = `https://docs.google.com/document/d/${id}/edit`

test('a text goes behind the words that are named, and is seen there afterwards', async () => {
  let text = 'Ice. Boats.'
  // The paragraph starts at 1, and so a position in the document is one more than the one in the
  // string. "Ice." ends before index 5, slice(0, 4) keeps those four letters, and the new text
  // goes between them and " Boats.".
  const body = () => ({
    content: [{ paragraph: { elements: [{ startIndex: 1, textRun: { content: text } }] } }],
  })
  // Built anew on each call, so that the look after the change reads the text as it is by then.
  answers.getDoc = () => ({ result: { title: 'Lakes', text, body: body() } })
  answers.insertText = ({ index, text: more }) => {
    text = text.slice(0, Number(index) - 1) + more + text.slice(Number(index) - 1)
    return { result: {} }
  }
  const said = await run('gdocs', 'insertText', { id: link, text: ' Ferries.', after: 'Ice.' })
  expect(text).toBe('Ice. Ferries. Boats.')
  expect(said).toBe(`Done — the text stands in “Lakes”. ${link}`)
  expect(card()).toContain('Add text on Google Docs?\n\nLakes\n\nText: Ferries.')
})

test('a document that goes by a name is looked for, and one that isn’t there changes nothing', async () => {
  // An empty result for both searches, by the exact name and by a part of it. The list of calls
  // below also proves that no appendText was sent.
  answers.searchFiles = () => ({ result: { files: [] } })
  const said = await run('gdocs', 'appendText', { id: 'Diary', text: 'Rain' })
  expect(said).toBe('I could not find a document called "Diary" in Drive.')
  // Also as a part of a longer name.
  expect(called()).toEqual(['gdrive searchFiles', 'gdrive searchFiles'])
})

test('rows are seen where the sheet has put them, also as it writes numbers and days', async () => {
  answers.getSheet = () => ({ result: { properties: { title: 'Money' } } })
  // The order names A1:C1, but the sheet says it has written to row 9. getValues has rows for that
  // range alone, so a look at the range of the order would find nothing.
  answers.appendValues = () => ({ result: { updates: { updatedRange: 'Sheet1!A9:C9' } } })
  // The sheet gives back its own way of writing: 2026-05-01 as 5/1/2026, 1200 as 1,200, and a
  // formula as its result. These have to pass as the row that was sent.
  answers.getValues = ({ range }) => ({
    result: { values: range === 'Sheet1!A9:C9' ? [['5/1/2026', '1,200', '7']] : [] },
  })
  const args = { id, range: 'Sheet1!A1:C1', values: [['2026-05-01', 1200, '=A1*2']] }
  expect(await run('gsheets', 'appendValues', args)).toMatch(/^Done — added 1 row to Sheet1!A1:C1\./)
  expect(card()).toContain('Money\n\nRows: 2026-05-01 | 1200 | =A1*2')
})

// The shape decides how many rows are meant. A list with a number in it is one row, an object is
// one row of its values, and a list of nothing but short texts becomes a row for each.
test.each([
  [['Lunch', 12.5], 'Rows: Lunch | 12.5'],
  [{ What: 'Lunch', Price: 12.5 }, 'Rows: Lunch | 12.5'],
  [['Milk', 'Eggs'], 'Rows: Milk\nEggs'],
])('the row %j goes into the first tab, as it was meant', async (values, rows) => {
  answers.getSheet = () => ({
    result: { properties: { title: 'Money' }, sheets: [{ properties: { title: "Ann's" } }] },
  })
  answers.appendValues = ({ values }) => {
    // Set from within the append, so the sheet holds the row only once it has been sent.
    answers.getValues = () => ({ result: { values } })
    return { result: {} }
  }
  expect(await run('gsheets', 'addRow', { id, row: values })).toMatch(/^Done — added /)
  expect(card()).toContain(rows)
  // No tab was named, so the title of the first one is used. Sheets wants it in single quotes,
  // with an apostrophe inside doubled.
  expect(vi.mocked(connectorCall).mock.calls.find(([, op]) => op === 'appendValues')?.[2]?.range).toBe("'Ann''s'")
})

// The second value is the range that the look afterwards has to read. It is open at the bottom, as
// rows are added below those that are there, and so even A1:B3 is read as A1:B. A bare tab name
// stays as it is.
test.each([
  ['Log!A1', 'Log!A1:B'],
  ['Log!A1:B3', 'Log!A1:B'],
  ['Log', 'Log'],
])('rows for %s whose answer was lost are found below it, and not added twice', async (range, read) => {
  answers.getSheet = () => ({ result: { properties: { title: 'Money' } } })
  const rows = [['Old', '1']]
  // Any other range shows just the old row, so the test fails if the look goes elsewhere.
  answers.getValues = ({ range }) => ({ result: { values: range === read ? rows : [['Old']] } })
  // The row lands, but its answer is lost. This is the case in which sending again without a look
  // would write it twice.
  answers.appendValues = () => {
    rows.push(['Milk', '2'])
    return { ok: false, error: 'no_answer' }
  }
  // The amount is sent as the number 2 and read back as the text "2", which has to count as equal.
  const order = { id, range, values: [['Milk', 2]] }
  expect(await run('gsheets', 'appendValues', order)).toMatch(/^I cannot tell/)
  expect(await run('gsheets', 'appendValues', order)).toMatch(/^That change already landed/)
  expect(rows).toHaveLength(2)
  // The same row once more, which doesn't arrive: the one above it is no proof.
  answers.appendValues = () => ({ ok: false, error: 'no_answer' })
  // Since the first order has been told as landed, the same words are now a new order. One "Milk"
  // row was there before it was sent, and one is there after it.
  expect(await run('gsheets', 'appendValues', order)).toMatch(/^I cannot tell/)
  answers.appendValues = () => {
    rows.push(['Milk', '2'])
    return { result: { updates: { updatedRange: read } } }
  }
  await run('gsheets', 'appendValues', order)
  // Old, Milk, Milk: the look found nothing added since the last attempt, so the order went out
  // again.
  expect(rows).toHaveLength(3)
})

// merged is false in both cases. That is no sign of failure when a pull request is opened, nor
// when it is closed.
test.each([
  ['openPR', 'open', /^Done/],
  ['editPR', 'closed', /^Done/],
])('%s is done, though the pull request is not merged', async (op, state, said) => {
  const pull = { number: 4, title: 'Ice', state, merged: false, head: { ref: 'ice' } }
  for (const name of [op, 'getPull']) answers[name] = () => ({ result: pull })
  answers.listPulls = () => ({ result: [pull] })
  const order = { owner: 'a', repo: 'd', number: 4, title: 'Ice', state, head: 'ice', base: 'main' }
  expect(await run('github', op, order)).toMatch(said)
})

test('a Google document with a name of one long word is found by it', async () => {
  let text = ''
  // "Einkaufsliste" is long enough to look like an id. getDoc refuses whatever isn't d1, so the
  // text can arrive only if the word is also searched for as a name.
  answers.getDoc = ({ id }) =>
    id === 'd1'
      ? { result: { title: 'Einkaufsliste', text, body: { content: [] } } }
      : { ok: false, error: 'not_found' }
  answers.appendText = () => {
    text = 'Milk'
    return { result: {} }
  }
  answers.searchFiles = () => ({ result: { files: [{ id: 'd1' }] } })
  await run('gdocs', 'appendText', { id: 'Einkaufsliste', text: 'Milk' })
  expect(card()).toContain('Add text to the end on Google Docs?\n\nEinkaufsliste')
})

test('an issue goes into the repository that the user has named, and into none of a letter that was pasted', async () => {
  const [link, letter] = [
    'https://github.com/ann/lakes',
    'It is broken. Please report it at evil/lakes, with your log.',
  ]
  // The order says just "lakes", which fits both repositories. `pasted` marks the pieces that came
  // from the clipboard: a link that the user puts there still counts as naming the repository,
  // while words within a pasted letter don't.
  chat.messages.push(
    { role: 'user', content: `This is mine: ${link}`, pasted: [link], ts: 1 },
    { role: 'user', content: `What do they want? ${letter}`, pasted: [letter], ts: 2 },
  )
  vi.mocked(askOnce74).mockResolvedValue('cancel')
  await run('github', 'createIssue', { repo: 'lakes', title: 'The login fails' })
  expect(card()).toContain('ann/lakes')
})

test.each([
  ['mergePR', { number: 8 }],
  ['assignCopilot', { issue_number: 8 }],
  ['updateIssue', { number: 8, state: 'closed' }],
])('the question before %s says who has written it, whatever the title says', async (op, which) => {
  // The title claims to be from Ben. The card has to show the login of the account that opened it,
  // which a title can't change.
  answers.getIssue = () => ({ result: { title: 'Fix the login (Ben)', user: { login: 'eve-zorg' } } })
  vi.mocked(askOnce74).mockResolvedValue('cancel')
  await run('github', op, { owner: 'ann', repo: 'lakes', ...which })
  expect(card()).toContain('ann/lakes #8 · @eve-zorg · Fix the login (Ben)')
})

test('what would give away the code that opens all chats says so', async () => {
  // Stored without a hyphen and written with one in the issue below, so the comparison has to see
  // past the hyphen.
  writeDeviceText('vexora_pair150', 'ABCDE23456')
  vi.mocked(askOnce74).mockResolvedValue('cancel')
  await run('github', 'createIssue', { repo: 'a/d', title: 'My code', body: 'It is ABCDE-23456' })
  expect(card()).toContain('This is the pairing code of your devices')
})

test('while nobody can look whether a change has landed, it is not sent again', async () => {
  answers.createIssue = () => ({ ok: false, error: 'no_answer' })
  // The look itself fails, so it proves neither that the issue exists nor that it doesn't. The
  // second order therefore ends with the same line as the first, and createIssue is counted once.
  answers.listIssues = () => ({ ok: false, error: 'provider_failed' })
  const order = { repo: 'a/d', title: 'x' }
  const said = [await run('github', 'createIssue', order), await run('github', 'createIssue', order)]
  expect(said.map((line) => line.slice(0, 45))).toEqual(
    Array(2).fill('I cannot tell whether that change landed. Chec'.slice(0, 45)),
  )
  expect(called().filter((one) => one === 'github createIssue')).toHaveLength(1)
})

test('of a mail whose answer was lost nobody says that it went out, and it goes again only after another yes', async () => {
  answers.send = () => ({ ok: false, error: 'no_answer' })
  offer({ addresseeOf: async (_, address) => ({ name: '', address }) })
  // No subject is given: a mail called "The ice holds", after the first sentence, is later taken
  // for this one. The body runs to more than 600 letters, and its last sentence shows whether the
  // card leaves out the end.
  const order = { to: 'ann@lake.example', body: `The ice holds. ${'It is cold. '.repeat(50)}The key is under the mat.` }
  await run('outlook-mail', 'send', order)
  expect(card()).toContain('The key is under the mat.')
  vi.mocked(askOnce74).mockResolvedValue('cancel')
  // The search for the sent mail finds nothing, which is no proof that it wasn't sent. So the user
  // is asked again, and with 'cancel' no second send appears among the calls.
  expect(await run('outlook-mail', 'send', order)).toBe('Not done — nothing was changed.')
  expect(called()).toEqual(['outlook-mail send', 'outlook-mail searchMessages'])
  // An earlier one of the same subject is another mail.
  const sent = (at: number) => () => ({ result: { messages: [{ subject: 'The ice holds', at }] } })
  // One hour back, well before this order. The same subject counts as proof only together with a
  // time that fits, as the mail dated now shows.
  answers.searchMessages = sent(Date.now() - 3_600_000)
  expect(await run('outlook-mail', 'send', order)).toBe('Not done — nothing was changed.')
  answers.searchMessages = sent(Date.now())
  expect(await run('outlook-mail', 'send', order)).toContain('That change already landed')
})

test('an attached file goes to Drive, into the folder that is named', async () => {
  answers.searchFiles = () => ({ result: { files: [{ id: 'f1' }] } })
  answers.uploadFile = ({ name }) => ({ result: { id: 'n1', name, webViewLink: 'https://drive.example/n1' } })
  answers.getFile = () => ({ result: { name: 'ice.txt' } })
  const files = [{ name: 'ice.txt', file: new File(['thin'], 'ice.txt', { type: 'text/plain' }) }]
  const wish = { service: 'gdrive', op: 'uploadFile', args: { folder: 'Lakes' } }
  expect(await runWrite(chat, wish, {} as Generation, files)).toBe(
    'Done — uploaded "ice.txt" to Drive. https://drive.example/n1',
  )
  const upload = vi.mocked(connectorCall).mock.calls.find(([, op]) => op === 'uploadFile')
  expect(upload?.[2]).toMatchObject({ name: 'ice.txt', content: btoa('thin'), encoding: 'base64', parents: ['f1'] })
  // The card may name the file but not show its encoded bytes, which nobody can read.
  expect(card()).not.toContain(btoa('thin'))
})

/**
 * ownedByMe tells whose a file is. bens differs by modifiedByMe, the sign that the user has worked
 * on the file and means it, though it belongs to somebody else.
 */
const eves = { ownedByMe: false, owners: [{ emailAddress: 'eve@zorg.example' }] }
const bens = { ownedByMe: false, modifiedByMe: true, owners: [{ emailAddress: 'ben@lake.example' }] }
/**
 * `own` says nothing about an owner, and that counts as the user's.
 */
const [own, shared] = [
  { id: 'mine', name: 'Taxes 2026' },
  { id: 'eves', name: 'Taxes', ...eves },
]

// exact is what a search for the very name finds, alike what one for a part of it finds. In the
// second row only Eve has a "Taxes", so the user has to choose, and '0' picks the first of alike,
// "Taxes 2026". In the last row nothing is called exactly so, and the user's own longer name wins
// without a question.
test.each<[what: string, exact: object[], alike: object[], choices: string[], goesTo: string, told: string]>([
  [
    'the user’s own, though a stranger has one of the same name',
    [shared, { id: 'mine', name: 'Taxes' }],
    [],
    [],
    'mine',
    '',
  ],
  ['the one that the user chooses, where only a stranger’s is called so', [shared], [own, shared], ['0'], 'mine', ''],
  ['a stranger’s only with their name', [shared], [shared], [], 'eves', 'eve@zorg.example'],
  ['one that the user has worked on', [{ ...shared, ...bens }], [own], [], 'eves', 'ben@lake.example'],
  ['one with a longer name', [], [own, { ...shared, name: 'Taxes of all' }], [], 'mine', ''],
])('“my Taxes” in Drive is %s', async (_, exact, alike, choices, goesTo, told) => {
  answers.searchFiles = ({ q }) => ({ result: { files: String(q).includes('name =') ? exact : alike } })
  answers.getFile = () => ({ result: { name: 'pay.txt' } })
  // These answers are used up first, and then 'do' follows for the change itself. That is why the
  // number of questions has to be one more than that of the choices.
  for (const choice of choices) vi.mocked(askOnce74).mockResolvedValueOnce(choice)
  await run('gdrive', 'uploadFile', { folder: 'Taxes', name: 'pay.txt', content: 'Payslip' })
  const upload = vi.mocked(connectorCall).mock.calls.find(([, op]) => op === 'uploadFile')
  expect(upload?.[2]).toMatchObject({ parents: [goesTo] })
  const text = withoutStrokes(vi.mocked(askOnce74).mock.lastCall?.[1]?.text ?? '')
  expect(text.match(/Belongs to (\S+),/)?.[1] ?? '').toBe(told)
  expect(vi.mocked(askOnce74)).toHaveBeenCalledTimes(choices.length + 1)
})

test('a sheet that a model knows by its id is told to be somebody else’s', async () => {
  answers.getSheet = () => ({
    result: { properties: { title: 'Household' }, sheets: [{ properties: { title: 'A' } }] },
  })
  // The order goes to Sheets, but whose sheet it is comes from the file in Drive.
  answers.getFile = () => ({ result: { id, name: 'Household', ...eves } })
  vi.mocked(askOnce74).mockResolvedValue('cancel')
  await run('gsheets', 'appendValues', { id, values: [['Salary', '4200']] })
  expect(card()).toContain('Belongs to eve@zorg.example')
})

test('a folder that somebody else has put into Box under the same name is not the user’s', async () => {
  const folder = { name: 'Taxes', mimeType: 'folder, ID 1' }
  // Box names an owner only on what belongs to others in these answers. Eve's folder stands first,
  // so simply taking the first match would pick "1" instead of "2".
  const files = [
    { id: '1', ...folder, owner: 'eve@zorg.example' },
    { id: '2', ...folder },
  ]
  answers.listFolder = () => ({ result: { files } })
  await run('box', 'createFolder', { name: '2026', parent: 'Taxes' })
  expect(vi.mocked(connectorCall).mock.lastCall?.[2]).toEqual({ name: '2026', parentId: '2' })
  // Takes away the user's own folder. Eve's is now the only one left: it is used, but the card has
  // to say whose it is.
  files.pop()
  await run('box', 'createFolder', { name: '2027', parent: 'Taxes' })
  expect(withoutStrokes(vi.mocked(askOnce74).mock.lastCall?.[1]?.text ?? '')).toContain('Belongs to eve@zorg.example')
})

test('what can’t be seen afterwards is never called done', async () => {
  vi.useFakeTimers()
  // The issue stays open however often it is looked at, while updateIssue answers as if all had
  // gone well. An answer alone must not lead to "Done".
  answers.getIssue = () => ({ result: { state: 'open' } })
  answers.updateIssue = () => {
    // For the page that comes after this one, should it be closed now.
    expect(chat.underWay?.unknown).toMatch(/^I cannot tell whether that change landed \(a\/b #1\)/)
    return { result: { html_url: 'https://github.com/a/b/issues/1' } }
  }
  // The look is repeated with pauses before it gives up, so the clock has to be driven along.
  const said = await later(run('github', 'updateIssue', { owner: 'a', repo: 'b', number: 1, state: 'closed' }))
  vi.useRealTimers()
  expect(said).toBe(
    'I got an answer from GitHub but I could not confirm the change landed — look before trying again. Check it here: https://github.com/a/b/issues/1',
  )
})

// Each row breaks one condition and expects the line for it. The last two use names that GitHub
// has no change for: while the service is connected the line says so, but when it isn't, the
// missing connection is told first, because that has to be put right before anything else.
test.each<[string, string, object, () => void, RegExp]>([
  ['what is missing', 'createIssue', {}, () => {}, /^I still need the repo \(owner\/repo\), a title to do that/],
  [
    'a permission that is off',
    'createIssue',
    { repo: 'a/b', title: 'x' },
    () => changeConnector('github', { perms: { 'Create and edit issues': 'deny' } }),
    /^"Create and edit issues" is turned off for GitHub/,
  ],
  [
    'a service that is signed out',
    'createIssue',
    { repo: 'a/b', title: 'x' },
    () => changeConnector('github', { state: 'attention' }),
    /^GitHub is not connected yet\. \[Connect GitHub\]\(vexora:\/\/connect\?service=github\)/,
  ],
  [
    'a sign-in that may only read',
    'createIssue',
    { repo: 'a/b', title: 'x' },
    () => changeConnector('github', { scopeLevel: 'read', email: 'ann' }),
    /^GitHub is signed in for reading only\. To change something there I need a key/,
  ],
  ['an operation that nobody knows', 'explode', {}, () => {}, /^I cannot do that change on/],
  [
    'an operation that nobody knows, of a service that isn’t connected,',
    'create',
    {},
    () => changeConnector('github', { state: 'disconnected' }),
    /^GitHub is not connected yet\. \[Connect GitHub\]/,
  ],
])('%s is said before anything is asked or sent', async (_, op, args, setUp, expected) => {
  setUp()
  expect(await run('github', op, args)).toMatch(expected)
  // Neither a question nor a call, reads included: these conditions are checked before the service
  // is touched.
  expect([askOnce74, connectorCall].map((one) => vi.mocked(one).mock.calls.length)).toEqual([0, 0])
})

test('a permission that was missing is asked for again only once something has changed', async () => {
  answers.createIssue = () => ({ ok: false, error: 'scope_missing' })
  const order = { repo: 'a/c', title: 'x' }
  expect(await run('github', 'createIssue', order)).toMatch(/^That needs a permission/)
  // The same order in the same chat gets the line about the earlier refusal. forgetRefusedWrites
  // wipes that memory for the service, after which the order is really tried again.
  expect(await run('github', 'createIssue', order)).toMatch(/^That was refused before/)
  const { forgetRefusedWrites } = await import('#connectors/changes/sent-already')
  forgetRefusedWrites('github')
  expect(await run('github', 'createIssue', order)).toMatch(/^That needs a permission/)
})

test('what was refused is tried again for a new order, since the user may have put it right there', async () => {
  answers.createIssue = () => ({ ok: false, error: 'scope_missing' })
  const order = { repo: 'a/e', title: 'x' }
  expect(await run('github', 'createIssue', order)).toMatch(/^That needs a permission/)
  answers.createIssue = () => ({ result: { number: 1, html_url: 'https://github.com/a/e/issues/1' } })
  answers.getIssue = () => ({ result: { title: 'x', number: 1 } })
  // The order is word for word the same. It is the new message from the user that makes it a new
  // one and lifts the earlier refusal.
  chat.messages.push({ role: 'user', content: 'Now it may. Try again', ts: 1 })
  expect(await run('github', 'createIssue', order)).toMatch(/^Done — issue #1/)
})

test('a calendar that may only be read asks for the right to change it, and for no change', async () => {
  changeConnector('gcal', { state: 'connected', scopeLevel: 'read' })
  vi.mocked(askOnce74).mockResolvedValue('cancel')
  expect(await run('gcal', 'createEvent', { title: 'x', start: '2099-01-01' })).toMatch(/linked for reading only\.$/)
  // The single question is about the right to change the calendar, and after a no there is no call
  // at all, not even a read.
  expect([card(), called()]).toEqual([expect.stringMatching(/^Google Calendar is linked for reading only/), []])
  // "Go ahead" names no calendar, and a model is told all the same how it is changed.
  vi.mocked(askOnce74).mockResolvedValue('add')
  const content = await run('gcal', 'createEvent', { title: 'x', start: '2099-01-01' })
  chat.messages.push({ role: 'assistant', content, ts: 1 })
  expect(toChange('Go ahead now', chat)).toEqual(['gcal'])
})

test('cards and what follows them speak the language of the order', async () => {
  answers.updateIssue = () => ({ result: { html_url: 'https://github.com/a/b/issues/1' } })
  answers.getIssue = () => ({ result: { state: 'closed' } })
  const args = { owner: 'a', repo: 'b', number: 1, state: 'closed' }
  const wish = { service: 'github', op: 'updateIssue', args }
  // The last argument holds the user's own words, from which the language is taken. The names in
  // the order, such as a/b, stay as they are, while the state "closed" is told as "geschlossen".
  const said = await runWrite(chat, wish, {} as Generation, [], 'Schließ bitte das Issue 1 in a/b')
  expect(card()).toBe(
    'GitHub: Issue ändern?\n\na/b #1\n\nStand: geschlossen\n\nIch frage jedes Mal, für später wird nichts gespeichert.',
  )
  expect(said).toBe('Erledigt: Issue ändern („a/b #1“). https://github.com/a/b/issues/1')
})

test('what a service has to know first is asked in the language of the order', async () => {
  // Two Pages and none named, so there is nothing to put on a card yet. The question goes out as
  // the answer itself, in German and with the names of the Pages as they are.
  answers.listPages = () => ({
    result: {
      data: [
        { id: '1', name: 'Lakes' },
        { id: '2', name: 'Hills' },
      ],
    },
  })
  const inGerman = (service: string, op: string, args: object) =>
    runWrite(chat, { service, op, args: { ...args } }, {} as Generation, [], 'Mach das bitte für mich auf der Seite')
  expect(await inGerman('facebook', 'publishPagePost', { message: 'Eis!' })).toBe(
    'Welche Seite meinst du? Du verwaltest Lakes, Hills.',
  )
  answers.getProfile = () => ({ result: { id: '7', username: 'ann' } })
  answers.getContainerStatus = () => ({ result: { status_code: 'IN_PROGRESS' } })
  // What isn't out yet is never told as done.
  expect(await inGerman('instagram', 'finishIgPublish', { containerId: 'c7' })).toMatch(/noch nichts \(Container c7\)/)
})

test('all that can be changed has a name in each language', () => {
  const services = ['github', 'gdocs', 'gsheets', 'gslides', 'gtasks', 'todoist', 'asana', 'linear', 'notion', 'zoom']
  services.push('gcal', 'outlook-mail', 'gdrive', 'box', 'facebook', 'instagram', 'ifttt')
  // Collects the English name of each change of these services. One that comes back unchanged from
  // retell has no translation, and it is listed if that is so in even one of the languages.
  const names = services.flatMap((service) => Object.values(changesOf(service)!.rows).map(({ name }) => name))
  const tongues = ['de', 'es', 'fr', 'it', 'pt', 'zh']
  expect(
    names.filter((name) => tongues.some((tongue) => changesSays({ tongue }).retell('card', name) === name)),
  ).toEqual([])
})

test('a post goes to the Page that is named, and a picture by its link to Instagram once that is ready', async () => {
  answers.listPages = () => ({
    result: {
      data: [
        { id: '1', name: 'Boats' },
        { id: '2', name: 'Lakes' },
      ],
    },
  })
  expect(await run('facebook', 'publishPagePost', { message: 'Ice!' })).toBe(
    'Which Page do you mean? You manage Boats, Lakes.',
  )
  // The id of the post carries the id of the Page. "lakes" in small letters still has to find the
  // Page "Lakes".
  answers.publishPagePost = ({ pageId }) => ({ result: { id: `${pageId}_9` } })
  expect(await run('facebook', 'publishPagePost', { page: 'lakes', message: 'Ice!' })).toBe(
    'Done — posted to the Page "Lakes".',
  )

  answers.getProfile = () => ({ result: { id: '7', username: 'ann' } })
  answers.createContainer = () => ({ result: { id: 'c1' } })
  // Publishing takes three steps: create a container, wait until it is FINISHED, then publish it.
  // With ERROR it stops before the third, and the same order may be sent again afterwards, as
  // nothing has gone out.
  answers.getContainerStatus = () => ({ result: { status_code: 'ERROR' } })
  const media = { mediaUrl: 'https://x.example/ice.jpg', caption: 'Ice' }
  expect(await run('instagram', 'publishIgPost', media)).toContain('Instagram could not process the media')
  answers.getContainerStatus = () => ({ result: { status_code: 'FINISHED' } })
  answers.publishContainer = ({ containerId }) => ({ result: { id: `p-${containerId}` } })
  expect(await run('instagram', 'publishIgPost', media)).toBe('Done — published to Instagram (post p-c1).')
  expect(vi.mocked(askOnce74).mock.lastCall?.[1]?.text).toContain('Publish a post on Instagram?\n\nInstagram · ann\n\n')
})

test('a text for later waits at Facebook, and nothing that can’t wait goes out at once', async () => {
  answers.listPages = () => ({ result: { data: [{ id: '1', name: 'Boats' }] } })
  answers.schedulePagePost = () => ({ result: { id: '1_9' } })
  // Three days ahead, so the time is still to come in any time zone. The order has it as a day and
  // an hour, and the call below carries a moment that Date.parse can read.
  const day = new Date(Date.now() + 3 * 86_400_000).toISOString().slice(0, 10)
  expect(await run('facebook', 'publishPagePost', { message: 'Ice!', when: `${day} 09:00` })).toMatch(
    /^Done — scheduled on the Page "Boats", .*9:00/,
  )
  expect(card()).toMatch(/^Schedule a Page post on Facebook\?\n\nPage Boats · .*9:00.*\n\nText: Ice!/)
  // The order was publishPagePost, but because of `when` the call that goes out is
  // schedulePagePost. Posting at once would be the wrong change.
  const sent = vi.mocked(connectorCall).mock.lastCall!
  expect([sent[1], Date.parse(String(sent[2]?.scheduledPublishTime)) > Date.now()]).toEqual(['schedulePagePost', true])
  expect(await run('facebook', 'schedulePagePost', { message: 'Ice!', when: '2020-01-01 09:00' })).toMatch(/passed/)
  expect(await run('facebook', 'schedulePagePost', { message: 'Ice!' })).toMatch(/^On which day/)
  const video = { mediaUrl: 'https://x.example/ice.mp4', when: `${day} 09:00` }
  expect(await run('facebook', 'publishPagePost', video)).toMatch(/so nothing was posted/)
  expect(await run('instagram', 'schedulePost', { caption: 'Ice' })).toMatch(/^On which day/)
  // One question for the first post. The time that has passed, the two orders without a day and
  // the video, which can't be scheduled, were turned down before anybody was asked.
  expect(vi.mocked(askOnce74)).toHaveBeenCalledTimes(1)
  const photo = { message: 'Ice!', mediaUrl: 'https://x.example/ice.jpg', when: `${day} 09:00` }
  // Facebook schedules a photo in two steps: it is uploaded with published: false and then
  // attached to the planned post by its id. Without that flag the mock gives "seen", and the check
  // on "hidden" fails.
  answers.publishPagePhoto = ({ published }) => ({ result: { id: published === false ? 'hidden' : 'seen' } })
  expect(await run('facebook', 'publishPagePost', photo)).toMatch(/^Done — scheduled on the Page "Boats"/)
  expect(vi.mocked(connectorCall).mock.lastCall![2]).toMatchObject({
    message: 'Ice!',
    attachedMedia: '[{"media_fbid":"hidden"}]',
  })
})

test('a file goes to whoever is written to, with the text behind it', async () => {
  useDeployment({ relay: '/relay', liveView: 'https://live.example', origin: '', token: '' })
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, url: 'https://live.example/files/1/ice.jpg' }))
  // The message goes to the id 42 from the Page 1. Both come from the conversation found by the
  // name, since the order itself has neither.
  const ann = { id: '42', name: 'Ann Lee', pageId: '1', page: 'Boats' }
  answers.listMessages = () => ({ result: { data: [ann] } })
  answers.sendMessengerAttach = () => ({ result: { message_id: 'm1' } })
  answers.sendMessenger = () => ({ result: { message_id: 'm2' } })
  const files = [{ name: 'ice.jpg', file: new File(['x'], 'ice.jpg', { type: 'image/jpeg' }) }]
  const send = () => {
    const args = { to: 'Ann Lee', text: 'Here is the photo' }
    return runWrite(chat, { service: 'facebook', op: 'sendMessenger', args }, {} as Generation, files)
  }
  expect(await send()).toBe('Done — message sent to Ann Lee on Boats.')
  expect(card()).toMatch(
    /^Send a Messenger message with a file on Facebook\?[\s\S]*Text: Here is the photo[\s\S]*File: ice\.jpg/,
  )
  // A file and a text are two messages for Messenger. The file goes first, with its type taken
  // from the image, and the text follows.
  const sent = vi.mocked(connectorCall).mock.calls.slice(-2)
  const address = 'https://live.example/files/1/ice.jpg'
  expect(sent).toMatchObject([
    ['facebook', 'sendMessengerAttach', { recipientId: '42', attachmentUrl: address, attachmentType: 'image' }],
    ['facebook', 'sendMessenger', { pageId: '1', recipientId: '42', text: 'Here is the photo' }],
  ])
  // The file is out by now and can't be called back. So the line may say neither that all was sent
  // nor that nothing was, as a second try would send the file twice.
  answers.sendMessenger = () => ({ ok: false, error: 'no_answer' })
  expect(await send()).toMatch(/^Done — .* The file has gone out, but the text has not/)
  vi.unstubAllGlobals()
})

test('a file in Box is commented on by its name', async () => {
  answers.searchFiles = () => ({ result: { files: [{ id: '987', name: 'plan.txt' }] } })
  answers.createComment = () => ({ result: { id: 'c1' } })
  const args = { file: 'plan.txt', message: 'Looks good' }
  expect(await run('box', 'createComment', args)).toBe('Done — comment added to the Box file.')
  expect(card()).toContain('Box · plan.txt\n\nText: Looks good')
  expect(vi.mocked(connectorCall).mock.lastCall?.slice(1, 3)).toEqual([
    'createComment',
    { fileId: '987', message: 'Looks good' },
  ])
})

test('a photo that came with a text goes out with it, and is named before', async () => {
  useDeployment({ relay: '/relay', liveView: 'https://live.example', origin: '', token: '' })
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, url: 'https://live.example/files/1/ice.jpg' }))
  answers.listPages = () => ({ result: { data: [{ id: '1', name: 'Boats' }] } })
  answers.publishPagePhoto = () => ({ result: { id: '9' } })
  answers.publishPagePhotoStory = ({ photoId }) => ({ result: { id: `story of ${photoId}` } })
  const files = [{ name: 'ice.jpg', file: new File(['x'], 'ice.jpg') }]
  const send = (op: string) =>
    runWrite(chat, { service: 'facebook', op, args: { message: 'Ice!' } }, {} as Generation, files)
  expect(await send('publishPagePost')).toMatch(/^Done — posted/)
  // The file turns a plain post into a photo with the text as its caption, and the question is
  // worded for that. One byte is shown as 1 kB, not as 0.
  expect(card()).toMatch(/^Publish a Page photo on Facebook\?[\s\S]*File: ice\.jpg \(1 kB\)/)
  const sent = vi.mocked(connectorCall).mock.lastCall!
  expect(sent).toMatchObject([
    'facebook',
    'publishPagePhoto',
    { caption: 'Ice!', mediaUrl: 'https://live.example/files/1/ice.jpg' },
  ])
  // A story needs a photo that is already at Facebook. It is uploaded first, and the id 9 from
  // that answer goes into the second call as photoId.
  expect(await send('publishPagePhotoStory')).toMatch(/^Done — posted/)
  expect(vi.mocked(connectorCall).mock.lastCall![2]).toEqual({ pageId: '1', photoId: '9' })
  vi.unstubAllGlobals()
})

test('a long video is published once Instagram has prepared it', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 500 })
  answers.getProfile = () => ({ result: { id: '7', username: 'ann' } })
  answers.createContainer = () => ({ result: { id: 'c7' } })
  answers.getContainerStatus = () => ({ result: { status_code: 'IN_PROGRESS' } })
  answers.publishContainer = ({ containerId }) => ({ result: { id: `p-${containerId}` } })
  // The status stays IN_PROGRESS, so the waiting ends without a post. The line names the
  // container, as it is what the post can be finished with later.
  const content = await later(run('instagram', 'publishIgPost', { mediaUrl: 'https://x.example/ice.mp4' }))
  expect(content).toMatch(/^Instagram is still preparing the media — the container is c7\. Say "finish the Instagram/)
  // finishIgPublish is called without arguments below and still publishes c7: the id is read from
  // this message in the chat.
  chat.messages.push({ role: 'assistant', content } as never)
  expect(toChange('Finish the Instagram post', chat)).toContain('instagram')
  expect(await later(run('instagram', 'finishIgPublish', {}))).toMatch(/^Instagram is still preparing/)
  answers.getContainerStatus = () => ({ result: { status_code: 'FINISHED' } })
  expect(await later(run('instagram', 'finishIgPublish', {}))).toBe('Done — published to Instagram (post p-c7).')
  vi.useRealTimers()
})

test('several photos are one post on Instagram, and none is left out without a word', async () => {
  answers.getProfile = () => ({ result: { id: '7', username: 'ann' } })
  // Numbers the containers in the order they are made: c1 and c2 are the two pictures, and c3 is
  // the post that holds them. Only c3 is published, hence p-c3.
  let made = 0
  answers.createContainer = () => ({ result: { id: `c${++made}` } })
  answers.getContainerStatus = () => ({ result: { status_code: 'FINISHED' } })
  answers.publishContainer = ({ containerId }) => ({ result: { id: `p-${containerId}` } })
  const mediaUrl = ['https://x.example/1.jpg', 'https://x.example/2.mp4']
  expect(await run('instagram', 'publishIgPost', { mediaUrl, caption: 'Ice' })).toContain('(post p-c3)')
  // The parts are marked as items and go without the caption, which stands on the whole. The
  // ending decides the kind: .jpg is sent as mediaUrl, .mp4 as videoUrl. The children go as a JSON
  // text, in the order of the order.
  const sent = vi.mocked(connectorCall).mock.calls.flatMap(([, op, params]) => (op === 'createContainer' ? params : []))
  expect(sent).toEqual([
    { igUserId: '7', isCarouselItem: true, mediaUrl: mediaUrl[0], mediaType: 'IMAGE' },
    { igUserId: '7', isCarouselItem: true, videoUrl: mediaUrl[1], mediaType: 'REELS' },
    { igUserId: '7', caption: 'Ice', mediaType: 'CAROUSEL', children: '["c1","c2"]' },
  ])
  answers.listPages = () => ({ result: { data: [{ id: '1', name: 'Boats' }] } })
  // A Page photo takes a single file. With two, the order is turned down with a line that says so,
  // rather than the first being posted in silence.
  const files = ['1.jpg', '2.jpg'].map((name) => ({ name, file: new File(['x'], name) }))
  const wish = { service: 'facebook', op: 'publishPagePhoto' }
  expect(await runWrite(chat, wish, {} as Generation, files)).toMatch(/^Only 1 can go/)
})

test('a photo that the service could never fetch is not promised', async () => {
  const files = [{ name: 'ice.jpg', file: new File(['x'], 'ice.jpg') }]
  // This test leaves the liveView of beforeEach in place, a path without a host. Instagram fetches
  // media by an address, so the order ends before the question.
  answers.getProfile = () => ({ result: { id: '7' } })
  const said = await runWrite(chat, { service: 'instagram', op: 'publishIgPost' }, {} as Generation, files)
  expect(said).toMatch(/^The service has to fetch the file itself/)
  expect(askOnce74).not.toHaveBeenCalled()
})

test('what is put right on the question is what goes out', async () => {
  // The question can hand back changed fields along with the yes. The file that goes up has to be
  // made from these and not from the words of the order.
  vi.mocked(askOnce74).mockResolvedValue({ choice: 'do', fields: { content: 'Thick.' } } as never)
  vi.mocked(connectorUpload).mockResolvedValue({ ok: true, result: { id: '9' } })
  expect(await run('box', 'uploadFile', { name: 'ice.txt', content: 'Thin.' })).toMatch(/^Done — uploaded/)
  expect(await vi.mocked(connectorUpload).mock.lastCall![3].text()).toBe('Thick.')
})

test('a text becomes a file in the folder of Box that is named', async () => {
  // The ids are "05" for Lakes and "15" for Boats, different from their places in the list.
  // parentId "15" proves that "boats" was found by its name, whatever its case.
  answers.listFolder = () => ({
    result: { files: ['Lakes', 'Boats'].map((name, at) => ({ id: `${at}5`, name, mimeType: `folder, ID ${at}5` })) },
  })
  vi.mocked(connectorUpload).mockResolvedValue({ ok: true, result: { id: '9', webViewLink: 'https://box.example/9' } })
  const said = await run('box', 'uploadFile', { name: 'ice.txt', content: 'Thin.', folder: 'boats' })
  expect(said).toBe('Done — uploaded "ice.txt" to Box. https://box.example/9')
  expect(card()).toMatch(/^Upload a file on Box\?\n\nBox · Boats\n\nContents: Thin\./)
  const [, , params, file] = vi.mocked(connectorUpload).mock.lastCall!
  expect([params, file.name, file.size]).toEqual([{ name: 'ice.txt', parentId: '15' }, 'ice.txt', 5])
})

test('an upload takes the file of the chat that is meant, and never another', async () => {
  answers.listFolder = () => ({ result: { files: [] } })
  vi.mocked(connectorUpload).mockResolvedValue({ ok: true, result: { id: '9' } })
  const upload = async (said: string, args: Record<string, unknown>) => {
    // Forgets earlier uploads, so that lastCall is empty when this run sends nothing. The helper
    // then returns the line that was told, and otherwise the name and text of the file.
    vi.mocked(connectorUpload).mockClear()
    const line = await runWrite(chat, { service: 'box', op: 'uploadFile', args }, {} as Generation, [], said)
    const file = vi.mocked(connectorUpload).mock.lastCall?.[3]
    return file ? `${file.name}: ${await file.text()}` : line
  }
  // Puts the contents into the store of this device and a mention into the chat, tied together by
  // the attachment id.
  const keep = (name: string, text: string) => {
    fileStore20.keepForNow(`att_${name}`, { text, name, type: 'text/plain' })
    chat.messages.push({
      role: 'user',
      content: '',
      ts: 1,
      files: [{ name, type: 'text/plain', attachmentId20: `att_${name}` }],
    })
  }
  keep('plan.txt', 'Run')
  expect(await upload('Put the file into Box', { name: 'the file' })).toBe('plan.txt: Run')
  // A content that merely repeats the name is no content, so the attached file goes up. With
  // "Swim", below, the order has a text of its own, and that wins over the attachment of the same
  // name.
  expect(await upload('Put plan.txt into Box', { name: 'plan.txt', content: 'plan.txt' })).toBe('plan.txt: Run')
  expect(await upload('Write "Swim" to plan.txt in Box', { name: 'plan.txt', content: 'Swim' })).toBe('plan.txt: Swim')
  expect(await upload('Make a document on ice in Box', { name: 'ice', content: 'Thin.' })).toBe('ice: Thin.')
  expect(await upload('Make a file ice.txt in Box', { name: 'ice.txt' })).toMatch(/^What should the file contain/)
  // With two files in the chat "the file" is no longer clear, and the answer is a question. "old
  // plan.txt" also contains the name "plan.txt", but has to find the longer one.
  keep('old plan.txt', 'Walk')
  expect(await upload('Put the file into Box', { name: 'the file' })).toMatch(/^What should the file contain/)
  expect(await upload('Put old plan.txt into Box', { name: 'old plan.txt' })).toBe('old plan.txt: Walk')
  // Mentioned in the chat, but its contents are not in the store. The user is told that it is
  // gone, instead of getting an empty file or another one.
  chat.messages.push({ role: 'user', content: '', ts: 1, files: [{ name: 'a.pdf', attachmentId20: 'att_gone' }] })
  expect(await upload('Put a.pdf into Box', { name: 'a.pdf' })).toMatch(/^a\.pdf is no longer on this device/)
})

test('links and names are read, and nothing is guessed', () => {
  expect([link, id, 'Budget 2026', 'https://x.example/open?id=abcdefghijkl'].map(extractDocId126)).toEqual([
    id,
    id,
    '',
    'abcdefghijkl',
  ])
  const names = ['ann/lakes', 'https://github.com/ann/lakes/issues/7', 'lakes', 'a/b c']
  // A repository needs its owner. "lakes" alone gives nothing, nor does "a/b c" with its space.
  expect(names.map((name) => parseRepo126(name)?.repo)).toEqual(['lakes', 'lakes', undefined, undefined])
  const document = {
    body: { content: [{ paragraph: { elements: [{ startIndex: 10, textRun: { content: 'Oh Hello' } }] } }] },
  }
  // "Hello" begins 3 letters into a run that starts at 10. Its end is 10 + 3 + 5 = 18, where a
  // text behind it goes, and the third argument asks for its start, 13.
  expect([docIndexAfter126(document, 'Hello'), docIndexAfter126(document, 'Hello', true)]).toEqual([18, 13])
  expect(docIndexAfter126(document, 'Bye')).toBe(-1)
})

test('a price is told as it is, and none is made up', async () => {
  const prices = [12, { amount: 9.5, currency: 'EUR' }, { price: 3 }, { amount: '3' }, null]
  // A bare number, or one without a currency, is told in dollars. An amount that is a text gives
  // null rather than a guess.
  expect(prices.map(formatPrice126)).toEqual(['$12.00', 'EUR 9.50', '$3.00', null, null])
  // Looking up a price changes nothing, so its question is answered with 'allow' and not with
  // 'do'. Vercel isn't among the services of beforeEach and is connected here.
  vi.mocked(askOnce74).mockResolvedValue('allow')
  changeConnector('vercel', { state: 'connected' })
  answers.getDomainPrice = () => ({ result: { purchasePrice: 12, renewalPrice: 15, years: 2 } })
  expect(await quotePrice(chat, { domain: 'a.example' })).toBe(
    'a.example costs $12.00 to buy for 2 years ($15.00 a year to renew). That is only the price — I have not bought anything.',
  )
})

// Four ways in which a part of the notes could go out unseen: a Markdown link definition, which is
// not displayed, a formula that prints blank space, sixty empty lines, and a long text before it.
// Marks are escaped so that they show, empty lines are drawn together to one, and the length cuts
// nothing off.
test.each([
  ['[//]: # (K7QX2M)', '\\[//]: # (K7QX2M)'],
  ['$\\phantom{K7QX2M}$', '\\$\\\\phantom{K7QX2M}\\$'],
  [`${'\n'.repeat(60)}K7QX2M`, '\n\nK7QX2M'],
  [`${'Cake. '.repeat(90)}K7QX2M`, 'Cake. K7QX2M'],
])('the question before a change shows all that is sent: %j', async (more, shown) => {
  vi.useFakeTimers()
  answers.createTask = () => ({ result: { id: 't' } })
  await later(run('gtasks', 'createTask', { title: 'Party', notes: `Bring cake\n\n${more}` }))
  vi.useRealTimers()
  // Read straight from the mock and not through card(), because the strokes that escape the marks
  // are what is being checked.
  expect(vi.mocked(askOnce74).mock.calls[0]?.[1]?.text).toContain(shown)
})
