/*
 * Plays whole chat turns with scripted models and scripted services, to check how a question leads
 * to a read and the read to an answer. A test sets up the model and the connection, queues the
 * replies, then asks; the requests that reached the model show what it was told, and the requests
 * to the world show what was really read. The order matters, because what a model hears is drawn
 * from what is connected when the question is asked.
 */
import { beforeEach, expect, test } from 'vitest'
import '#connectors/offers'
import { addKey } from '#connectors/ask-service'
import { changeConnector } from '#connectors/records'
import { late } from '#core/late'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Asked, isAnswering, type Reply } from '../../tests/support/model-server'

const around = wholeTurns()
/**
 * Keeps the requests that isAnswering accepts, so the indexes used below count those and not every
 * request to a model.
 */
const asked = () => around.models.asked.filter(isAnswering)
const toolsOf = ({ tools }: Asked) => tools.map((tool) => (tool as { function: { name: string } }).function.name)
/**
 * Has to be the permission that listIssues carries, since a choice stored under another name would
 * not be found when the read is decided.
 */
const perm = 'View issues and pull requests'
const question = 'Which issues are open in ann/lakes?'
const call = { service: 'github', op: 'listIssues', params: { owner: 'ann', repo: 'lakes' } }

/** A model that somebody sells takes tools in the form made for them; one at home is told of them in words. */
const sold = () => around.connect({ MODEL_KEY: 'secret' })

/**
 * Stores a key and expects it to be accepted, then sets the state by hand.
 */
async function connect() {
  expect(await addKey('github', 'ghp_the-key')).toMatchObject({ ok: true })
  changeConnector('github', { state: 'connected' })
}

beforeEach(() => {
  around.world.says('api.github.com', ({ path }) =>
    path === '/repos/ann/lakes/issues' ? [{ number: 7, title: 'The ice is thin' }] : { status: 404 },
  )
})

// Both rows make the same read, once as a declared tool call and once as a written block, and must
// end in the same steps and answer.
test.each<[string, () => Promise<void>, Reply]>([
  ['in the form made for it', sold, { calls: [{ name: 'connector_call', arguments: call }] }],
  ['in a block', async () => {}, '```connector\ngithub listIssues {"owner": "ann", "repo": "lakes"}\n```'],
])('a model that reads a connected service %s answers from it', async (_, model, reply) => {
  await model()
  await connect()
  around.models.reply(reply, 'One: the ice is thin.')
  const answer = await around.say(question)
  expect(answer).toMatchObject({ content: 'One: the ice is thin.', steps: ['✓ Read GitHub'], readFrom: ['github'] })
  // Two requests make up the turn: one that is answered with the read, and one that gets its
  // result. A third would mean that the model was asked again for nothing.
  const [first, second, ...more] = asked()
  // A star marks a required input, so repo has one and owner has none.
  expect(JSON.stringify(first!.body)).toContain('listIssues(owner, repo*')
  // What the service said must stand inside the untrusted block, below the line that names the
  // call.
  expect(second!.question).toMatch(
    /connector_call github listIssues\]\n<<<UNTRUSTED source=connector>>>\n• The ice is thin — 7/,
  )
  expect(more).toEqual([])
})

test('a model at home may call just what it was shown', async () => {
  await addKey('tailscale', 'tskey-api-one')
  changeConnector('tailscale', { state: 'connected' })
  around.world.says('api.tailscale.com', () => ({ devices: [{ id: '1', name: 'laptop.lake', hostname: 'laptop' }] }))
  const told = ({ messages }: Asked['body']) =>
    (messages as { content: string }[]).map(({ content }) => content).join('\n')
  // Finds the example block in the instructions, up to its closing fence.
  const shown = /```connector\n[^`]+```/
  // The model echoes the example it was shown, which proves that the example itself can be run.
  // Once TOOL OUTPUT stands in the messages the condition fails, and the queued reply ends the
  // turn.
  around.models.when(
    ({ body }) => shown.test(told(body)) && !told(body).includes('TOOL OUTPUT'),
    ({ body }) => shown.exec(told(body))![0],
  )
  around.models.reply('Your laptop.')
  expect(await around.say('Which devices are in my Tailscale network?')).toMatchObject({
    content: 'Your laptop.',
    readFrom: ['tailscale'],
  })
})

test('nobody hears of services before one is connected, nor where the question wants none', async () => {
  around.models.reply('Three.', 'Hello!', 'It is a star.')
  await around.say(question)
  expect(JSON.stringify(asked()[0]!.body)).not.toMatch(/connector_call|```connector/)
  expect(asked()[0]!.system).toContain('look into any other account of the user')
  // The same chat model now hears that GitHub is connected, but a question about the sun names no
  // service, so no block is offered.
  await connect()
  await around.say('What is the sun?')
  const [, second] = asked()
  expect(second!.system).toContain('github (connected)')
  expect(second!.system).not.toContain('look into any other account')
  expect(JSON.stringify(second!.body)).not.toMatch(/```connector/)
})

test.each(['Which releases has ann/lakes on GitHub?', 'Suche auf GitHub nach Releases von ann/lakes'])(
  '“%s” is looked up there, and a model at home hears first of what it names',
  async (question) => {
    await connect()
    around.models.reply('None.')
    await around.say(question)
    // The word "Releases" begins with "rele", the first four letters of a part of listReleases,
    // and getLatestRelease matches too. Both therefore move to the front of a list that stops at
    // twelve operations.
    expect(JSON.stringify(asked()[0]!.body)).toContain('github: listReleases(owner*, repo*), getLatestRelease')
  },
)

test('a question that names no service is looked up where a model thinks fit', async () => {
  await connect()
  // Answers just a search for open issues and gives 422 for the rest, so the test also shows that
  // the plain words were turned into such a query.
  around.world.says('api.github.com', ({ path, query }) =>
    path === '/search/issues' && query.q?.startsWith('is:issue is:open')
      ? { total_count: 1, items: [{ number: 7, title: 'The ice is thin' }] }
      : { status: 422 },
  )
  // The block gives a service and what to look for, with no operation or inputs.
  around.models.reply('```accounts\nGitHub | what is still open\n```', 'One: the ice is thin.')
  expect(await around.say('What do I still have to look after at work?')).toMatchObject({
    content: 'One: the ice is thin.',
    readFrom: ['github'],
  })
  expect(asked()[0]!.system).toContain('GitHub: the one to look into before a question')
  expect(asked()[1]!.question).toContain('The ice is thin')
})

test('a short question goes on in the same service', async () => {
  await connect()
  around.models.reply(
    '```connector\ngithub listIssues {"owner": "ann", "repo": "lakes"}\n```',
    'One.',
    'Ann.',
    'Paris.',
  )
  await around.say(question)
  // Both later questions go into this chat, because a short question is tied to a service by what
  // was read before it.
  const chatId = state.currentChatId!
  await around.say('Who wrote it?', chatId)
  await around.say('What is the capital of France?', chatId)
  // Four requests for three turns: the first turn takes two, the others one each. "Who wrote it?"
  // still gets the GitHub operations, while the question about France, which stands by itself,
  // does not.
  expect(asked().map(({ messages }) => String(messages.at(-1)!.content).includes('getIssue(owner*'))).toEqual([
    true,
    true,
    true,
    false,
  ])
})

test.each([
  ['deny', 'has set "View issues and pull requests" to Deny'],
  ['ask', 'the user did not allow it'],
] as const)('what the user has set to %s is not read behind their back', async (value, line) => {
  await sold()
  await connect()
  changeConnector('github', { perms: { [perm]: value } })
  // Plays the user saying no. With Deny the refusal comes before this is reached.
  late.permAsk6 = async () => false
  around.models.reply({ calls: [{ name: 'connector_call', arguments: call }] }, 'I may not.')
  // Counted after connecting, so that only requests caused by the question would raise it.
  const before = around.world.asked.length
  expect((await around.say(question)).steps).toEqual(['✕ Not read from GitHub'])
  expect(asked()[1]!.question).toContain(line)
  expect(around.world.asked).toHaveLength(before)
})

// The first four rows stop at successive checks before any request: no such read, not connected, a
// required input missing, and 9 where 5 is the most. The last passes them with its inputs written
// as JSON text, and fails on the 404 of the service.
test.each([
  [{ ...call, op: 'createIssue' }, 'From the chat it can only be read'],
  [{ ...call, service: 'Notion' }, 'Notion: not connected'],
  [{ ...call, params: { owner: 'ann' } }, 'it needs "repo"'],
  [{ ...call, params: { owner: 'ann', repo: 'lakes', page: 9 } }, '"page" takes a number from 1 to 5'],
  [{ ...call, params: '{"owner":"ann","repo":"seas"}' }, 'That item was not found'],
])('a call that cannot be made says why: %j', async (wrong, line) => {
  await sold()
  await connect()
  around.models.reply({ calls: [{ name: 'connector_call', arguments: wrong }] }, 'No.')
  await around.say(question)
  expect(asked()[1]!.question).toContain(line)
})

test('whether something is connected is known without asking anybody', async () => {
  await sold()
  changeConnector('github', { state: 'connected' })
  changeConnector('notion', { state: 'attention' })
  const status = (service: string) => ({ name: 'connection_status', arguments: { service } })
  // Four calls in one reply: an empty name lists what is connected, and the others tell apart a
  // service that needs attention, a known one that is not connected, and an unknown one.
  around.models.reply({ calls: [status(''), status('notion'), status('Box'), status('Fax')] }, 'GitHub.')
  await around.say('Which of my connected services could help me plan a trip?')
  expect(toolsOf(asked()[0]!)).toContain('connection_status')
  for (const line of [
    'Connected: Notion (attention), GitHub (connected).',
    'Notion: connected but needs attention.',
    'Box: not connected.',
    'No connection called "Fax".',
  ]) {
    expect(asked()[1]!.question).toContain(line)
  }
  // The record is as it was set, so the check has stored nothing in it.
  expect(state.connectors76.github).toEqual({ state: 'connected' })
})
