/*
 * Sends zipped projects into a chat and changes, lists, removes and translates their files by
 * talking. `sendWith` takes the files in and returns the last message, and `filesIn` unpacks the
 * archive that this message offers, so that results can be compared with what went in. The replies
 * of the model are chosen by the kind of request, which is recognised by its system prompt or its
 * last message. Messages of one test share a chat, and later ones build on the archive that
 * earlier ones left.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync, type Zippable, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import '#agents/offers'
import '#settings/offers'
import '#builder/offers'
import type { Message } from '#core/records'
import { openChat } from '#core/state'
import { attachedFiles } from '#files/attachment'
import { blobRegistry } from '#files/blobs'
import { handleFiles } from '#files/intake'
import { start } from '#turn/sending/send'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { buildsProject } from '../../../tests/support/builder-model'
import type { Asked } from '../../../tests/support/model-server'

const around = wholeTurns()

/** A real project, made by others for something else. */
const folder = 'node_modules/hono'
/**
 * The listing also names folders, which can't be read as files and are left out. All paths get
 * "hono/" in front, as in an archive of one folder.
 */
const project: Zippable = Object.fromEntries(
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((path) => statSync(join(folder, path)).isFile())
    .map((path) => [`hono/${path}`, new Uint8Array(readFileSync(join(folder, path)))]),
)

/**
 * These conditions hang on the exact wording of the prompts. If a prompt is reworded, its reply
 * here no longer fits and has to follow.
 */
const isChoosing = ({ system }: Asked) => system.startsWith('You find the files of a project')
const isEditing = ({ system }: Asked) => system.startsWith('You are editing a file.')
const isReminded = ({ messages }: Asked) => String(messages.at(-1)?.content).includes('```change')
const shownBy = ({ messages }: Asked) => String(messages.find(({ role }) => role === 'user')!.content)

/** Talks around its answer, numbers the line that it was shown, and changes what it was asked for. */
const changesLine = (words: RegExp, now: string) => (asked: Asked) => {
  // Taken over as it was shown, with whatever stands in front of it. If no line matches, the
  // replacement below throws, which tells that the wrong file or part was shown.
  const line = shownBy(asked)
    .split('\n')
    .find((one) => words.test(one))!
  return `Sure! Here is the updated line:\n\n\`\`\`js\n${line.replace(words, now)}\n\`\`\`\n\nLet me know if you need anything else.`
}

async function sendWith(text: string, files: File[] = []): Promise<Message> {
  await handleFiles(files)
  // `splice(0)` hands over the files and empties the shared list at once, so the next message
  // doesn't attach them again.
  await start({ text, whose: 'typed', files: attachedFiles.splice(0), fresh: true, chatId: openChat()?.id ?? null })
  return openChat()!.messages.at(-1)!
}

/**
 * The archive hangs on one of two fields, depending on the message.
 */
const filesIn = async ({ fileBlobUrl, zipBlobUrl }: Message) =>
  unzipSync(new Uint8Array(await blobRegistry.get((fileBlobUrl ?? zipBlobUrl)!)!.arrayBuffer()))

test('a project of hundreds of files is changed in three places by talking, and nothing else in it', async () => {
  const { models } = around
  // Guards the test itself: with a small package, finding the right file would prove little.
  expect(Object.keys(project).length).toBeGreaterThan(300)
  const zip = new File([zipSync(project, { level: 1 }) as BlobPart], 'hono.zip')
  // The path is wrapped in prose and lacks the leading "hono/". The next choice is a bare path
  // with it, and both have to lead to the file.
  models.when(
    isChoosing,
    'The message is defined here:\n\n- `dist/middleware/timeout/index.js`\n\nI would change it there.',
  )
  models.when(isEditing, changesLine(/Gateway Timeout/, 'Too slow'))
  const first = await sendWith('Change the message of the timeout middleware to "Too slow"', [zip])
  // The answer shows the old line as removed, without the number or the chatter of the reply.
  expect(first.content).toContain(
    '- const defaultTimeoutException = new HTTPException(504, { message: "Gateway Timeout" });',
  )

  models.when(isChoosing, 'hono/dist/middleware/request-id/request-id.js')
  models.when(isEditing, changesLine(/limitLength = 255/, 'limitLength = 99'))
  // Nothing in these words leaves no doubt, so the model that answers finds out what is wanted.
  models.when(isReminded, '```change\nrequest ids of 99 letters at most\n```')
  await sendWith('Our request ids are much too long, 99 letters are enough')

  // No new choice of a file is registered, since the message names package.json itself.
  models.when(isEditing, changesLine(/"version": "[^"]+"/, '"version": "9.9.9"'))
  const last = await sendWith('Setze die Version in der package.json auf 9.9.9')

  const after = await filesIn(last)
  // Compared byte by byte against the project as it was read from disk. The last archive shows all
  // three changes, so each step has kept the ones before.
  const changed = Object.keys(project).filter((path) => !Buffer.from(after[path]!).equals(project[path] as Uint8Array))
  expect(changed.sort()).toEqual([
    'hono/dist/middleware/request-id/request-id.js',
    'hono/dist/middleware/timeout/index.js',
    'hono/package.json',
  ])
  // The comparison above starts from the old paths and would miss an added file, so the lists of
  // names have to match as well.
  expect(Object.keys(after).sort()).toEqual(Object.keys(project).sort())
  const before = strFromU8(project['hono/package.json'] as Uint8Array)
  expect(strFromU8(after['hono/package.json']!)).toBe(before.replace(/"version": "[^"]+"/, '"version": "9.9.9"'))
})

test('its files are listed, shown in part and removed without a model', async () => {
  const zip = new File([zipSync(project, { level: 1 }) as BlobPart], 'hono.zip')
  expect((await sendWith('Which files are in it?', [zip])).content).toContain('- package.json')
  const part = await sendWith('zeig mir die ersten 3 Zeilen von package.json')
  // The German request gets a German heading, and the short "delete LICENSE.md" after it is still
  // answered in German.
  expect(part.content).toMatch(/^\*\*package.json\*\* — Zeilen 1–3 von \d+\n\n```json\n\{\n {2}"name": "hono",/)
  const gone = await sendWith('delete LICENSE.md')
  expect(gone.content).toMatch(/^\*\*LICENSE.md\*\* gibt es nicht\./)
  const less = await filesIn(await sendWith('delete README.md'))
  // One file fewer in total, and it is the one that was named.
  expect([Object.keys(less).length, less['hono/README.md']]).toEqual([Object.keys(project).length - 1, undefined])
  // The path is given in an array because `toHaveProperty` would otherwise read the dot in
  // "README.md" as a step into a nested object.
  expect(await filesIn(await sendWith('undo'))).toHaveProperty(['hono/README.md'])
  // No request went out during the whole test, so listing, showing, deleting and undoing were all
  // done by the app.
  expect(around.models.asked).toEqual([])
})

test('it is turned into another language, and what is no code goes out as it came in', async () => {
  const text = (words: string) => new TextEncoder().encode(words)
  // The picture has bytes that are not valid UTF-8. Passing it through text on the way would
  // change them, which the last check would notice.
  const others = { 'bot/README.md': text('# Bot\n'), 'bot/logo.png': new Uint8Array([137, 80, 78, 71, 0, 255]) }
  const code = 'function greet(name) {\n  return "Hello " + name\n}\nconsole.log(greet("Ann"))\n'
  const bot = zipSync({ ...others, 'bot/src/app.js': text(code), 'bot/.gitignore': text('node_modules\n') })
  const python = 'def greet(name):\n    return f"Hello {name}"\n\n\nprint(greet("Ann"))'
  buildsProject(around.models, { files: { 'bot/src/app.py': python } })
  await sendWith('Wandle das Projekt in Python um', [new File([bot as BlobPart], 'bot.zip')])
  // The build may go on after the message has been sent, so its end is awaited before the archive
  // is opened.
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)!.buildDone).toBe(true))
  const after = await filesIn(openChat()!.messages.at(-1)!)
  // app.py has replaced app.js, and the hidden .gitignore has survived along with the others.
  expect(Object.keys(after).sort()).toEqual(['bot/.gitignore', 'bot/README.md', 'bot/logo.png', 'bot/src/app.py'])
  expect(strFromU8(after['bot/src/app.py']!)).toContain('return f"Hello {name}"')
  for (const [path, bytes] of Object.entries(others)) expect(Buffer.from(after[path]!).equals(bytes)).toBe(true)
})
