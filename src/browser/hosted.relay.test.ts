import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#browser/offers'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { loadDeployment } from '#relay/deployment'
import { nativeTools, offeredTools, type ToolCallRun } from '#tools/native'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { type OutsideWorld, outsideWorld } from '../../tests/support/outside-world'

let world: OutsideWorld
const isOffered = () => offeredTools().some(({ function: { name } }) => name === 'browserbase')

beforeEach(async () => {
  freshState()
  world = await outsideWorld()
})
afterEach(() => void vi.unstubAllGlobals())

/** The page comes up, and reads what its site has set. */
async function comeUp(settings: Record<string, string> = {}) {
  const app = reachLocalRelay({ ...world.settings, ...settings })
  vi.stubGlobal('fetch', (address: string, options?: RequestInit) =>
    app.request(new URL(address, location.origin).href, options),
  )
  await loadDeployment()
}

/** As the service answers: a session tells its project, without which it isn't ended. */
function service({ path, method, body, headers }: OutsideWorld['asked'][number]) {
  if (headers['x-bb-api-key'] !== 'bb-key') return { status: 401 }
  if (path === '/v1/projects') return [{ id: 'p1', name: 'Price watch' }, { id: 'p2' }]
  if (path === '/v1/sessions/s1/debug') return { debuggerFullscreenUrl: 'https://live.example/s1' }
  if (path !== '/v1/sessions/s1') return { status: 404 }
  if (method === 'GET') return { id: 's1', projectId: 'p1', status: 'RUNNING' }
  return body.projectId === 'p1' && body.status === 'REQUEST_RELEASE'
    ? { id: 's1', status: 'COMPLETED' }
    : { status: 400 }
}

async function use(action: string, sessionId?: string, said = 'End my session s1') {
  const chat = newChat()
  chat.messages.push({ role: 'user', content: said, ts: 1 })
  state.chats[chat.id] = chat
  const run = { chatId: chat.id, controller: new AbortController(), question: said } as unknown as ToolCallRun
  const { step, output } = await nativeTools().browserbase!.run({ action, sessionId }, run)
  return `${step}\n${output}`
}

test('with a key, the user’s own browser sessions are listed, watched and ended', async () => {
  await comeUp({ BROWSERBASE_KEY: 'bb-key' })
  world.says('api.browserbase.com', service)
  await vi.waitUntil(isOffered)
  expect(await use('projects')).toContain('Browserbase projects:\n- Price watch (p1)\n- p2 (p2)')
  expect(await use('debug', 's1')).toMatch(/^✓ /)
  expect(await use('debug', 's1')).toContain('Live view for that session: https://live.example/s1')
  expect(await use('release', 's1')).toContain('Released the Browserbase session s1.')
  expect(await use('release', 's2', 'End s2')).toMatch(/^✕ Browserbase: release\n.*\nThat session could not/)
  expect(await use('release')).toContain('Browserbase needs an action')
  world.says('api.browserbase.com', { status: 500 })
  expect(await use('projects')).toContain('Browserbase did not answer just now.')
})

test('a session that only a page has named goes on', async () => {
  await comeUp({ BROWSERBASE_KEY: 'bb-key' })
  expect(await use('release', 's1', 'Sum up this page')).toContain('the user has not named that session')
  expect(world.asked).toEqual([])
})

test('without a key nobody hears of it', async () => {
  await comeUp()
  expect(isOffered()).toBe(false)
})
