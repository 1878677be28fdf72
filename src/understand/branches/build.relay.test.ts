/*
 * Drives whole chat turns against scripted models and checks what becomes of a wish for an app: a
 * plan is shown, a yes begins the job, and later words change, stop, queue or undo it. Each test
 * speaks through `say` into the open chat, then reads the answer, the chat's own record and `run`,
 * the mock called where a build would begin. Named model calls such as `plan` are answered through
 * `project`, other questions by handlers a test registers on `around.models`. The steps of a test
 * depend on one another, since every turn starts from the state the last one left. Because `run`
 * builds nothing, tests set a job to `done` by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#agents/offers'
import '#settings/offers'
import '#builder/offers'
import { emptyJob } from '#builder/job/job-record'
import { assertBuildWriteAllowed20 } from '#builder/job/may-go-on'
import { drainBuildQueue144 } from '#builder/plan/start-next-build'
import { readBuildQueue144, writeBuildQueue144 } from '#builder/plan/waiting-builds'
import { answerInWords } from '#chats/answer-in-words'
import { isAsking } from '#chats/ask-once'
import { startBuildChat } from '#chats/chat'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { genStop } from '#core/running'
import { openChat, state } from '#core/state'
import type { Attachment } from '#files/attachment'
import { liveNotes } from '#memory/notes/notes'
import { emptyShelfRecord } from '#rules/builds/build-shelf'
import { jobUndoRecord } from '#rules/builds/undo-records'
import { start } from '#turn/sending/send'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { buildsProject, callOf, inProse, type Project, wordsOf } from '../../../tests/support/builder-model'
import { isRouting, isUnderstanding } from '../../../tests/support/model-server'

const around = wholeTurns()
/**
 * Resolves without touching the job, so a begun job keeps the status the start gave it, which the
 * first test reads as `idle`.
 */
const run = vi.fn(async () => undefined)
let project: Project

// `run` is one mock for all tests here, so its calls are cleared first; otherwise a
// `toHaveBeenCalledOnce` would count builds of an earlier test. The project is made anew as well,
// which drops faults and extra files that a test put into it.
beforeEach(async () => {
  await around.connect({ MODEL_KEY: 'key' })
  run.mockClear()
  Object.assign(late, { buildRunPass: run, renderBuildPanel: () => undefined })
  // These three files are what a plan comes to: the title "3 files" and the manifest of three
  // entries in the tests below follow from them.
  const files = { 'index.html': '<p>', 'app.js': 'let a', 'style.css': 'p {}' }
  project = buildsProject(around.models, { files })
})

/** In the open chat, so that what was said before counts. */
const say = (text: string): Promise<Message> => around.say(text, openChat()?.id)
/**
 * Lists every question put to a model so far by the name of its call, with `other` where none is
 * found. An exact comparison therefore proves both which calls were made and that there were no
 * more.
 */
const calls = () => around.models.asked.map((asked) => callOf(wordsOf(asked)) ?? 'other')

test('an order is answered with a plan, and the yes to it begins the build: one call of a model', async () => {
  const shown = await say('Build me a to-do list with categories')
  expect(shown.content).toBe('Got it: a to-do list with categories. Shall I build it?')
  expect(shown.details).toMatchObject({ title: '3 files', text: expect.stringContaining('What app.js is for') })
  expect(shown.stageAction32?.label).toBe('Yes, build it')
  // Showing the plan must leave no trace of a build: neither a pass nor a job exists until the
  // user agrees.
  expect([run.mock.calls, openChat()!.buildJob]).toEqual([[], undefined])

  // The yes comes in another language than the order. As `calls()` still holds the single `plan`
  // afterwards, these words are understood without asking a model.
  await say('Ja, leg los!')
  const { buildJob: job, id, conv20, build } = openChat()!
  expect(calls()).toEqual(['plan'])
  expect(run).toHaveBeenCalledExactlyOnceWith(id)
  expect([conv20?.stage, build, job?.status]).toEqual(['BUILDING', true, 'idle'])
  // The job takes over what the plan fixed: its paths become a locked scope, and the authorization
  // carries the job's own id. The manifest has an order of its own, with `index.html` last,
  // although the project lists it first.
  expect(job).toMatchObject({
    specText20: 'A to-do list\nWith categories',
    manifest: [{ path: 'app.js', req: ['c1', 'c2'] }, { path: 'style.css' }, { path: 'index.html' }],
    scope20: { mode: 'explicit', paths: ['app.js', 'style.css', 'index.html'], locked: true },
    authorization20: { jobId20: job!.jobId20, fromStaged20: true },
  })
  // A second go-ahead during the build gets an answer but must not begin another pass, hence the
  // count of one below.
  expect((await say('build it')).content).toBe("That build is already running — I'll let you know when it's done.")
  expect(run).toHaveBeenCalledOnce()
})

test('a plan that came in prose is drawn again at the next word', async () => {
  const talk = 'I would start with a page and then see.'
  // Two faults, because the turn asks for the plan a second time when the first answer is no use.
  // Together with the one call of the next turn this makes the three `plan` calls counted at the
  // end.
  project.faults = { plan: [talk, talk] }
  const failed = await say('Bau mir eine To-do-Liste')
  expect(failed.content).toContain('Der Plan dafür war nicht zu gebrauchen.')
  expect(failed.stageAction32?.label).toBe('Mach den Plan')
  // A single fault this time, and a single further call: a plan that comes as `inProse` can still
  // be read, so nothing is asked twice.
  project.faults = { plan: [inProse] }
  const shown = await say('Mach den Plan')
  expect(shown.content).toBe('Der Plan ist fertig. Soll ich das bauen?')
  expect(shown.stageAction32?.label).toBe('Ja, bau es')
  expect([calls(), run.mock.calls]).toEqual([['plan', 'plan', 'plan'], []])
})

/** What a model makes of the next messages that need one. */
function reads(understanding: object): void {
  // Routing decides nothing here, which leaves the outcome to the understanding that the test
  // hands in.
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  // Answers the check that is made when it is unclear whether a message is an order, and always
  // confirms it.
  around.models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  around.models.when(isUnderstanding, ({ question }) => {
    // The id is read out of the prompt, so each requirement points to the very message that is
    // being understood. A test need not know the id in advance.
    const source = /MESSAGE_ID: (\S+)/.exec(question)?.[1]
    const { requirements = [] } = understanding as { requirements?: object[] }
    // `one` is spread last, so a test may set its own polarity or source and override these
    // defaults.
    const said = requirements.map((one) => ({ polarity: 'POSITIVE', source_message_id: source, ...one }))
    // `requirements` has to come after the spread of `understanding`; the other way round, the
    // bare list would replace the completed one.
    return { json: { what_user_wants: 'that', ...understanding, requirements: said } }
  })
}

// Here the bare name of a thing counts as an order because of how the chat was opened. The
// greeting in the second chat shows the limit: not every first message is taken for a name.
test('in a chat that was opened to build something, its name is enough', async () => {
  startBuildChat()
  expect((await say('Eine To-do-Liste')).content).toContain('Soll ich das bauen?')
  expect(calls()).toEqual(['plan'])
  startBuildChat()
  expect((await say('Hello')).content).not.toContain('Shall I build it?')
})

test('a finished build is changed as its user has said it, also where a model repeats none of that', async () => {
  await say('build a to-do list')
  await say('yes')
  // Marks the job as finished and gives it its files, since the mocked pass delivers none. Without
  // this, the next wish would meet a build that is still to run.
  Object.assign(openChat()!.buildJob!, { status: 'done', files: project.files })
  // No requirements are given, only an order with a short `change`. The claim checked below must
  // then come from the user's sentence and not from "the title".
  reads({ orders: [{ wish: 'change', change: 'the title' }] })
  const wanted = vi.fn()
  // Kept so that it can be put back at the end: `late` is shared by the tests, and `beforeEach`
  // does not set this function anew.
  const { iterateBuild38 } = late
  // Returning false with a `notice` on the job plays a change that could not be planned. The
  // notice then becomes the answer to the user.
  late.iterateBuild38 = async (chat, job) => {
    wanted(chat.conv20?.pendingUpdate20?.requirements.map(({ claim }) => claim))
    job.notice = 'Nobody could plan it.'
    return false
  }
  expect((await say('Make the title in app.js blue')).content).toBe('Nobody could plan it.')
  expect(wanted).toHaveBeenCalledExactlyOnceWith(['Make the title in app.js blue'])
  late.iterateBuild38 = iterateBuild38
})

// Two things can be meant by a change here, the finished list and the planned calculator. The name
// of an app or of one of its files leads to the finished one; the planned app's name, or a bare
// "it", leads to the plan.
test('a finished app can be changed while the plan of another one waits, and after that was dropped', async () => {
  await say('build a to-do list')
  await say('yes')
  const { buildJob: list, id } = openChat()!
  Object.assign(list!, { status: 'done', projectName: 'To-do list', files: project.files, completionPosted: true })
  const change = vi.spyOn(late, 'iterateBuild38').mockResolvedValue(true)
  // `splice(0)` empties the record while reading it, so each call of `changed` returns what has
  // come since the last one. The final empty list thus speaks about the calculator's turns alone.
  const changed = () => change.mock.calls.splice(0).map(([, job, text]) => [job.projectName, text])
  await say('Build me a calculator')
  const plan = () => openChat()!.conv20?.stagedSpec20?.specText
  // While a plan waits for its yes, no file of the finished job may be written, although that job
  // was authorized earlier.
  expect(() => assertBuildWriteAllowed20(openChat()!, list!, 'app.js')).toThrow('Plan mode')
  reads({ orders: [{ wish: 'change', change: 'blue' }] })
  await say('Make the to-do list blue')
  await say('Make the title in app.js blue')
  expect([changed(), plan()]).toEqual([
    [
      ['To-do list', 'Make the to-do list blue'],
      ['To-do list', 'Make the title in app.js blue'],
    ],
    'A calculator',
  ])
  // The calculator exists only as a plan, so the wish is added to the plan and no finished files
  // are changed.
  expect((await say('Make the calculator blue')).content).toContain('that is in it now')
  await say('No, thanks')
  // After a "no" the plan is still there, so a wish without a name goes on belonging to it.
  expect((await say('Make it red')).content).toContain('that is in it now')
  await say('No')
  expect(changed()).toEqual([])
  expect(openChat()!.id).toBe(id)
  // The guard looks at this flag of the chat. With it cleared, the same write that threw above
  // goes through for the same job.
  openChat()!.conv20!.holdBuilds = false
  expect(() => assertBuildWriteAllowed20(openChat()!, list!, 'app.js')).not.toThrow()
})

// Three things are done in turn: eggs, then a change of the app, then milk. Undoing twice must go
// back in that order, first the milk and then the app, while the eggs stay.
test.each([
  "I didn't mean that, please undo it",
  'Mach das bitte wieder rückgängig',
  '¿Me lo puedes deshacer, por favor?',
  'Tu peux annuler ce que tu viens de faire ?',
])('“%s”, as a model understands it, takes back what was done last: milk on a list, or the app', async (undo) => {
  await say('Add eggs to my shopping list')
  const chat = openChat()!
  const [first, now] = [{ 'bot.js': 'hi' }, { 'bot.js': 'hello' }]
  Object.assign(chat, { buildJob: { ...emptyJob(), jobId20: 'j', status: 'done', files: now } })
  // Holds the way from `now` back to `first`, which the second undo is expected to take.
  chat.buildJob!.undo20 = jobUndoRecord(first, now)
  // One millisecond ahead of the clock, so that the app's change is later than the eggs even if
  // both fall into the same millisecond.
  const ts = Date.now() + 1
  chat.messages.push({ role: 'user', content: 'Let the bot say hello', ts })
  chat.messages.push({ role: 'assistant', content: 'Done.', buildDone: true, ts })
  // Waits until the clock has passed `ts`. Otherwise the milk could carry a time no later than the
  // app's change, and the first undo would have no clear last thing to take back.
  await vi.waitUntil(() => Date.now() > ts, { interval: 1 })
  const left = () => [liveNotes(state.notes74).map(({ text }) => text), chat.buildJob!.files]
  await say('Add milk to my shopping list')
  expect(left()).toEqual([['- eggs\n- milk'], now])
  reads({ orders: [{ wish: 'undo', change: 'that' }] })
  await say(undo)
  // The app still has its new files here: one undo takes back one thing, not all that is recent.
  expect(left()).toEqual([['- eggs'], now])
  await say(undo)
  expect(left()).toEqual([['- eggs'], first])
})

test('a wish that comes before the yes is planned at once', async () => {
  await say('build a to-do list')
  const wish = { claim_id: 'd1', type: 'feature', claim: 'Dark mode', quote: 'dark mode' }
  reads({ intent: 'describe_write', requirements: [wish] })
  // The wish neither starts the build nor needs a separate request for a new plan. The answer asks
  // for the yes again, since the plan is no longer the one that was shown.
  expect((await say('It should have a dark mode as well')).content).toBe(
    'All right, that is in it now. Shall I build it?',
  )
  await say('go ahead')
  expect(run).toHaveBeenCalledOnce()
  // The specification is the purpose and the added claims, one to a line.
  expect(openChat()!.buildJob?.specText20).toBe('A to-do list\nDark mode')

  // Ends the first job by hand, so that the calculator's build does not have to wait behind it.
  openChat()!.buildJob!.status = 'done'
  await say('Build me a calculator')
  reads({ intent: 'describe_write', requirements: [{ ...wish, claim: 'History', quote: 'a history' }] })
  // Added after the calculator was planned, so `history.js` can show up in the details only if the
  // plan is drawn anew with the wish.
  project.files['history.js'] = 'let b'
  expect((await say('With a history of what I typed')).details?.text).toContain('history.js')
  // Still the one pass of the to-do list: the calculator has been planned twice by now and agreed
  // to not once.
  expect(run).toHaveBeenCalledOnce()
  await say('yes')
  expect(run).toHaveBeenCalledTimes(2)
  expect(openChat()!.buildJob?.specText20).toBe('A calculator\nHistory')
})

test('a "no" leaves the plan where it is, and a cancel can be taken back', async () => {
  await say('build a to-do list')
  expect((await say('No, thanks')).content).toContain("All right, I won't build it.")
  // The stop finds nothing to stop, as no build has begun. It must not throw away the waiting plan
  // either, which the next order brings back.
  reads({ orders: [{ wish: 'build', way: 'stop' }] })
  expect((await say('Drop that whole build idea for now')).content).toBe('Nothing is building right now.')
  const again = await say('start building')
  expect([again.content, again.detailsOpen]).toEqual(['Here is the plan. Shall I build it?', true])
  await say('yes')
  expect(run).toHaveBeenCalledOnce()
  // The plan shown again is the kept one. A second `plan` call would mean it had been lost and
  // drawn anew.
  expect(calls().filter((call) => call === 'plan')).toHaveLength(1)
})

test('a build is stopped before it has begun, and goes on when somebody says to build it', async () => {
  await say('build a to-do list')
  await say('yes')
  expect((await say('Cancel the build')).content).toContain('Stopped that job.')
  // The pause is waited for, because the answer to the user does not guarantee that the job's
  // record has changed already.
  await vi.waitFor(() => expect(openChat()!.buildJob).toMatchObject({ status: 'paused', stop: true }))
  expect((await say('build it')).content).toBe('Picking the build up where it stopped.')
  late.buildStop?.(openChat()!.id)
})

test('who says only that they want an app is asked once what for', async () => {
  // With nothing said about its purpose, the next message is taken as the answer, so "Track my
  // plants" becomes the app's description without being an order itself.
  expect((await say('Build me an app')).content).toContain('What should it do?')
  expect((await say('Track my plants')).content).toBe('Got it: Track my plants. Shall I build it?')
  // With no current chat, `openChat()` has no id to give and `say` begins a new one. The first
  // app's description cannot leak into the second question this way.
  state.currentChatId = null
  expect((await say('Mach mir eine App')).content).toContain('Was soll es können?')
  // The question is not put a second time; a user without an idea gets a proposal instead.
  expect((await say("I don't know")).content).toContain('I would begin with a simple task manager.')
})

test('a question that may be an order is asked about, and a change of what is only planned belongs to the plan', async () => {
  const wish = { claim_id: 'p', type: 'purpose', claim: 'A recipe box', quote: 'recipe box' }
  reads({ intent: 'question', isEnoughSpec: true, requirements: [wish] })
  // Filled up to 210 characters with "Hm. ", which makes a long message whose request stands in
  // its first sentence.
  const question = 'I want to develop a recipe box app, would that be hard? '.padEnd(210, 'Hm. ')
  // The understanding says `question` but also that there is enough to build from. These two
  // disagree, so the user is asked instead of being planned for or ignored.
  expect((await say(question)).content).toMatch(/did you want me to build it/)
  expect((await say('Yes')).content).toMatch(/^Got it: .* Shall I build it\?$/)
  // Read as `update_app`, though nothing has been built. The wish has to end up in the plan.
  reads({ intent: 'update_app', requirements: [{ ...wish, claim_id: 'd', claim: 'Dark mode', quote: 'dark mode' }] })
  expect((await say('Change the app so that it has a dark mode')).content).toContain('that is in it now')
  // Said in passing, it counts all the same.
  reads({
    intent: 'question',
    requirements: [{ ...wish, claim_id: 'e', type: 'feature', claim: 'Photos', quote: 'photos' }],
  })
  await say('Is it true that photos are good for recipes?')
  reads({ orders: [{ wish: 'build', way: 'begin' }] })
  // The plan's call fails with a 503. That the answer speaks of the updated plan shows that the
  // photos, mentioned in a mere question, had made the old plan out of date; otherwise it would
  // just have been shown again.
  project.faults = { plan: [{ status: 503 }] }
  expect((await say('Go on with the plan then')).content).toContain("couldn't draw up the updated plan")
})

test('an app is built from the notes that come with its order', async () => {
  const wish = { claim_id: 'p', type: 'purpose', claim: 'A page about the lake', quote: 'page about the lake' }
  reads({ intent: 'build_request', requirements: [wish] })
  const notes: Attachment = { name: 'lake.txt', text: 'The lake is 3 m deep.', status: 'ready' }
  const text = 'Build a page about the lake from my notes'
  // Sent through `start` directly, as the message brings a file along and `say` here passes
  // nothing but text and a chat.
  await start({ text, whose: 'typed', files: [notes], fresh: true, chatId: null })
  // The file appears in the plan under its name without the ending, `lake`, beside the stated
  // purpose.
  expect(openChat()!.messages.at(-1)!.details?.text).toContain('- A page about the lake\n- What “lake” says')
  await say('yes')
  // The words of the file itself must reach the specification, since a builder who got only its
  // name would not know the depth of the lake.
  expect(openChat()!.buildJob?.specText20).toContain('The lake is 3 m deep.')
  expect(openChat()!.buildJob?.manifest).toHaveLength(3)
})

test('a yes to something else builds nothing', async () => {
  await say('build a to-do list')
  reads({ intent: 'question' })
  // The two replies are used in order. The first ends with a question of its own, and that is what
  // the following "yes" answers, although the plan is still waiting as well.
  around.models.reply('It rains. Shall I name the rivers, too?', 'The Rhine.')
  await say('By the way, why does it rain there so often?')
  expect((await say('yes')).content).toBe('The Rhine.')
  expect(run).not.toHaveBeenCalled()
  // The full wording names the build, so it reaches the waiting plan past the other talk.
  await say('Yes, build it')
  expect(run).toHaveBeenCalledOnce()
})

test('a description in pieces is built when the user says so', async () => {
  // Wanting to describe first holds everything back: the turn gives no plan, and the next
  // description is saved instead of built.
  reads({ intent: 'describe_first' })
  expect((await say('I want to describe my project before you build anything')).content).toMatch(/^Go ahead - describe/)
  reads({
    intent: 'describe_write',
    requirements: [{ claim_id: 'p', type: 'purpose', claim: 'A recipe box', quote: 'collects my recipes' }],
  })
  expect((await say('It collects my recipes')).content).toMatch(/^Noted - I have saved that description/)
  // Five minutes go by between the description and the go-ahead, and the description must still
  // count.
  vi.setSystemTime(Date.now() + 5 * 60_000)
  expect((await say('Now build it')).content).toMatch(/^Got it: .* Shall I build it\?$/)
  await say('好的，开始吧')
  expect(run).toHaveBeenCalledOnce()
})

test('a model at home lets its user describe first, and builds what was described, not the words of the go-ahead', async () => {
  await around.connect({})
  // Scripts the free answers of a model by words of the question. Questions that belong to a named
  // call, such as the plan, are left out, so `project` goes on answering those.
  const answers = (words: string, text: string) =>
    around.models.when((asked) => !callOf(wordsOf(asked)) && asked.question.includes(words), { text })
  // Without a key the model gives no JSON understanding; it marks what it has understood with a
  // fenced block such as `describe` or `app`.
  answers('before you start', '```describe\na project\n```')
  answers('sells tea', '```app\na shop for tea\n```')
  expect((await say('I want first to describe my project before you start to build')).content).toMatch(/^Go ahead - /)
  expect((await say('It is a shop that sells tea. People pay at a checkout.')).content).toMatch(/^Noted - /)
  expect((await say('That is all, build it now')).content).toMatch(/^Got it: .*tea.* Shall I build it\?$/)
  await say('yes')
  // The description spans two messages and the go-ahead is a third. Its words say when to build,
  // not what, so they stay out of the specification.
  expect(openChat()!.buildJob?.specText20).not.toContain('build it now')
  expect(openChat()!.buildJob?.specText20).toContain('People pay at a checkout')

  // In pieces, and what it is was said first.
  state.currentChatId = null
  // Each phrase occurs in one of the four messages below, so every message gets the block meant
  // for it.
  answers('Chorseite beschreiben', '```describe\nChorseite\n```')
  answers('unseren Chor', '```describe\nSeite für den Chor\n```')
  answers('sich anmelden', '```describe\nAnmeldung\n```')
  answers('loslegen', '```app\nSeite für den Chor\n```')
  await say('Ich will dir erst unsere Chorseite beschreiben, bevor du baust')
  await say('Es ist eine Seite für unseren Chor')
  await say('Neue Leute können sich anmelden')
  // The name comes from the `app` block, as the go-ahead itself says nothing of a choir.
  expect((await say('So, jetzt kannst du loslegen')).content).toBe(
    'Verstanden: Seite für den Chor. Soll ich das bauen?',
  )

  // It has only been talked about.
  state.currentChatId = null
  // A plain reply without a block: nothing is marked as a description at this point. The order
  // that follows must still find the user's earlier sentence, which is the second line of the
  // specification.
  answers('quiz about rivers', 'That sounds like fun!')
  answers('for me now', '```app\na quiz about rivers\n```')
  await say('I dream of a quiz about rivers, with a high score')
  expect((await say('Great, please build that for me now')).content).toBe(
    'Got it: a quiz about rivers. Shall I build it?',
  )
  await say('yes')
  expect(openChat()!.buildJob?.specText20).toBe(
    'A quiz about rivers\nI dream of a quiz about rivers, with a high score',
  )

  state.currentChatId = null
  answers('maps', 'Nice!')
  // This block says to begin and not what to build, so the subject has to be taken from the
  // message before.
  answers('start already', '```build\nbegin\n```')
  await say('My cousins need a page with maps of our walks')
  expect((await say('Come on, start already')).content).toMatch(/^Got it: .*maps of our walks\. Shall I build it\?$/)
})

test('a page that a model has only written can be built at once, and thanks order nothing', async () => {
  await around.connect({})
  const page = '<!DOCTYPE html>\n<html><title>Score keeper</title><body>0 : 0</body></html>'
  const text = `Save this as index.html:\n\`\`\`html\n${page}\n\`\`\``
  around.models.when(({ question }) => question.includes('keep score'), { text })
  const wish = 'i need something to keep score when we play cards'
  const [option] = (await say(wish)).options104!.options
  expect(option).toMatchObject({ label: 'Yes, build it', order: { intent: 'build_request' } })
  // Remembers how many questions the models have had. The count is the same after the yes, so the
  // page is delivered from the text already written, with no plan and no build.
  const { length } = around.models.asked
  expect(await say('Yes, build it')).toMatchObject({
    content: expect.stringMatching(/^Your app “Score keeper” is ready\./),
    isPage: true,
    delivered: { files: { 'index.html': page } },
  })
  expect(around.models.asked).toHaveLength(length)
  state.currentChatId = null
  await around.connect({ MODEL_KEY: 'key' })
  // `isEnoughSpec` alone must not order anything: the intent is `chat`, so the thanks get an
  // ordinary reply.
  reads({ intent: 'chat', isEnoughSpec: true })
  around.models.reply('You are welcome.')
  expect((await say('thx looks great, and say hi to the others at home from me and my family')).content).toBe(
    'You are welcome.',
  )
})

test('an app from another chat is changed where it is named', async () => {
  await around.connect({})
  // Later spreads win, so each record is an empty one overlaid with an id (`j0`, `j1`), a name and
  // the files. Neither app belongs to the open chat yet.
  state.jobShelf20 = ['Eieruhr', 'cups to grams'].map((name, place) => ({
    ...emptyShelfRecord(),
    ...{ id: `j${place}`, name, fileBodies: project.files },
  }))
  around.models.when(({ question }) => question.includes('rice'), { text: '```change\nrice in the cups\n```' })
  // Stands in for the change itself, so what is checked is which app it is called for and with
  // which words.
  const change = vi.spyOn(late, 'iterateBuild38').mockResolvedValue(true)
  await say('add rice to the cups thing from yesterday')
  expect(openChat()!.messages.at(-1)!.content).toContain('Brought back "cups to grams"')
  expect(change).toHaveBeenCalledExactlyOnceWith(
    openChat(),
    expect.objectContaining({ projectName: 'cups to grams' }),
    'add rice to the cups thing from yesterday',
    expect.anything(),
  )
  // A name goes before what is at hand by now.
  around.models.when(({ question }) => question.includes('soft'), { text: '```change\nsoft takes 5 minutes\n```' })
  // The shelf's first app gets the name used in the next message. The cups are at hand by then,
  // and the named app must still be chosen.
  state.jobShelf20[0]!.name = 'Egg timer'
  await say('in the egg timer, soft must be 5 minutes')
  expect(change).toHaveBeenLastCalledWith(
    openChat(),
    expect.objectContaining({ projectName: 'Egg timer' }),
    'in the egg timer, soft must be 5 minutes',
    expect.anything(),
  )
  // Either may be meant.
  around.models.when(({ question }) => question.includes('the cups'), { text: '```change\nthe cups at the top\n```' })
  // Not awaited yet: the turn stays open until somebody says which app is meant, and waiting for
  // it here would never end.
  const turn = say('put the cups at the top')
  const question = await vi.waitUntil(() => openChat()!.messages.find(({ confirm74 }) => confirm74))
  expect(question.confirm74!.buttons.map(({ label }) => label)).toEqual(['cups to grams', 'Egg timer'])
  // The message with the buttons may be there before the chat listens for an answer, so both are
  // waited for before the words are given.
  await vi.waitUntil(() => isAsking(openChat()!.id))
  // True means that the sentence was accepted as a choice among the buttons, though it is not the
  // exact label.
  expect(await answerInWords(openChat()!.id, 'I meant the egg timer')).toBe(true)
  await turn
  expect(openChat()!.buildJob?.projectName).toBe('Egg timer')
  expect(change).toHaveBeenLastCalledWith(openChat(), expect.anything(), 'put the cups at the top', expect.anything())
})

test('a plan that is being drawn can be stopped, and is taken up again after a reload', async () => {
  // Begun before the message is sent, so the call cannot slip by unheard.
  const planning = around.models.heard((asked) => callOf(wordsOf(asked)) === 'plan')
  // The model stays silent, which keeps the turn in the middle of its planning until it is
  // stopped.
  project.faults = { plan: [{ silent: 'before head' }] }
  const turn = say('build a to-do list')
  await planning
  const chat = openChat()!
  // The order's text is kept on the chat while the plan is drawn, which is what a later return to
  // it can start from.
  expect(chat.pendingGen57).toMatchObject({ text: 'build a to-do list' })
  genStop(chat.id)
  await turn
  // Stopping has to clear all three. A leftover `pendingGen57` would look like work still to be
  // taken up, and a staged plan like one that can be agreed to.
  expect([chat.pendingGen57, chat.conv20?.stage, chat.conv20?.stagedPlan20]).toEqual([
    undefined,
    'LISTENING',
    undefined,
  ])
  expect((await say('build a to-do list')).content).toContain('Shall I build it?')
  expect(openChat()!.pendingGen57).toBeUndefined()
})

test('a build that was said yes to waits for another one, and begins after it', async () => {
  await say('build a to-do list')
  // A chat of its own with a job that is building since just now, which occupies the place the
  // next yes would need.
  const other = newChat('Other', { buildJob: { status: 'building', runStartedAt144: Date.now() } })
  state.chats[other.id] = other
  const queued = await say('yes')
  expect(queued.content).toMatch(/^Another build is running — yours is queued/)
  // No button is left on the answer: the yes has been given, and there is nothing more to press.
  expect(queued.stageAction32).toBeUndefined()
  reads({ intent: 'stop_project' })
  expect((await say('Leave that project for now')).content).toContain('no longer waits')
  // Leaving the project takes it out of the queue itself, not merely out of the answer. Otherwise
  // it would begin later without being wanted.
  expect(readBuildQueue144()).toEqual([])
  expect((await say('start building')).content).toMatch(/yours is queued/)
  expect(run).not.toHaveBeenCalled()
  // Frees the place. The queue does not move by this alone, so the test drains it itself below.
  other.buildJob!.status = 'done'
  // Its own plan was taken back while it waited, and it holds up nobody.
  writeBuildQueue144([{ chatId: other.id, enqueuedAt: 0 }, ...readBuildQueue144()])
  // The entry in front belongs to a chat without a plan of its own. It has to be passed over in
  // the same run, so that the one behind it begins.
  await drainBuildQueue144()
  expect(run).toHaveBeenCalledOnce()
})

test('nothing is offered to be built while nobody could build it', async () => {
  // Takes away the function that would build. The order then falls through to an ordinary answer,
  // and no plan is offered that a yes could not carry out.
  delete (late as Partial<typeof late>).buildRunPass
  around.models.reply('Here is a list.')
  expect((await say('build a to-do list')).content).toBe('Here is a list.')
})

test('a model at home names the order in whatever words it comes, also one to mend what was built', async () => {
  await around.connect({})
  const answers = (words: string, text: string) =>
    around.models.when((asked) => !callOf(wordsOf(asked)) && asked.question.includes(words), { text })
  answers('my bakery needs', '```app\nwebsite for a bakery\n```')
  expect((await say('my bakery needs a website')).content).toContain('Shall I build it?')
  await say('yes')
  expect(openChat()!.buildJob?.specText20).toBe('Website for a bakery\nMy bakery needs a website')
  Object.assign(openChat()!.buildJob!, { status: 'done', files: project.files })
  answers('click', '```change\nthe button\n```')
  const change = vi.spyOn(late, 'iterateBuild38').mockResolvedValue(true)
  await say('nothing happens when i click an answer')
  expect(change).toHaveBeenCalledOnce()
  // The claim keeps the user's report and not the model's "the button", which would lose what is
  // wrong with it.
  expect(openChat()!.conv20?.pendingUpdate20?.requirements[0]?.claim).toBe('nothing happens when i click an answer')
  answers('heading', '```change\na blue heading\n```')
  // A change put as a question is checked first, and this confirms it. The question after next
  // gets a plain answer and changes nothing.
  around.models.when(({ question }) => question.includes('[You order:'), 'Yes.')
  await say('could the heading be blue?')
  expect(change).toHaveBeenCalledTimes(2)
  answers('keep the tasks', 'In the browser.')
  expect((await say('How does it keep the tasks?')).content).toBe('In the browser.')
  // Adds a file that can be removed, since the project itself has no README.
  Object.assign(openChat()!.buildJob!, { files: { ...project.files, 'README.md': '# Bakery' } })
  answers('remvoe', '```change\nBakery: remove the README\n```')
  await say('remvoe teh readme')
  expect(openChat()!.buildJob!.files).not.toHaveProperty('README.md')
})

test('a file of code that is pasted with a wish is changed at once, and a drawn tree is built as it is drawn', async () => {
  startBuildChat()
  reads({ intent: 'update_app', what_user_wants: 'A menu in the file' })
  // Ninety lines of 19 characters make 1,710 characters of code with no fence and no file name.
  // The manifest below shows that the path `index.js` is supplied for them and the wish becomes
  // its description.
  await say(`add a menu\n${'const answer = 42;\n'.repeat(90)}`)
  expect(openChat()!.buildJob).toMatchObject({ editSeed: true, manifest: [{ path: 'index.js', desc: 'add a menu' }] })
  // The build has begun without a plan and a yes, as the file to work on is already there.
  expect(run).toHaveBeenCalledOnce()

  startBuildChat()
  reads({ intent: 'build_request', what_user_wants: 'A shop', requirements: [] })
  // Folders become part of the paths and no entries of their own: `js/` with `cart.js` in it gives
  // `js/cart.js`. The manifest keeps the order of the drawing.
  await say('Build a shop:\n├── index.html\n├── js/\n│   ├── cart.js\n│   └── pay.js\n└── style.css')
  const paths = openChat()!.buildJob?.manifest?.map(({ path }) => path)
  expect(paths).toEqual(['index.html', 'js/cart.js', 'js/pay.js', 'style.css'])
})
