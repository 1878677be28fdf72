import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { followPermissions } from '#connectors/background'
import { connectorCall } from '#connectors/call'
import { changeConnector } from '#connectors/records'
import { late } from '#core/late'
import { isPaused, schedulerMirrorRead20 } from '#schedule/mirror'
import type { Asked } from '#talk/asked'
import { setReading } from '#understand/branches/connections'
import { serviceWatched, watchService } from '#understand/branches/service-watch'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock(import('#connectors/call'), async (real) => ({ ...(await real()), connectorCall: vi.fn() }))

beforeEach(() => {
  freshState()
  for (const service of ['gmail', 'github']) changeConnector(service, { state: 'connected' })
})

const asked = (text: string) =>
  ({ text, said: text, chat: newChat(), understanding: { intent: 'schedule_action' } }) as Asked

test.each([
  ['Watch flight kq 100', 'flightaware', { ident: 'KQ100' }],
  ['Beobachte meinen Flug LH2024', 'flightaware', { ident: 'LH2024' }],
  ['Tell me when there is mail from the landlord', 'gmail', { q: 'from:landlord' }],
  ['Sag mir, wenn eine Mail vom Vermieter kommt', 'gmail', { q: 'from:Vermieter' }],
  ['Tell me when I get mail from Frau Anna Smith', 'gmail', { q: 'from:(Anna Smith)' }],
  ['Tell me about every new mail from now on', 'gmail', { q: 'in:inbox' }],
  ['Tell me when there is a new issue in ann/lakes', 'github', { owner: 'ann', repo: 'lakes' }],
  ['Tell me when a flight to Rome is 99 euros', undefined, undefined],
  ['Watch the price of this kettle', undefined, undefined],
])('“%s” looks into %s', (text, service, params) => {
  const watch = serviceWatched(asked(text))
  expect([watch?.service, watch?.params]).toEqual([service, params])
})

test('a flight is looked up before it is watched, and its reminder offered', async () => {
  const flights = [{ origin: { code: 'NBO' }, destination: 'LHR', scheduled_out: '2099-01-02T08:30:00Z' }]
  vi.mocked(connectorCall).mockResolvedValue({ ok: true, result: { flights } })
  const order = asked('Watch flight KQ100')
  await watchService(order, serviceWatched(order)!)
  const [answer] = order.chat.messages
  expect(answer!.content).toMatch(
    /^Watching flight KQ100 \(NBO → LHR\), departing 2099-01-02 at \d\d:30\. I will tell you/,
  )
  expect(answer!.options104?.options[0]?.text).toMatch(/^Remind me 2099-01-02 at \d\d:00: Flight KQ100 leaves$/)
  expect(schedulerMirrorRead20()[0]).toMatchObject({ kind: 'watch', extra: { watch: { op: 'getFlight' } } })
})

test('what can’t be looked up isn’t watched', async () => {
  vi.mocked(connectorCall).mockResolvedValue({ ok: false, error: 'not_connected' })
  const order = asked('Watch flight KQ100')
  await watchService(order, serviceWatched(order)!)
  expect(order.chat.messages[0]!.content).toMatch(/^FlightAware is not connected yet/)
  expect(schedulerMirrorRead20()).toEqual([])
})

test('who turns reading off is read no further, and the watch goes on with it', async () => {
  late.followPermissions = followPermissions
  vi.mocked(connectorCall)
    .mockClear()
    .mockResolvedValue({ ok: true, result: { issues: [] } })
  const order = asked('Tell me when there is a new issue in ann/lakes')
  await watchService(order, serviceWatched(order)!)
  const arePaused = () => schedulerMirrorRead20().map(isPaused)
  expect(arePaused()).toEqual([false])
  await setReading(order, 'GitHub', 'deny')
  await expect.poll(arePaused).toEqual([true])

  await watchService(order, serviceWatched(order)!)
  const line = "I can't watch issues in ann/lakes: reading from GitHub is turned off."
  expect(order.chat.messages.at(-1)!.content).toBe(line)
  expect(connectorCall).toHaveBeenCalledOnce()

  await setReading(order, 'GitHub', 'allow')
  await expect.poll(arePaused).toEqual([false])
})
