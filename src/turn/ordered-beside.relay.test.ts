/*
 * Checks what is carried out beside a file ordered in the same message. Single sentences go
 * straight to orderedBeside and appBeside, after untilKnown has been awaited for the same text.
 * Whole turns then show that the file comes first and the other order follows in a message of its
 * own.
 */
import { expect, test, vi } from 'vitest'
import '#schedule/offers'
import '#builder/offers'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { appBeside, orderedBeside } from '#turn/ordered-beside'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { untilKnown } from '#wishes/read'
import { buildsProject } from '../../tests/support/builder-model'

const around = wholeTurns()
/**
 * Looks up around.say at the time of the call, not when the module loads.
 */
const say: typeof around.say = (...order) => around.say(...order)

// The number is how many deeds must come back beside the PDF. Without a PDF order in the sentence
// there is nothing to be beside, so a lone reminder gives 0. The last one repeats 17 characters 20
// times, which is 340 and over the limit of 300, so its reminder counts as text for the file.
test.each([
  ['Make a PDF of this and remind me tomorrow at 9 to send it', 1],
  ['Mach daraus ein PDF und erinnere mich morgen um 9 an die Post', 1],
  ['Make a PDF of this and make it pretty', 0],
  ['Make a PDF of this and send it to Ann', 0],
  ['Make a PDF of my notes and my plan', 0],
  ['Remind me tomorrow at 9 to send it', 0],
  [`Make a PDF of this: ${'The rent is due. '.repeat(20)} and remind me tomorrow at 9 to send it`, 0],
])('%s', async (text, count) => {
  await say('Hello')
  await untilKnown(text, openChat()!)
  expect(orderedBeside(text, openChat()!)).toHaveLength(count)
})

test('what is ordered beside a PDF is done as well', async () => {
  await say('Hello')
  const chat = openChat()!
  // Gives “this” a text long enough to fill a PDF.
  chat.messages.at(-1)!.content = 'The rent is due on the first of each month, and the key lies under the mat. '.repeat(
    20,
  )
  const isFree: boolean[] = []
  // Notes at each call whether the chat has stopped answering. doOrderedBeside ends its generation
  // before it calls sendWaiting; the other way round, the last entry would be false.
  late.sendWaiting = (id) => void isFree.push(!isAnswering(id))
  await say('Make a PDF of this and remind me tomorrow at 9 to send it', chat.id)
  // Skips the greeting, its answer and the order, and reads the state afresh on each try.
  const said = () => state.chats[chat.id]!.messages.slice(3).map(({ content, pdfName }) => pdfName ?? content)
  await vi.waitFor(
    () => expect(said()).toEqual([expect.stringMatching(/\.pdf$/), expect.stringContaining('remind')]),
    8000,
  )
  // What was written meanwhile is sent now.
  await vi.waitFor(() => expect(isFree.at(-1)).toBe(true))
})

// The second column is the order left for the app once joining words such as “and also” are cut
// from its end. It is undefined where the PDF may be a feature: “that” or “with” opens a list of
// features, and in “a PDF download” the word behind PDF makes it a part of the app. “A PDF of
// this” is refused too, since its text is there already.
test.each([
  ['Make a small website about tea and its own description as a PDF', 'Make a small website about tea'],
  ['Make a small website about tea, and a PDF that describes it', 'Make a small website about tea'],
  ['Build a website about tea and also make a PDF describing the website', 'Build a website about tea'],
  ['Build me a chores app and make a PDF of the house rules', 'Build me a chores app'],
  ['Make a PDF of the house rules and build me a chores app', 'build me a chores app'],
  ['Bau mir eine App für den Putzplan und mach ein PDF mit den Hausregeln', 'Bau mir eine App für den Putzplan'],
  ['Crea una aplicación de tareas y haz un PDF con las reglas de la casa', 'Crea una aplicación de tareas'],
  // The app is to do that.
  ['Build an app that lists my recipes and exports a PDF', undefined],
  ['Build an app where I enter my expenses, and save them as a PDF', undefined],
  ['Build an invoice app and let it export the invoices as a PDF', undefined],
  ['Build a notes app and make it save a PDF', undefined],
  ['Build a notes app and add a button that makes a PDF of the list', undefined],
  ['Build a website with a menu and a PDF download', undefined],
  ['Build a shop website and a PDF download', undefined],
  ['Create a PDF editor app', undefined],
  ['Make a PDF about cats and dogs', undefined],
  ['Make a PDF of this and build a chores app', undefined],
])('beside a PDF that is to be written, “%s” orders: %s', async (text, app) => {
  late.buildRunPass = async () => undefined
  await untilKnown(text, newChat('c', { id: 'c' }))
  // Null from appBeside becomes undefined here, as the table has it.
  expect(appBeside(text, newChat('c', { id: 'c' }))?.text).toBe(app)
})

// The first sentence says PDF, so appBeside can split it by its words. The second says Word, which
// appBeside passes over, and both orders come from the blocks in the model's reply.
test.each(['by its words', 'by a model'])('an app and a paper in one sentence both come, told %s', async (how) => {
  late.buildRunPass = async () => undefined
  const { models } = around
  buildsProject(models, { files: { 'index.html': '<p>' } })
  const rules = `# House rules\n\n${'Whoever cooks does not wash up. '.repeat(20)}`
  const text =
    how === 'by a model'
      ? 'My flatmates need an app for the chores, the house rules I want as a Word document'
      : 'Build me a chores app and make a PDF of the house rules'
  models.when(({ question }) => question.includes('turns your reply into'), { text: rules })
  if (how === 'by a model') {
    // Only the bare sentence gets the two blocks; the request for the manuscript is matched above.
    models.when(({ question }) => question.trim() === text, {
      text: '```app\nchores app\n```\n```document\nword | house rules\n```',
    })
  }
  await say(text)
  // The plan comes last, so its staged action shows that the paper is done too.
  await vi.waitFor(() => expect(openChat()!.messages.at(-1)?.stageAction32).toBeDefined(), 8000)
  const [, paper, plan] = openChat()!.messages
  // A PDF has its name in pdfName, a Word file in fileName.
  expect([paper!.pdfName ?? paper!.fileName, paper!.bareText]).toEqual([
    how === 'by a model' ? 'House rules.docx' : 'House rules.pdf',
    expect.stringContaining('Whoever cooks'),
  ])
  expect(plan!.content).toMatch(/^Got it: .*chores.* Shall I build it\?$/)
  // The paper must not leak into what the app is built from.
  expect(openChat()!.conv20?.stagedSpec20?.specText).not.toMatch(/PDF|Word/)
})
