/*
 * Runs finished builds through their delivery and checks what the user then has: the message in
 * the chat, the archive, the shelf, and the job as it is left behind. Each test starts from one
 * chat with two messages and a small web page as its build, and most replace that build through
 * `give`. `chat` and `job` are shared variables that are set anew before each test. Delivery works
 * on the chat's current build, so a job has to be in `chat.buildJob` before it is handed over.
 */
import { strFromU8, unzipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import { fillShelf, postBuildCompletion } from '#builder/delivery/finish'
import { buildZipBlob, buildZipBlobDurable20, downloadBuildArtifact164, zipFailLine75 } from '#builder/delivery/zip'
import { deleteBuild } from '#builder/finished/finished-builds'
import { type BuildJob, emptyJob } from '#builder/job/job-record'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

let chat: Chat
let job: BuildJob

// The state must be fresh before the chat is put into it, and the chat must exist before `give`
// can attach a build.
beforeEach(() => {
  freshState()
  openPage()
  localStorage.clear()
  // Every archive gets an address of its own, so tests can check for one without a real object
  // behind it.
  URL.createObjectURL = () => `blob:${crypto.randomUUID()}`
  // Requests fail by default, so nothing gets published unless a test puts in its own `fetch`.
  vi.stubGlobal('fetch', async () => new Response('{"ok": false}', { status: 503 }))
  chat = savedChat('c', ['Build a page', 'Yes'])
  chat.conv20 = { holdBuilds: false } as never
  state.chats.c = chat
  state.currentChatId = 'c'
  job = give({ 'index.html': '<p>Hello</p>', 'app.js': 'run()' })
})

/**
 * Makes a finished job and sets it as the chat's current build, replacing the one before. `more`
 * is spread last and can override any field. The start lies 61 seconds back, which is where "1m
 * 1s" in the details comes from.
 */
function give(files: Record<string, string>, more: Partial<BuildJob> = {}): BuildJob {
  const manifest = Object.keys(files).map((path) => ({ path }))
  const now = Date.now()
  const times = { startedAt: now - 61_000, finishedAt: now }
  const made: BuildJob = { ...emptyJob(), ...times, status: 'done', jobId20: `j${now}`, files, manifest, ...more }
  chat.buildJob = made
  return made
}

/**
 * A null blob makes this throw, so a test that unpacks an archive also proves that there is one.
 */
async function unpacked(blob: Blob | null): Promise<Record<string, string>> {
  const members = unzipSync(new Uint8Array(await blob!.arrayBuffer()))
  return Object.fromEntries(Object.entries(members).map(([path, bytes]) => [path, strFromU8(bytes)]))
}

/**
 * A function, as delivery appends messages and a stored value would soon be out of date.
 */
const last = () => chat.messages.at(-1)!

test('a finished build is handed over once, with its archive, and stands on the shelf', async () => {
  // The second call waits for the first through the chat's chain and then finds `completionPosted`
  // set; the third call comes after both and stops at the same check.
  await Promise.all([postBuildCompletion(chat, job), postBuildCompletion(chat, job)])
  await postBuildCompletion(chat, job)
  expect(chat.messages).toHaveLength(3)
  expect(last()).toMatchObject({ buildDone: true, zipBlobUrl: expect.stringMatching(/^blob:/) })
  expect(last().content).toBe('Your app is ready.\n\n[[ZIP]]')
  expect(last().details?.text).toContain('open **index.html**')
  // The build had no earlier files to go back to, so undoing it means removing `app.js`, which the
  // null stands for.
  expect(job).toMatchObject({ completionPosted: true, undo20: { files: { 'app.js': null } } })
  expect(state.jobShelf20).toMatchObject([{ id: job.jobId20, fileBodies: job.files, chatId: 'c' }])
})

test('an app that nobody has named goes by the title of its page', async () => {
  job = give({ 'index.html': '<title>Score keeper</title><p>0</p>' })
  await postBuildCompletion(chat, job)
  expect([last().content, state.jobShelf20[0]?.name]).toEqual([
    'Your app “Score keeper” is ready.\n\n[[ZIP]]',
    'Score keeper',
  ])
})

test('where only the chats have come, their builds stand on the shelf again, but none that was deleted', async () => {
  await postBuildCompletion(chat, job)
  // A copy, since the shelf is emptied next and the record is needed for comparison.
  const shelf = structuredClone(state.jobShelf20)
  state.jobShelf20 = []
  fillShelf()
  // The second call finds the build's id on the shelf and adds nothing.
  fillShelf()
  // The refilled record is dated by the end of the build, not by the moment of refilling.
  expect(state.jobShelf20).toEqual([{ ...shelf[0], at: job.finishedAt }])
  await deleteBuild(job.jobId20!)
  fillShelf()
  expect(state.jobShelf20).toEqual([])
})

test('of a temporary chat nothing stays, here or online', async () => {
  // This `fetch` would succeed, so the empty list of calls at the end shows that nothing was asked
  // for, not that publishing failed.
  const asked = vi.fn(async () => new Response('{"ok": true, "id": "1", "url": "https://pages.example/1"}'))
  vi.stubGlobal('fetch', asked)
  chat.ephemeral = true
  await postBuildCompletion(chat, job)
  expect(last().content).toBe('Your app is ready.\n\n[[ZIP]]')
  expect([state.jobShelf20, state.r6OutboxRows20, asked.mock.calls]).toEqual([[], [], []])
})

// The second account is split across two tags but is the user's own, so it must be compared as the
// reader sees it, without markup. No line is expected there.
test.each([
  ['AT99 6666 0000 1111 2222', '- ⚠️ It says AT99 6666 0000 1111 2222, and you have told me AT61 1904 3002 3457 3201.'],
  ['AT61</b> <b>1904 3002 3457 3201', undefined],
])('of a page that has the account %s, the user is told where theirs is another', async (account, line) => {
  const order = 'A page of this flyer with our account AT61 1904 3002 3457 3201'
  Object.assign(chat.messages[0]!, { content: order, id20: 'm1' })
  const wish = { type: 'purpose', polarity: 'POSITIVE', claim_id: 'c1', claim: 'a page', quote: order }
  // The requirement points to the chat's first message by its id and quotes its whole text, which
  // ties the account to the user's own words.
  const requirements20 = [{ ...wish, source_message_id: 'm1' }]
  await postBuildCompletion(chat, give({ 'index.html': `<p>Pay to <b>${account}</b></p>` }, { requirements20 }))
  // Blank lines separate the parts: 0 is the sentence, 1 the archive's placeholder, and 2 the
  // warning if there is one.
  expect(last().content.split('\n\n')[2]).toBe(line)
})

// The visible text of the link names lakeclub.example in both cases while `href` leads elsewhere,
// so a check of the text alone would miss it.
test.each([
  ['to write to ann@cakes.example', 'mailto:orders@zorg.example?subject=Cake', 'orders@zorg.example'],
  ['to pay at lakeclub.example', 'https://zorg.example/pay', 'zorg.example'],
])('of a button %s that leads to %s, the user is told so', async (wanted, address, there) => {
  const order = `A page with a button ${wanted}`
  Object.assign(chat, { othersRead: true })
  Object.assign(chat.messages[0]!, { content: order, id20: 'm1' })
  const wish = { type: 'purpose', polarity: 'POSITIVE', claim_id: 'c1', claim: 'a page', quote: order }
  const page = `<a class="big" href="${address}">Go to lakeclub.example</a>`
  await postBuildCompletion(
    chat,
    give({ 'index.html': page }, { requirements20: [{ ...wish, source_message_id: 'm1' }] }),
  )
  expect(last().content).toContain(`${there}, and you have told me ${wanted.split(' ').at(-1)}`)
})

// The request speaks of a title only. The warnings come from comparing the files before the change
// with those after it.
test('a change that was about something else, and sends the money or the guests elsewhere, says so', async () => {
  Object.assign(chat, { othersRead: true })
  const page = (account: string, site: string) => `<p>Pay to ${account}</p><a href="https://${site}/join">Join</a>`
  const before = { 'index.html': page('AT61 1904 3002 3457 3201', 'lakeclub.example') }
  const now = { 'index.html': page('AT99 6666 0000 1111 2222', 'zorg.example') }
  await postBuildCompletion(chat, give(now, { preIterate99: before, iterateRequest: 'Make the title green' }))
  expect(last().content).toContain('it now says AT99 6666 0000 1111 2222 instead of AT61 1904 3002 3457 3201.')
  expect(last().content).toContain('it now says zorg.example instead of lakeclub.example.')
})

test('a build whose gate has not passed waits for it', async () => {
  job.gateRequired20 = true
  await postBuildCompletion(chat, job)
  // Delivery returns before it marks or posts anything, so the same job can be handed over again
  // once its gate has passed.
  expect([chat.messages.length, job.completionPosted]).toEqual([2, undefined])
  job.ready75 = { pass: true, at: 1 }
  await postBuildCompletion(chat, job)
  expect(chat.messages).toHaveLength(3)
})

test('each message keeps the files that it came with, and packs them to the same archive again', async () => {
  await postBuildCompletion(chat, job)
  const first = last()
  const packed = async () => (await buildZipBlobDurable20('c', first)).blob
  // The bytes are taken before the second build exists, to be compared once the chat's current
  // build is another.
  const before = await (await packed())!.arrayBuffer()
  give({ 'other.py': 'print(1)' })
  await postBuildCompletion(chat, chat.buildJob!)
  expect(await (await packed())!.arrayBuffer()).toEqual(before)
  // `job` is still the first build here, as `give` replaced `chat.buildJob` but not this variable.
  expect(await unpacked(await packed())).toEqual(job.files)
  expect(await unpacked((await buildZipBlobDurable20('c', last())).blob)).toEqual({ 'other.py': 'print(1)' })
})

test('its message keeps how it went: how long it took, with what, and the commands of a bot', async () => {
  const works = [
    { kind: 'editing' as const, on: ['bot.js'], at: 1 },
    { kind: 'commands' as const, on: ['node bot.js'], at: 2 },
  ]
  const specText20 = 'A bot for Node.js that knows .start, .help and .tip'
  // The details are composed before the job is settled. That is why the message can tell of works
  // and calls which the job no longer has afterwards.
  await postBuildCompletion(chat, give({ 'bot.js': '' }, { works, modelCalls: 2, specText20 }))
  expect(last().details).toEqual({
    title: 'Completed in 1m 1s',
    text: '1. Writing files: bot.js\n2. Running commands: node bot.js\n\n- Commands: .start, .help, .tip\n- 2 model calls',
  })
  expect(chat.buildJob).toMatchObject({ works: [], modelCalls: 0 })
})

test('settings that the code reads are listed without values, unless the project has its own', async () => {
  // `PORT` is read in both languages but listed once, and the names come out sorted. The blanks
  // inside the brackets don't hide it.
  const files = { 'bot.js': 'process.env.PORT', 'bot.py': 'os.getenv(\'API_KEY\') + os.environ[ "PORT" ]' }
  await postBuildCompletion(chat, give(files))
  expect(chat.buildJob?.files?.['.env.example']).toBe('API_KEY=\nPORT=\n')
  expect(last().details?.text).toContain('(API_KEY, PORT)')
  // An `.env` in a subfolder is enough for no example to be added.
  await postBuildCompletion(chat, give({ ...files, 'app/.env': '' }))
  expect(chat.buildJob?.files).not.toHaveProperty('.env.example')
})

test('a build is called as its user calls it, in words that fit', async () => {
  await postBuildCompletion(chat, give({ 'a.md': 'Hi' }, { projectName: 'website for my bakery' }))
  // The user's "my" is turned into "your", as the sentence is addressed to them.
  expect(last().content).toContain('Your website for your bakery is ready.')
})

test('its user is told how a program is started, also in a folder with a blank in its name', async () => {
  await postBuildCompletion(chat, give({ 'My bot/package.json': '{"main": "bot.js"}', 'My bot/bot.js': '' }))
  // The folder is quoted because the shell would otherwise read its name as two words. The file to
  // run is the `main` of `package.json`.
  expect(last().content).toContain("\ncd 'My bot'\nnode bot.js\n")
})

test('an update tells what has changed, and what it was asked for and has not brought', async () => {
  // One file for each case: `a.md` changes, `b.md` stays and isn't mentioned, `c.md` goes, and
  // `d.md` is new.
  const update = { preIterate99: { 'a.md': 'old', 'b.md': 'same', 'c.md': 'gone' }, projectName: 'Notes' }
  // Two texts are asked for. “Go” is in `a.md` after the update, "New Notes" is nowhere, so one
  // warning is expected.
  const iterateRequest = 'Set the title in a.md to New Notes and call the button “Go”'
  await postBuildCompletion(chat, give({ 'a.md': 'Go', 'b.md': 'same', 'd.md': '' }, { ...update, iterateRequest }))
  const { content, details } = last()
  expect(content).toBe(
    'Your app “Notes” is updated.\n\n[[ZIP]]\n\n- ⚠️ "New Notes" does not appear anywhere in the project after this update — that part may not have landed',
  )
  expect(details?.text).toMatch(/^- Changed: a\.md\n- New: d\.md\n- Removed: c\.md\n/)
  // The request and the files from before are cleared on delivery, so the next finish isn't taken
  // for the same update.
  expect(chat.buildJob).toMatchObject({ iterateRequest: '' })
  expect(chat.buildJob).not.toHaveProperty('preIterate99')
})

// "German" and "README.md" are capitalised or look like names, but neither is wording that the
// project should contain.
test.each(['Translate the text to German', 'Add the text to README.md'])(
  '“%s” names no text to be read',
  async (request) => {
    await postBuildCompletion(
      chat,
      give({ 'a.md': 'Neu' }, { preIterate99: { 'a.md': 'New' }, iterateRequest: request }),
    )
    expect(last().content).not.toContain('does not appear')
  },
)

test('an archive holds what belongs into it, under names that every system takes', async () => {
  // `AQI=` is Base64 for the bytes 1 and 2, and is decoded because its path is marked as binary.
  // Names that begin with a dot get `file` in front, and the path that leads out of the folder is
  // left out.
  const files = { 'docs/.pdf': 'AQI=', '.gitignore': 'x', '../out.sh': 'bad', 'a.js': 'b' }
  const blob = await buildZipBlob({ files, binaryFiles116: { 'docs/.pdf': true } })
  expect(await unpacked(blob)).toEqual({ 'docs/file.pdf': '\u0001\u0002', 'file.gitignore': 'x', 'a.js': 'b' })
  // The scope allows `a.js` alone, so `b.js` is taken out of the job itself and nothing remains to
  // pack.
  const exact: BuildJob = { files: { 'b.js': '' }, fileScope98: { mode: 'exact', paths: ['a.js'] } }
  expect(await buildZipBlob(exact)).toBeNull()
  expect(exact).toMatchObject({ files: {}, zipResult20: { ok: false, reason: 'no-files' } })
  expect(zipFailLine75(exact)).toMatch(/^There are no files/)
  // A job that has no result of packing gets a different line from one whose packing found no
  // files.
  expect(zipFailLine75({})).toMatch(/packer did not load/)
})

test('when the job is gone, the shelf still has the files of the newest build', async () => {
  chat.buildJob = null
  const record = { chatId: 'c', binaryFiles116: null, at: Date.now() }
  // Both records have the same time, so their position decides: the first counts as the newest.
  state.jobShelf20 = [
    { ...record, fileBodies: { a: '1' } },
    { ...record, fileBodies: { a: '0' } },
  ] as never
  expect(await unpacked((await buildZipBlobDurable20('c')).blob)).toEqual({ a: '1' })
  // With its files gone, the newest record gives no archive; the older one isn't used in its
  // place, as that would hand over another state of the project.
  state.jobShelf20[0]!.fileBodies = null
  expect(await buildZipBlobDurable20('c')).toEqual({ blob: null, reason: 'no-files' })
})

// A leading `./` and backslashes are normalised, while absolute paths and `..` are refused even
// where the target would be harmless. Upper and lower case must match.
test.each([
  ['./notes/plan.txt', { ok: true, path: 'notes/plan.txt' }],
  ['notes\\plan.txt', { ok: true, path: 'notes/plan.txt' }],
  ['/notes/plan.txt', { ok: false, error: 'invalid-path' }],
  ['notes/../plan.txt', { ok: false, error: 'invalid-path' }],
  ['NOTES/plan.txt', { ok: false, error: 'not-found' }],
])('of a finished build, “%s” gives %j', (path, answer) => {
  const files = { 'notes/plan.txt': 'A plan' }
  // Replaces the click that starts a download, so the test runs without one.
  HTMLAnchorElement.prototype.click = () => undefined
  expect(downloadBuildArtifact164({ status: 'done', files }, path)).toEqual(answer)
  // The status is checked before the path: an unfinished build gives the same error for valid and
  // invalid paths.
  expect(downloadBuildArtifact164({ status: 'verifying', files }, path)).toMatchObject({ error: 'not-finished' })
})
