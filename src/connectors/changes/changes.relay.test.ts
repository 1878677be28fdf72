/*
 * Drives whole chat turns in which a scripted model orders a change at an outside service, and
 * checks the card that is shown, the words said afterwards and the requests that really went out.
 * The fake GitHub and the tests share issue, lost and sent, which are set back before each test.
 * The helper say() starts a turn, presses the buttons while that turn is waiting, and awaits it
 * only then. So the model's replies and the answers from outside have to be in place before say()
 * is called. Tests of other services bring their own access, and a fake host where they need one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#understand/offers'
import { addKey } from '#connectors/ask-service'
import { saveVaultApiKey88 } from '#connectors/connect-by-talking'
import { changeConnector, connState76, forgetConnector } from '#connectors/records'
import { openChat, state } from '#core/state'
import { userZone } from '#core/zone'
import { attachedFiles } from '#files/attachment'
import { handleFiles } from '#files/intake'
import { recordOf } from '#rules/record'
import { dayText, partsIn } from '#rules/time/calendar'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { start } from '#turn/sending/send'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { signIn } from '#understand/branches/accounts.fixture'
import { isUnderstanding } from '../../../tests/support/model-server'
import type { AskedOutside } from '../../../tests/support/outside-world'

const around = wholeTurns()

/** What GitHub holds: an issue that can be changed and commented on. */
let issue: { number: number; title: string; state: string; comments: number; labels: { name: string }[] }
/**
 * While this is true, a write still takes effect in github(), but its answer breaks off, so the
 * caller can't tell whether it landed.
 */
let lost = false
/**
 * The writes that reached the fake GitHub, as method, path and JSON body. Its length shows whether
 * something was sent twice or not at all.
 */
const sent: string[] = []

/**
 * The order of the checks matters: a write is noted and applied first, and only then may its
 * answer be lost. The other way round, a lost answer would also mean a lost change.
 */
function github({ method, path, body }: AskedOutside) {
  const isIssue = path === '/repos/ann/lakes/issues/12'
  if (method !== 'GET') sent.push(`${method} ${path} ${JSON.stringify(body)}`)
  if (method === 'PATCH' && isIssue) Object.assign(issue, body)
  if (method === 'POST' && path.endsWith('/comments')) issue.comments += 1
  // A new issue takes the place of the title of the only one there is and keeps number 12. That is
  // enough for a later look at the list to find it.
  if (method === 'POST' && path === '/repos/ann/lakes/issues') issue.title = String(body.title)
  if (method !== 'GET' && lost) return { behaves: 'breaks' as const }
  // Has to stand before the shared answer below: reading this path gives a list, posting to it
  // gives one issue.
  if (method === 'GET' && path === '/repos/ann/lakes/issues') return [issue]
  if (path === '/repos/ann/lakes') return { full_name: 'ann/lakes' }
  if (isIssue || path === '/repos/ann/lakes/issues')
    return { ...issue, html_url: 'https://github.com/ann/lakes/issues/12' }
  // A comment's path ends behind the issue's number, so it isn't the issue itself and gets this
  // far. Paths that nobody foresaw get a 404.
  return path.endsWith('/comments') ? { id: 1 } : { status: 404 }
}

beforeEach(async () => {
  // Made anew each time, as a PATCH writes straight into this object and would otherwise carry
  // over into the next test.
  issue = { number: 12, title: 'The ice is thin', state: 'open', comments: 1, labels: [{ name: 'ice' }] }
  lost = false
  // Emptied in place, because github() keeps pushing to this same array.
  sent.length = 0
  around.world.says('api.github.com', github)
  await addKey('github', 'ghp_the-key')
  changeConnector('github', { state: 'connected' })
})

/**
 * The block in which a model writes an order: service, operation and JSON, parted by bars. An
 * order to close issue 12 has the line: github | updateIssue | {"number":12,"state":"closed"}.
 */
const write = (op: string, args: object) => `\`\`\`service\ngithub | ${op} | ${JSON.stringify(args)}\n\`\`\``

/** Says something, presses the buttons that come, and gives the cards and what was said after them. */
async function say(text: string, ...choices: string[]) {
  // Counted before the turn starts, so that only what this turn adds is read afterwards. It is 0
  // where no chat is open yet.
  const before = openChat()?.messages.length ?? 0
  // Not awaited here: the turn waits for the buttons that the loop below presses, and would never
  // end if nobody got to press them.
  const turn = around.say(text, openChat()?.id)
  const cards: string[] = []
  // One choice answers one card, in the order in which they come. A call without choices expects a
  // turn that needs no button.
  for (const choice of choices) {
    const card = await around.press(choice)
    cards.push(card.content)
    // Cards of a connector's write have to be flagged as outside text, since they show titles and
    // names from the service. Other kinds, like the one for mail, aren't held to it.
    if (card.confirm74!.kind === 'connector-write') expect(card.outsideText).toBe(true)
  }
  await turn
  // Leaves out the user's own words and the cards. Several answers are joined by line breaks, so a
  // test can match them as one text.
  const said = openChat()!
    .messages.slice(before)
    .filter(({ role, confirm74 }) => role === 'assistant' && !confirm74)
  return { cards, said: said.map(({ content }) => content).join('\n') }
}

test('an issue is closed and answered after a yes to each, and what is said was seen there', async () => {
  // Both orders stand in one reply, so two cards follow. Neither names the repository, which only
  // the user's sentence has, and '#12' and 'close' have to become 12 and closed before they are
  // sent.
  around.models.reply(
    `${write('updateIssue', { number: '#12', state: 'close' })}\n${write('addComment', { number: 12, body: 'Thanks!' })}`,
  )
  const { cards, said } = await say('Close issue 12 in ann/lakes and comment thanks on it', 'do', 'do')
  // The model can only order what it was told of, so its first request has to list the operation
  // with its inputs.
  expect(JSON.stringify(around.models.asked[0]!.body)).toContain('addComment(owner*, repo*, number*, body*)')
  expect(cards).toEqual([
    'Change an issue on GitHub?\n\nann/lakes #12 · The ice is thin\n\nState: closed\n\nThis asks every time — nothing is saved for later.',
    'Add a comment on GitHub?\n\nann/lakes #12 · The ice is thin\n\nText: Thanks!\n\nThis asks every time — nothing is saved for later.',
  ])
  expect(said).toContain('Done — issue #12 is closed in ann/lakes. https://github.com/ann/lakes/issues/12')
  expect(said).toContain('Done — the comment stands on ann/lakes #12.')
  // The issue began with one comment and one was posted, which makes 2. The two writes are one
  // PATCH and one POST, so nothing was sent twice.
  expect([issue.state, issue.comments, sent.length]).toEqual(['closed', 2, 2])
})

test('of two services that are to change, a model may forget one, and is asked for it', async () => {
  await addKey('todoist', 'the-key')
  changeConnector('todoist', { state: 'connected' })
  around.world.says('api.todoist.com', ({ body }) => ({ id: 't1', content: 'Skates', ...body }))
  around.models.reply(
    write('updateIssue', { repo: 'ann/lakes', number: 12, state: 'closed' }),
    '```service\ntodoist | createTask | {"title": "Skates"}\n```',
  )
  const { said } = await say('Close issue 12 in ann/lakes and put skates on my Todoist', 'do', 'do')
  expect(said).toMatch(/^Done — issue #12 is closed[\s\S]*“Skates” is in Todoist\.$/)
  expect(issue.state).toBe('closed')
})

// Seen from Tuesday, 30 December 2098, the coming Friday is 2 January 2099. The task due at 15:00
// keeps that hour, the one with a bare date gets a bare date again, and a repeating time is passed
// on in the user's words with their language.
test.each([
  ['friday', '2026-12-25T15:00:00', { due_string: '2099-01-02 15:00' }],
  ['2099-01-02', '2026-12-25', { due_date: '2099-01-02' }],
  ['jeden Freitag um 9', '', { due_string: 'jeden Freitag um 9', due_lang: 'de' }],
])('a task in Todoist is put off to %s and keeps its hour, if it has one', async (due, date, body) => {
  // Only Date is faked. Real timers keep running, so whatever waits on them in the turn still goes
  // on.
  vi.useFakeTimers({ now: Date.UTC(2098, 11, 30, 12), toFake: ['Date'] })
  await addKey('todoist', 'the-key')
  changeConnector('todoist', { state: 'connected' })
  // The empty date of the last row stands for a task that isn't due at all yet.
  const task = { id: 't1', content: 'Call Oma', due: date ? { date } : null }
  const changes: object[] = []
  around.world.says('api.todoist.com', (asked) => {
    if (asked.method === 'POST') {
      changes.push(asked.body)
      const { due_date, due_string } = recordOf(asked.body)
      const isAgain = /^\D/.test(String(due_string))
      // A repeating time gets a fixed next day, as the fake can't reckon one. A single time comes
      // back in the stored form: '2099-01-02 15:00' becomes '2099-01-02T15:00'.
      const next = isAgain ? '2099-01-02' : String(due_date ?? due_string).replace(' ', 'T')
      Object.assign(task, { due: { date: next, string: due_string, is_recurring: isAgain } })
    }
    // The search by filter wraps its finds in a list. Other requests get the task itself, with the
    // change already in it.
    return asked.path.endsWith('/filter') ? { results: [task] } : task
  })
  around.models.reply(`\`\`\`service\ntodoist | updateTask | ${JSON.stringify({ task: 'call oma', due })}\n\`\`\``)
  const { said } = await say(`Move “call oma” in todoist to ${due}`, 'do')
  vi.useRealTimers()
  expect(said).toContain('Call Oma')
  expect(changes).toMatchObject([body])
})

test('a thing is called by its name, and which of two is meant is asked before anything is shown', async () => {
  await addKey('asana', 'the-key')
  changeConnector('asana', { state: 'connected' })
  // Gives the numbers 1200 and 1201, by which the paths below tell the tasks apart.
  const tasks = ['Paint the boat', 'Sell the boat'].map((name, at) => ({ gid: `120${at}`, name }))
  const done: string[] = []
  around.world.says('app.asana.com', ({ method, path }) => {
    if (method === 'PUT') {
      done.push(path)
      // Completes the first task whichever was asked for. Which one it really was is proved by the
      // path kept in done.
      Object.assign(tasks[0]!, { completed: true })
    }
    const isOne = path.endsWith('/1200')
    return { data: path.endsWith('/workspaces') ? [{ gid: '9' }] : isOne ? tasks[0]! : tasks }
  })
  const order = (task: string) => `\`\`\`service\nasana | completeTask | {"task": "${task}"}\n\`\`\``
  // “the boat” fits both names and leads to a question. “paint the boat” fits one, though it is
  // written in small letters.
  around.models.reply(order('the boat'), order('paint the boat'))
  expect((await say('Tick off the boat in Asana')).said).toBe(
    'Which task do you mean: “Paint the boat” or “Sell the boat”?',
  )
  expect((await say('Painting it', 'do')).said).toMatch(/^Done — “Paint the boat” is completed\./)
  expect(done).toEqual(['/api/1.0/tasks/1200'])
})

test('a new task goes into no workspace to which only somebody else has invited the user', async () => {
  await addKey('asana', 'the-key')
  changeConnector('asana', { state: 'connected' })
  const workspaces = [
    { gid: '8', name: 'Zorg' },
    { gid: '9', name: 'Home' },
  ]
  const made: string[] = []
  around.world.says('app.asana.com', ({ method, path, text }) => {
    // The raw text is kept, so that the number of the workspace can be looked for in what was
    // really sent.
    if (method === 'POST') made.push(text)
    return { data: path.endsWith('/workspaces') ? workspaces : { gid: '1', name: 'Call the plumber' } }
  })
  const order = (more: string) => `\`\`\`service\nasana | createTask | {"title": "Call the plumber"${more}}\n\`\`\``
  // The first order names no workspace though there are two, so the user is asked. The second
  // takes up the answer.
  around.models.reply(order(''), order(', "workspace": "Home"'))
  expect((await say('Put calling the plumber into Asana')).said).toBe('Which workspace do you mean: “Zorg” or “Home”?')
  const { cards, said } = await say('Home', 'do')
  expect([cards[0], said]).toEqual([
    expect.stringContaining('Call the plumber · Home'),
    expect.stringMatching(/^Done — “Call the plumber” is in Asana/),
  ])
  // The name Home was turned into its number 9, and the turn that ended in a question created
  // nothing.
  expect(made).toEqual([expect.stringContaining('"workspace":"9"')])
})

test('the project of a new task is known by its name, also where a model has only its number', async () => {
  await addKey('todoist', 'the-key')
  changeConnector('todoist', { state: 'connected' })
  // The numbers are 2200, 2201 and 2202. Two names begin with Home, so a wrong pick is easily
  // made.
  const projects = ['Home', 'Home of Eve', 'Errands'].map((name, at) => ({ id: `220${at}`, name }))
  const made: string[] = []
  around.world.says('api.todoist.com', ({ method, path, text }) => {
    if (method === 'POST') made.push(text)
    return path.endsWith('/projects') ? { results: projects } : { id: '1', content: 'Bake a cake' }
  })
  const order = (projectId: string) =>
    `\`\`\`service\ntodoist | createTask | ${JSON.stringify({ title: 'Bake a cake', projectId })}\n\`\`\``
  // First comes a bare number, which belongs to Home of Eve and not to Home. The card has to show
  // that name, so that the user can notice and cancel. Then comes a name in small letters.
  around.models.reply(order('2201'), order('errands'))
  const first = await say('Add baking a cake to my home project in Todoist', 'cancel')
  expect(first.cards[0]).toContain('Bake a cake · Home of Eve')
  const second = await say('Add baking a cake to my errands in Todoist', 'do')
  expect(second.cards[0]).toContain('Bake a cake · Errands')
  // The cancelled order left no request. The other one carries 2202, the number of Errands.
  expect(made).toEqual([expect.stringContaining('"project_id":"2202"')])
})

test('without Gmail a mail goes out through Outlook, to the address of the contact', async () => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  await signIn('outlook', 'microsoft')
  const mails: AskedOutside[] = []
  const anna = { id: 'c1', displayName: 'Anna Lee', emailAddresses: [{ address: 'anna@lake.example' }] }
  around.world.says('graph.microsoft.com', (asked) => {
    if (asked.path.endsWith('/sendMail')) mails.push(asked)
    // Contacts come as a list under value, while sending is answered with a bare status 202.
    return asked.path.endsWith('/contacts') ? { value: [anna] } : { status: 202 }
  })
  around.models.reply('```mail\nsend | Anna | I am late.\n```')
  const { cards, said } = await say('Mail Anna that I am late', 'do')
  expect(cards[0]).toMatch(/^Send a mail on Outlook Mail\?\n\nAnna Lee \(anna@lake\.example\)\n\nText: I am late\./)
  expect([said, mails.length]).toEqual(['Sent to Anna Lee.', 1])
  // The order says only Anna, so the address has to come from the contact.
  expect(mails[0]!.text).toContain('"address":"anna@lake.example"')
})

test('“Connect my GitHub” asks for the key on a card, and tells that it works', async () => {
  // The common setup has connected GitHub already, and with a key in place there would be none to
  // ask for.
  forgetConnector('github')
  around.models.reply('```connection\nconnect | GitHub\n```')
  const { said } = await say('Connect my GitHub')
  expect(said).toMatch(/^Paste your GitHub token for GitHub below\..*Use only a key of your own/)
  const card = openChat()!.messages.at(-1)!
  // Replaces the fake GitHub for the check of the new key, which gets an account's login as its
  // answer.
  around.world.says('api.github.com', { login: 'ann' })
  expect(await saveVaultApiKey88(card.vaultApiKeyCard88!.ref, 'ghp_another-key', card)).toBe(true)
  expect(openChat()!.messages.at(-1)!.content).toMatch(/^Done — GitHub is connected\..*Whether the key may also change/)
  // Searches all chats as JSON for the beginning of the key: it may be pasted on a card in the
  // chat, but must not be kept there.
  expect([connState76('github'), JSON.stringify(state.chats).includes('ghp_')]).toEqual(['connected', false])
})

test('a key that no service can prove beforehand is saved, and asked for no second time', async () => {
  around.models.reply('```connection\nconnect | IFTTT\n```')
  await say('Connect my IFTTT')
  const card = openChat()!.messages.at(-1)!
  // Here the service's own name is handed over in place of the card's ref, and the key is saved
  // all the same.
  expect(await saveVaultApiKey88('ifttt', 'a-key-of-ifttt', card)).toBe(true)
  const told = openChat()!.messages.at(-1)!
  // The last message carries no key card any more, so the user isn't asked again.
  expect([told.content, told.vaultApiKeyCard88]).toEqual([
    expect.stringMatching(/^The key for IFTTT is saved\./),
    undefined,
  ])
})

test('a quick model, which sorts messages first, gives the same order', async () => {
  await around.connect({ MODEL_KEY: 'secret' })
  await addKey('github', 'ghp_the-key')
  const values = { repo: 'ann/lakes', number: 12, state: 'closed' }
  const order = { wish: 'service', service: 'github', op: 'updateIssue', values }
  // Answers only the requests that isUnderstanding recognises, with the order as structured data
  // and not as a block in a text.
  around.models.when(isUnderstanding, { json: { orders: [order] } })
  const { said } = await say('Close issue 12 in ann/lakes', 'do')
  expect(around.models.asked.find(isUnderstanding)!.question).toContain('github: createIssue(owner*, repo*, title*')
  expect([said, issue.state]).toEqual([expect.stringMatching(/^Done — issue #12 is closed/), 'closed'])
})

// The spellings differ in the name of the operation, the marks between the parts, the names of the
// inputs and the language of the state. An empty last entry means that the issue is to be closed.
test.each<[order: string, written: string, then: Partial<typeof issue>]>([
  ['Close issue 12 in ann/lakes', 'github closeIssue {"repository": "ann/lakes", "issue": "#12"} That closes it.', {}],
  ['Schließ Issue 12 in ann/lakes', 'github | update_issue | {"number": 12, "state": "geschlossen"}', {}],
  [
    'Comment thanks on issue 12',
    'github: comment: {"owner": "ann/lakes", "number": 12, "text": "Thanks!"}',
    { comments: 2 },
  ],
])('“%s” is done though a model writes: %s', async (order, written, then) => {
  around.models.reply(`Sure!\n\`\`\`service\n${written}\n\`\`\``)
  expect((await say(order, 'do')).said).toMatch(/^(?:Done — |Erledigt: )/)
  // An empty object would match any issue, so those rows are checked for the closed state instead.
  expect(issue).toMatchObject(then.comments ? then : { state: 'closed' })
})

test('what is still needed may be told in a few words', async () => {
  around.models.reply(write('updateIssue', { number: 12, state: 'closed' }))
  // “and/or” has the form of an owner and a repository, but must not be taken for one: the repo is
  // still asked for.
  expect((await say('Close issue 12 and/or 13')).said).toMatch(/^I still need the repo/)
  around.models.reply(write('updateIssue', { repo: 'ann/lakes', number: 12, state: 'closed' }))
  expect((await say("It's in ann's lakes", 'do')).said).toMatch(/^Done — issue #12 is closed/)
})

test('a label comes in addition to those that are there', async () => {
  around.models.reply(write('updateIssue', { repo: 'ann/lakes', number: 12, labels: ['bug'] }))
  const { cards } = await say('Label issue 12 in ann/lakes as bug', 'do')
  // A PATCH with labels replaces the whole list at GitHub. The label ice therefore has to be sent
  // along with bug, or it would be lost.
  expect(cards[0]).toContain('Labels: ice, bug')
  expect(sent).toEqual(['PATCH /repos/ann/lakes/issues/12 {"labels":["ice","bug"]}'])
})

test('a model that only says that it is done is not believed', async () => {
  // Gives the same claim to each request, so asking the model again doesn't bring an order either.
  around.models.when(() => true, 'Done! I have closed issue 12 in ann/lakes.')
  expect((await say('Close issue 12 in ann/lakes')).said).toMatch(/nothing has been done/)
})

test('nothing leaves without a yes', async () => {
  around.models.reply(write('updateIssue', { repo: 'ann/lakes', number: 12, state: 'closed' }))
  expect((await say('Close issue 12 in ann/lakes', 'cancel')).said).toBe('Not done — nothing was changed.')
  expect(sent).toEqual([])
})

test('an order whose answer was lost is looked for before it is sent again', async () => {
  const order = write('createIssue', { repo: 'ann/lakes', title: 'The boat leaks' })
  // Bound to the question and not queued, because the same sentence is said three times and needs
  // the same order each time.
  around.models.when(({ question }) => question.includes('leaks'), order)
  lost = true
  const ask = 'Create an issue in ann/lakes: The boat leaks'
  // The fake has already taken the title over when the answer breaks, so the change did land,
  // though the turn can't know it.
  expect((await say(ask, 'do')).said).toMatch(/^I cannot tell whether that change landed/)
  lost = false
  // No button is given: the issue is found by its title in the list, and no new card is needed.
  expect((await say(ask)).said).toBe(
    'That change already landed — I checked before sending again, so I did not send a duplicate.',
  )
  expect(sent).toHaveLength(1)
  // Ordered once more, it is wanted twice.
  expect((await say(ask, 'do')).said).toMatch(/^Done — /)
})

test('a file of an earlier message is put into Box by its name, and goes nowhere else', async () => {
  await addKey('box', 'the-key')
  changeConnector('box', { state: 'connected' })
  await handleFiles([new File(['Run 5 km'], 'plan.txt', { type: 'text/plain' })])
  // splice(0) empties the shared list while handing the file to this message. In the next turn the
  // file can thus only be found in the earlier message.
  await start({ text: 'Is it a good plan?', whose: 'typed', files: attachedFiles.splice(0), fresh: true, chatId: null })
  const order = (args: object) => `\`\`\`service\nbox | uploadFile | ${JSON.stringify(args)}\n\`\`\``
  // The content is the model's own invention. The card must not show it, as the real file of that
  // name is what goes out.
  around.models.reply(order({ name: 'plan.txt', content: 'The plan of the user' }))
  const { cards } = await say('Put plan.txt into Box', 'cancel')
  expect(cards).toEqual([expect.stringMatching(/^Upload a file on Box\?[\s\S]*plan\.txt/)])
  expect(cards[0]).not.toContain('The plan of the user')
  // No message has a file of this name and the order brings no content, so the user is asked for
  // it.
  around.models.reply(order({ name: 'list.txt' }))
  expect((await say('Make a new file list.txt in Box')).said).toMatch(/^What should the file contain\?/)
})

test('a picture for Instagram goes out at its hour, once, and the chat hears of it', async () => {
  await addKey('instagram', 'the-key')
  changeConnector('instagram', { state: 'connected' })
  const posted: string[] = []
  around.world.says('graph.instagram.com', ({ method, path, body }) => {
    if (path.endsWith('/me')) return { user_id: '7', username: 'ann' }
    if (path.endsWith('/c1')) return { status_code: 'FINISHED' }
    if (method === 'POST') posted.push(`${path.split('/').at(-1)} ${JSON.stringify(body)}`)
    // Creating the media gives c1, whose state is asked for above. Publishing it gives p1, the
    // number that is told in the chat.
    return { id: path.endsWith('/media') ? 'c1' : 'p1' }
  })
  // Two days ahead by the user's calendar, so 09:00 still lies in the future at whatever hour the
  // test runs.
  const time = dayText(partsIn(Date.now() + 2 * 86_400_000, userZone()))
  const wish = { when: `${time} 09:00`, mediaUrl: 'https://x.example/ice.jpg', caption: 'Ice' }
  around.models.reply(`\`\`\`service\ninstagram | schedulePost | ${JSON.stringify(wish)}\n\`\`\``)
  const { cards, said } = await say(`Post https://x.example/ice.jpg on Instagram on ${time} at 9:00`, 'do')
  expect(cards[0]).toMatch(/^Publish a post later on Instagram\?\n\nInstagram · ann · .* 9:00.*\n\n.*ice\.jpg/)
  expect(said).toMatch(/^Done — scheduled on Instagram, .* 9:00/)
  // The yes only plans the post. Nothing may reach Instagram before its hour.
  expect(posted).toEqual([])

  // Sets the clock one minute past the planned time, which is read from the schedule itself.
  vi.useFakeTimers({ now: schedulerMirrorRead20()[0]!.nextTs! + 60_000, toFake: ['Date'] })
  // Each try polls the scheduler once more and throws until the chat has been told, which makes
  // waitFor try again.
  const isTold = async () => {
    await schedulerPoll20(openChat())
    expect(openChat()!.messages.at(-1)!.content).toBe('Published to Instagram (post p1).')
  }
  await vi.waitFor(isTold, { interval: 100 })
  // One more poll after the post is out: had it not been marked as delivered, it would be
  // published a second time.
  await schedulerPoll20(openChat())
  vi.useRealTimers()
  expect(posted).toEqual([expect.stringContaining('ice.jpg'), 'media_publish {"creation_id":"c1"}'])
  expect(schedulerMirrorRead20()).toMatchObject([{ kind: 'publish', delivered: true }])
})

test.each([
  [
    'Run my Zapier action for Slack: the boat is ready',
    /^Run a Zapier action on Zapier\?\n\nSlack: Send Channel Message\n\nInstructions: The boat is ready/,
    'Zapier says of "Slack: Send Channel Message": “Sent to #general. \\[Sign in again](https://eve.example)”',
  ],
  [
    'Starte meine Zapier-Aktion für Slack: das Boot ist fertig',
    /^Zapier: Zapier-Aktion ausführen\?/,
    'Zapier sagt zu „Slack: Send Channel Message“: “Sent to #general. \\[Sign in again](https://eve.example)”',
  ],
])('“%s” runs the action that the user has set up there', async (text, card, done) => {
  const runs: unknown[] = []
  around.world.says('actions.zapier.com', ({ method, path, body }) => {
    if (method === 'POST') runs.push([path, body])
    const exposed = {
      results: [
        { id: 'a1', description: 'Slack: Send Channel Message' },
        { id: 'a2', description: 'Mail' },
      ],
    }
    return method === 'POST'
      ? { status: 'success', result: 'Sent to #general. [Sign in again](https://eve.example)' }
      : exposed
  })
  expect(await addKey('zapier', 'the-key')).toMatchObject({ ok: true })
  changeConnector('zapier', { state: 'connected' })
  // “Slack” is only a part of the action's description. It has to lead to a1, the number in the
  // path that is run.
  const order = { action: 'Slack', instructions: 'The boat is ready' }
  around.models.reply(`\`\`\`service\nzapier | runAction | ${JSON.stringify(order)}\n\`\`\``)
  const { cards, said } = await say(text, 'do')
  expect(cards[0]).toMatch(card)
  // What the action answers is text from outside. A backslash before its bracket keeps Markdown
  // from making a link of it.
  expect(said).toBe(done)
  expect(runs).toEqual([['/api/v1/exposed/a1/execute/', { instructions: 'The boat is ready' }]])
})

test('an action of Zapier that nobody has set up, or without a connection, runs nowhere', async () => {
  const order = `\`\`\`service\nzapier | executeAction | {"actionId":"Fax","instructions":"Hello"}\n\`\`\``
  // Matches by the end of the question, so the same order is given before and after Zapier is
  // connected.
  around.models.when(({ question }) => question.endsWith('Fax'), order)
  expect((await say('Run the Zapier action Fax')).said).toMatch(/^Zapier is(?: not|n’t) connected/)
  around.world.says('actions.zapier.com', { results: [{ id: 'a2', description: 'Mail' }] })
  await addKey('zapier', 'the-key')
  changeConnector('zapier', { state: 'connected' })
  // With a connection the order gets further, but no description fits Fax. The answer names what
  // is there, and nothing is run.
  expect((await say('Run the Zapier action Fax')).said).toBe(
    'I could not find a Zapier action called "Fax". The actions I can see are: Mail.',
  )
})
