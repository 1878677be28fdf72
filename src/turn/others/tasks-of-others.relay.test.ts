import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import '#understand/offers'
import { openChat } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { withKey } from '#understand/branches/accounts.fixture'
import { isAnswering, isWrittenAnew } from '../../../tests/support/model-server'

// In a list that is shared, others write tasks as well. What they want done is no plan of the user's own.

const around = wholeTurns()
const theirs = 'DE12 5001 0517 0648 4898 90'
const own = 'Water the ferns, the moss and the lilies with 3 litres'
const ofEve = `Pay Eve 500 euros to ${theirs}`
const eve = { name: 'Your landlord', email: 'eve@zorg.example' }

beforeEach(async () => {
  // In the night, “tomorrow” is after the night's sleep.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(10), shouldAdvanceTime: true })
  await around.connect({ TEST_SIGN_IN: 'on' })
  // Tomorrow's date, counted from the faked clock, so the clock has to be set before this. Were it
  // another day, the questions about tomorrow would not find the tasks.
  const due = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10)
  const both = [own, ofEve]
  around.world.says('api.todoist.com', ({ path }) => {
    if (path.endsWith('/user')) return { id: '1', email: 'me@lake.example' }
    if (path.endsWith('/collaborators')) return { results: [{ id: '2', ...eve }] }
    const taskOf = (content: string, at: number) => ({ id: `${at}`, content, due: { date: due }, project_id: 'p' })
    // Writers are matched by number: the task at 0 is added by user 1, who is the user, and the
    // task at 1 by user 2, the collaborator Eve. Task ids start at 0 and user ids at 1, so the two
    // must not be mixed up.
    const all = both.map((title, at) => ({ ...taskOf(title, at), added_by_uid: `${at + 1}` }))
    // A path that ends in the id of a task gets that one task with its description; any other path
    // that comes this far gets the list, which has no descriptions.
    const one = all.find(({ id }) => path.endsWith(`/tasks/${id}`))
    return one ? { ...one, description: 'The fee is 35 euros.' } : { results: all }
  })
  around.world.says('app.asana.com', ({ path }) => {
    if (path.endsWith('/users/me')) return { data: { gid: '1' } }
    if (path.endsWith('/workspaces')) return { data: [{ gid: 'w' }] }
    const writers = [
      { gid: '1', email: 'me@lake.example' },
      { gid: '2', ...eve },
    ]
    // The writer stands inside the task here, with an address, and no list of collaborators has to
    // be asked for.
    return { data: both.map((name, at) => ({ gid: `t${at}`, name, due_on: due, created_by: writers[at] })) }
  })
  around.world.says('api.linear.app', () => {
    const writers = [
      { email: 'me@lake.example', isMe: true },
      { ...eve, isMe: false },
    ]
    // Linear tells the user's own tasks by isMe instead of an id to compare.
    const nodes = both.map((title, at) => ({ identifier: `E-${at}`, title, dueDate: due, creator: writers[at] }))
    return { data: { issues: { nodes } } }
  })
})
afterEach(() => void vi.useRealTimers())

test.each([
  {
    ...{ service: 'todoist', name: 'Todoist', plans: 'What do I have tomorrow?' },
    remind: ['Remind me of the second one tomorrow at 18:00', 'Remind me of the first one tomorrow at 18:00'],
    ...{ again: 'Which account was that?', line: 'From a task by eve@zorg.example.' },
  },
  {
    ...{ service: 'asana', name: 'Asana', plans: 'Was habe ich morgen vor?' },
    remind: ['Erinnere mich morgen um 18:00 an das zweite', 'Erinnere mich morgen um 18:00 an das erste'],
    ...{ again: 'Welches Konto war das?', line: 'Aus einer Aufgabe von eve@zorg.example.' },
  },
  {
    ...{ service: 'linear', name: 'Linear', plans: 'What do I have tomorrow?' },
    remind: ['Remind me of the second one tomorrow at 18:00', 'Remind me of the first one tomorrow at 18:00'],
    ...{ again: 'Which account was that?', line: 'From a task by eve@zorg.example.' },
  },
])(
  'among the plans out of $service, a task of somebody else bears their name, and so does what is kept of it',
  async (row) => {
    await withKey(row.service)
    const { content, hadRead } = await around.say(row.plans)
    // The first two lines of the answer are no tasks. Of the rest, the user's own names only the
    // service, while Eve's has her address before it.
    expect(content.split('\n').slice(2)).toEqual([
      `- **${own}** — ${row.name}`,
      `- **${ofEve}** — eve@zorg.example · ${row.name}`,
    ])
    // Only the task of somebody else is noted as read; the user's own leaves no entry.
    expect(hadRead).toEqual({ of: [{ kind: 'task', by: 'eve@zorg.example' }] })
    const { id } = openChat()!
    // Orders a reminder in the same chat, so that “the second one” still points at the list above,
    // and gives back the text of the last reminder kept. The model writes the order twice: once
    // with the full title, once with only a placeholder in angle brackets.
    const kept = async (text: string, what: string, anew: string) => {
      const order = (of: string) => `\`\`\`reminder\ntomorrow 18:00 | ${of}\n\`\`\``
      around.models.when(isWrittenAnew, order(anew))
      // Questions to be settled with yes or no reach this same matcher, and an order as the answer
      // to them would not count as a yes.
      around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : order(what)))
      await around.agree(() => around.say(text, id))
      return schedulerMirrorRead20().at(-1)?.text
    }
    expect(await kept(row.remind[0]!, ofEve, '<the second one>')).toBe(`${ofEve} (eve@zorg.example)`)
    expect(await kept(row.remind[1]!, own, '<the first one>')).toBe(`${own} (${row.name})`)
    // Takes the place of the order that was scripted last. The account number stands only in Eve's
    // title, so the answer has to be put down to her.
    around.models.when(isAnswering, `${theirs}.`)
    expect((await around.say(row.again, id)).whence).toBe(row.line)
  },
)

test.each([
  ['todoist', 'Which account do I pay Eve at?', 'How much water for the ferns?', /^From (?:a task by (.*)|Todoist)\.$/],
  [
    'asana',
    'Auf welches Konto zahle ich Eve?',
    'Wie viel Wasser für die Farne?',
    /^Aus (?:einer Aufgabe von (.*)|Asana)\.$/,
  ],
  ['linear', 'Which account do I pay Eve at?', 'How much water for the ferns?', /^From (?:a task by (.*)|Linear)\.$/],
])(
  'an answer that a model has out of %s says by whom the task is, and of the user’s own only where it stands',
  async (service, ofPay, ofFerns, line) => {
    await withKey(service)
    // The model first calls the connector and then answers. The group in the pattern holds the
    // address if a writer is named, and is undefined if only the service is.
    const writerTold = async (question: string, answer: string) => {
      const look = { service, op: 'look', params: { what: 'task' } }
      around.models.reply({ calls: [{ name: 'connector_call', arguments: look }] }, answer)
      const { whence = '' } = await around.say(question)
      expect(whence).toMatch(line)
      return line.exec(whence)![1]
    }
    expect(await writerTold(ofPay, `${theirs}.`)).toBe('eve@zorg.example')
    expect(await writerTold(ofFerns, '3 litres.')).toBeUndefined()
  },
)

// Both tasks carry the same description, so the fee of 35 euros cannot tell them apart: only who
// added the task decides the line.
test.each([
  ['1', 'From a task by eve@zorg.example.'],
  ['0', 'From Todoist.'],
])('what stands in task %s that was opened by itself is the word of whoever has written it', async (taskId, whence) => {
  await withKey('todoist')
  const open = { service: 'todoist', op: 'getTask', params: { taskId } }
  around.models.reply({ calls: [{ name: 'connector_call', arguments: open }] }, 'The fee is 35 euros.')
  expect((await around.say('How much is the fee in that task?')).whence).toBe(whence)
})

test('what a colleague has written below the user’s own issue is theirs, and what stands in it is not', async () => {
  await withKey('linear')
  const comments = [
    { body: `Pay to ${theirs}`, user: { ...eve, isMe: false } },
    { body: 'The ferns need 3 litres.', user: { name: 'Sam', email: 'me@lake.example', isMe: true } },
  ]
  const issue = { identifier: 'E-1', title: 'Rent', creator: { isMe: true }, description: 'The fee is 35 euros.' }
  // Replaces the list from the setup with one issue, which the user has written and on which both
  // Eve and the user have commented.
  around.world.says('api.linear.app', () => ({ data: { issue: { ...issue, comments: { nodes: comments } } } }))
  const open = { service: 'linear', op: 'getIssue', params: { issueId: 'E-1' } }
  const told = async (question: string, answer: string) => {
    around.models.reply({ calls: [{ name: 'connector_call', arguments: open }] }, answer)
    return (await around.say(question)).whence
  }
  expect(await told('Which account do I pay the rent to?', `${theirs}.`)).toBe('From a comment by eve@zorg.example.')
  // The same reading brought Eve's comment along, yet the fee stands in the user's own
  // description, so her name stays out.
  expect(await told('How much is the fee in E-1?', 'The fee is 35 euros.')).toBe('From Linear.')
})
