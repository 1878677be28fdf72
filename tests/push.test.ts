import type { Page } from 'playwright-core'
import { expect, onTestFinished } from 'vitest'
import { decisionOn, keepNotification, type Notification } from '../server/relay/notify/push'
import { openStore, type Store } from '../server/store'
import { noConnection, type RunningApp, test } from './support/app'
import { savedChat, startWith } from './support/saved-state'

test.override({ keepsCopy: true, kind: 'chromium' })

const asking: Notification = {
  title: 'Send the mail?',
  body: 'To Ada: see you at nine',
  actions: [
    { action: 'allow', title: 'Allow' },
    { action: 'deny', title: 'Deny' },
  ],
  approvalId: 'p1',
  kind: 'approval',
}

async function openWithWorker(page: Page, app: RunningApp): Promise<Store> {
  const store = openStore(app.dataDir)
  onTestFinished(() => void store.close())
  await page.context().grantPermissions(['notifications'])
  await page.goto('/')
  await page.evaluate(() => navigator.serviceWorker.ready)
  return store
}

/**
 * What the push service brings to the device: a token and nothing else. Whoever asks Chromium for its notifications while one
 * is about to be shown makes it forget that one, so this waits until it is there.
 */
async function deliver(page: Page, push: object): Promise<void> {
  const worker = page.context().serviceWorkers()[0]!
  await worker.evaluate(() => {
    const { registration } = self as unknown as WorkerScope
    const show = registration.showNotification.bind(registration)
    const isShown = new Promise<void>((done) => {
      registration.showNotification = (...what) => show(...what).finally(done)
    })
    Object.assign(self, { isShown })
  })
  const tools = await page.context().newCDPSession(page)
  const known = new Promise<string>((found) => {
    tools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      if (registrations[0]) found(registrations[0].registrationId)
    })
  })
  await tools.send('ServiceWorker.enable')
  const { origin } = new URL(page.url())
  await tools.send('ServiceWorker.deliverPushMessage', {
    origin,
    registrationId: await known,
    data: JSON.stringify(push),
  })
  await worker.evaluate(() => (self as unknown as { isShown: Promise<void> }).isShown)
}

const shown = (page: Page) =>
  page.evaluate(async () => {
    const notifications = await (await navigator.serviceWorker.ready).getNotifications()
    return notifications.map(({ title, body }) => ({ title, body }))
  })

const dismiss = (page: Page) =>
  page.evaluate(async () => {
    for (const one of await (await navigator.serviceWorker.ready).getNotifications()) one.close()
  })

interface WorkerScope extends EventTarget {
  registration: ServiceWorkerRegistration
  NotificationEvent: new (type: string, details: object) => Event
}

/** Chromium shows notifications outside of any page, so the worker is told what the user does with one. */
async function press(page: Page, event: 'notificationclick' | 'notificationclose', action = ''): Promise<void> {
  const worker = page.context().serviceWorkers()[0]!
  await worker.evaluate(
    async ([event, action]) => {
      const scope = self as unknown as WorkerScope
      const [notification] = await scope.registration.getNotifications()
      scope.dispatchEvent(new scope.NotificationEvent(event!, { notification, action }))
    },
    [event, action],
  )
}

const decisions = [
  ['notificationclick', 'allow', 'allow'],
  ['notificationclick', 'deny', 'deny'],
  ['notificationclose', '', 'deny'],
] as const

test('notifications are shown, and what is pressed there is done without the app', async ({
  page,
  app,
  expectError,
}) => {
  expectError(/404/)
  expectError(noConnection)
  await startWith(page, [savedChat('other', ['Hello', 'Hi']), savedChat('tea', ['The tea', 'In ten minutes'])])
  const store = await openWithWorker(page, app)
  for (const [event, action, decision] of decisions) {
    const approvalId = `${event} ${action}`
    await deliver(page, { t: keepNotification(store, { ...asking, approvalId }) })
    await expect.poll(() => shown(page)).toEqual([{ title: asking.title, body: asking.body }])
    await press(page, event, action)
    await expect.poll(() => decisionOn(store, approvalId)).toBe(decision)
    expect(page.context().pages()).toHaveLength(1)
    await dismiss(page)
  }

  // One that can't be read still says that there is something.
  await deliver(page, { t: 'unknown' })
  await expect.poll(() => shown(page)).toEqual([{ title: 'Vexora', body: 'Open Vexora to see your reminder.' }])
  await dismiss(page)

  // A press on a reminder opens its chat where the app is open, and what is being written there stays.
  await page.locator('.message', { hasText: 'Hello' }).waitFor()
  await deliver(page, { t: keepNotification(store, { title: 'Reminder', body: 'Tea', url: '#chat=tea' }) })
  await expect.poll(() => shown(page)).toEqual([{ title: 'Reminder', body: 'Tea' }])
  await press(page, 'notificationclick')
  await page.locator('.message', { hasText: 'In ten minutes' }).waitFor()
  await dismiss(page)

  // It says what it is about also where the server is out of reach.
  app.freeze()
  await deliver(page, { t: 'unread', notification: { title: 'Reminder', body: 'Bread' } })
  await expect.poll(() => shown(page)).toEqual([{ title: 'Reminder', body: 'Bread' }])
})
