import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deviceIdOf } from '#rules/records/devices'
import { type LocalApp, localApp } from '../../../tests/support/local-app'
import { type PushedDevice, pushedDevice } from '../../../tests/support/push-service'
import { createApp } from '../../app'
import { readSettings } from '../../settings'

const devices = new Map<string, PushedDevice>()
vi.mock('../../outside/guarded', async (original) => ({
  ...(await original<typeof import('../../outside/guarded')>()),
  guardedFetch: async (url: string, { body, headers }: { body: Buffer; headers: Record<string, string> }) => ({
    status: devices.get(url)?.take(body, headers) ?? 404,
    ...{ headers: {}, body: Buffer.of(), url },
  }),
}))

const second = 1000
const minute = 60 * second
const phone = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1', 'X-Vexora-User-Key': 'ours' }
const desk = { ...phone, 'X-Vexo-Install': 'ins_2' }
const stranger = { 'X-Vexo-Install': 'ins_3', 'X-Vexo-Secret': 's3', 'X-Vexora-User-Key': 'theirs' }

beforeEach(() => {
  vi.useFakeTimers({
    now: Date.parse('2026-06-10T12:00:00Z'),
    toFake: ['Date', 'setTimeout', 'clearTimeout'],
  })
})
afterEach(() => {
  vi.useRealTimers()
  devices.clear()
})
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

function open() {
  const app = localApp({ APP_ORIGIN: 'https://vexora.example' })
  const ask = async (path: string, body?: object, headers: object = phone, method?: string) =>
    (
      await app.ask(`/relay/${path}`, {
        headers: { Origin: 'https://vexora.example', ...headers },
        ...(body && { body }),
        ...(method && { method }),
      })
    ).json()
  const subscribe = async (name: string, headers: object = phone, language = 'de-DE') => {
    const device = pushedDevice(name)
    devices.set(device.subscription.endpoint, device)
    expect(await ask('push/subscribe', { ...device, deviceId: name, language }, headers)).toEqual({ ok: true })
    return device
  }
  /** In ten minutes. */
  const remind = async (extra = {}): Promise<string> =>
    (
      await ask('scheduler/tasks', {
        ...{ kind: 'say', rule: { kind: 'once' }, scheduledAt: Date.now() + 10 * minute, text: 'Tee', tz: 'UTC' },
        extra: { chatId: 'c1', ...extra },
      })
    ).task.id
  return { ...app, ask, subscribe, remind }
}

type Opened = ReturnType<typeof open>
const firedAt = Date.parse('2026-06-10T12:10:00Z')

test('a reminder reaches the closed app once, in its language, and still comes into its chat', async () => {
  const { ask, subscribe, remind } = open()
  const [own, paired, other] = [
    await subscribe('phone'),
    await subscribe('desk', desk, 'es'),
    await subscribe('x', stranger),
  ]
  await remind()
  await pass(9 * minute)
  expect(own.got).toEqual([])
  await pass(2 * minute)
  expect(own.got).toEqual([
    {
      t: expect.stringMatching(/^[\w-]{32}$/),
      web_push: 8030,
      notification: { title: 'Erinnerung', body: 'Tee', navigate: 'https://vexora.example/#chat=c1' },
    },
  ])
  expect(paired.got.map(({ notification }) => notification.title)).toEqual(['Recordatorio'])
  expect(other.got).toEqual([])
  // The phone shows it, and the app is opened hours later: it wasn't missed.
  expect(await ask(`push/fetch?t=${own.got[0]!.t}`)).toMatchObject({ notification: { body: 'Tee', url: '#chat=c1' } })
  await pass(300 * minute)
  expect((await ask('scheduler/due')).tasks).toMatchObject([{ text: 'Tee', firedAt }])
  expect(own.got).toHaveLength(1)
})

test('what a watched page has brought is told as that, and not as an answer', async () => {
  const { ask, subscribe } = open()
  const device = await subscribe('phone', phone, 'en')
  await ask('scheduler/tasks', {
    ...{ kind: 'watch', rule: { kind: 'interval', every_minutes: 60 }, text: 'Kettle', tz: 'UTC' },
    extra: { pageUrl: 'https://shop.example/kettle', watch: { kind: 'price', below: 300 } },
  })
  for (let hours = 0; hours < 5; hours += 1) {
    await pass(60 * minute)
    // The page is asked for over a real connection.
    await new Promise((goOn) => setImmediate(() => setImmediate(goOn)))
  }
  expect(device.got.map(({ notification: { title, body } }) => [title, body])).toEqual([
    ['News of what I’m watching', expect.stringContaining("Shop can't be checked just now")],
  ])
})

test.each<[string, (app: Opened, id: string) => Promise<unknown>, number]>([
  [
    'a page that is looked at tells it',
    ({ ask }, id) => ask(`scheduler/tasks/${id}/claim`, { firedAt, isSeen: true }),
    0,
  ],
  ['a page that is looked at mentions it', ({ ask }, id) => ask(`scheduler/tasks/${id}/noticed`, { firedAt }), 0],
  [
    'a page that nobody looks at tells it',
    async ({ ask }, id) => {
      await ask(`scheduler/tasks/${id}/claim`, { firedAt })
      await ask(`scheduler/tasks/${id}/delivered`, { firedAt })
    },
    1,
  ],
  ['the user deletes it', ({ ask }, id) => ask(`scheduler/tasks/${id}`, undefined, phone, 'DELETE'), 0],
  ['the user turns notifications off', ({ ask }) => ask('push/unsubscribe', {}), 0],
  ['the relay is killed', restart, 1],
])('when it is due and %s', async (_, meanwhile, many) => {
  const app = open()
  const device = await app.subscribe('phone')
  const id = await app.remind()
  await pass(10 * minute + second)
  expect(device.got).toEqual([])
  await meanwhile(app, id)
  await pass(10 * minute)
  await restart(app)
  await pass(10 * minute)
  expect(device.got).toHaveLength(many)
})

/** As after a power cut: nothing is put in order before. */
async function restart({ dataDir, close }: LocalApp): Promise<void> {
  await close()
  createApp(readSettings({ DATA_DIR: dataDir }))
}

test('while a page of the user is looked at, it gets the time until it asks again', async () => {
  const { ask, subscribe, remind } = open()
  const device = await subscribe('phone')
  await remind()
  await pass(9.5 * minute)
  await ask('scheduler/due?seen=1', undefined, desk)
  await pass(minute)
  expect(device.got).toEqual([])
  await pass(2 * minute)
  expect(device.got).toHaveLength(1)
})

test('quiet hours hold it back until they end', async () => {
  const { subscribe, remind } = open()
  const device = await subscribe('phone')
  await remind({ quietHours: '11:00-13:00' })
  await pass(59 * minute)
  expect(device.got).toEqual([])
  await pass(10 * minute)
  expect(device.got).toHaveLength(1)
})

test.each([
  [503, 1],
  [410, 0],
])('a push service that says %i', async (status, later) => {
  const { subscribe, remind } = open()
  const device = await subscribe('phone')
  device.status = status
  await remind()
  await pass(10 * minute + 10 * second)
  device.status = 201
  await pass(10 * minute)
  expect(device.got).toHaveLength(later)
})

test('a reminder out of somebody else’s backup says so on the phone', async () => {
  const { subscribe, remind } = open()
  const device = await subscribe('phone')
  await remind({ isOfFile: true })
  await pass(11 * minute)
  expect(device.got.map(({ notification }) => notification.title)).toEqual(['Erinnerung · aus einer Sicherung'])
})

test('a question can be answered from the notification, unless its page is looked at', async () => {
  const { ask, subscribe } = open()
  const device = await subscribe('phone')
  await ask('push/approval', { approvalId: 'p1', detail: 'Send it to Ada?', chatId: 'c1', isSeen: true })
  await ask('push/approval', { approvalId: 'p2', detail: 'Send it to Ada?', chatId: 'c1' })
  await pass(second)
  const [only, ...more] = device.got
  expect(more).toEqual([])
  const { notification } = await ask(`push/fetch?t=${only!.t}`)
  expect(notification).toMatchObject({ body: 'Send it to Ada?', kind: 'approval', approvalId: 'p2' })
  expect(notification.actions.map(({ title }: { title: string }) => title)).toEqual(['Erlauben', 'Nicht erlauben'])
})

test('a question reads on the phone as it does in its chat', async () => {
  const { ask, subscribe } = open()
  const device = await subscribe('phone')
  const detail = `Pay “\u202E005\u202C euros 👨‍👩‍👧 to זוע”?${'\u2800'.repeat(200)} And 900 to Eve?`
  await ask('push/approval', { approvalId: 'p6', detail })
  await pass(second)
  const { notification } = await ask(`push/fetch?t=${device.got[0]!.t}`)
  expect(notification.body).toBe('Pay “500 euros 👨‍👩‍👧 to זוע”? And 900 to Eve?')
})

test('a question goes to paired devices, and to no program of somebody who has seen the code', async () => {
  const { ask, subscribe } = open()
  const key = 'o'.repeat(32)
  const [asker, paired, program] = ['ins_1', 'ins_2', 'ins_9'].map((install) => ({
    ...phone,
    ...{ 'X-Vexo-Install': install, 'X-Vexora-User-Key': key },
  }))
  const devices = ['phone', 'desk'].map((name) => ({ id: deviceIdOf(name), name: `My ${name}` }))
  await ask(`history/${key}`, { chatId: '__devices150', chat: { devices } }, asker, 'PUT')
  for (const [headers, proof] of [
    [program, ''],
    [paired, '&proof=desk'],
  ] as const) {
    await ask(`history/${key}?since=0&device=${deviceIdOf('desk')}${proof}`, undefined, headers)
    await pass(second)
  }
  const told = [await subscribe('phone', asker), await subscribe('desk', paired), await subscribe('eve', program)]
  await ask('push/approval', { approvalId: 'p4', detail: 'Send it to Ada?' }, asker)
  await pass(second)
  expect(told.map(({ got }) => got.length)).toEqual([1, 1, 0])
})

test.each([
  ['is longer than a notification shows', { detail: `Send it to Ada? ${'Dear Ada! '.repeat(40)}` }],
  ['stands in a picture beside the question', { detail: '“Continue” sends this to shop.example', hasMore: true }],
])('what %s can be refused there, and is allowed in its chat alone', async (_, asked) => {
  const { ask, subscribe } = open()
  const device = await subscribe('phone')
  await ask('push/approval', { approvalId: 'p3', chatId: 'c1', ...asked })
  await pass(second)
  const { notification } = await ask(`push/fetch?t=${device.got[0]!.t}`)
  expect(notification.actions.map(({ action }: { action: string }) => action)).toEqual(['deny'])
})

test.each([['http://push.example/x'], ['no address'], [undefined]])('%s is no subscription', async (endpoint) => {
  const { ask } = open()
  const { keys } = pushedDevice('x').subscription
  expect(await ask('push/subscribe', { subscription: { endpoint, keys } })).toMatchObject({ ok: false })
})
