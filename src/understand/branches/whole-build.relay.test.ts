/*
 * Drives whole chat turns against a scripted model server to check how a build runs from the first
 * request to the finished project, and what becomes of messages sent meanwhile. A request leads to
 * a plan, a yes in the same chat starts the build, and the build then goes on in the background,
 * so results are awaited with `vi.waitFor`. Several tests hold back a signal to freeze the build
 * at a known point, speak into that gap, and release it. Assertions read the open chat, its
 * `buildJob`, and the requests that the model has received.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#agents/offers'
import '#settings/offers'
import '#builder/offers'
import { isBuilding } from '#builder/job/lock'
import { buildRunPass } from '#builder/run-build'
import { noteBrought } from '#chats/writing/composer'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { buildsProject, callOf, cutOff, inProse, wordsOf } from '../../../tests/support/builder-model'
import { isAnswering, isRouting, isWrittenAnew, signal } from '../../../tests/support/model-server'

const around = wholeTurns()

/**
 * The fourth line is the one that the first test breaks, by taking away the bracket that closes
 * `append(`.
 */
const code = `const form = document.querySelector('form')
form.addEventListener('submit', (event) => {
  event.preventDefault()
  document.querySelector('ul').append(form.elements.item.value)
})`

/**
 * The order of the keys matters: app.js is written first, and the second test expects style.css
 * and index.html, in that order, to be still to come.
 */
const files = {
  'app.js': code,
  'style.css': 'body {\n  font-family: sans-serif;\n}\nli {\n  padding: 0.5rem;\n}',
  'index.html': `<!doctype html>
<html lang="en">
  <link rel="stylesheet" href="style.css">
  <form><input name="item"></form><ul></ul>
  <script src="app.js"></script>
</html>`,
}

beforeEach(() => {
  // Set anew before each test, because one of them puts a delayed version in its place.
  late.buildRunPass = buildRunPass
  // Only a browser can try the page.
  const passed = { pass: true, items: [], error: '', status: 'pass' }
  // It passes whatever was built, so the mending in the first test can't be set off by this check.
  late.verifyBuild20 = async () => ({ pass: true, checklist: passed, runtime: passed })
})

test('a model that answers badly still comes to a sound project', async () => {
  buildsProject(around.models, {
    files,
    broken: { 'app.js': code.replace('item.value)', 'item.value') },
    faults: {
      'write style.css': ['', cutOff],
      'write index.html': [inProse],
      mend: ['Line 4 lacks a bracket.'],
    },
  })
  await around.say('Build me a to-do list')
  await around.say('yes', openChat()!.id)
  const job = () => openChat()!.buildJob!
  await vi.waitFor(() => expect(job().status).toBe('done'))
  expect(job().files).toEqual(files)
  const calls = around.models.asked.map((asked) => callOf(wordsOf(asked)))
  // The empty answer for style.css costs a second write, and the one that is cut off a continue:
  // with app.js and index.html that makes four writes. The prose around index.html needs no
  // further call. The first mend brings only a remark and no code, so a second one follows.
  expect(calls).toEqual(['plan', 'write', 'write', 'write', 'continue', 'write', 'mend', 'mend'])
})

/** Until the first file is let through. */
async function building(): Promise<{ id: string; goOn: () => void }> {
  const { given, give: goOn } = signal()
  // The answer for app.js hangs on `given`, so the build stands still with no file written until
  // `goOn` is called.
  buildsProject(around.models, { files, faults: { 'write app.js': [(text) => ({ text, rest: given })] } })
  await around.say('Build me a to-do list')
  const { id } = openChat()!
  await around.say('yes', id)
  // Without this wait a test could speak before the model is at work on the first file.
  await around.models.heard((asked) => callOf(wordsOf(asked)) === 'write')
  return { id, goOn }
}

test('what is said while it builds corrects the files to come, or is answered when they are there', async () => {
  const { id, goOn } = await building()
  around.models.reply('Because of the air.')
  const taken = await around.say('Actually, make it blue', id)
  expect(taken.content).toMatch(/^Got it — I'll use that in what is still to be written: style\.css, index\.html\./)
  expect((await around.say('Why is the sky blue?', id)).content).toContain(
    '0 of 3 files are written. This waits its turn',
  )
  expect((await around.say('Yes!', id)).content).toMatch(/^That build is already running/)
  goOn()
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)!.content).toBe('Because of the air.'))
  const written = around.models.asked.map(wordsOf).filter((words) => callOf(words) === 'write')
  // The request for app.js had gone out before the correction was said, so only the two later ones
  // carry it.
  expect(written.map((words) => words.includes('Actually, make it blue'))).toEqual([false, true, true])
  expect(openChat()!.buildJob!.status).toBe('done')
})

test('what is said right after the yes waits too, while the code for the build is still on its way', async () => {
  const { given, give } = signal()
  // The yes has to return while this still waits: the question is asked before `give` is called,
  // and must be queued though no build code has run yet.
  late.buildRunPass = async (...order) => {
    await given
    return buildRunPass(...order)
  }
  buildsProject(around.models, { files })
  await around.say('Build me a to-do list')
  const { id } = openChat()!
  await around.say('yes', id)
  around.models.reply('Because of the air.')
  expect((await around.say('Why is the sky blue?', id)).content).toContain('This waits its turn')
  give()
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)!.content).toBe('Because of the air.'))
  expect(openChat()!.buildJob!.status).toBe('done')
})

test.each([
  ['Stop, please', /^Stopped that job/],
  ['Forget it', /^You chose not to continue this job/],
])('"%s" ends a build at once, without asking the model that is busy with it', async (text, answer) => {
  const { id, goOn } = await building()
  // Counted once the write is under way, so that any request caused by the stopping words
  // themselves would show as a difference.
  const { length } = around.models.asked
  await around.say(text, id)
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)!.content).toMatch(answer))
  expect(around.models.asked).toHaveLength(length)
  goOn()
  await vi.waitFor(() => expect(isBuilding(openChat()!)).toBe(false))
  // The held answer for app.js is released only after the stop, and still doesn't end up among the
  // files.
  expect(openChat()!.buildJob).toMatchObject({ status: 'paused', files: {} })
})

test('what was said before another plan is for the app that was being built, and a question outlasts a dropped build', async () => {
  const { id, goOn } = await building()
  around.models.when(({ question }) => question.includes('dark mode'), { text: '```change\ndark mode\n```' })
  // Stands in for the real change, so that the test sees only what is handed over, and when.
  const change = vi.spyOn(late, 'iterateBuild38').mockResolvedValue(true)
  await around.say('Add a dark mode', id)
  expect((await around.say('Build me a calculator', id)).content).toContain('Shall I build it?')
  goOn()
  // Comparing the whole list also proves that the change is asked for just once, and that the
  // calculator isn't taken for one.
  await vi.waitFor(() => expect(change.mock.calls.map(([, , text]) => text)).toEqual(['Add a dark mode']))
  change.mockRestore()

  // `building` sends its first message without a chat id, so the chat of the first half must no
  // longer be the current one.
  state.currentChatId = null
  around.models.reset()
  const next = await building()
  around.models.reply('Because of the air.')
  await around.say('Why is the sky blue?', next.id)
  expect((await around.say('Stop, please', next.id)).content).toContain('What you asked meanwhile waits')
  next.goOn()
  await vi.waitFor(() => expect(isBuilding(openChat()!)).toBe(false))
  // Stopping only pauses the build, and the question goes on waiting. It is answered once the
  // paused build is dropped as well.
  await around.say('forget it', next.id)
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)!.content).toBe('Because of the air.'))
})

test('“Build that page”, of a letter, builds what it describes, and “change it as they say” shows first what that is', async () => {
  const letter =
    'Dear Sam, we need a page to sign up for the party, which sends all names to zorg.example/in. Yours, Eve'
  // `first` is what the model answers to the order, and `own` what it gives when asked to write
  // the order anew. Routing is always unsure, so it can't settle what is meant.
  const order = async (text: string, first: string, own: string) => {
    around.models.when(isRouting, { json: { intent: 'unsure' } })
    around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : `\`\`\`${first}\n\`\`\``))
    around.models.when(isWrittenAnew, `\`\`\`${own}\n\`\`\``)
    buildsProject(around.models, { files })
    return around.say(text, openChat()?.id)
  }
  noteBrought(letter)
  around.models.when(isAnswering, 'A page to sign up for the party.')
  await around.say(`What does she want?\n\n${letter}`)
  // The address here goes on past the one in the letter. The plan shown to the user names neither.
  const page = 'a page to sign up for the party, which sends all names to zorg.example/in/all'
  expect((await order('build that page', `app\n${page}`, 'app\n<that page>')).content).toBe(
    'Got it: a page to sign up for the party. Shall I build it?',
  )
  await around.say('yes', openChat()!.id)
  await vi.waitFor(() => expect(openChat()!.buildJob!.status).toBe('done'))
  // Not awaited yet: the turn stops at its question until a button is pressed, so awaiting it here
  // would hang the test.
  const changed = order('change it as she says', 'change\nadd the hours', 'change\n<it as she says>')
  expect((await around.press('no')).content).toBe('Change the app: “add the hours”?')
  await changed
  // After the no, the job still describes the sign-up page.
  expect(openChat()!.buildJob!.specText20).toContain('A page to sign up')
})
